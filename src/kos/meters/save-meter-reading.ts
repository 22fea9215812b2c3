import { nowIso } from '../../db/clock'
import { newId } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { type Day, laterDay, shortDateText } from '../../values/days'
import { refreshLeaseInvoices } from '../billing/refresh-invoices'
import {
  insertMeterReading,
  lastReadingUntil,
  listKnownReadings,
  type MeterKind,
  type MeterReading,
  type NewMeterReading,
} from '../charges/meter-readings'
import { milliText } from '../charges/meter-usage'
import { isLater, type UseReading } from '../charges/use-readings'
import { insertKosPhoto, type PhotoFile, saveKosPhoto } from '../photos/kos-photos'
import { loadKosUnit } from '../rooms/room-records'
import type { KosUnit } from '../rooms/rooms'
import { storedKosSetting } from '../settings/kos-settings'
import { type KnownNewMeter, keptMeter, MAX_METER_VALUE } from './meter-values'
import { metersNow } from './meters-now'
import { type UnitMeterRules, unitMeterRules } from './unit-meter-rules'

/** What a meter shows, and how it came to be less than before. */
export interface MeterValue {
  meter: MeterKind
  valueMilli: number
  /** The meter began again from zero since the last reading. */
  rollover?: boolean
  /** The meter was replaced: what the old one ended and the new one began with. */
  replacement?: { closingMilli: number; openingMilli: number } | null
  /** A picture that is stored already, with what the meter was read for. */
  photoId?: string | null
}

export interface TypedMeterReading extends MeterValue {
  unitId: string
  /** For which it was read; whoever lives there when absent. */
  leaseId?: string | null
  /** "BULANAN", or at the two ends of a lease "MASUK" and "KELUAR" */
  context?: string
  /** Today when absent. */
  takenOn?: Day
  /** The last value, where somebody says that it was wrong: it goes, and this one counts. */
  mistypedMilli?: number
}

/** Records what a meter shows, with its picture, and brings the bills of the lease in line. */
export function saveMeterReading(
  store: StoreService,
  reading: TypedMeterReading,
  photo?: Uint8Array | null,
): Promise<string> {
  store.requirePermission('services.operate')
  return saveKosPhoto(store.phone.files, photo?.length ? [photo] : [], ([file]) =>
    writeMeterReading(store, reading, file),
  )
}

/** The rows of a reading whose picture, if there is one, was stored before. */
export function writeMeterReading(
  store: StoreService,
  typed: TypedMeterReading,
  photo?: PhotoFile,
): string {
  const { db } = store
  store.requirePermission('services.operate')
  const { meter, valueMilli } = typed
  checkKind(meter, typed.context ?? 'BULANAN')
  checkMeterNumbers(typed)
  return db.transaction(() => {
    const unit = loadKosUnit(db, typed.unitId)
    const day = typed.takenOn ?? businessToday(db)
    const rules = unitMeterRules(db, unit.id, day)
    const takenBack = takeBackLast(store, unit, { typed, rules, day })
    const came = takenBack?.came
    const context = came?.context ?? (takenBack?.isOpening ? 'MASUK' : (typed.context ?? 'BULANAN'))
    const leaseId =
      came?.leaseId ??
      typed.leaseId ??
      (context === 'MASUK'
        ? rules.leaseId
        : (rules.tenancy.find(({ movedInOn }) => movedInOn <= day)?.leaseId ?? null))
    const read = came ? firstOnMeter : readingsBefore(db, { typed, context, rules, day })
    const kept = (newMeter: KnownNewMeter | null | undefined) =>
      read.last ? keptMeter(valueMilli, read.last.valueMilli, newMeter) : null
    const replacement = typed.replacement ?? kept(takenBack?.newMeter) ?? kept(read.newMeter)
    const value = { ...typed, replacement }
    if (typed.context !== 'MASUK' || typed.replacement) checkAgainstLast(read.last, value)
    if (context === 'KELUAR') checkAgainstNext(db, { ...typed, takenOn: day })
    const hasPhoto = Boolean(photo ?? typed.photoId)
    if (!hasPhoto && meter !== 'TOKEN_KWH' && storedKosSetting(db).meterPhotoRequired === true) {
      throw new AppError('INVALID', 'Foto meteran wajib (setelan kos)')
    }
    // A phone whose clock is a day behind still reads after what it replaces.
    const takenOn = came?.takenOn ?? typed.takenOn ?? laterDay(day, read.replaced.at(-1)?.takenOn)
    removeReadings(db, ownOf(db, read.replaced), read)
    const [period = null, ...others] = read.periods
    const row = { unit, leaseId, takenOn, context }
    const written = insertCheckedReading(store, value, read.last, { ...row, period }, photo)
    // One value ends all bills that wait for it; each has a reading of its own.
    const photoId = photo?.id ?? typed.photoId ?? null
    for (const other of others) {
      insertMeterReading(store, { ...row, meter, valueMilli, period: other, photoId })
    }
    writeAudit(store, 'KOS_METER', 'kos_meter_readings', written.id, {
      unit: unit.code,
      meter,
      value: valueMilli,
      context,
      ...(written.rollover && { rollover: true }),
      ...(value.replacement && { replaced: true }),
      ...(takenBack && { mistyped: typed.mistypedMilli }),
    })
    for (const id of new Set([...rules.billedLeaseIds, ...(leaseId ? [leaseId] : [])])) {
      refreshLeaseInvoices(store, id)
    }
    return written.id
  })
}

