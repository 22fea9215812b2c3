/*
 * Keeps one record in the phone's local metadata of who took the gate duty and since when, and
 * works out from it what the next guard has to know. The summary reads that record, counts the
 * movements entered by that user since then, and adds open tasks and guests inside; the handover
 * sentence is filled from the result. Accepting a duty replaces the record, so the summary of the
 * old one has to be taken first.
 */
import { isoUtc, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { HOUR } from '../../store/periodic-work'
import type { StoreService } from '../../store/store-service'
import { isText, readJsonObject } from '../../values/json'
import { requireGateWork } from '../gate/gate-rights'
import { gateGuestsInside } from '../gate/gate-visitors'
import {
  gateConfig,
  gatePostLocationId,
  isGateGuestsEnabled,
  kosGateTextFilled,
} from '../settings/gate-config'

/** Who keeps the gate with this phone, and since when. */
export interface GateDuty {
  userId: string
  since: string
  /** undefined: the person is not known any more. */
  name: string | undefined
}

const dutyKey = 'kos_gate_duty'

/**
 * A record with a userId that is not text, or a since that Date.parse cannot read, counts as no
 * duty. A user whose row is gone still has a duty, just without a name.
 */
export function readGateDuty(db: LocalDb): GateDuty | undefined {
  const { userId, since } = readJsonObject(db.readMeta(dutyKey), `mobile_meta.${dutyKey}`)
  if (!isText(userId) || !isText(since) || Number.isNaN(Date.parse(since))) return undefined
  return { userId, since, name: findRow(db, 'users', userId)?.name }
}

/** What the next guard has to know of the last one's duty. */
export interface GateDutySummary {
  /**
   * undefined both when nobody has taken the duty and when that user is gone; the handover
   * sentence is left out in either case.
   */
  name: string | undefined
  keluar: number
  masuk: number
  openTasks: number
  guestsInside: number
}

export function gateDutySummary(
  store: StoreService,
  locationId = gatePostLocationId(store.db),
): GateDutySummary {
  const { db } = store
  const duty = readGateDuty(db)
  if (!duty) return { name: undefined, keluar: 0, masuk: 0, openTasks: 0, guestsInside: 0 }
  return {
    name: duty.name,
    ...recordedBy(db, duty, locationId),
    openTasks: countOpenTasks(db, locationId),
    guestsInside: isGateGuestsEnabled(db, locationId)
      ? gateGuestsInside(store, locationId).length
      : 0,
  }
}

/**
 * Open tasks of the whole location, no matter in whose duty they came up.
 */
const countOpenTasks = (db: LocalDb, locationId: string) =>
  db.selectOne<{ n: number }>(
    `SELECT count(*) AS n FROM kos_guard_tasks
     WHERE location_id = ? AND status IN ('BARU', 'DIKERJAKAN') AND deleted_at IS NULL`,
    [locationId],
  )?.n ?? 0

/** What was entered afterwards may have happened before the duty began. */
function recordedBy(db: LocalDb, { userId, since }: GateDuty, locationId: string) {
  // `at` must lie within the duty, but happened_at may be up to lateMaxHours older. If that limit
  // were 2 hours, a duty since 20:00 would count a passage of 18:30 that was entered at 20:10.
  const earliest = isoUtc(new Date(Date.parse(since) - gateConfig.limits.lateMaxHours * HOUR))
  // Corrections are rows of their own with fix_of set and are not counted. A BATAL correction
  // takes its entry out of the count; with another kind the entry still counts under the direction
  // in its own row.
  const counts = db.select<{ direction: string; n: number }>(
    `SELECT direction, count(*) AS n FROM kos_gate_events e
     WHERE location_id = ? AND happened_at >= ? AND at >= ? AND user_id = ?
       AND subject = 'PENGHUNI' AND fix_of IS NULL AND deleted_at IS NULL AND NOT EXISTS (
         SELECT 1 FROM kos_gate_events f
         WHERE f.fix_of = e.id AND f.fix_kind = 'BATAL' AND f.deleted_at IS NULL)
     GROUP BY direction`,
    [locationId, earliest, since, userId],
  )
  // A direction without entries has no row in the grouped result, hence the 0.
  const countOf = (wanted: string) => counts.find(({ direction }) => direction === wanted)?.n ?? 0
  return { keluar: countOf('KELUAR'), masuk: countOf('MASUK') }
}

/** "Jaga Budi: 12 keluar, 9 masuk, …"; undefined when nobody known has taken the duty. */
export const gateHandoverText = (summary: GateDutySummary) =>
  summary.name &&
  kosGateTextFilled('handover', {
    nama_lama: summary.name,
    k: summary.keluar,
    m: summary.masuk,
    t: summary.openTasks,
    g: summary.guestsInside,
  })

/** What a guard is told who is about to leave. */
export const gateHandover = (store: StoreService) =>
  gateHandoverText(gateDutySummary(store)) ?? 'Belum ada petugas yang menerima jaga di HP ini.'

export function acceptGateDuty(store: StoreService) {
  const { db, session } = store
  const locationId = gatePostLocationId(db)
  requireGateWork(store, locationId)
  // The new duty and its audit row stand or fall together: if either write fails, the previous
  // guard still has the duty.
  db.transaction(() => {
    // Must run before writeMeta. Afterwards the summary would count for the new guard from this
    // very moment, and the audit would lose what the last one left.
    const { name, ...counts } = gateDutySummary(store, locationId)
    db.writeMeta(dutyKey, JSON.stringify({ userId: session.userId, since: nowIso() }))
    writeAudit(store, 'KOS_GATE_DUTY', 'kos_gate_events', locationId, {
      from: name ?? null,
      ...counts,
    })
  })
}
