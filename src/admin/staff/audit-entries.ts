/*
 * Reads the audit log for people with the audit.view permission and turns its rows into titles and
 * details to show. The period, the reader's location scope and the chosen filters all become
 * conditions of one query, and label tables then translate the stored codes. The choices for the
 * filters are narrowed by the same location scope, so they offer no location whose entries the
 * reader can't see.
 */
import { appClock, isoUtc } from '../../db/clock'
import type { Row } from '../../db/schema/tables'
import { listLocations } from '../../store/locations'
import { userLocationScope } from '../../store/session'
import type { StoreService } from '../../store/store-service'
import { dayTimeText } from '../../values/days'
import { isText } from '../../values/json'
import { withinReach } from './staff-grants'

/**
 * The limit applies after the filters, so a narrower filter can reach entries that a wide one cuts
 * off.
 */
const MOST_ENTRIES = 300

export interface AuditFilter {
  /** 1 is today. */
  days: number
  /**
   * An empty id leaves its condition out of the query; the same goes for locationId.
   */
  userId: string
  locationId: string
  loginsOnly: boolean
}

/**
 * Who did what, newest first, as far as the reader's locations go. What was done while a clock was
 * ahead is shown, too: otherwise setting it would hide a deed.
 */
export function auditEntries(store: StoreService, filter: AuditFilter) {
  store.requirePermission('audit.view')
  const now = appClock()
  // Midnight in local time, since entries go by the phone's days. With 7 days on 10 March this is
  // 10 - 7 + 1 = 4 March; a day of 0 or less rolls back into the month before.
  const from = new Date(now.getFullYear(), now.getMonth(), now.getDate() - filter.days + 1)
  // Without a scope the condition is left out. With one, entries that have no location drop out
  // too, because NULL is never IN a list.
  const reach = userLocationScope(store.db, store.session.userId)
  // Each condition brings its own placeholder, and the values of absent ones are filtered out, so
  // the array must keep the order of the conditions: start, scope, user, location. There is no
  // upper bound on the time.
  return store.db
    .select<Row<'audit_logs'> & { user_name: string | null; location_name: string | null }>(
      `SELECT a.*, u.name AS user_name, l.name AS location_name FROM audit_logs a
       LEFT JOIN users u ON u.id = a.user_id LEFT JOIN locations l ON l.id = a.location_id
       WHERE a.at >= ?
        ${reach ? 'AND a.location_id IN (SELECT value FROM json_each(?))' : ''}
        ${filter.userId ? 'AND a.user_id = ?' : ''}
        ${filter.locationId ? 'AND a.location_id = ?' : ''}
        ${filter.loginsOnly ? "AND a.action IN ('LOGIN', 'LOGOUT', 'LOCK', 'UNLOCK')" : ''}
       ORDER BY a.at DESC, a.id DESC LIMIT ${MOST_ENTRIES}`,
      [isoUtc(from), reach && JSON.stringify(reach), filter.userId, filter.locationId].filter(
        isText,
      ),
    )
    .map((row) => ({
      id: row.id,
      title: `${actionLabels[row.action] ?? row.action} · ${entityLabels[row.entity] ?? row.entity}`,
      details: [
        dayTimeText(row.at),
        row.user_name ?? 'Sistem',
        row.location_name,
        row.device_code,
        row.note,
      ]
        .filter(isText)
        .join(' · '),
      isSensitive: isSensitive(row),
    }))
}

/** By whom and where the entries can be filtered; one location is no choice. */
export function auditFilterChoices(store: StoreService) {
  store.requirePermission('audit.view')
  const reach = userLocationScope(store.db, store.session.userId)
  const locations = listLocations(store.db)
    .filter(({ id }) => withinReach(reach, [id]))
    .map(({ id, name }) => ({ value: id, label: name }))
  // Only deleted people are left out. Someone inactive can still be chosen, as their earlier
  // entries remain.
  return {
    staff: store.db.select<{ value: string; label: string }>(
      'SELECT id AS value, name AS label FROM users WHERE deleted_at IS NULL ORDER BY name COLLATE NOCASE, id',
    ),
    locations: locations.length > 1 ? locations : [],
  }
}

/** What an owner looks for first when something is wrong. */
const isSensitive = ({ action, entity }: Pick<Row<'audit_logs'>, 'action' | 'entity'>) =>
  sensitiveActions.has(action) ||
  entity === 'roles' ||
  (entity === 'users' && action !== 'LOGIN' && action !== 'LOGOUT')

/**
 * These count whatever the entity is. Changes to roles and users are caught by their entity in
 * isSensitive, so CHANGE_PIN on a user is marked without being listed here.
 */
const sensitiveActions = new Set([
  'VOID',
  'REFUND',
  'CANCEL',
  'DELETE',
  'UPDATE_RESET_PIN',
  'DEACTIVATE',
  'ARCHIVE',
  'PRICE_CHANGE',
  'APPROVE',
  'REJECT',
])

/**
 * An action missing here is shown by its code, so a new one still appears in the log before it has
 * a label.
 */
const actionLabels: Record<string, string> = {
  LOGIN: 'Masuk',
  LOGOUT: 'Keluar',
  LOCK: 'Kunci layar',
  UNLOCK: 'Buka kunci',
  CREATE: 'Tambah',
  UPDATE: 'Ubah',
  UPDATE_RESET_PIN: 'Ubah & ganti PIN',
  DELETE: 'Hapus',
  CANCEL: 'Batal',
  VOID: 'Void',
  REFUND: 'Retur',
  APPROVE: 'Setujui',
  REJECT: 'Tolak',
  ACTIVATE: 'Aktifkan',
  DEACTIVATE: 'Nonaktifkan',
  OPEN: 'Buka shift',
  CLOSE: 'Tutup shift',
  KOS_CASH_HANDOVER: 'Setor tunai',
  ADJUST: 'Koreksi',
  PRICE_CHANGE: 'Ubah harga',
  CHANGE_PIN: 'Ganti PIN sendiri',
  TOPUP: 'Top up saldo',
  PAY: 'Bayar',
  ARCHIVE: 'Arsipkan',
  RESTORE: 'Pulihkan',
  MANAGE_OUTLET: 'Kelola outlet',
}

/**
 * Keyed by the entity stored with the entry, with the same fallback to the code.
 */
const entityLabels: Record<string, string> = {
  users: 'Staf',
  roles: 'Peran',
  locations: 'Outlet',
  sales: 'Transaksi',
  refunds: 'Retur',
  shifts: 'Shift',
  service_orders: 'Order',
  customers: 'Pelanggan',
  items: 'Barang / layanan',
  item_variants: 'Harga',
  expenses: 'Pengeluaran',
  settings: 'Pengaturan',
  approval_requests: 'Persetujuan',
  customer_credits: 'Saldo pelanggan',
  laundry_packages: 'Paket',
  storefronts: 'Halaman toko',
  auth: 'Masuk / keluar',
}
