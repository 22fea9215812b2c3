/** The rules of what people type for an account; forms and the core check by the same ones. */

export const isPin = (text: string) => /^\d{4,8}$/.test(text)

export const isUsername = (text: string) => /^[a-z0-9._-]{3,32}$/.test(text)

/** "0812-3456-7890" → "+6281234567890"; nothing when it is no Indonesian number. */
export function normalizeIdPhone(phone: string | null | undefined) {
  const text = (phone ?? '').replace(/[\s().-]/g, '')
  const [, national] = /^(?:\+?62|0|(?=8))([1-9]\d{7,11})$/.exec(text) ?? []
  return national && `+62${national}`
}

/** By which two spellings of a number are compared, whether it is valid or not. */
export const normalizePhone = (phone: string | null | undefined) =>
  (phone ?? '').replace(/\D/g, '').replace(/^62/, '0').replace(/^8/, '08')

export const accountTexts = {
  pin: 'PIN harus 4–8 digit angka',
  username: 'Username 3–32 karakter (huruf kecil, angka, . _ -)',
  phone: 'No. HP tidak valid (contoh: 0812-3456-7890)',
}