/** Those that this phone read. */
function ownOf(db: LocalDb, readings: readonly MeterReading[]) {
  const ownCode = syncDeviceCode(db) ?? ''
  return readings.filter(({ deviceCode }) => deviceCode === ownCode)
}

/**
 * Removes a mistyped value, whichever phone read it, as if it had never been there. null: it is not the
 * last one any more, or a bill has it. `isOpening`: the tenant is new and had begun with it. `came`: the room
 * came to the meter with it, and the new value takes just its place.
 */
function takeBackLast(
  store: StoreService,
  unit: KosUnit,
  { typed, rules, day }: Pick<ReadingToBe, 'typed' | 'rules' | 'day'>,
) {
  const { db } = store
  const { unitId, meter, context = 'BULANAN', mistypedMilli } = typed
  if (context !== 'BULANAN' || mistypedMilli === undefined) return null
  const now = () => metersNow(db, [{ unitId, meter, rules }], day)[0]!
  const { last, mistyped, replaced } = now()
  if (last?.valueMilli !== mistypedMilli || !mistyped) return null
  const came = mistyped.readings.find(({ context }) => context === 'GANTI_CARA')
  const since = came ? replaced.filter((reading) => isLater(reading, came)) : replaced
  removeReadings(db, [...mistyped.readings, ...ownOf(db, since)])
  // No bill waits for the value: all that it puts right is the one with which the room came to the meter.
  if (came && since.length < replaced.length) return { isOpening: false, came, newMeter: null }
  if (came) {
    const { context, leaseId, takenOn } = came
    const row = { unit, leaseId, meter, context, takenOn, photoId: photoOf(db, came) }
    insertMeterReading(store, { ...row, valueMilli: typed.valueMilli })
  }
  const isTenants = mistyped.readings.some(({ leaseId }) => leaseId !== null)
  return { isOpening: isTenants && now().isOpening, came: undefined, newMeter: mistyped.newMeter }
}

const photoOf = (db: LocalDb, { id }: UseReading) =>
  findRow(db, 'kos_meter_readings', id)?.photo_id ?? null

/** Nothing came before the value with which a room gets its meter. */
const firstOnMeter = {
  last: undefined,
  periods: [],
  replaced: [],
  newMeter: null,
  keepsNotes: false,
}

interface ReadingToBe {
  typed: TypedMeterReading
  context: string
  rules: UnitMeterRules
  day: Day
}

