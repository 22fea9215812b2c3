/*
 * Plans the rows of a room check from what is stored about the room. The check-list of its type
 * comes first, then rows derived from its furnishings, then the meters that fit how electricity
 * and water are paid for. All three parts yield the same shape, and the first row to claim a code
 * keeps it, so the order of the parts also decides which duplicate survives.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { isText, readJsonList } from '../../values/json'
import { capitalizeFirst } from '../../values/letter-case'
import { defaultInspectionRows } from '../room-types/room-type-form'
import { typeOfUnit, unitTypeProfileForUnit } from '../rooms/room-records'
import type { KosUnit, UnitTypeSpecs } from '../rooms/rooms'
import type { Utility } from '../settings/utility-rules'
import { meterRows } from './meter-rows'

export interface InspectionRowPlan {
  /** Unique within a check. */
  code: string
  label: string
  qty: number
}

/**
 * Matched exactly with the mode of each meter row: electricity TOKEN with water METERAN gives
 * token_kwh and meter_air, in that order.
 */
export type UtilityModes = Record<Utility, string>

/** What is looked at in a room: its check-list, then what it has, then its meters. */
export function inspectionRowsForUnit(
  db: LocalDb,
  unit: KosUnit,
  modes: UtilityModes,
): InspectionRowPlan[] {
  const rows = [
    ...checkList(db, unit).map((label) => ({ code: rowCode(label), label, qty: 1 })),
    ...facilityInspectionRows(unitTypeProfileForUnit(db, unit)),
    ...meterRowsFor(modes),
  ]
  // A check-list label "Kasur" gets the code kasur with qty 1, so a later kasur row for two beds
  // is dropped. A Map keeps insertion order, so the remaining rows stay in sequence.
  const first = new Map<string, InspectionRowPlan>()
  for (const row of rows) if (!first.has(row.code)) first.set(row.code, row)
  return [...first.values()]
}

/** The meters that somebody has to read where a tenant pays in these ways. */
export const meterRowsFor = (modes: UtilityModes): InspectionRowPlan[] =>
  meterRows
    .filter(({ utility, mode }) => modes[utility] === mode)
    .map(({ code, label }) => ({ code, label, qty: 1 }))

function checkList(db: LocalDb, unit: KosUnit): string[] {
  const stored = typeOfUnit(db, unit)?.inspection_template_json ?? null
  // Entries that are no text go first, so a list of nothing else falls back to the defaults, as an
  // empty one does.
  const ofType = readJsonList(stored, 'kos_unit_types.inspection_template_json').filter(isText)
  return ofType.length > 0 ? ofType : defaultInspectionRows(db)
}

/** "Pintu & kunci" → "pintu_kunci" */
const rowCode = (label: string) =>
  label
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '') || 'baris'

/**
 * The key row is always there. Extras are numbered by position (lain_1, lain_2), so another order
 * gives them other codes. A bedCount of 0 or null counts as one bed.
 */
export function facilityInspectionRows(specs: UnitTypeSpecs): InspectionRowPlan[] {
  const { ac, bed, bedCount, window, bathroom, facilities, other } = specs
  const row = (code: string, label: string, qty = 1) => ({ code, label, qty })
  const has = (choice: string | null) => choice && choice !== 'TANPA'
  return [
    row('kunci', 'Kunci kamar'),
    ...(ac === 'AC' ? [row('ac', 'AC'), row('ac_remote', 'Remote AC')] : []),
    ...(ac === 'KIPAS' ? [row('kipas', 'Kipas angin')] : []),
    ...(has(bed) ? [row('kasur', 'Kasur', bedCount || 1)] : []),
    ...(has(window) ? [row('jendela', 'Jendela')] : []),
    ...(bathroom === 'DALAM' ? [row('kamar_mandi', 'Kamar mandi dalam')] : []),
    ...facilities.map((code) => row(code, capitalizeFirst(facilityLabel(code)))),
    ...other.map((text, index) => row(`lain_${index + 1}`, capitalizeFirst(text))),
  ]
}

/**
 * A code that the catalogue lacks serves as its own label.
 */
const facilityLabel = (code: string) =>
  moduleCatalog.kos.facilities.find((facility) => facility.code === code)?.label ?? code
