import type { LocalDb } from '../../db/local-db'
import { requireRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { normalizePhone } from '../../values/account-rules'
import { AppError, notFound } from '../../values/app-error'
import { readJsonObject } from '../../values/json'
import { isKosManager } from '../gate/gate-rights'
import { gateConfig, kosGateText } from '../settings/gate-config'
import { jobRights } from '../staff-jobs/staff-jobs'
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
  return { row, now: guardianStatusNow(row, listGuardianRequests(db, row.occupant_id)) }
}

/** Those who count now first, and of these the oldest. */
export function listOccupantGuardians(db: LocalDb, occupantId: string): Guardian[] {
  const requests = listGuardianRequests(db, occupantId)
  return db
    .select<GuardianRow>(
      `SELECT * FROM kos_guardians WHERE occupant_id = ? AND deleted_at IS NULL
       ORDER BY created_at, id`,
      [occupantId],
    )
    .map((row) => ({ row, now: guardianStatusNow(row, requests) }))
    .sort((a, b) => guardianRank(a.now) - guardianRank(b.now))
}

/**
 * What the guardians of a tenant, and the tenant about them, did on their web pages, also under the
 * lease before a renewal.
 */
const listGuardianRequests = (db: LocalDb, occupantId: string) =>
  db.select<GuardianRequest>(
    `SELECT r.* FROM kos_guardians g JOIN kos_guardian_requests r ON r.guardian_id = g.id
     WHERE g.occupant_id = ? AND r.deleted_at IS NULL`,
    [occupantId],
  )

/** Whether a guardian of the tenant, who has not left for good, has that number. */
export function guardianPhoneTaken(db: LocalDb, occupantId: string, phone: string) {
  const number = normalizePhone(phone)
  return db
    .select<Pick<GuardianRow, 'phone'>>(
      `SELECT phone FROM kos_guardians WHERE occupant_id = ? AND deleted_at IS NULL
         AND status NOT IN ('DICABUT', 'DITOLAK', 'SELESAI')`,
      [occupantId],
    )
    .some((other) => normalizePhone(other.phone) === number)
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
