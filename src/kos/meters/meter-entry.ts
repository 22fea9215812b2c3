import { businessToday } from '../../store/business-zone'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { type Day, monthYearText, shortDateText } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { rupiahText } from '../../values/money'
import { milliText } from '../charges/meter-usage'
import { unitFloor } from '../rooms/rooms'
import { buildingNames, storedKosSetting } from '../settings/kos-settings'
import { meteredUtilities, utilityOfMeter } from '../settings/utility-rules'
import { listMeterRound, type MeterToRead, type RoomMeter } from './meter-round'
import type { MeterPrice } from './meter-values'

/** A meter as the screen for its value shows it. */
export interface MeterLine extends MeterPrice {
  /** Names it while the list changes. */
  key: string
  unitId: string
  meter: RoomMeter
  leaseId: string | null
  roomCode: string
  label: string
  /** "kWh" */
  unit: string
  /** "Sari · Lantai 2 · Rp1.500/kWh" */
  details: string
  lastMilli: number | null
  unbilledMilli: number
  newMeter: MeterToRead['newMeter']
  correction: MeterToRead['correction']
  mistyped: MeterToRead['mistyped']
  isLastBilled: boolean
  lastText: string
  isDone: boolean
  /** What was read already, with its unit; null: nothing yet. */
  currentText: string | null
  /** Of phones that read different values. */
  conflicts: { id: string; text: string }[]
}

export interface MeterEntryView {
  title: string
  /** "BULANAN", or "MASUK" for what a meter shows when somebody moves in. */
  context: string
  lines: MeterLine[]
  photoRequired: boolean
  canPick: boolean
  today: Day
}

/** All meters to be read this month, house by house: the one where the phone is comes first. */
export function meterRound(store: StoreService): MeterEntryView {
  const here = resolveCurrentLocationId(store.db)
  const houses = [...groupBy(listMeterRound(store), ({ unit }) => unit.location_id)]
  const isHere = ([id]: (typeof houses)[number]) => Number(id === here)
  const lines = houses.sort((a, b) => isHere(b) - isHere(a)).flatMap(([, ofHouse]) => ofHouse)
  return entryView(store, 'BULANAN', lines)
}

/** One meter of a room, opened from the room. */
export function roomMeterEntry(
  store: StoreService,
  unitId: string,
  meter: RoomMeter,
): MeterEntryView {
  const lines = listMeterRound(store, unitId).filter((line) => line.meter === meter)
  const isOpening = lines.some((line) => line.isOpening)
  return entryView(store, isOpening ? 'MASUK' : 'BULANAN', lines)
}

function entryView(
  store: StoreService,
  context: string,
  lines: readonly MeterToRead[],
): MeterEntryView {
  const today = businessToday(store.db)
  const buildingOf = buildingNames(store.db)
  return {
    title:
      context === 'MASUK' ? 'Angka awal meteran' : `Meteran ${monthYearText(today.slice(0, 7))}`,
    context,
    lines: lines.map((line) => meterLine(line, buildingOf(line.unit.location_id))),
    photoRequired: storedKosSetting(store.db).meterPhotoRequired === true,
    canPick: store.hasPermission('services.manage'),
    today,
  }
}

function meterLine(line: MeterToRead, building: string | null): MeterLine {
  const { unit: room, meter, last, current, conflicts, fixedIdr, unitPriceIdr } = line
  const { label, unit } = meteredUtilities[utilityOfMeter(meter)]
  const valueText = (milli: number) => `${milliText(milli)} ${unit}`
  const fixed = fixedIdr >= 1 ? ` + beban ${rupiahText(fixedIdr)}` : ''
  const details = [
    line.leaseId ? line.tenantName : 'kosong (angka tetap dicatat)',
    building,
    `Lantai ${unitFloor(room)}`,
    `${rupiahText(unitPriceIdr)}/${unit}${fixed}`,
  ]
  return {
    key: `${room.id}/${meter}`,
    unitId: room.id,
    meter,
    leaseId: line.leaseId,
    roomCode: room.code,
    label,
    unit,
    details: details.filter(Boolean).join(' · '),
    unitPriceIdr,
    fixedIdr,
    lastMilli: last?.valueMilli ?? null,
    unbilledMilli: line.unbilledMilli,
    newMeter: line.newMeter,
    correction: line.correction,
    mistyped: line.mistyped,
    isLastBilled: Boolean(last?.billed),
    lastText: last
      ? `Bulan lalu ${valueText(last.valueMilli)} (${shortDateText(last.takenOn)})${unbilledText(line, unit)}`
      : 'Belum ada angka sebelumnya',
    isDone: line.isDone,
    // After the first value, or once the bill is out, the last one is new enough.
    currentText: current ? valueText(current.valueMilli) : last && valueText(last.valueMilli),
    conflicts: conflicts.map(({ id, valueMilli, deviceCode }) => ({
      id,
      text: `${valueText(valueMilli)}${deviceCode && ` (HP ${deviceCode})`}`,
    })),
  }
}

/** Why the bill will have more, or less, than the use since the last value. */
function unbilledText({ unbilledMilli }: MeterToRead, unit: string) {
  if (unbilledMilli === 0) return ''
  const text = `${milliText(Math.abs(unbilledMilli))} ${unit}`
  return unbilledMilli > 0 ? ` · ${text} belum ditagih` : ` · ${text} sudah ditagih`
}
