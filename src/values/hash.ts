import { createSHA256 } from 'hash-wasm'

let sha256: Awaited<ReturnType<typeof createSHA256>> | undefined

/** Run once at start: transactions hash and can't wait for the code to load. */
export async function loadHash() {
  sha256 ??= await createSHA256()
}

export function sha256Hex(data: string | Uint8Array) {
  if (!sha256) throw new Error('loadHash has not run')
  return sha256.init().update(data).digest('hex')
}
