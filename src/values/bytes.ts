export function joinBytes(parts: readonly Uint8Array[]) {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

/** For small values: keys and numbers that are stored as text. */
export const toBase64 = (bytes: Uint8Array) =>
  btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))

/** Fails when the text is none. */
export const fromBase64 = (text: string) =>
  Uint8Array.from(atob(text), (sign) => sign.charCodeAt(0))
