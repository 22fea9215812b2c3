/*
 * Turns the text of one spreadsheet cell into a checked value, or throws an `ImportCellError`
 * through `refuseCell`. Amounts pass through one chain: `parseAmountText` strips currency and
 * sign, `decimalText` settles what dots and commas mean, and `decimalTextToMilli` yields an
 * integer of thousandths, on which the number, rupiah and range parsers put their own limits.
 * Dates, phones, texts and choices each have a parser of their own. Nothing is kept between calls.
 */
import { normalizeIdPhone, plainPhone } from '../values/account-rules'
import { type Day, ymdText } from '../values/days'
import { groupDigits } from '../values/money'
import { excelSerialDate } from './serial-date'

// One cell of an imported spreadsheet in, a value out. A `label` is the name of the column with
// which the messages begin; a `numberCell` is one that the workbook stored as a number.

/** One bad cell. Its message becomes an error of the row; the reading goes on. */
export class ImportCellError extends Error {
  override name = 'ImportCellError'
}

/** An unclosed quote in a CSV file puts the rest of the file into one cell: no message quotes it all. */
export const refuseCell = (message: string): never => {
  // The cut message is 299 characters and an ellipsis, 300 in all. Since this returns `never`,
  // callers can put it behind `??` and the compiler knows that a value follows.
  throw new ImportCellError(message.length > 300 ? `${message.slice(0, 299)}…` : message)
}

/**
 * Folding trims each line, drops blank ones and joins the rest with a space. The length is
 * measured after that, and a cell with nothing left gives null, not an empty string.
 */
export function parseImportText(
  text: string,
  label: string,
  { foldLines = true, max = 120 } = {},
): string | null {
  const lines = foldLines ? text.split(/[\r\n]+/) : [text]
  const value = lines
    .map((line) => line.trim())
    .filter(Boolean)
    .join(' ')
  if (value.length > max) {
    refuseCell(`${label} terlalu panjang (${value.length} huruf, maks. ${max})`)
  }
  return value || null
}

/** An amount as people write it, in thousandths: "Rp1.500.000,-", "1,250.75", "(2.500)". */
export function parseAmountText(
  text: string,
  label: string,
  numberCell: boolean,
  { strictComma = false } = {},
): number {
  const shown = text.trim().replaceAll('\u00a0', ' ')
  // A stored number has a plain decimal point, so the guess about thousands must be skipped:
  // "1245.678" is 1,245,678 thousandths here but is refused as typed text.
  if (numberCell) return decimalTextToMilli(shown, label, shown)

  let digits = shown.replace(/^rp\.?\s*/i, '')
  const negative = /^-|^\(.*\)$/s.test(digits)
  if (negative) digits = digits.startsWith('-') ? digits.slice(1) : digits.slice(1, -1)
  // A dash after a final separator means no cents: "1.500.000,-" becomes "1.500.000,00". The
  // separator needs a digit before it, so other dashes stay and are refused below.
  digits = digits.replaceAll(' ', '').replace(/(?<=\d[.,])[-–—]+$/, '00')

  // Has to come before the general check, which would refuse the "e" too but without telling how
  // to mend the column.
  if (/^\d+([.,]\d+)?e[+-]?\d+$/i.test(digits)) {
    refuseCell(
      `${label} "${shown}" ditulis Excel dalam format ilmiah (E+). Ubah kolom ke format Angka / Teks lalu ketik ulang`,
    )
  }
  if (!/^[\d.,]+$/.test(digits) || !/\d/.test(digits))
    refuseCell(`${label} bukan angka: "${shown}"`)
  const milli = decimalTextToMilli(decimalText(digits, label, shown, strictComma), label, shown)
  return negative ? negated(milli) : milli
}

