import { normalizeIdPhone } from '../../values/account-rules'

// What is wrong with what an owner types, if anything. Forms and the core ask the same.

export const MIN_PASSWORD = 8

export const ownerNameProblem = (name: string) => name.trim().length < 2 && 'Isi nama pemilik.'

export const ownerPhoneProblem = (phone: string) =>
  !normalizeIdPhone(phone) && 'No. HP tidak valid (contoh: 0812-3456-7890).'

export const passwordProblem = (password: string) =>
  password.length < MIN_PASSWORD && `Kata sandi minimal ${MIN_PASSWORD} huruf.`

export const termsProblem = (accepted: boolean) =>
  !accepted && 'Centang persetujuan syarat layanan dan kebijakan privasi.'

/** What thumbs make of the four domains that nearly everybody has. */
const typos = new Map([
  ['gmial.com', 'gmail.com'],
  ['gamil.com', 'gmail.com'],
  ['gmai.com', 'gmail.com'],
  ['gmal.com', 'gmail.com'],
  ['gmaill.com', 'gmail.com'],
  ['gmail.co', 'gmail.com'],
  ['gmail.cm', 'gmail.com'],
  ['gmail.con', 'gmail.com'],
  ['gmail.co.id', 'gmail.com'],
  ['yahoo.co', 'yahoo.com'],
  ['yahoo.con', 'yahoo.com'],
  ['yaho.com', 'yahoo.com'],
  ['yahooo.com', 'yahoo.com'],
  ['hotmial.com', 'hotmail.com'],
  ['outlok.com', 'outlook.com'],
])

/** "Sari@gmial.com" → "sari@gmail.com"; undefined where nothing looks mistyped. */
export function suggestEmailFix(typed: string) {
  const email = typed.trim().toLowerCase()
  const at = email.indexOf('@')
  const domain = typos.get(email.slice(at + 1))
  return at > 0 && domain ? `${email.slice(0, at)}@${domain}` : undefined
}
