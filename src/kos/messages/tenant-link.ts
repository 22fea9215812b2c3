import type { LocalDb } from '../../db/local-db'
import { readSettingObject } from '../../store/settings'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { isText } from '../../values/json'
import { jobRights } from '../staff-jobs/staff-jobs'

/** The web page of whoever holds a contract; null: none, or not for this person. */
export const leaseTenantLink = (store: StoreService, leaseId: string) =>
  tenantLinkUrl(store, holderTrackCode(store.db, leaseId))

/** Whether what is stored here can be read on that page, whoever asks. */
export const hasTenantPage = (db: LocalDb, leaseId: string) =>
  !tenantLinkSyncNote(db) && personalPageUrl(db, holderTrackCode(db, leaseId)) !== null

const holderTrackCode = (db: LocalDb, leaseId: string) =>
  db.selectOne<{ track_code: string | null }>(
    `SELECT track_code FROM kos_lease_occupants
     WHERE lease_id = ? AND role = 'PENANGGUNG' AND deleted_at IS NULL
     ORDER BY created_at, id LIMIT 1`,
    [leaseId],
  )?.track_code

export const tenantLinkUrl = (store: StoreService, trackCode: string | null | undefined) =>
  seesTenantLinks(store) ? personalPageUrl(store.db, trackCode) : null

/** The page shows the codes of a tenant's parcels to whoever opens it. */
export const seesTenantLinks = (store: StoreService) => jobRights(store)?.tenantLinks !== false

/** Of a tenant or a guardian. */
export function personalPageUrl(db: LocalDb, trackCode: string | null | undefined): string | null {
  const base = tenantLinkBase(db)
  return base && trackCode ? `${base}/c/${trackCode}` : null
}

/** What keeps the tenants' pages from showing what is stored here; null: nothing does. */
export const tenantLinkSyncNote = (db: LocalDb) =>
  loadSyncSettings(db).enabled ? null : 'Nyalakan sinkron dulu supaya tautan penghuni aktif.'

/** Comes from the cloud; until then there are no links. */
function tenantLinkBase(db: LocalDb) {
  const { baseUrl } = readSettingObject(db, 'serviceOrders.track')
  return isText(baseUrl) ? baseUrl.replace(/\/+$/, '') : ''
}
