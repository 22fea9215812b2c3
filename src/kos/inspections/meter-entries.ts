import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import type { JsonObject } from '../../values/json'
import { listKnownReadings, type MeterReading } from '../charges/meter-readings'
import {
  checkAgainstLast,
  checkAgainstNext,
  checkMeterNumbers,
  removeReadings,
  type TypedMeterReading,
  writeMeterReading,
} from '../meters/save-meter-reading'
import { movedInAfter } from '../tenancies/who-lives-there'
import {
  type InspectionBundle,
  type InspectionItem,
  isDone,
  itemPhotoIds,
  type MeterExplanation,
} from './inspection-records'
import { meterOfRow } from './meter-rows'

/** What somebody reads off a meter during a check. */
export interface MeterEntry extends MeterExplanation {
  valueMilli: number
}

/** Everything that the finish would refuse is better heard of in front of the meter. */
export function checkMeterEntry(
  db: LocalDb,
  bundle: InspectionBundle,
  item: InspectionItem,
  entry: MeterEntry,
) {
  const reading = readingOf(db, bundle, item, entry)
  if (!reading) throw new AppError('INVALID', 'Baris ini bukan meteran')
  const isClosing = bundle.inspection.kind === 'KELUAR'
  if (isDone(bundle) && !isClosing) {
    throw new AppError('INVALID', 'Angka meteran sudah dicatat saat cek selesai')
  }
  checkMeterNumbers(reading)
  if (!isClosing) return
  checkAgainstLast(readingsAround(db, bundle, item, reading.takenOn).last, reading)
  checkAgainstNext(db, reading)
}

function readingOf(
  db: LocalDb,
  { inspection }: InspectionBundle,
  item: InspectionItem,
  { valueMilli, rollover = false, replacement, readOn = businessToday(db) }: MeterEntry,
): (TypedMeterReading & { takenOn: Day }) | undefined {
  const meter = meterOfRow(item)
  return (
    meter && {
      unitId: inspection.unit_id,
      leaseId: inspection.lease_id,
      takenOn: dayOfValue(db, inspection, readOn),
      meter,
      context: inspection.kind,
      valueMilli,
      rollover,
      replacement: replacement ?? null,
      photoId: itemPhotoIds(item)[0] ?? null,
    }
  )
}

/** After somebody else has moved in, a value that is typed late is still that of the last day. */
function dayOfValue(
  db: LocalDb,
  { kind, lease_id }: InspectionBundle['inspection'],
  readOn: Day,
): Day {
  if (kind !== 'KELUAR') return readOn
  const lease = findRow(db, 'kos_leases', lease_id)
  const lastDay = lease?.move_out_on ?? lease?.end_on
  const isLate = lease && lastDay && lastDay < readOn && movedInAfter(db, lease.id, readOn)
  return isLate ? lastDay : readOn
}

/** What was read until the day for which a check counts, and what came of the check itself. */
export function readingsAround(
  db: LocalDb,
  { inspection, template }: InspectionBundle,
  item: InspectionItem,
  day: Day = dayOfValue(db, inspection, businessToday(db)),
): { last: MeterReading | undefined; own: MeterReading[] } {
  const readings = listKnownReadings(db, inspection.unit_id, meterOfRow(item)!)
  const end = readings.findIndex(({ id }) => id === template.readings[item.code])
  if (end < 0) return { last: readings.findLast(({ takenOn }) => takenOn <= day), own: [] }
  // With a new meter, the last value of the old one and the first of the new one stand before it.
  const isOfNewMeter = ({ context }: MeterReading) => context.startsWith('GANTI_METER')
  const start = readings.slice(0, end).findLastIndex((reading) => !isOfNewMeter(reading)) + 1
  return { last: readings[start - 1], own: readings.slice(start, end + 1) }
}

/**
 * Gives what the check notes about an entry beside its value. After the finish, the reading that came
 * of it is replaced.
 */
export function noteMeterEntry(
  store: StoreService,
  bundle: InspectionBundle,
  item: InspectionItem,
  entry: MeterEntry,
): JsonObject {
  const { code } = item
  const { meters, readings } = bundle.template
  const { rollover, replacement } = entry
  const readOn = businessToday(store.db)
  const noted = { meters: { ...meters, [code]: { readOn, rollover, replacement } } }
  if (!isDone(bundle)) return noted
  const { own } = readingsAround(store.db, bundle, item)
  removeReadings(store.db, own)
  const takenOn = own.at(-1)?.takenOn
  const reading = { ...readingOf(store.db, bundle, item, entry)!, ...(takenOn && { takenOn }) }
  return { ...noted, readings: { ...readings, [code]: writeMeterReading(store, reading) } }
}

/** Turns the meter rows of a check into readings; gives their ids by the code of the row. */
export function writeReadings(store: StoreService, bundle: InspectionBundle) {
  const { kind } = bundle.inspection
  const readings: Record<string, string> = {}
  if (kind === 'RUTIN') return readings
  for (const item of bundle.items) {
    const valueMilli = item.meter_value_milli ?? 0
    const explanation = bundle.template.meters[item.code]
    const reading = readingOf(store.db, bundle, item, { ...explanation, valueMilli })
    if (reading) readings[item.code] = writeMeterReading(store, reading)
  }
  return readings
}
