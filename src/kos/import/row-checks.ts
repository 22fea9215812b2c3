import { labelOf, moduleCatalog } from '../../catalog/module-catalog'
import { normalizePhone } from '../../values/account-rules'
import { type Day, dayBefore, monthsLater, monthYearText, shortDateText } from '../../values/days'
import { foldText } from '../../values/letter-case'
import { rupiahText } from '../../values/money'
import { leaseEndDate } from '../leases/lease-period'
import { unitStatusLabel } from '../rooms/room-status'
import { isClosed } from '../rooms/room-uses'
import type { KosUnit } from '../rooms/rooms'
import { firstBillDate, lastPaidDay, monthsToBill } from './first-bill-date'
import { type HouseNow, monthlyPriceOf, type RunningLease } from './house-now'
import type { ImportedGuardian, ImportedTenant, KosImportRow } from './import-row'
import { importedElectricity } from './imported-electricity'

/** A row with what it means for the house as it is now. */
export interface PlannedRow extends KosImportRow {
  /** The tenant; null also where the row says too little of them, which is an error. */
  resident: Resident | null
  /** undefined: the room is new. */
  unit: KosUnit | undefined
  /** Of the same tenant, who is known already; undefined: the row brings them. */
  lease: RunningLease | undefined
  /** Of a new lease. */
  firstBillOn: Day | null
  /** What its tenant pays per month; null: what the room costs. */
  agreedIdr: number | null
  /** The same in figures; 0 where nobody is new. */
  rentIdr: number
  /** Its tenant has a lease of another room and keeps that, too. */
  isSecondRoom: boolean
}

export type Resident = ImportedTenant & { phone: string; startOn: Day }

/** What the rows before have brought. */
interface Seen {
  codes: Set<string>
  /** By the tenant's phone. */
  rows: Map<string, Pick<PlannedRow, 'number'> & { name: string }>
  /** Of room types that the file brings. */
  prices: Map<string, number>
}

/** Adds to the rows, in their order, what stops each of them and what would come of it. */
export function planRows(house: HouseNow, rows: readonly KosImportRow[]): PlannedRow[] {
  const seen: Seen = { codes: new Set(), rows: new Map(), prices: new Map() }
  return rows.map((row) => {
    const unit = house.units.get(row.roomCode.toUpperCase())
    const planned = {
      ...row,
      resident: residentOf(row),
      unit,
      lease: undefined,
      firstBillOn: null,
      agreedIdr: null,
      rentIdr: 0,
      isSecondRoom: false,
    }
    planRow(planned, house, seen)
    return planned
  })
}

function residentOf({ tenant }: KosImportRow): Resident | null {
  const { name, phone, startOn } = tenant ?? {}
  return tenant && name && phone && startOn ? { ...tenant, phone, startOn } : null
}

function planRow(row: PlannedRow, house: HouseNow, seen: Seen) {
  const { errors, notes, monthlyIdr, resident } = row
  const rent = checkRoom(row, house, seen)
  if (resident) checkTenant(row, { ...resident, rentIdr: monthlyIdr || rent }, house, seen)
  if (monthlyIdr && rent > 0 && rent !== monthlyIdr) {
    if (resident && !row.lease) row.agreedIdr = monthlyIdr
    notes.push(
      row.agreedIdr
        ? `${resident?.name} membayar ${rupiahText(monthlyIdr)} per bulan, harga kamar ${rupiahText(rent)}`
        : `Harga sewa tetap ${rupiahText(rent)} per bulan`,
    )
  }
  if (row.lease) return
  checkMeters(row, house)
  if (resident && rent < 1) {
    errors.push('Harga sewa kamar ini belum ada. Isi dulu di Jenis kamar & harga')
  }
}

