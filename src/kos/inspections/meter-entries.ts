import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { JsonObject } from '../../values/json'
import { listMeterReadings, type MeterReading } from '../meters/meter-readings'
import {
  checkAgainstLast,
  checkMeterNumbers,
  removeReadings,
  type TypedMeterReading,
  writeMeterReading,
} from '../meters/save-meter-reading'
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
  const reading = readingOf(bundle, item, entry)
  if (!reading) throw new AppError('INVALID', 'Baris ini bukan meteran')
  const isClosing = bundle.inspection.kind === 'KELUAR'
  if (isDone(bundle) && !isClosing) {
    throw new AppError('INVALID', 'Angka meteran sudah dicatat saat cek selesai')
  }
  checkMeterNumbers(reading)
  if (isClosing) checkAgainstLast(readingsAround(db, bundle, item).last, reading)
}

function readingOf(
  { inspection }: InspectionBundle,
  item: InspectionItem,
  { valueMilli, rollover = false, replacement }: MeterEntry,
): TypedMeterReading | undefined {
  const meter = meterOfRow(item)
  return (
    meter && {
      unitId: inspection.unit_id,
      meter,
      context: inspection.kind,
      valueMilli,
      rollover,
      replacement: replacement ?? null,
      photoId: itemPhotoIds(item)[0] ?? null,
    }
  )
}

/** What was read before a check, and what came of the check itself. */
export function readingsAround(
  db: LocalDb,
  { inspection, template }: InspectionBundle,
  item: InspectionItem,
): { last: MeterReading | undefined; own: MeterReading[] } {
  const readings = listMeterReadings(db, [inspection.unit_id], meterOfRow(item))
  const end = readings.findIndex(({ id }) => id === template.readings[item.code])
  if (end < 0) return { last: readings.at(-1), own: [] }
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
  const explanation = rollover || replacement ? { rollover, replacement } : undefined
  const noted = explanation || meters[code] ? { meters: { ...meters, [code]: explanation } } : {}
  if (!isDone(bundle)) return noted
  const { own } = readingsAround(store.db, bundle, item)
  removeReadings(store.db, own)
  const takenOn = own.at(-1)?.takenOn
  const reading = { ...readingOf(bundle, item, entry)!, ...(takenOn && { takenOn }) }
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
    const reading = readingOf(bundle, item, { ...explanation, valueMilli })
    if (reading) readings[item.code] = writeMeterReading(store, reading)
  }
  return readings
}
