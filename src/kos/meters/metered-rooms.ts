import type { LocalDb } from '../../db/local-db'
import type { KosUnit } from '../rooms/rooms'
import { meteredUtilities, unitUtilityRules, utilities } from '../settings/utility-rules'
import { RUNNING } from '../tenancies/lease-statuses'

/**
 * Without rooms where neither the house nor any terms of the tenants ever speak of a meter: of those
 * nothing more has to be read, and many houses have no others.
 */
export function roomsThatMayHaveMeters(db: LocalDb, units: readonly KosUnit[]): KosUnit[] {
  const agreed = db.select<{ id: string }>(
    `SELECT DISTINCT l.unit_id AS id FROM json_each(?) unit
       JOIN kos_leases l ON l.unit_id = unit.value AND l.status IN ${RUNNING}
       JOIN bill_schedule_terms t ON t.schedule_id = l.schedule_id
     WHERE instr(t.terms_json, ?) > 0 OR instr(t.terms_json, ?) > 0`,
    [
      JSON.stringify(units.map(({ id }) => id)),
      meteredUtilities.electricity.mode,
      meteredUtilities.water.mode,
    ],
  )
  const agreedIds = new Set(agreed.map(({ id }) => id))
  const ownRule = unitUtilityRules(db)
  return units.filter(
    (unit) =>
      agreedIds.has(unit.id) ||
      utilities.some((utility) => ownRule(unit, utility).mode === meteredUtilities[utility].mode),
  )
}
