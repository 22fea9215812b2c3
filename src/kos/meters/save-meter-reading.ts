import type { Month } from '../../billing/terms/terms'
import { nowIso } from '../../db/clock'
import { newId } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { milliText } from '../billing/meter-usage'
import { refreshLeaseInvoices } from '../billing/refresh-invoices'
import { insertKosPhoto, type PhotoFile, saveKosPhoto } from '../photos/kos-photos'
import { loadKosUnit } from '../rooms/room-records'
import { storedKosSetting } from '../settings/kos-settings'
import {
  insertMeterReading,
  listMeterReadings,
  type MeterKind,
  type MeterReading,
  type NewMeterReading,
} from './meter-readings'
import { MAX_METER_VALUE } from './meter-values'
import { unitFirstUnissuedPeriod } from './unit-meter-rules'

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
  /** "BULANAN", or at the two ends of a lease "MASUK" and "KELUAR" */
  context?: string
  /** Today when absent. */
  takenOn?: Day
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
  const { meter, valueMilli, context = 'BULANAN' } = typed
  checkKind(meter, context)
  checkMeterNumbers(typed)
  return db.transaction(() => {
    const unit = loadKosUnit(db, typed.unitId)
    const day = typed.takenOn ?? businessToday(db)
    const period = context === 'BULANAN' ? unitFirstUnissuedPeriod(db, unit.id, day) : null
    const { last, ofPeriod } = readingsBefore(db, unit.id, meter, period)
    if (context !== 'MASUK' || typed.replacement) checkAgainstLast(last, typed)
    const hasPhoto = Boolean(photo ?? typed.photoId)
    if (!hasPhoto && meter !== 'TOKEN_KWH' && storedKosSetting(db).meterPhotoRequired === true) {
      throw new AppError('INVALID', 'Foto meteran wajib (setelan kos)')
    }
    const leaseIds = runningLeaseIds(db, unit.id)
    // A phone whose clock is a day behind still reads after what it replaces.
    const takenOn = typed.takenOn ?? latest(day, ofPeriod.at(-1)?.takenOn)
    const row = { unit, leaseId: leaseIds[0] ?? null, takenOn, context, period }
    const { id, rollover } = insertCheckedReading(store, typed, last, row, photo)
    const ownCode = syncDeviceCode(db) ?? ''
    removeReadings(
      db,
      ofPeriod.filter(({ deviceCode }) => deviceCode === ownCode),
    )
    writeAudit(store, 'KOS_METER', 'kos_meter_readings', id, {
      unit: unit.code,
      meter,
      value: valueMilli,
      context,
      ...(rollover && { rollover }),
      ...(typed.replacement && { replaced: true }),
    })
    for (const leaseId of leaseIds) refreshLeaseInvoices(store, leaseId, day)
    return id
  })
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

/** What was read for a month is being replaced: a value counts from the last one beside it. */
function readingsBefore(db: LocalDb, unitId: string, meter: MeterKind, period: Month | null) {
  const readings = listMeterReadings(db, [unitId], meter)
  const isOfPeriod = (reading: MeterReading) => period !== null && reading.period === period
  return {
    last: readings.findLast((reading) => !isOfPeriod(reading)),
    ofPeriod: readings.filter(isOfPeriod),
  }
}

const latest = (day: Day, other = day) => (other > day ? other : day)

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

/** Around a renewal a room has two, and the bill that waits may be the new one's. */
const runningLeaseIds = (db: LocalDb, unitId: string) =>
  db
    .select<{ id: string }>(
      `SELECT id FROM kos_leases
       WHERE unit_id = ? AND deleted_at IS NULL AND status IN ('AKTIF', 'AKAN_KELUAR')
       ORDER BY start_on, id`,
      [unitId],
    )
    .map(({ id }) => id)

type MeterReadingRow = Row<'kos_meter_readings'>

export function removeReadings(db: LocalDb, readings: readonly { id: string }[]) {
  const rows = db.select<MeterReadingRow>(
    'SELECT * FROM kos_meter_readings WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(readings.map(({ id }) => id))],
  )
  for (const row of rows) changeRow(db, 'kos_meter_readings', row, { deleted_at: nowIso() })
}

/** Settles it when phones read different values for one month: the others go. */
export function pickMeterReading(store: StoreService, readingId: string) {
  const { db } = store
  store.requirePermission('services.manage')
  db.transaction(() => {
    const kept = requireRow(db, 'kos_meter_readings', readingId, 'Bacaan meteran')
    const others = db.select<Pick<MeterReadingRow, 'id' | 'value_milli'>>(
      `SELECT id, value_milli FROM kos_meter_readings
       WHERE unit_id = ? AND meter = ? AND context = 'BULANAN' AND period IS ? AND id <> ?
         AND deleted_at IS NULL ORDER BY at, id`,
      [kept.unit_id, kept.meter, kept.period, kept.id],
    )
    removeReadings(db, others)
    const removed = others.map(({ value_milli }) => value_milli)
    writeAudit(store, 'KOS_METER_PICK', 'kos_meter_readings', kept.id, {
      kept: kept.value_milli,
      removed,
    })
    for (const leaseId of runningLeaseIds(db, kept.unit_id)) refreshLeaseInvoices(store, leaseId)
  })
}
