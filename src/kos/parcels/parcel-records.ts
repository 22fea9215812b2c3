import { nextEntryAt } from '../../db/entry-time'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, insertRow, requireRow } from '../../db/rows'
import type { Row, RowChanges } from '../../db/schema/tables'
import type { BindValue } from '../../db/table'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { notFound } from '../../values/app-error'
import type { JsonObject } from '../../values/json'
import { seesTenantNames } from '../rooms/room-listing'

type PackageRow = Row<'kos_packages'>

/** A parcel with the names that go with it. */
export interface PackageView {
  row: PackageRow
  unitCode: string | null
  receiverName: string | null
  handerName: string | null
  /** In full for who may see it; others read what the tenant is called. */
  tenantName: string | null
}

interface JoinedRow extends PackageRow {
  unit_code: string | null
  receiver_name: string | null
  hander_name: string | null
  customer_name: string | null
  nickname: string | null
}

/** The SQL texts by which the small index of waiting parcels is found. */
export const IS_WAITING = "p.deleted_at IS NULL AND p.status IN ('MENUNGGU', 'TERKUNCI')"

/** `where` is what stands in the SQL after "WHERE", with the parcel as `p`. */
export function packageViews(
  store: StoreService,
  where: string,
  parameters: readonly BindValue[] = [],
): PackageView[] {
  const seesNames = seesTenantNames(store)
  return store.db
    .select<JoinedRow>(
      `SELECT p.*, u.code AS unit_code, r.name AS receiver_name, h.name AS hander_name,
         c.name AS customer_name, t.nickname
       FROM kos_packages p
       LEFT JOIN kos_units u ON u.id = p.unit_id
       LEFT JOIN users r ON r.id = p.received_by
       LEFT JOIN users h ON h.id = p.handed_by
       LEFT JOIN customers c ON c.id = p.customer_id
       LEFT JOIN kos_tenant_profiles t ON t.customer_id = p.customer_id AND t.deleted_at IS NULL
       WHERE ${where}`,
      parameters,
    )
    .map((row) => ({
      row,
      unitCode: row.unit_code,
      receiverName: row.receiver_name,
      handerName: row.hander_name,
      tenantName: tenantNameOf(row, seesNames),
    }))
}

const tenantNameOf = ({ customer_name, nickname }: JoinedRow, seesNames: boolean) =>
  (seesNames ? customer_name : nickname || customer_name?.trim().split(' ')[0]) || null

export function loadPackage(store: StoreService, id: string): PackageView {
  const [parcel] = packageViews(store, 'p.id = ? AND p.deleted_at IS NULL', [id])
  if (!parcel) throw notFound('Paket')
  return parcel
}

/** Starts from the row as it is now, not as somebody read it before. */
export const updatePackageRow = (db: LocalDb, id: string, changes: RowChanges<'kos_packages'>) =>
  changeRow(db, 'kos_packages', requireRow(db, 'kos_packages', id, 'Paket'), changes)

export type PackageEvent =
  | 'MASUK'
  | 'UBAH_PENERIMA'
  | 'KODE_SALAH'
  | 'TERKUNCI'
  | 'BUKA_KUNCI'
  | 'DIAMBIL'
  | 'DIBUANG'
  | 'PENGINGAT'
  | 'KLAIM'
  | 'KLAIM_SELESAI'

/** The parcel's trail, which nobody can delete; in the transaction of what happened. Gives its id. */
export function addPackageLog(
  { db, session }: StoreService,
  packageId: string,
  event: PackageEvent,
  detail?: JsonObject,
  at?: string,
) {
  const row = newRow()
  insertRow(db, 'kos_package_logs', {
    ...row,
    package_id: packageId,
    event,
    detail_json: detail ? JSON.stringify(detail) : null,
    user_id: session.userId,
    device_code: syncDeviceCode(db),
    at: at ?? nextEntryAt(db, 'kos_package_logs', packageId),
  })
  return row.id
}
