/** The 16 digits of an identity card as people type them, with spaces, dots or dashes between. */
export function normalizeNik(typed: string) {
  const digits = typed.replace(/[\s.-]/g, '')
  return /^\d{16}$/.test(digits) ? digits : undefined
}

/** "3174010101900001" → "3174********0001" */
export const maskNik = (nik: string) =>
  nik.slice(0, 4) + '*'.repeat(Math.max(0, nik.length - 8)) + nik.slice(-4)

export const nikProblem = (typed: string) => !normalizeNik(typed) && 'NIK harus 16 angka'
