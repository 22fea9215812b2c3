import type { LocalDb } from '../../db/local-db'
import { readSettingObject } from '../../store/settings'
import { loadSyncSettings } from '../../store/sync-settings'
import { isText } from '../../values/json'

/** The web page of whoever holds a contract; null: none. */
export function leaseTenantLink(db: LocalDb, leaseId: string): string | null {
  const holder = db.selectOne<{ track_code: string | null }>(
    `SELECT track_code FROM kos_lease_occupants
     WHERE lease_id = ? AND role = 'PENANGGUNG' AND deleted_at IS NULL
     ORDER BY created_at, id LIMIT 1`,
    [leaseId],
  )
  return tenantLinkUrl(db, holder?.track_code)
}

export function tenantLinkUrl(db: LocalDb, trackCode: string | null | undefined): string | null {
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
