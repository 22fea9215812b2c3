import {
  allMergedCustomerIds,
  resolveMergedCustomerId,
} from '../../backoffice/customers/merged-customers'
import { walkInCustomer } from '../../backoffice/customers/walk-in-customer'
import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { deleteByIds, requireRow } from '../../db/rows'
import { erasedTenant } from '../../db/schema/erased'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { normalizePhone } from '../../values/account-rules'
import { AppError, notFound } from '../../values/app-error'
import { isText, readJsonObject } from '../../values/json'
import { deleteIdentityRows } from '../identity/delete-identity-docs'
import { kosPhotoPath } from '../photos/kos-photos'
import { eraseTenantGateAndGuardians } from './erase-gate-records'
import { checkTenantErasable } from './erase-refusal'
import { eraseIn, erasePersonalColumns, type TenantRecords, tenantRecords } from './erase-rows'

const SHORTEST_REASON = 3

export const mayErase = ({ session }: StoreService) =>
  session.systemRole === 'OWNER' || session.systemRole === 'ADMIN'

/**
 * Forgets who somebody was who has left and owes nothing; leases, bills and money stay. It can't be
 * undone.
 */
export async function eraseTenant(store: StoreService, customerId: string, reason: string) {
  const { db } = store
  if (!mayErase(store)) {
    throw new AppError('FORBIDDEN', 'Hanya Pemilik yang bisa menghapus data penghuni')
  }
  store.requirePermission('customers.manage')
  const note = reason.trim()
  if (note.length < SHORTEST_REASON) {
    throw new AppError('INVALID', 'Tulis alasan penghapusan').at('reason')
  }
  const files = db.transaction(() => {
    const id = resolveMergedCustomerId(db, customerId)
    requireRow(db, 'customers', id, 'Penghuni')
    if (id === walkInCustomer.id) throw notFound('Penghuni')
    const refusal = checkTenantErasable(store, id)
    if (refusal) throw new AppError('INVALID', refusal)
    const cards = eraseIdentity(store, id)
    const photos = eraseTenantRecords(db, tenantRecords(db, id))
    writeAudit(store, 'ERASE', 'customers', id, null, { note })
    return [...cards, ...photos]
  })
  // Each is tried, also when another can't be removed.
  await Promise.all(files.map((path) => store.phone.files.remove(path)))
}

/**
 * Gives the files that have to go after the commit. Writes nothing that is erased already: it runs
 * again when something comes back from another phone.
 */
export function eraseTenantRecords(db: LocalDb, tenant: TenantRecords): string[] {
  const now = nowIso()
  // First what is found by a name or number that won't be there any more.
  eraseMessages(db, tenant)
  erasePersonalColumns(db, tenant, now)
  const photos = erasePhotos(db, tenant, now)
  eraseTenantGateAndGuardians(db, tenant, now)
  return photos
}

/** Who may not touch identity cards can't erase somebody who has one. */
function eraseIdentity(store: StoreService, customerId: string): string[] {
  const isStored = store.db.selectOne(
    'SELECT 1 FROM kos_identity_docs WHERE customer_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(allMergedCustomerIds(store.db, customerId))],
  )
  const docs = isStored ? deleteIdentityRows(store, customerId) : []
  return docs.flatMap(({ photo_file_enc }) => photo_file_enc ?? [])
}

/** Texts that went to the tenant begin with their name. */
function eraseMessages(db: LocalDb, { people, heldLeases }: TenantRecords) {
  const persons = db.select<Pick<Row<'customers'>, 'name' | 'phone'>>(
    'SELECT name, phone FROM customers WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(people)],
  )
  const numbers = new Set(persons.map(({ phone }) => normalizePhone(phone)).filter(Boolean))
  const queued = db.select<{ id: string; to: string }>('SELECT id, "to" FROM outgoing_messages')
  deleteByIds(
    db,
    'outgoing_messages',
    queued.filter(({ to }) => numbers.has(normalizePhone(to))).map(({ id }) => id),
  )

  const withoutName = (text: string) =>
    persons.reduce((left, { name }) => (name ? left.replaceAll(name, erasedTenant) : left), text)
  eraseIn(db, 'kos_moveouts', 'lease_id', heldLeases, ({ lines_json }) => {
    const lines = readJsonObject(lines_json, 'kos_moveouts.lines_json')
    const { sentence } = lines
    if (!isText(sentence)) return {}
    return { lines_json: JSON.stringify({ ...lines, sentence: withoutName(sentence) }) }
  })
}

/**
 * Pictures of the room as they lived in it, of what they signed, also on paper long ago, and of their
 * parcels.
 */
function erasePhotos(db: LocalDb, { people, heldLeases, leases }: TenantRecords, now: string) {
  const [person, held, lived] = [people, heldLeases, leases].map((ids) => JSON.stringify(ids))
  const photos = db.select<{ id: string }>(
    `SELECT id FROM kos_photos WHERE deleted_at IS NULL AND (
       (owner_type = 'INSPECTION_ITEM' AND owner_id IN (
         SELECT item.id FROM kos_inspections i
         JOIN kos_inspection_items item ON item.inspection_id = i.id
         WHERE i.lease_id IN (SELECT value FROM json_each(?1))))
       OR (owner_type IN ('SIGNATURE', 'HITUNG_KELUAR') AND owner_id IN (
         SELECT id FROM kos_lease_agreements
         WHERE lease_id IN (SELECT value FROM json_each(?1))))
       OR (owner_type = 'LEASE_DOC' AND owner_id IN (SELECT value FROM json_each(?2)))
       OR (owner_type = 'PACKAGE' AND owner_id IN (
         SELECT id FROM kos_packages WHERE customer_id IN (SELECT value FROM json_each(?3)))))`,
    [lived!, held!, person!],
  )
  const ids = photos.map(({ id }) => id)
  eraseIn(db, 'kos_photos', 'id', ids, () => ({ deleted_at: now }))
  return ids.map(kosPhotoPath)
}
