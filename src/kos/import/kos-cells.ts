/*
 * Reads the cells that are peculiar to this import: the monthly price, the date up to which rent
 * is paid, and the words for electricity and relations. Price and date refuse what they can't use
 * through refuseCell, while an unknown relation is kept as text.
 */
import {
  lastYear,
  parseImportDate,
  parseImportRupiah,
  refuseCell,
} from '../../data_io/import-cells'
import { daysInMonth } from '../../values/days'
import { rupiahText } from '../../values/money'

const LEAST_PRICE = 10_000

/** Who writes "1,5" means millions. */
export function parseMonthlyPrice(text: string, isNumber: boolean): number {
  const label = 'Harga bulanan'
  const price = parseImportRupiah(text, label, isNumber)
  // 0 passes; 1 to 9,999 are refused, with the amount as it was understood.
  if (price > 0 && price < LEAST_PRICE) {
    refuseCell(
      `${label} "${text.trim()}" terbaca ${rupiahText(price)}. Tulis lengkap, mis. 1500000`,
    )
  }
  return price
}

/**
 * Up to when rent is paid: a month (yyyy-MM), or a day within one. Its first and its last day mean the whole
 * month, as many tables write it so.
 */
export function parsePaidUntil(text: string): string {
  const label = 'Sudah bayar sampai'
  const shown = text.trim()
  // Each way ends in year, month, date. "7-2026" has no date, and its two parts are turned round;
  // "14/1/2027" fits neither pattern and goes through the calendar.
  const [year, month, date] =
    /^(\d{1,2})[/.-](\d{4})$/.exec(shown)?.slice(1).reverse() ??
    /^(\d{4})-(\d{1,2})(?:-(\d{1,2}))?$/.exec(shown)?.slice(1) ??
    parseImportDate(shown, label).split('-')
  const inRange = (value: string | undefined, min: number, max: number) =>
    Number(value) >= min && Number(value) <= max
  if (!inRange(year, 2000, lastYear) || !inRange(month, 1, 12)) {
    refuseCell(`${label} bukan bulan: "${shown}" (tulis mm/yyyy)`)
  }
  // Padded so that months compare as text and have 7 characters, by which first-bill-date tells a
  // month from a day.
  const paidMonth = `${year}-${month!.padStart(2, '0')}`
  // In January the 14th lies between 1 and 31 and is kept; 31/10 is not below 31 and gives
  // 2026-10. A missing date fails both comparisons and means the month.
  const isWithin = Number(date) > 1 && Number(date) < daysInMonth(Number(year), Number(month))
  return isWithin ? `${paidMonth}-${date!.padStart(2, '0')}` : paidMonth
}

export const electricityModeChoices = {
  TERMASUK: ['termasuk', 'termasuk sewa', 'include', 'gratis'],
  TOKEN: ['token', 'prabayar', 'pulsa'],
  SUBMETER: ['submeter', 'meteran', 'meter', 'pascabayar'],
} as const

/**
 * Compared with the whole cell in lower case, so entries must be lower case, and "Ibu kandung" is
 * not IBU.
 */
export const guardianRelationAliases = {
  AYAH: ['ayah', 'bapak', 'bpk', 'papa', 'papi', 'abah', 'bapa'],
  IBU: ['ibu', 'mama', 'mami', 'bunda', 'umi', 'emak', 'mamak'],
  WALI: ['wali', 'orang tua', 'ortu'],
  PASANGAN: ['suami', 'istri', 'pasangan', 'suami/istri'],
  SAUDARA: [
    'saudara',
    'kakak',
    'adik',
    'kakek',
    'nenek',
    'om',
    'tante',
    'paman',
    'bibi',
    'pakde',
    'bude',
    'sepupu',
  ],
} as const

export interface GuardianRelation {
  code: keyof typeof guardianRelationAliases | 'LAIN'
  /** What the file says, when it is none of the known relations. */
  text: string | null
}

/**
 * null for an empty cell leaves the default to the caller. Unknown words are cut to 40 characters.
 */
export function parseGuardianRelation(text: string): GuardianRelation | null {
  const shown = text.trim()
  if (!shown) return null
  const codes = Object.keys(guardianRelationAliases) as (keyof typeof guardianRelationAliases)[]
  const code = codes.find((code) =>
    (guardianRelationAliases[code] as readonly string[]).includes(shown.toLowerCase()),
  )
  return code ? { code, text: null } : { code: 'LAIN', text: shown.slice(0, 40) }
}
