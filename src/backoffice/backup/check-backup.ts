import { appContract } from '../../db/contract'
import type { SqliteConnection } from '../../db/local-db'
import { appIdentity } from '../../values/identity'

export type BackupCheck =
  | { ok: false; reason: string }
  | { ok: true; storeName: string | null; recordCount: number; salesCount: number }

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

/** Whether this app can go on with the file, and what is in it. Changes nothing. */
export function checkBackup({ db }: SqliteConnection): BackupCheck {
  const first = (sql: string) => db.selectValue(sql)
  const count = (table: string) => Number(first(`SELECT count(*) FROM ${table}`))
  try {
    const damage = first('PRAGMA integrity_check')
    if (damage !== 'ok') return refused(String(damage))
    const refusal = foreign(
      first("SELECT value FROM mobile_meta WHERE key = 'contract'"),
      first("SELECT value FROM mobile_meta WHERE key = 'app'"),
    )
    if (refusal) return refused(refusal)
    return {
      ok: true,
      storeName: (first('SELECT name FROM business_profile LIMIT 1') ?? null) as string | null,
      recordCount: count('kos_leases'),
      salesCount: count('sales'),
    }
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