/** Gives what the room costs per month; 0 when nobody knows. */
function checkRoom(row: PlannedRow, house: HouseNow, seen: Seen): number {
  const { errors, notes, roomCode, typeName, unit } = row
  const code = roomCode.toUpperCase()
  if (code && seen.codes.has(code)) errors.push(`Kamar ${roomCode} muncul dua kali di file`)
  seen.codes.add(code)
  if (unit) {
    const type = house.typeOf(unit)
    notes.push('Kamar sudah ada')
    if (type && typeName && type.name.toLowerCase() !== typeName.toLowerCase()) {
      notes.push(`Jenis kamar tetap ${type.name}`)
    }
    return type ? monthlyPriceOf(type, unit) : 0
  }
  const type = typeName ? house.types.get(typeName.toLowerCase()) : house.firstType
  if (type) {
    notes.push('Kamar baru')
    return monthlyPriceOf(type)
  }
  if (!typeName) {
    errors.push('Isi jenis kamar dan harga bulanan untuk kamar baru')
    return 0
  }
  return checkNewType(row, typeName, seen)
}

function checkNewType({ errors, notes, monthlyIdr }: PlannedRow, name: string, { prices }: Seen) {
  if (!monthlyIdr) errors.push(`Isi harga bulanan untuk jenis kamar baru "${name}"`)
  notes.push('Kamar baru, jenis kamar baru')
  const key = name.toLowerCase()
  // All rooms of a type cost the same, whatever is agreed with their tenants: what the first row says.
  const price = prices.get(key) || monthlyIdr || 0
  prices.set(key, price)
  // Without one the row has its error already.
  return price || 1
}

const plainRoom = { electricity_json: null, water_json: null }

/** The file has no column for the price of a kWh, and one that is set later reaches none of its tenants. */
function checkMeters({ errors, unit, typeName, electricity }: PlannedRow, house: HouseNow) {
  const type = typeName ? house.types.get(typeName.toLowerCase()) : house.firstType
  const room = unit ?? { ...plainRoom, type_id: type?.id ?? null, location_id: house.locationId }
  if (importedElectricity(house, room, electricity) !== undefined) return
  errors.push('Harga per kWh belum ada. Isi dulu di Aturan sewa, listrik & air')
}

/** With what they pay per month. */
type PayingResident = Resident & { rentIdr: number }

function checkTenant(row: PlannedRow, tenant: PayingResident, house: HouseNow, seen: Seen) {
  const { errors, notes, unit } = row
  const { phone, startOn, months, debtIdr, guardian } = tenant
  if (guardian) {
    notes.push(`Wali ${guardian.name} (${relationText(guardian)}) menunggu persetujuan penghuni`)
  }
  const earlier = seen.rows.get(phone)
  const isShared = earlier !== undefined && !isSameName(earlier.name, tenant.name)
  if (isShared) errors.push(sharedPhoneText(tenant, `${earlier.name} di baris ${earlier.number}`))
  else if (earlier) notes.push(`HP sama dengan baris ${earlier.number}: satu penghuni di dua kamar`)
  seen.rows.set(phone, { number: row.number, name: tenant.name })
  if (startOn > house.today) {
    errors.push('Tanggal masuk sesudah hari ini. Catat lewat Tanda jadi.')
  }
  const endOn = leaseEndDate(startOn, months)
  if (endOn && endOn < house.today) {
    errors.push(
      `Kontrak sudah habis ${shortDateText(endOn)}. Isi tanggal masuk perpanjangan terakhir, atau lama sewa 0.`,
    )
  }
  errors.push(...paidTooFarAhead(tenant, house.today))
  if (months > 1 && debtIdr > 0) {
    errors.push(
      'Tunggakan awal untuk kontrak lebih dari 1 bulan belum bisa diimpor. Catat lewat tagihan.',
    )
  }
  if (months > 1) {
    notes.push(
      `Kontrak ${months} bulan dianggap sudah dibayar di muka sampai ${shortDateText(endOn)}`,
    )
  }

  const known = house.customers.get(normalizePhone(phone))
  const lease = unit && house.leases.get(unit.id)
  if (!lease) {
    if (known && !isShared && !isSameName(known.name, tenant.name)) {
      errors.push(sharedPhoneText(tenant, `${known.name}, yang sudah tercatat`))
    }
    row.isSecondRoom = house.hasLease(known)
    checkNewLease(row, tenant, house, endOn)
  } else if (house.isHolder(lease, known)) {
    row.lease = lease
    notes.push('Penghuni sudah tercatat di kamar ini, tidak diubah')
  } else errors.push(`Kamar ${row.roomCode} sudah berisi penghuni lain`)
}

