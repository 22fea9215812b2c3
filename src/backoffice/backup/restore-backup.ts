import { nowIso } from '../../db/clock'
import { type LocalDb, openLocalDb } from '../../db/local-db'
import type { Phone } from '../../platform/phone'
import { makeLive, otherDatabase, REPLACED_AT } from '../../store/live-database'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { hasQueuedRows } from '../../sync/outbox'
import { AppError } from '../../values/app-error'
import { openBackup } from './backup-files'
import { carryOver } from './carry-over'
import { type BackupCheck, checkForeign, storeId } from './check-backup'
import { checkInThread, whenFree } from './copy-thread'
import { isDamaged, isDataDamaged, unlessDamaged } from './damage'
import { makeBackup } from './make-backup'

/** One of the copies on this phone, by name, or a file that was picked. */
export type BackupSource = string | Blob

type Storage = Pick<Phone, 'databases' | 'files'>

async function contentOf(
  { phone }: { phone: Pick<Phone, 'files'> },
  source: BackupSource,
): Promise<Blob> {
  const file = typeof source === 'string' ? await openBackup(phone.files, source) : source
  if (!file) throw new AppError('NOT_FOUND', 'File backup tidak ditemukan')
  return file
}

function requireSound(check: BackupCheck) {
  if (check.ok) return check
  throw new AppError('RESTORE_INVALID', `Backup tidak bisa dipulihkan: ${check.reason}`)
}

/** Says what would take the place of the data on this phone; nothing changes yet. */
export async function restoreQuestion(store: StoreService, source: BackupSource) {
  store.requirePermission('backup.manage')
  const file = await contentOf(store, source)
  const check = await whenFree(() => checkInThread(store.phone, file))
  const copy = requireSound(check)
  const hasDamage = isDamaged(store.db)
  const kept = hasDamage
    ? 'Data yang rusak tetap disimpan.'
    : 'Data sekarang disimpan dulu sebagai backup "sebelum-pulihkan".'
  const staysInSync =
    !hasDamage && loadSyncSettings(store.db).enabled && copy.storeId === storeId(store.db)
  const lost = hasDamage ? ' Yang dicatat sesudah backup itu perlu dicatat lagi.' : ''
  return `${copy.storeName ?? '-'} · ${copy.recordCount} kontrak · ${copy.salesCount} transaksi.

Data di HP ini akan DIGANTI isi backup. ${kept} Aplikasi akan ditutup; buka lagi setelahnya.${
    staysInSync ? '' : ' Bila memakai sinkronisasi, nyalakan lagi sesudahnya.'
  }${lost}

${staysInSync ? whatComesBack(store.db) : 'Sesudahnya masuk dengan PIN dari backup itu.'}`
}

/** With all else come the PINs of now. */
const whatComesBack = (db: LocalDb) =>
  `Sinkron aktif: yang dicatat sesudah backup kembali lagi dari server${
    hasQueuedRows(db) ? ', kecuali yang belum terkirim' : ''
  }.`

/** The next start opens the copy; the database that it replaces lies there for a month. */
export async function restoreBackup(store: StoreService, source: BackupSource): Promise<void> {
  store.requirePermission('backup.manage')
  const { db, phone } = store
  unlessDamaged(() => db.writeMeta(REPLACED_AT, nowIso()))
  try {
    await replaceDatabase(phone, await contentOf(store, source), async (restored) => {
      await keepDataOfNow(store)
      unlessDamaged(
        () => carryOver(db, restored),
        () => carryOver(undefined, restored, { isFromHere: typeof source === 'string' }),
      )
      // Whatever was saved from here on would be gone with the next start.
      db.setReadOnly(true)
    })
  } catch (error) {
    db.setReadOnly(false)
    throw error
  }
}

/** Of a damaged database there is no copy, and its file is kept like any that is replaced. */
async function keepDataOfNow(store: StoreService) {
  try {
    await makeBackup(store, { tag: 'sebelum-pulihkan', keep: 30 })
  } catch (error) {
    if (!isDataDamaged(error)) throw error
  }
}

/**
 * In place of a database that can't be opened, so that nobody can sign in either: only copies that this
 * phone made. The damaged file is kept like any that was replaced.
 */
export async function restoreAfterDamage(phone: Storage, name: string): Promise<void> {
  await replaceDatabase(phone, await contentOf({ phone }, name), (restored) =>
    carryOver(undefined, restored, { isFromHere: true }),
  )
}

/**
 * The copy is made ready beside the database of now, which stays the one that opens until the very last
 * step.
 */
async function replaceDatabase(
  phone: Storage,
  content: Blob,
  prepare: (restored: LocalDb) => Promise<void> | void,
) {
  const place = await otherDatabase(phone)
  await phone.databases.write(place, content)
  let restored: LocalDb | undefined
  try {
    const connection = phone.databases.open(place)
    try {
      requireSound(checkForeign(connection))
    } catch (error) {
      connection.db.close()
      throw error
    }
    restored = openLocalDb(connection)
    await prepare(restored)
    restored.close()
    restored = undefined
    await makeLive(phone, place)
  } catch (error) {
    restored?.close()
    phone.databases.remove(place)
    throw error
  }
}