/** Tells thousands from decimals in digits with "." and ",", and leaves only a decimal point. */
function decimalText(digits: string, label: string, shown: string, strictComma: boolean) {
  const separators = digits.replace(/\d/g, '')
  const last = separators.at(-1)
  if (!last) return digits
  const withoutThousands = (text: string, separator: string) => {
    const groups = text.split(separator)
    // The first group has one to three digits and each later one exactly three, so "1.23.456" is
    // refused instead of being read as 123456.
    if (!groups.every((group, index) => (index === 0 ? /^\d{1,3}$/ : /^\d{3}$/).test(group))) {
      refuseCell(`${label} bukan angka yang benar: "${shown}"`)
    }
    return groups.join('')
  }

  const [whole = '', fraction = '', ...rest] = digits.split(last)
  // With both signs present the last one is the decimal sign and may occur once: "1,250.75"
  // becomes "1250.75", while "1,234.5,6" is refused.
  if (new Set(separators).size === 2) {
    if (rest.length > 0) refuseCell(`${label} bukan angka yang benar: "${shown}"`)
    return `${withoutThousands(whole, last === '.' ? ',' : '.')}.${fraction}`
  }
  // A sign that repeats can only part thousands.
  if (rest.length > 0) return withoutThousands(digits, last)
  // One sign before three digits is ambiguous. A dot parts thousands, as in "15.000", unless
  // nothing or a lone zero precedes it; a comma is a decimal sign unless the caller is strict.
  if (fraction.length === 3) {
    if (last === '.' && whole !== '' && whole !== '0') return withoutThousands(digits, last)
    if (last === ',' && strictComma) {
      refuseCell(
        `${label} "${shown}" membingungkan (15,000 = 15 atau 15 ribu?). Tulis 15000 atau 15.000`,
      )
    }
  }
  return `${whole}.${fraction}`
}

function decimalTextToMilli(text: string, label: string, shown: string) {
  const [, sign, whole = '', fraction = ''] =
    /^(-?)(?=\.?\d)(\d*)(?:\.(\d*))?$/.exec(text) ?? refuseCell(`${label} bukan angka: "${shown}"`)
  // Leading zeros don't count. Twelve digits keep the thousandths below 10^15, where a number
  // still holds integers exactly.
  if (whole.replace(/^0+/, '').length > 12) refuseCell(`${label} terlalu besar: "${shown}"`)
  // The fourth decimal rounds, working on text to avoid floating-point error: "1.2345" gives 1000
  // + 234 + 1 = 1235.
  const roundUp = fraction.charAt(3) >= '5' ? 1 : 0
  const milli = Number(whole) * 1000 + Number(fraction.slice(0, 3).padEnd(3, '0')) + roundUp
  return sign ? negated(milli) : milli
}

/** Never -0, which a table would store as another value than 0. */
const negated = (milli: number) => 0 - milli

export function parseImportNumberMilli(
  text: string,
  label: string,
  numberCell: boolean,
  { wholeOnly = false, max = 1_000_000_000_000 } = {},
): number {
  const milli = parseAmountText(text, label, numberCell)
  const shown = text.trim()
  if (milli < 0) refuseCell(`${label} tidak boleh minus`)
  if (wholeOnly && milli % 1000 !== 0) refuseCell(`${label} harus bilangan bulat: "${shown}"`)
  // Typed decimals beyond the third are refused rather than silently rounded; a stored number may
  // carry a long tail and is rounded.
  if (!wholeOnly && !numberCell && /[.,]\d{4,}$/.test(shown)) {
    refuseCell(`${label} maksimal 3 angka di belakang koma: "${shown}"`)
  }
  // `max` is in thousandths too, so the default allows values up to 1,000,000,000.
  if (milli > max) refuseCell(`${label} terlalu besar`)
  return milli
}

export function parseImportRupiah(text: string, label: string, numberCell: boolean): number {
  const milli = parseAmountText(text, label, numberCell, { strictComma: true })
  if (milli < 0) refuseCell(`${label} tidak boleh minus`)
  // Thousandths to whole rupiah, with halves going up: 1,500,000,500 gives 1,500,001.
  return Math.round(milli / 1000)
}

