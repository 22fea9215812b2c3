import { nowIso } from '../db/clock'
import { newId, withIdsFrom } from '../db/ids'
import type { LocalDb } from '../db/local-db'
import type { TableName } from '../db/schema/tables'
import { isObject } from '../values/json'
import { currentLocationId } from './locations'
import { syncDeviceCode } from './sync-settings'

/** A signed-in `StoreService`, or only a database when the app acts by itself. */
export interface Actor {
  db: LocalDb
  session?: { userId: string }
}

interface AuditExtras {
  before?: unknown
  note?: string | null
  /** A stable id makes the same action of two phones one row. */
  id?: string
  at?: string
}

/** Tells who did what, in the transaction of what it tells about. */
export function writeAudit(
  { db, session }: Actor,
  action: string,
  entity: string,
  entityId: string | null,
  after?: unknown,
  { before, note = null, id = ownId(), at = nowIso() }: AuditExtras = {},
) {
  if (!db.inTransaction) throw new Error(`Audit row ${action} outside of a transaction`)
  const json = (value: unknown) =>
    value === undefined || value === null
      ? null
      : JSON.stringify(holdsContacts.has(entity) ? maskContactFields(value) : value)
  db.execute(
    `INSERT OR IGNORE INTO audit_logs (id, at, user_id, action, entity, entity_id, before_json,
      after_json, note, location_id, device_code) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    [
      id,
      at,
      session?.userId ?? null,
      action,
      entity,
      entityId,
      json(before),
      json(after),
      note,
      ...db.remember('audit place', () => [currentLocationId(db) ?? null, syncDeviceCode(db)]),
    ],
  )
}

/** Whatever two phones did together, each tells of itself. */
const ownId = () => withIdsFrom(null, newId)

const holdsContacts: ReadonlySet<string> = new Set<TableName>(['customers', 'users'])

export function maskContactFields(value: unknown): unknown {
  if (!isObject(value)) return value
  const masked = { ...value }
  if (typeof value.phone === 'string') masked.phone = maskPhone(value.phone)
  if (typeof value.email === 'string' && value.email) masked.email = '•••'
  return masked
}

/** "0812-3456-7890" → "0812•••••••890" */
export function maskPhone(phone: string) {
  const text = phone.trim()
  return text.length < 8
    ? '•'.repeat(text.length)
    : text.slice(0, 4) + '•'.repeat(text.length - 7) + text.slice(-3)
}
