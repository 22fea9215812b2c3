/*
 * Brings a checked sheet into the store in one transaction: rooms, types, tenants, leases,
 * guardians, electricity, first bills and old debts. New rooms are written first, because a lease
 * needs the id of its room. The rows then follow one by one, after them the first bills of all new
 * leases together, and then the debts, which need such a bill to stand on. One Target goes through
 * the steps: it carries the house as planned, gathers the counts and the new leases, and its map
 * of customers grows as tenants are saved.
 */
import { mergeCustomersQuietly } from '../../backoffice/customers/merge-customers'
import { refreshInvoicesOf } from '../../billing/invoices/refresh-invoices'
import { addInvoiceLine } from '../../billing/payments/bill-changes'
import type { BillSchedule } from '../../billing/terms/schedules'
import type { ImportSheet } from '../../data_io/import-sheet'
import { changeRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { normalizePhone } from '../../values/account-rules'
import { AppError } from '../../values/app-error'
import { addDays, type Day, dayBefore } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { readJsonObject } from '../../values/json'
import { insertMeterReading } from '../charges/meter-readings'
import { createLease } from '../leases/create-lease'
import { addLeaseDeposit } from '../leases/lease-money'
import { plainLease } from '../leases/new-lease'
import { saveUnitType } from '../room-types/room-type-form'
import { addRooms } from '../rooms/add-rooms'
import { loadKosUnit } from '../rooms/room-records'
import type { KosUnit } from '../rooms/rooms'
import { changedRuleJson } from '../settings/utility-rules'
import { saveTenant } from '../tenants/save-tenant'
import { planKosImport, requireImportRights } from './check-import'
import type { HouseNow } from './house-now'
import { importedElectricity } from './imported-electricity'
import { importGuardian } from './imported-guardian'
import type { PlannedRow, Resident } from './row-checks'

/** How much of each is new. */
export interface KosImportResult {
  rooms: number
  types: number
  tenants: number
  leases: number
  guardians: number
  /** Rooms that were here, and whose electricity is another now. */
  changedRooms: number
}

/** Writes the whole file or nothing. The house is looked at anew: it may have changed since the check. */
export function applyKosImport(
  store: StoreService,
  sheet: ImportSheet,
  building?: string,
): KosImportResult {
  requireImportRights(store)
  return store.db.transaction(() => {
    const { rows, house } = planKosImport(store.db, sheet, building)
    refuseUnready(rows)
    const result = { rooms: 0, types: 0, tenants: 0, leases: 0, guardians: 0, changedRooms: 0 }
    const target: Target = { store, house, result, leases: [] }
    const newRooms = addNewRooms(target, rows)
    // A room that was here has row.unit and no entry in newRooms, so the id is undefined for it
    // and applyRow does not use it.
    for (const row of rows) inRow(row, () => applyRow(target, row, newRooms.get(row.number)))
    // Needs the complete list of leases, so it stands after the loop, and before addDebt, which
    // throws where a lease has no bill yet.
    makeFirstBills(target)
    for (const lease of target.leases) inRow(lease.row, () => addDebt(target, lease))
    // The same id can stand here twice: who has two rooms in the file has two leases under one
    // customer.
    mergeCustomersQuietly(
      store.db,
      target.leases.map(({ customer_id }) => customer_id),
    )
    // The count of leases stays 0 during the work and is taken from the list only here.
    return { ...result, leases: target.leases.length }
  })
}

interface Target {
  store: StoreService
  house: HouseNow
  result: KosImportResult
  leases: NewLease[]
}

interface NewLease {
  id: string
  customer_id: string
  row: PlannedRow
}

function refuseUnready(rows: readonly PlannedRow[]) {
  if (rows.length === 0) throw new AppError('INVALID', 'File tidak berisi baris data')
  // Only the first error of the first failing row is told, so a file with errors in rows 3 and 7
  // is refused with "Baris 3: ...".
  const failing = rows.find(({ errors }) => errors.length > 0)
  if (failing) throw new AppError('INVALID', `Baris ${failing.number}: ${failing.errors[0]}`)
}

/** What is refused after all tells at least where it stands in the file. */
function inRow({ number }: PlannedRow, work: () => void) {
  try {
    work()
  } catch (error) {
    // Anything but an AppError goes on untouched, with its own type and stack.
    if (!(error instanceof AppError)) throw error
    // Code and details stay as they were and only the message gets the row. It has to be thrown
    // on: swallowed here, the transaction would go on with half a row.
    throw new AppError(error.code, `Baris ${number}: ${error.message}`, error.details)
  }
}

/** All rooms of a type in one go; gives their ids by the number of the row. */
function addNewRooms({ store, house, result }: Target, rows: readonly PlannedRow[]) {
  const added = new Map<number, string>()
  const newRooms = rows.filter(({ unit }) => !unit)
  // Grouped in lower case, so "VIP" and "vip" make one type. Rows that name no type share the
  // group undefined.
  for (const [name, ofType] of groupBy(newRooms, ({ typeName }) => typeName?.toLowerCase())) {
    // The keys of house.types are looked up in lower case too. Without a name the room falls to
    // the first type of the house.
    const known = name ? house.types.get(name) : house.firstType
    // The first row of the group gives a new type its spelling and its price. Both may be asserted
    // below because the check refuses a new room that lacks them.
    const { typeName, monthlyIdr } = ofType[0]!
    if (!known) result.types++
    // Each room goes in as code and floor around a bar, B1 on floor 2 as "B1|2". That is why the
    // check allows no bar in a code.
    const ids = addRooms(store, {
      pattern: 'BEBAS',
      typeId: known?.id ?? saveUnitType(store, { name: typeName!, prices: { 1: monthlyIdr! } }),
      lines: ofType.map(({ roomCode, floor }) => `${roomCode}|${floor}`),
      locationId: house.locationId,
    })
    // Ids are matched by position, so this counts on addRooms giving them in the order of its
    // lines.
    ofType.forEach(({ number }, index) => {
      added.set(number, ids[index]!)
    })
  }
  result.rooms = added.size
  return added
}

function applyRow(target: Target, row: PlannedRow, newRoomId: string | undefined) {
  const { store, result } = target
  const unit = row.unit ?? loadKosUnit(store.db, newRoomId!)
  // Comes before the question of a resident, so that empty rooms get their electricity as well.
  saveElectricity(target, row, unit)
  const { resident } = row
  if (!resident) return
  const { guardian } = resident
  // Who lives here already keeps the lease there is. It is not added to target.leases, so it gets
  // neither a first bill nor a debt from the file, but a guardian may still be added to it.
  const lease = row.lease ?? moveIn(target, row, resident, unit)
  if (guardian && importGuardian(store, lease, guardian)) result.guardians++
}

function saveElectricity({ store, house, result }: Target, row: PlannedRow, unit: KosUnit) {
  const { electricity: mode, meterNo } = row
  // Spread below, so that whatever else is kept about the meters survives a new token number.
  const meters = readJsonObject(unit.meter_json, 'kos_units.meter_json')
  // Undefined alone leaves the stored rule as it is; any other value is written.
  const own = importedElectricity(house, unit, mode)
  const isChanged = changeRow(store.db, 'kos_units', unit, {
    ...(own !== undefined && { electricity_json: changedRuleJson(unit, 'electricity', own) }),
    ...(meterNo && { meter_json: JSON.stringify({ ...meters, token_no: meterNo }) }),
  })
  // The log has new rooms already.
  if (!isChanged || !row.unit) return
  result.changedRooms++
  const after = { code: unit.code, electricity: mode, tokenNo: meterNo }
  writeAudit(store, 'UPDATE', 'kos_units', unit.id, after)
}

/** As if the lease had been made by hand, with what the tenant brings from the time before. */
function moveIn(target: Target, row: PlannedRow, resident: Resident, unit: KosUnit): NewLease {
  const { store, leases } = target
  const { startOn, months: periodMonths, depositIdr, electricityMilli } = resident
  const customer_id = tenantId(target, resident)
  const lease = {
    ...plainLease,
    unitId: unit.id,
    customerId: customer_id,
    startOn,
    periodMonths,
    monthlyIdr: row.agreedIdr,
    depositIdr,
    billingStartOn: row.firstBillOn,
    // They were let in long ago.
    warningReason: 'Sudah tinggal di sini saat data diimpor',
  }
  // No bill is made here: makeFirstBills does it once all rows are in.
  const { leaseId: id } = createLease(store, lease, { isBilledLater: true })
  if (depositIdr > 0) addLeaseDeposit(store, id, depositIdr, { opening: true })
  // Null means that no reading was given. Zero is a reading and is saved.
  if (electricityMilli !== null) {
    openMeter(target, { unit, leaseId: id, startOn, valueMilli: electricityMilli })
  }
  const added = { id, customer_id, row }
  // What is not on this list gets no first bill, no debt and no merging of customers.
  leases.push(added)
  return added
}

interface OldValue {
  unit: KosUnit
  leaseId: string
  startOn: Day
  valueMilli: number
}

/**
 * What the old books have of it: there is no photo, and what is read today comes after it. Of who came
 * today nothing can be older.
 */
function openMeter(
  { store, house: { today } }: Target,
  { unit, leaseId, startOn, valueMilli }: OldValue,
) {
  const reading = { meter: 'LISTRIK', context: 'MASUK' } as const
  // Days compare as text. With today 2026-03-10, who came on 2026-01-31 gets a reading of
  // 2026-03-09, and who came today one of 2026-03-10.
  const takenOn = startOn < today ? dayBefore(today) : today
  const opening = { ...reading, unit, leaseId, valueMilli, takenOn }
  const id = insertMeterReading(store, opening)
  const after = { ...reading, unit: unit.code, value: valueMilli }
  writeAudit(store, 'KOS_METER', 'kos_meter_readings', id, after)
}

/** Nobody has asked the new ones for their consent yet. */
function tenantId({ store, house, result }: Target, { name, phone }: Resident) {
  const key = normalizePhone(phone)
  const known = house.customers.get(key)
  if (known) return known.id
  const id = saveTenant(store, { name, phone }, undefined, { isImported: true })
  // A later row with the same number finds this entry, so one person in two rooms is saved and
  // counted once.
  house.customers.set(key, { id, name, phone })
  result.tenants++
  return id
}

/** Those that begin on the same day are planned together, and each is there at once. */
function makeFirstBills({ store: { db }, house, leases }: Target) {
  // The ids travel as one JSON array in a single parameter, however many leases there are.
  const schedules = db.select<BillSchedule>(
    'SELECT * FROM bill_schedules WHERE ref_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(leases.map(({ id }) => id))],
  )
  const draftDay = ({ start_on }: BillSchedule) => {
    // Sorted ascending, the second is the later day. With 7 days before and today 2026-03-10, a
    // start on 2026-02-28 gives today, and one on 2026-04-15 gives 2026-04-08, so that this bill
    // too is made now.
    const [, day] = [addDays(start_on, -house.draftDaysBefore), house.today].sort()
    return day!
  }
  for (const [day, ofDay] of groupBy(schedules, draftDay)) {
    // Throwing from the callback lets one failed bill end the whole import.
    refreshInvoicesOf(db, ofDay, day, (error) => {
      throw error
    })
  }
}

function addDebt({ store }: Target, { id, row }: NewLease) {
  const amountIdr = row.resident?.debtIdr ?? 0
  if (amountIdr === 0) return
  // The earliest period that is not deleted takes the debt.
  const bill = store.db.selectOne<{ id: string }>(
    `SELECT i.id FROM kos_leases l JOIN bill_invoices i ON i.schedule_id = l.schedule_id
     WHERE l.id = ? AND i.deleted_at IS NULL ORDER BY i.period LIMIT 1`,
    [id],
  )
  if (!bill) throw new AppError('INVALID', 'tagihan pertama belum ada untuk tunggakan awal')
  const label = 'Tunggakan sebelumnya (impor)'
  addInvoiceLine(store, { invoiceId: bill.id, kind: 'OPENING', label, amountIdr })
}