export function parseImportIntRange(
  text: string,
  label: string,
  numberCell: boolean,
  max: number,
  { min = 0 } = {},
): number {
  // `wholeOnly` has refused fractions, so this division leaves an integer. `min` and `max` are in
  // plain units, not thousandths.
  const value = parseImportNumberMilli(text, label, numberCell, { wholeOnly: true }) / 1000
  if (value < min || value > max)
    refuseCell(`${label} harus ${groupDigits(min)}–${groupDigits(max)}`)
  return value
}

export const lastYear = 2100

/** A day written as 31/12/2026 or 2026-12-31; with `allowSerial` also as a spreadsheet's number. */
export function parseImportDate(
  text: string,
  label: string,
  { allowSerial = false, minYear = 2000 } = {},
): Day {
  const shown = text.trim()
  if (allowSerial && /^\d{1,5}(\.\d+)?$/.test(shown)) {
    const day = excelSerialDate(Number(shown))
    // Days in yyyy-mm-dd form sort as text in calendar order, so comparing strings is enough.
    if (day < `${minYear}-01-01` || day > `${lastYear}-12-31`) {
      refuseCell(`${label} bukan tanggal: "${shown}"`)
    }
    return day
  }
  const yearFirst = /^(\d{4})-(\d{1,2})-(\d{1,2})(?:[ T].*)?$/s.exec(shown)
  const dayFirst = /^(\d{1,2})[/.-](\d{1,2})[/.-](\d{4})(?:\s.*)?$/s.exec(shown)
  // Both patterns end up as year, month, date; the day-first groups are reversed for that.
  const [year, month, date] =
    yearFirst?.slice(1) ??
    dayFirst?.slice(1).reverse() ??
    refuseCell(`${label} bukan tanggal: "${shown}" (tulis dd/mm/yyyy, mis. 31/12/2026)`)
  const day = `${year}-${month!.padStart(2, '0')}-${date!.padStart(2, '0')}`
  // `Date.UTC` rolls an impossible day over: 29/02/2027 becomes 1 March, which no longer matches
  // the written day and is refused below.
  const inCalendar = ymdText(new Date(Date.UTC(Number(year), Number(month) - 1, Number(date))))
  if (Number(year) < minYear || Number(year) > lastYear || day !== inCalendar) {
    refuseCell(`${label} tidak ada di kalender: "${shown}"`)
  }
  return day
}

export function parseImportPhone(text: string): string {
  const shown = plainPhone(text)
  // Checked first, because digits lost to scientific notation can't be recovered by normalizing.
  if (/^\+?\d+([.,]\d+)?e\+?\d+$/i.test(shown)) {
    refuseCell(
      `nomor HP rusak oleh Excel ("${shown}" — angka terpotong). Ubah kolom telepon ke format Teks lalu ketik ulang nomornya`,
    )
  }
  const phone = normalizeIdPhone(shown)
  if (phone) return phone
  if (/^\+(?!62)/.test(shown)) refuseCell(`nomor HP luar negeri belum bisa diimpor: ${shown}`)
  const tooShort = shown.replace(/\D/g, '').length < 9
  return refuseCell(`nomor HP tidak valid${tooShort ? ' (terlalu pendek)' : ''}: ${shown}`)
}

/**
 * Makes case and runs of spaces, underscores, dashes, dots or slashes irrelevant: "Belum_Lunas"
 * and "belum - lunas" compare equal.
 */
export const normaliseChoiceText = (text: string) =>
  text
    .toLowerCase()
    .replace(/[\s_\-./]+/g, ' ')
    .trim()

/**
 * Both sides are normalized before comparing. If two codes share an alias, the first in key order
 * wins. The refusal offers the first alias of each code, so that one should be the wording people
 * know.
 */
export function parseImportChoice<Code extends string>(
  text: string,
  label: string,
  choices: Record<Code, readonly string[]>,
): Code {
  const codes = Object.keys(choices) as Code[]
  const wanted = normaliseChoiceText(text)
  return (
    codes.find((code) => choices[code].some((alias) => normaliseChoiceText(alias) === wanted)) ??
    refuseCell(
      `${label} "${text.trim()}" tidak dikenal. Pilih: ${codes.map((code) => choices[code][0]).join(' / ')}`,
    )
  )
}
