import { nowIso } from '../../db/clock'
import { newId } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { findRow, insertRow } from '../../db/rows'
import type { NewRow, Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { notFound } from '../../values/app-error'

/**
 * A movement at the gate, or with `fix_of` the correction of one. Rows are never changed: what holds
 * follows from all of them, on every phone alike.
 */
export type GateEvent = Row<'kos_gate_events'>

export type Direction = 'KELUAR' | 'MASUK'

export const isDirection = (value: unknown): value is Direction =>
  value === 'KELUAR' || value === 'MASUK'

export const oppositeOf = (direction: string): Direction =>
  direction === 'KELUAR' ? 'MASUK' : 'KELUAR'

type GivenColumns = Omit<
  NewRow<'kos_gate_events'>,
  'id' | 'user_id' | 'device_code' | 'at' | 'created_at' | 'updated_at' | 'deleted_at' | 'version'
>

/** The one way into the gate book. The caller has asked `requireGateWork` and runs a transaction. */
export function insertGateEvent(
  { db, session }: StoreService,
  columns: GivenColumns & { subject: 'PENGHUNI' | 'KENDARAAN' | 'TAMU'; direction: Direction },
): string {
  const id = newId()
  const at = nowIso()
  insertRow(db, 'kos_gate_events', {
    ...columns,
    id,
    user_id: session.userId,
    device_code: syncDeviceCode(db),
    at,
    created_at: at,
    updated_at: at,
  })
  return id
}

export function loadGateEvent(db: LocalDb, id: string): GateEvent {
  const event = findRow(db, 'kos_gate_events', id)
  if (!event || event.deleted_at) throw notFound('Catatan')
  return event
}

/** Whenever they were made. */
export const correctionsOf = (db: LocalDb, ids: readonly string[]) =>
  db.select<GateEvent>(
    `SELECT * FROM kos_gate_events
     WHERE fix_of IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL`,
    [JSON.stringify(ids)],
  )

/** Of the movements in a span of time. Looks through the corrections, which are few. */
export const correctionsBetween = (
  db: LocalDb,
  locationId: string,
  { start, end }: { start: string; end: string },
) =>
  db.select<GateEvent>(
    `SELECT f.* FROM kos_gate_events f CROSS JOIN kos_gate_events e ON e.id = f.fix_of
     WHERE f.fix_of > '' AND f.deleted_at IS NULL
       AND e.location_id = ? AND e.happened_at >= ? AND e.happened_at < ?`,
    [locationId, start, end],
  )

/** Events with all that corrects them, and what corrects the corrections. */
export const collectGateEventChain = (db: LocalDb, ids: readonly string[]): string[] =>
  db
    .select<{ id: string }>(
      `WITH RECURSIVE chain(id) AS (
         SELECT value FROM json_each(?)
         UNION SELECT e.id FROM chain JOIN kos_gate_events e ON e.fix_of = chain.id)
       SELECT id FROM chain ORDER BY id`,
      [JSON.stringify(ids)],
    )
    .map(({ id }) => id)
