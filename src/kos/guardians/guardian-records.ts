import type { LocalDb } from '../../db/local-db'
import { requireRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { normalizePhone } from '../../values/account-rules'
import { AppError, notFound } from '../../values/app-error'
import { readJsonObject } from '../../values/json'
import { isKosManager } from '../gate/gate-rights'
import { gateConfig, kosGateText } from '../settings/gate-config'
import { jobRights } from '../staff-jobs/staff-jobs'
import { sameInTenancy } from '../tenancies/same-tenancy'
import {
  type GuardianRequest,
  type GuardianRow,
  type GuardianStatus,
  guardianRank,
  guardianStatusNow,
} from './guardian-status'

export interface Guardian {
  row: GuardianRow
  now: GuardianStatus
}

/** Guards at the gate see the guardians of a tenant, but not their numbers. */
export const canWorkGuardians = (store: StoreService) =>
  isKosManager(store) ||
  (store.hasPermission('services.operate') && jobRights(store)?.guardians === true)

export function requireGuardianWork(store: StoreService) {
  if (!canWorkGuardians(store)) throw new AppError('FORBIDDEN', kosGateText('waliNoSatpam'))
}

export function loadGuardian(db: LocalDb, id: string): Guardian {
  const row = requireRow(db, 'kos_guardians', id, 'Wali')
  return { row, now: guardianStatusNow(row, requestsAbout(db, [id])) }
}

/**
 * Those who count now first, and of these the oldest. After a renewal they may still stand with the
 * lease before.
 */
export function listOccupantGuardians(db: LocalDb, occupantId: string): Guardian[] {
  const rows = guardianRows(db, sameTenant(db, occupantId))
  const requests = requestsAbout(
    db,
    rows.map(({ id }) => id),
  )
  return rows
    .map((row) => ({ row, now: guardianStatusNow(row, requests) }))
    .sort((a, b) => guardianRank(a.now) - guardianRank(b.now))
}

/** The tenant in all leases that renew one another; the lease itself may not have arrived yet. */
const sameTenant = (db: LocalDb, occupantId: string) => [
  occupantId,
  ...sameInTenancy(db, 'kos_lease_occupants', [occupantId], '').get(occupantId)!,
]

const guardianRows = (db: LocalDb, occupantIds: readonly string[]) =>
  db.select<GuardianRow>(
    `SELECT * FROM kos_guardians
     WHERE occupant_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
     ORDER BY created_at, id`,
    [JSON.stringify(occupantIds)],
  )

/** What these guardians, and the tenant about them, did on their web pages. */
const requestsAbout = (db: LocalDb, guardianIds: readonly string[]) =>
  db.select<GuardianRequest>(
    `SELECT * FROM kos_guardian_requests
     WHERE guardian_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL`,
    [JSON.stringify(guardianIds)],
  )

/** Whether a guardian of the tenant, who has not left for good, has that number. */
export const guardianPhoneTaken = (db: LocalDb, occupantId: string, phone: string) =>
  guardianWithPhone(db, sameTenant(db, occupantId), phone) !== undefined

const gone: readonly string[] = ['DICABUT', 'DITOLAK', 'SELESAI']

export function guardianWithPhone(
  db: LocalDb,
  occupantIds: readonly string[],
  phone: string | null,
) {
  const number = normalizePhone(phone)
  return guardianRows(db, occupantIds).find(
    (other) => !gone.includes(other.status) && normalizePhone(other.phone) === number,
  )
}

/** `exceptId` is about to become one. */
export function refuseMoreActiveGuardians(db: LocalDb, occupantId: string, exceptId?: string) {
  const active = listOccupantGuardians(db, occupantId).filter(
    ({ row, now }) => now.status === 'AKTIF' && row.id !== exceptId,
  )
  if (active.length >= gateConfig.limits.maxActiveGuardians) {
    throw new AppError('INVALID', kosGateText('waliMax'))
  }
}

/** What a guardian may see of the gate book. */
export interface GuardianScope {
  times: boolean
  /** Also while the tenant is away home. */
  away: boolean
  vehicle: boolean
}

export function guardianScope({ scope_json }: Pick<GuardianRow, 'scope_json'>): GuardianScope {
  const stored = readJsonObject(scope_json, 'kos_guardians.scope_json')
  const choices = Object.entries(stored).filter(([, value]) => typeof value === 'boolean')
  return { ...gateConfig.guardianScopeDefault, ...Object.fromEntries(choices) }
}

export interface WatchedTenant {
  id: string
  customerId: string
  leaseId: string
  /** Whole, as in the contract. */
  name: string
  /** "Sari" */
  firstName: string
  nickname: string | null
}

/** Whom a guardian watches over. */
export function loadOccupant(db: LocalDb, occupantId: string): WatchedTenant {
  const occupant = db.selectOne<Omit<WatchedTenant, 'firstName'>>(
    `SELECT o.id, o.customer_id AS customerId, o.lease_id AS leaseId,
       iif(trim(c.name) > '', c.name, 'Penghuni') AS name, nullif(trim(p.nickname), '') AS nickname
     FROM kos_lease_occupants o LEFT JOIN customers c ON c.id = o.customer_id
     LEFT JOIN kos_tenant_profiles p ON p.customer_id = o.customer_id AND p.deleted_at IS NULL
     WHERE o.id = ? AND o.deleted_at IS NULL`,
    [occupantId],
  )
  if (!occupant) throw notFound('Penghuni')
  return { ...occupant, firstName: occupant.name.trim().split(/\s+/)[0] as string }
}
