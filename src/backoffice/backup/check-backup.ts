import { appContract } from '../../db/contract'
import type { LocalDb, SqliteConnection } from '../../db/local-db'
import type { TableName } from '../../db/schema/tables'
import { appIdentity } from '../../values/identity'

export type BackupCheck =
  | { ok: false; reason: string }
  | {
      ok: true
      storeId: string | undefined
      storeName: string | null
      recordCount: number
      salesCount: number
    }

/** By the key that a file carries. */
const appNames: Record<string, string> = {
  laundry: 'Dravio Laundry',
  resto: 'Dravio Resto',
  pos: 'Dravio POS',
  carwash: 'Dravio Cuci Kendaraan',
  workshop: 'Dravio Bengkel',
  care: 'Dravio Care & Wellness',
  pet: 'Dravio Pet',
  jastip: 'Dravio Jastip',
  catering: 'Dravio Katering',
  kos: 'Dravio Kos',
}

const STORE_ID = 'SELECT id FROM business_profile ORDER BY created_at, id LIMIT 1'

export const storeId = (db: LocalDb) => db.selectOne<{ id: string }>(STORE_ID)?.id

/** Whether this app can go on with the file, and what is in it. Changes nothing. */
export const checkBackup = (connection: SqliteConnection) =>
  asReason(() => checkContent(connection))

/**
 * The same for a file that is to take the place of the store. Anybody may have changed it, so it is a
 * copy that is looked at: what would go on working in it is taken out first, and whoever opens it must
 * get in.
 */
export const checkForeign = (connection: SqliteConnection) =>
  asReason(() => {
    removeForeignWork(connection)
    const check = checkContent(connection)
    const missing = check.ok && whatIsMissing(connection)
    return missing ? refused(missing) : check
  })

/** A trigger can change any row that is written, and a view may never end. The app makes its own anew. */
function removeForeignWork({ db }: SqliteConnection) {
  const work = db.selectArrays(
    "SELECT type, name FROM sqlite_master WHERE type IN ('trigger', 'view')",
  )
  // With a view its triggers are gone, too.
  for (const [type, name] of work) {
    db.exec(`DROP ${type} IF EXISTS "${String(name).replaceAll('"', '""')}"`)
  }
  db.exec("DELETE FROM mobile_meta WHERE key = 'contract_digest'")
}

const needed = {
  'tidak ada data toko di dalamnya': 'SELECT 1 FROM business_profile',
  'tidak ada pemilik yang aktif di dalamnya': `SELECT 1 FROM users u JOIN roles r ON r.id = u.role_id
    WHERE r.system_role = 'OWNER' AND u.active = 1 AND u.deleted_at IS NULL`,
  'tidak ada gedung di dalamnya': 'SELECT 1 FROM locations WHERE deleted_at IS NULL',
}

const whatIsMissing = ({ db }: SqliteConnection) =>
  Object.entries(needed).find(([, sql]) => db.selectValue(`${sql} LIMIT 1`) === undefined)?.[0]

function checkContent({ db }: SqliteConnection): BackupCheck {
  const first = (sql: string) => db.selectValue(sql)
  const count = (table: TableName) => Number(first(`SELECT count(*) FROM ${table}`))
  const damage = first('PRAGMA integrity_check')
  if (damage !== 'ok') return refused(String(damage))
  const refusal = foreign(
    first("SELECT value FROM mobile_meta WHERE key = 'contract'"),
    first("SELECT value FROM mobile_meta WHERE key = 'app'"),
  )
  if (refusal) return refused(refusal)
  return {
    ok: true,
    storeId: first(STORE_ID) as string | undefined,
    storeName: (first('SELECT name FROM business_profile LIMIT 1') ?? null) as string | null,
    recordCount: count('kos_leases'),
    salesCount: count('sales'),
  }
}

function asReason(check: () => BackupCheck): BackupCheck {
  try {
    return check()
  } catch (error) {
    if (!(error instanceof Error && 'resultCode' in error)) throw error
    return refused(error.message.replace(/^.*sqlite3 result code \d+: /s, ''))
  }
}

const refused = (reason: string): BackupCheck => ({ ok: false, reason })

function foreign(version: unknown, storedApp: unknown) {
  const { application, version: ownVersion } = appContract()
  if (version === undefined) return `bukan backup aplikasi ${appIdentity.productName}`
  // The first edition didn't write whose file it is.
  const app = String(storedApp ?? 'laundry')
  if (app !== application) {
    return `ini backup aplikasi ${appNames[app] ?? app}, bukan ${appIdentity.productName}`
  }
  return String(version) > ownVersion
    ? 'backup dari versi aplikasi yang lebih baru — perbarui aplikasi dulu'
    : undefined
}