const isSameName = (one: string, other: string) => foldText(one) === foldText(other)

/** A tenant is known by their number: of two names only one would be kept. */
const sharedPhoneText = ({ phone, name }: Resident, owner: string) =>
  `Nomor HP ${phone.replace(/^\+62/, '0')} milik ${owner}. Isi nomor ${name} sendiri, atau nama yang sama bila satu orang.`

const MONTHS_PAID_AHEAD = 12

/** Nobody would be billed for years because of one wrong digit. */
function paidTooFarAhead({ paidUntil }: Resident, today: Day) {
  const month = paidUntil?.slice(0, 7)
  if (!month || month <= monthsLater(today, MONTHS_PAID_AHEAD).slice(0, 7)) return []
  return [
    `Sudah bayar sampai terbaca ${monthYearText(month)}, lebih dari setahun lagi. Periksa tahunnya.`,
  ]
}

function checkNewLease(
  row: PlannedRow,
  tenant: PayingResident,
  { due, today }: HouseNow,
  endOn: Day | null,
) {
  const { errors, notes, unit } = row
  const { startOn, months, depositIdr, debtIdr, paidUntil, rentIdr } = tenant
  if (unit && isClosed(unit.status)) {
    errors.push(`Kamar ${unit.code} sedang ${unitStatusLabel(unit.status).toLowerCase()}`)
  }
  const firstBillOn = firstBillDate(tenant, due, today)
  row.firstBillOn = firstBillOn
  row.rentIdr = rentIdr
  const isPaid = endOn !== null && firstBillOn > endOn
  if (months < 2) {
    notes.push(isPaid ? 'Kontrak ini sudah lunas' : `Tagihan mulai ${shortDateText(firstBillOn)}`)
  }
  if (paidUntil && !isPaid && firstBillOn > startOn) {
    notes.push(`Lunas sampai ${shortDateText(dayBefore(firstBillOn))}`)
  }
  errors.push(...paidByTheMonth(tenant, endOn))
  if (depositIdr > 0) notes.push(`Deposit ${rupiahText(depositIdr)} dicatat sebagai saldo awal`)
  if (debtIdr === 0) return
  const monthsDue = monthsToBill({ startOn, firstBillOn }, due, today)
  if (months === 1 && isPaid) {
    errors.push(
      'Tunggakan awal tidak punya tagihan: kontrak 1 bulan ini sudah lunas. Isi lama sewa 0, atau kosongkan tunggakannya.',
    )
  } else if (paidUntil && monthsDue > 0 && debtIdr >= monthsDue * rentIdr) {
    errors.push(
      `Sewa sejak ${shortDateText(firstBillOn)} ditagih sendiri. Isi tunggakan awal hanya dengan yang bukan sewa.`,
    )
  } else {
    notes.push(`Tunggakan ${rupiahText(debtIdr)} masuk tagihan pertama`)
    if (paidUntil && monthsDue > 0) {
      notes.push(`Sewa sejak ${shortDateText(firstBillOn)} juga ditagih`)
    }
  }
}

/** Until a contract of many months ends there would be no rent. */
function paidByTheMonth({ startOn, months, paidUntil }: Resident, endOn: Day | null) {
  if (!endOn || !paidUntil || months < 2) return []
  const monthly = { startOn, months: 0, paidUntil }
  if (firstBillDate(monthly, { rule: 'FOLLOW_START', day: 1 }, endOn) > endOn) return []
  return [
    `Kontrak ${months} bulan dianggap lunas sampai ${shortDateText(endOn)}, tetapi sewa baru dibayar sampai ${shortDateText(lastPaidDay(paidUntil))}. Dibayar per bulan? Isi lama sewa 0.`,
  ]
}

const relationText = ({ relation: { code, text } }: ImportedGuardian) =>
  text?.trim() || labelOf(moduleCatalog.kos.gate.guardianRelations, code)
