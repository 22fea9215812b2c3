// What is wrong with what people type for an account, if anything. Forms and the core ask the same.

export const pinProblem = (pin: string) =>
  /^\d{4,8}$/.test(pin) ? undefined : 'PIN harus 4–8 digit angka'

export const usernameProblem = (username: string) =>
  /^[a-z0-9._-]{3,32}$/.test(username)
    ? undefined
    : 'Username 3–32 karakter (huruf kecil, angka, . _ -)'

export const emailProblem = (email: string) =>
  /^[^@\s]+@[^@\s]+\.[^@\s]{2,}$/.test(email.trim()) ? undefined : 'Alamat e-mail tidak valid.'

/** Nobody has to give a number. */
export const phoneProblem = (phone: string) =>
  phone.trim() && !normalizeIdPhone(phone)
    ? 'No. HP tidak valid (contoh: 0812-3456-7890)'
    : undefined

/**
 * The number as typed, in plain signs: one copied from a chat or a web page carries invisible marks,
 * long dashes and unbreakable spaces, which neither the cloud nor other phones know.
 */
export const plainPhone = (phone: string) =>
  phone
    .replace(/\p{Cf}/gu, '')
    .replace(/[\p{Pd}−]/gu, '-')
    .replace(/\s/g, ' ')
    .trim()

/** "0812-3456-7890" → "+6281234567890"; nothing when it is no Indonesian number. */
export function normalizeIdPhone(phone: string | null | undefined) {
  const text = plainPhone(phone ?? '').replace(/[ ().-]/g, '')
  const [, national] = /^(?:\+?62|0|(?=8))([1-9]\d{7,11})$/.exec(text) ?? []
  return national && `+62${national}`
}

/** By which two spellings of a number are compared, whether it is valid or not. */
export const normalizePhone = (phone: string | null | undefined) =>
  (phone ?? '').replace(/\D/g, '').replace(/^62/, '0').replace(/^8/, '08')
