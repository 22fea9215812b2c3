import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { addDays, type Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { ENDS_SOON_DAYS } from '../tenancies/ends-soon'
import { OPEN, RUNNING } from '../tenancies/lease-statuses'
import { hasRoom } from '../tenancies/who-lives-there'
import { loadKosUnit } from './room-records'
import { type HandSetStatus, isClosed, type RoomStatus } from './room-uses'
import type { KosUnit } from './rooms'

export const unitStatusLabel = (status: string) =>
  moduleCatalog.kos.unitStatuses.find(({ code }) => code === status)?.label ?? status

/** What the status needs to know of a lease that occupies its room. */
export interface LeaseSpan {
  status: string
  startOn: Day | null
  /** null: a next lease of the same tenant runs on. */
  endOn: Day | null
  moveOutOn: Day | null
}

const leaseSpan = `l.status, l.start_on AS startOn, l.move_out_on AS moveOutOn,
  CASE WHEN EXISTS (SELECT 1 FROM kos_leases next WHERE next.prev_lease_id = l.id
      AND next.deleted_at IS NULL AND next.status IN ${RUNNING})
    THEN NULL ELSE l.end_on END AS endOn`

/** Without those after whom somebody else has moved in. */
export const openLeaseSpansOfUnit = (db: LocalDb, unitId: string, today: Day) =>
  db.select<LeaseSpan>(
    `SELECT ${leaseSpan} FROM kos_leases l WHERE l.unit_id = ?2 AND ${hasRoom('?1')}`,
    [today, unitId],
  )

export function unitStatusOf(stored: string | null, leases: LeaseSpan[], today: Day): RoomStatus {
  // Only a room without an open lease is put out of use: somebody has moved in on another phone.
  const isUsedAgain = stored === 'NONAKTIF' && leases.length > 0
  if (isClosed(stored) && !isUsedAgain) return stored
  const soon = addDays(today, ENDS_SOON_DAYS)
  const started = leases.filter(
    ({ status, startOn }) => status !== 'DIPESAN' && !(startOn && startOn > today),
  )
  const isEnding = ({ status, endOn, moveOutOn }: LeaseSpan) => {
    const end = moveOutOn ?? endOn
    return status === 'AKAN_KELUAR' || (end !== null && end <= soon)
  }
  if (started.length > 0) return started.every(isEnding) ? 'AKAN_KOSONG' : 'TERISI'
  return leases.length > 0 ? 'DIPESAN' : 'KOSONG'
}

/** Belongs in every transaction that changes a lease of the room. */
export function refreshUnitStatus(db: LocalDb, unitId: string, today = businessToday(db)) {
  const unit = findRow(db, 'kos_units', unitId)
  if (!unit) return
  const status = unitStatusOf(unit.status, openLeaseSpansOfUnit(db, unitId, today), today)
  changeRow(db, 'kos_units', unit, { status })
}

/** The statuses that follow from the day alone, as leases begin and come to their end. */
export function refreshUnitStatuses(db: LocalDb, today = businessToday(db)) {
  bringBackUnits(db)
  const spans = db.select<LeaseSpan & { unitId: string }>(
    `SELECT u.id AS unitId, ${leaseSpan} FROM kos_units u JOIN kos_leases l ON l.unit_id = u.id
     WHERE u.deleted_at IS NULL AND ${hasRoom('?1')}`,
    [today],
  )
  const leases = groupBy(spans, ({ unitId }) => unitId)
  // A room without a lease is empty: the others are those whose status can be another one.
  const changed = db
    .select<{ id: string; status: string }>(
      `SELECT id, status FROM kos_units WHERE deleted_at IS NULL
         AND (status <> 'KOSONG' OR id IN (SELECT value FROM json_each(?)))`,
      [JSON.stringify([...leases.keys()])],
    )
    .filter(({ id, status }) => unitStatusOf(status, leases.get(id) ?? [], today) !== status)
  if (changed.length === 0) return
  db.transaction(() => {
    for (const { id } of changed) refreshUnitStatus(db, id, today)
  })
}

/**
 * Only a room that never had a lease can be removed: while it was, somebody moved in on another phone.
 */
function bringBackUnits(db: LocalDb) {
  const units = db.select<KosUnit>(
    `SELECT * FROM kos_units u WHERE deleted_at IS NOT NULL AND EXISTS (
       SELECT 1 FROM kos_leases WHERE unit_id = u.id AND deleted_at IS NULL)`,
  )
  for (const unit of units) changeRow(db, 'kos_units', unit, { deleted_at: null })
}

/** Without a status the room is used again, and its leases say how. */
export function setUnitStatus(store: StoreService, unitId: string, status: HandSetStatus | null) {
  const { db } = store
  store.requirePermission('services.operate')
  if (status !== null && !isClosed(status)) {
    throw new AppError('INVALID', 'Status kamar tidak dikenal')
  }
  db.transaction(() => {
    const unit = loadKosUnit(db, unitId)
    if (status === 'NONAKTIF' || unit.status === 'NONAKTIF') {
      store.requirePermission('settings.manage')
    }
    // Also who has left and isn't settled yet.
    if (status === 'NONAKTIF' && hasOpenLease(db, unitId)) {
      throw new AppError('INVALID', `Kamar ${unit.code} masih punya kontrak berjalan`)
    }
    const today = businessToday(db)
    const next = status ?? unitStatusOf(null, openLeaseSpansOfUnit(db, unitId, today), today)
    if (changeRow(db, 'kos_units', unit, { status: next })) {
      writeAudit(
        store,
        'KOS_UNIT_STATUS',
        'kos_units',
        unitId,
        { status: next },
        { before: { status: unit.status } },
      )
    }
  })
}

const hasOpenLease = (db: LocalDb, unitId: string) =>
  db.selectOne(
    `SELECT 1 FROM kos_leases
     WHERE unit_id = ? AND deleted_at IS NULL AND status IN ${OPEN}`,
    [unitId],
  ) !== undefined