/** From what a typed value counts, for which bills it is, and which readings it replaces. */
function readingsBefore(db: LocalDb, { typed, context, rules, day }: ReadingToBe) {
  const { unitId, meter } = typed
  if (context !== 'BULANAN' || meter === 'TOKEN_KWH') {
    const last = lastReadingUntil(db, unitId, meter, day)
    const periods = context === 'BULANAN' ? [rules.firstUnissuedPeriod] : []
    return { ...firstOnMeter, last, periods }
  }
  const now = metersNow(db, [{ unitId, meter, rules }], day)[0]!
  const { correction, newMeter } = now
  const isCorrection =
    correction !== null &&
    !typed.replacement &&
    !typed.rollover &&
    typed.valueMilli < (now.last?.valueMilli ?? 0) &&
    typed.valueMilli >= (correction.last?.valueMilli ?? 0)
  const { last, periods, replaced } = isCorrection ? correction : now
  return {
    last,
    periods,
    replaced,
    newMeter,
    // What was noted of the meter belongs to the next value of the same phone, which may be the last one.
    keepsNotes: newMeter?.hasLast === true && last?.deviceCode === (syncDeviceCode(db) ?? ''),
  }
}

/** With what happened to the meter before, as far as it was told. */
export function insertCheckedReading(
  store: StoreService,
  typed: MeterValue,
  last: MeterReading | undefined,
  row: Omit<NewMeterReading, 'meter' | 'valueMilli'>,
  photo?: PhotoFile,
) {
  const { meter, valueMilli, replacement } = typed
  const id = newId()
  if (photo) insertKosPhoto(store.db, photo, { owner_type: 'METER', owner_id: id, kind: meter })
  const before = { ...row, meter, period: null }
  if (replacement) {
    const { closingMilli, openingMilli } = replacement
    const closing = { ...before, context: 'GANTI_METER_TUTUP', valueMilli: closingMilli }
    const opening = { ...before, context: 'GANTI_METER_BUKA', valueMilli: openingMilli }
    insertMeterReading(store, closing)
    insertMeterReading(store, opening)
  }
  // With the flag a value that is not smaller would be billed as a whole round of the meter.
  const rollover = typed.rollover === true && !replacement && isSmaller(typed, last)
  const photoId = photo?.id ?? typed.photoId ?? null
  insertMeterReading(store, { ...row, id, meter, valueMilli, rollover, photoId })
  return { id, rollover }
}

function checkKind(meter: string, context: string) {
  if (!['LISTRIK', 'AIR', 'TOKEN_KWH'].includes(meter)) {
    throw new AppError('INVALID', 'Jenis meteran tidak dikenal')
  }
  if (!['BULANAN', 'MASUK', 'KELUAR'].includes(context)) {
    throw new AppError('INVALID', 'Jenis bacaan tidak dikenal')
  }
}

export function checkMeterNumbers({ valueMilli, replacement }: MeterValue) {
  const values = [valueMilli, ...(replacement ? Object.values(replacement) : [])]
  const isValue = (milli: number) =>
    Number.isSafeInteger(milli) && milli >= 0 && milli <= MAX_METER_VALUE
  if (!values.every(isValue)) throw new AppError('INVALID', 'Angka meteran tidak valid')
}

/** What is left on a prepaid meter goes down by itself. */
const isSmaller = ({ meter, valueMilli }: MeterValue, last: MeterReading | undefined) =>
  meter !== 'TOKEN_KWH' && last !== undefined && valueMilli < last.valueMilli

/** Use is counted from the last value: a smaller one has to be explained. */
export function checkAgainstLast(last: MeterReading | undefined, typed: MeterValue) {
  const { valueMilli, replacement, rollover } = typed
  if (replacement) {
    if (last && replacement.closingMilli < last.valueMilli) {
      throw new AppError('INVALID', 'Angka tutup meteran lama lebih kecil dari bulan lalu')
    }
    if (valueMilli < replacement.openingMilli) {
      throw new AppError('INVALID', 'Angka sekarang lebih kecil dari angka buka meteran baru')
    }
  } else if (last && isSmaller(typed, last) && !rollover) {
    throw new AppError(
      'METER_SMALLER',
      `Angka lebih kecil dari bulan lalu (${milliText(last.valueMilli)}). Ketik ulang, atau pilih meteran diganti / berputar dari nol.`,
    )
  }
}

