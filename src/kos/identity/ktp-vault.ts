import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { fromBase64, toBase64 } from '../../values/bytes'
import { openBox, sealBox } from './sealed-box'

const META_KEY = 'kos_ktp_key'
const ALIAS = 'dravio_kos_ktp'

type VaultStore = Pick<StoreService, 'db' | 'phone'>

/** The sample store has a key of its own, which is forgotten with its database. */
const keys = new WeakMap<LocalDb, Promise<CryptoKey>>()

/**
 * The key that seals the identity cards of this phone. Who asks while it loads waits for the same
 * one: of two new keys one would be lost, with all that it had sealed.
 */
function ktpKeyFor(store: VaultStore) {
  const known = keys.get(store.db)
  if (known) return known
  const loading = loadKey(store).catch((error) => {
    keys.delete(store.db) // the phone may have its keys at hand the next time
    throw new AppError(
      'KTP_LOCKED',
      'Data KTP terkunci di HP ini. Buka ulang aplikasi lalu coba lagi.',
      String(error),
    )
  })
  keys.set(store.db, loading)
  return loading
}

async function loadKey({ db, phone: { keystore } }: VaultStore) {
  const wrapped = db.readMeta(META_KEY)
  if (wrapped !== undefined) {
    try {
      const bytes = await keystore.unwrap({ alias: ALIAS, data: fromBase64(wrapped) })
      return await usableKey(bytes)
    } catch (error) {
      // A new key would take the last hope of reading them.
      if (hasIdentityDocs(db)) throw error
    }
  }
  const bytes = crypto.getRandomValues(new Uint8Array(32))
  const key = await usableKey(bytes)
  db.writeMeta(META_KEY, toBase64(await keystore.wrap({ alias: ALIAS, data: bytes })))
  return key
}

/** From here on not even this app can read the key itself. */
const usableKey = (bytes: Uint8Array) =>
  crypto.subtle.importKey('raw', bytes.slice(), 'AES-GCM', false, ['encrypt', 'decrypt'])

const hasIdentityDocs = (db: LocalDb) =>
  db.selectOne('SELECT 1 FROM kos_identity_docs LIMIT 1') !== undefined

/** Whether identity cards can be kept and opened on this phone right now. */
export const tryUnlockKtpVault = (store: VaultStore) =>
  ktpKeyFor(store).then(
    () => true,
    () => false,
  )

export const sealForTenant = async (store: VaultStore, plain: Uint8Array, customerId: string) =>
  sealBox(await ktpKeyFor(store), plain, customerId)

export async function openForTenant(store: VaultStore, box: Uint8Array, customerId: string) {
  const key = await ktpKeyFor(store)
  try {
    return await openBox(key, box, customerId)
  } catch (error) {
    throw new AppError('KTP_LOCKED', 'Data KTP tidak bisa dibuka di HP ini.', String(error))
  }
}
