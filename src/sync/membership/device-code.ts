import { AppError } from '../../values/app-error'

/** Stands in the numbers of this phone's documents; the store has it only once. */
export function readDeviceCode(typed: string, example: string) {
  const code = typed.trim().toUpperCase()
  if (/^[A-Z0-9]{2,4}$/.test(code)) return code
  throw new AppError('VALIDATION', `Kode perangkat 2–4 huruf besar/angka, mis. ${example}`)
}
