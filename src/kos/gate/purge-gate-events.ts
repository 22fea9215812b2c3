import { appClock, isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { deleteByIds } from '../../db/rows'
import { answerTaps, DAY } from '../../store/periodic-work'
import { runWhileApplying } from '../../store/sync-flag'
import { effectiveGateSettings } from '../settings/gate-config'
import { collectGateEventChain } from './gate-events'

const EVENTS_IN_A_STEP = 500

/**
 * Forgets who passed the gate when the time is over that tenants were told, also the last movement of
 * those who still live here. Every phone forgets by itself. Gives the number of events.
 */
export async function purgeOldGateEvents(db: LocalDb) {
  let removed = 0
  for (const locationId of buildingsWithEvents(db)) {
    for (;;) {
      const ids = collectGateEventChain(db, oldGateEventIds(db, locationId))
      if (ids.length === 0) break
      runWhileApplying(db, () => deleteByIds(db, 'kos_gate_events', ids))
      removed += ids.length
      await answerTaps()
    }
  }
  return removed
}

/** Jumps from building to building in the index; the last one is null, for events without any. */
const buildingsWithEvents = (db: LocalDb) =>
  db
    .select<{ id: string | null }>(
      `WITH RECURSIVE buildings(id) AS (
         SELECT min(location_id) FROM kos_gate_events
         UNION ALL
         SELECT (SELECT min(location_id) FROM kos_gate_events WHERE location_id > buildings.id)
         FROM buildings WHERE id IS NOT NULL)
       SELECT id FROM buildings`,
    )
    .map(({ id }) => id)

/**
 * Times that came with another offset are compared as times; their texts are a day apart at most. A
 * correction goes with its movement, however far behind the clock was that made it.
 */
function oldGateEventIds(db: LocalDb, locationId: string | null) {
  const { retentionDays } = effectiveGateSettings(db, locationId)
  const before = appClock().getTime() - retentionDays * DAY
  return db
    .select<{ id: string }>(
      `SELECT id FROM kos_gate_events e
       WHERE location_id IS ?1 AND happened_at < ?2 AND julianday(happened_at) < julianday(?3)
         AND NOT EXISTS (SELECT 1 FROM kos_gate_events m
           WHERE m.id = e.fix_of AND julianday(m.happened_at) >= julianday(?3))
       LIMIT ?4`,
      [locationId, isoUtc(new Date(before + DAY)), isoUtc(new Date(before)), EVENTS_IN_A_STEP],
    )
    .map(({ id }) => id)
}
