/** Seals small secrets with keys that never leave the phone, one key for each alias. */
export interface Keystore {
  wrap(request: KeystoreRequest): Promise<Uint8Array>
  /** Fails when the data was not wrapped here under this alias, or the key is gone. */
  unwrap(request: KeystoreRequest): Promise<Uint8Array>
}

export interface KeystoreRequest {
  alias: string
  data: Uint8Array
}

const NONCE_BYTES = 12

/** The nonce stands before the sealed data. */
export const keystoreWith = (keyFor: (alias: string) => Promise<CryptoKey>): Keystore => ({
  async wrap({ alias, data }) {
    const iv = crypto.getRandomValues(new Uint8Array(NONCE_BYTES))
    const sealed = await crypto.subtle.encrypt(
      { name: 'AES-GCM', iv },
      await keyFor(alias),
      data.slice(),
    )
    const wrapped = new Uint8Array(NONCE_BYTES + sealed.byteLength)
    wrapped.set(iv)
    wrapped.set(new Uint8Array(sealed), NONCE_BYTES)
    return wrapped
  },
  async unwrap({ alias, data }) {
    const opened = await crypto.subtle.decrypt(
      { name: 'AES-GCM', iv: data.slice(0, NONCE_BYTES) },
      await keyFor(alias),
      data.slice(NONCE_BYTES),
    )
    return new Uint8Array(opened)
  },
})

/** A key that can be used but not read out, not even by this app. */
export const newKeystoreKey = () =>
  crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])

const KEYS = 'keys'

export const browserKeystore = () => keystoreWith(storedKey)

async function storedKey(alias: string): Promise<CryptoKey> {
  const newKey = await newKeystoreKey()
  const database = await openKeyDatabase()
  try {
    return await new Promise<CryptoKey>((resolve, reject) => {
      // What the key seals is lost without it, so it has to be on the disk first.
      const transaction = database.transaction(KEYS, 'readwrite', { durability: 'strict' })
      const keys = transaction.objectStore(KEYS)
      const known = keys.get(alias)
      known.onsuccess = () => {
        if (!known.result) keys.add(newKey, alias)
      }
      transaction.oncomplete = () => resolve(known.result ?? newKey)
      transaction.onabort = () => reject(transaction.error)
    })
  } finally {
    database.close()
  }
}

const openKeyDatabase = () =>
  new Promise<IDBDatabase>((resolve, reject) => {
    const opening = indexedDB.open('keystore', 1)
    opening.onupgradeneeded = () => opening.result.createObjectStore(KEYS)
    opening.onsuccess = () => resolve(opening.result)
    opening.onerror = () => reject(opening.error)
  })
