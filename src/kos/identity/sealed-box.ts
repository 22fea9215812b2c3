/*
 * Seals bytes with AES-GCM and opens them again, with the owner's id authenticated but not stored
 * in the box.
 */
import { joinBytes } from '../../values/bytes'

const NONCE_BYTES = 12
const TAG_BYTES = 16

const aes = (iv: Uint8Array<ArrayBuffer>, ownerId: string) => ({
  name: 'AES-GCM',
  iv,
  additionalData: new TextEncoder().encode(ownerId),
  tagLength: TAG_BYTES * 8,
})

/** The nonce, then what was sealed, then its tag. It opens only for the same owner. */
export async function sealBox(key: CryptoKey, plain: Uint8Array, ownerId: string) {
  // New for each box: a nonce used twice with one key breaks AES-GCM.
  const nonce = crypto.getRandomValues(new Uint8Array(NONCE_BYTES))
  const sealed = await crypto.subtle.encrypt(aes(nonce, ownerId), key, plain.slice())
  return joinBytes([nonce, new Uint8Array(sealed)])
}

export async function openBox(key: CryptoKey, box: Uint8Array, ownerId: string) {
  const nonce = box.slice(0, NONCE_BYTES)
  // Rejects if the key, the owner or a single byte differs.
  const plain = await crypto.subtle.decrypt(aes(nonce, ownerId), key, box.slice(NONCE_BYTES))
  return new Uint8Array(plain)
}