/** A value of a day that is long over lies between those around it. */
export function checkAgainstNext(
  db: LocalDb,
  { unitId, meter, valueMilli, takenOn }: TypedMeterReading & { takenOn: Day },
) {
  if (meter === 'TOKEN_KWH') return
  const readings = listKnownReadings(db, unitId, meter)
  const next = readings.find((other) => other.takenOn > takenOn)
  const last = readings.findLast((other) => other.takenOn <= takenOn)
  // A meter that showed less soon after was new, or had begun again from zero.
  const isSame = next && (!last || next.valueMilli >= last.valueMilli)
  if (!isSame || valueMilli <= next.valueMilli) return
  throw new AppError(
    'INVALID',
    `Angka lebih besar dari ${milliText(next.valueMilli)} pada ${shortDateText(next.takenOn)}. Isi angka pada hari penghuni keluar.`,
  )
}

type MeterReadingRow = Row<'kos_meter_readings'>

/** With what was told of a new meter when they were read, unless that holds for what is read in their place. */
export function removeReadings(
  db: LocalDb,
  readings: readonly { id: string }[],
  { keepsNotes = false } = {},
) {
  if (readings.length === 0) return
  const rows = db.select<MeterReadingRow>(
    `WITH gone AS (SELECT * FROM kos_meter_readings WHERE id IN (SELECT value FROM json_each(?1)))
     SELECT * FROM gone UNION
     SELECT told.* FROM gone JOIN kos_meter_readings told
       ON told.unit_id = gone.unit_id AND told.meter = gone.meter AND told.taken_on = gone.taken_on
       AND told.device_code IS gone.device_code AND told.at < gone.at AND told.deleted_at IS NULL
     WHERE NOT ?2 AND told.context IN ('GANTI_METER_TUTUP', 'GANTI_METER_BUKA') AND NOT EXISTS (
       SELECT 1 FROM kos_meter_readings other
       WHERE other.unit_id = gone.unit_id AND other.meter = gone.meter
         AND other.taken_on = gone.taken_on AND other.device_code IS gone.device_code
         AND other.at > told.at AND other.at < gone.at AND other.deleted_at IS NULL
         AND other.context NOT IN ('GANTI_METER_TUTUP', 'GANTI_METER_BUKA'))`,
    [JSON.stringify(readings.map(({ id }) => id)), Number(keepsNotes)],
  )
  for (const row of rows) changeRow(db, 'kos_meter_readings', row, { deleted_at: nowIso() })
}

/** Settles it when phones read different values for one month: the others go. */
export function pickMeterReading(store: StoreService, readingId: string) {
  const { db } = store
  store.requirePermission('services.manage')
  db.transaction(() => {
    const kept = requireRow(db, 'kos_meter_readings', readingId, 'Bacaan meteran')
    const { unit_id, meter, value_milli, taken_on, device_code } = kept
    const others = db.select<Pick<MeterReadingRow, 'id' | 'value_milli'>>(
      // Also for the other bills that the same value ended.
      `WITH monthly AS (
         SELECT *, value_milli = ?3 AND taken_on = ?4 AND device_code IS ?5 AS is_kept
         FROM kos_meter_readings
         WHERE unit_id = ?1 AND meter = ?2 AND context = 'BULANAN' AND deleted_at IS NULL)
       SELECT id, value_milli FROM monthly
       WHERE NOT is_kept AND period IN (SELECT period FROM monthly WHERE is_kept) ORDER BY at, id`,
      [unit_id, meter, value_milli, taken_on, device_code],
    )
    removeReadings(db, others)
    writeAudit(store, 'KOS_METER_PICK', 'kos_meter_readings', kept.id, {
      kept: value_milli,
      removed: [...new Set(others.map((other) => other.value_milli))],
    })
    for (const leaseId of unitMeterRules(db, unit_id, businessToday(db)).billedLeaseIds) {
      refreshLeaseInvoices(store, leaseId)
    }
  })
}
