/*
 * These tests pin which spreadsheet cells are accepted, which value comes out and the exact
 * Indonesian message when one is refused. Most tables run a parser through `outcome`, so that
 * values and refusals can stand side by side as expected results. Amounts are checked in whole
 * rupiah or in thousandths, depending on the parser.
 */
import { expect, test } from 'vitest'
import {
  ImportCellError,
  parseImportDate,
  parseImportIntRange,
  parseImportNumberMilli,
  parseImportPhone,
  parseImportRupiah,
  parseImportText,
} from './import-cells'

/** The value, or the text with which the cell is refused. */
function outcome(parse: () => unknown) {
  try {
    return parse()
  } catch (error) {
    if (error instanceof ImportCellError) return error.message
    // Only a refused cell counts as an outcome; another error is a failure of the code and has to
    // fail the test.
    throw error
  }
}

// Half a rupiah rounds up, so 1.500.000,50 gives 1,500,001. A single comma before three digits is
// refused here, while a single dot there parts thousands, unless only a zero stands before it:
// 0.500 is a half and rounds to 1.
test.each([
  ['Rp 1.500.000', 1_500_000],
  ['rp1500000', 1_500_000],
  ['1,500,000', 1_500_000],
  ['1 500\u00a0000', 1_500_000],
  ['0001500000', 1_500_000],
  ['15.000', 15_000],
  ['1.500.000,50', 1_500_001],
  ['1,250.75', 1251],
  ['Rp1.500.000,-', 1_500_000],
  ['Rp. 15.000 ,–', 15_000],
  ['1.50,-', 'Harga bukan angka yang benar: "1.50,-"'],
  ['0.500', 1],
  ['0,5', 1],
  ['-0', 0],
  ['15,000', 'Harga "15,000" membingungkan (15,000 = 15 atau 15 ribu?). Tulis 15000 atau 15.000'],
  ['1245.678', 'Harga bukan angka yang benar: "1245.678"'], // a dot too few: 1.245.678?
  ['1.23.456', 'Harga bukan angka yang benar: "1.23.456"'],
  ['1234.567,50', 'Harga bukan angka yang benar: "1234.567,50"'],
  ['1,234.5,6', 'Harga bukan angka yang benar: "1,234.5,6"'],
  ['(250.000)', 'Harga tidak boleh minus'],
  ['-250000', 'Harga tidak boleh minus'],
  ['12a', 'Harga bukan angka: "12a"'],
  ['.', 'Harga bukan angka: "."'],
  ['1000000000000', 'Harga terlalu besar: "1000000000000"'],
  [
    '1.5E+12',
    'Harga "1.5E+12" ditulis Excel dalam format ilmiah (E+). Ubah kolom ke format Angka / Teks lalu ketik ulang',
  ],
])('rupiah %s', (text, expected) =>
  expect(outcome(() => parseImportRupiah(text, 'Harga', false))).toBe(expected),
)

// Results are thousandths: 15,000 is fifteen and gives 15,000, while 15.000 is fifteen thousand
// and gives 15,000,000. The last case comes to 2,000,000,000,000 thousandths, twice the default
// maximum.
test.each([
  ['15,000', false, 15_000],
  ['15.000', false, 15_000_000],
  ['1.2345', true, 1235],
  ['1245.678', true, 1_245_678], // a stored number has no thousands separator
  ['1.2345', false, 'Meteran maksimal 3 angka di belakang koma: "1.2345"'],
  ['2000000000', false, 'Meteran terlalu besar'],
])('thousandths %s, stored as a number: %s', (text, numberCell, expected) =>
  expect(outcome(() => parseImportNumberMilli(text, 'Meteran', numberCell))).toBe(expected),
)

test('whole numbers keep to their range', () => {
  const floor = (text: string) => outcome(() => parseImportIntRange(text, 'Lantai', false, 1200))
  expect([' 3 ', '2,5', '1201'].map(floor)).toEqual([
    3,
    'Lantai harus bilangan bulat: "2,5"',
    'Lantai harus 0–1.200',
  ])
})

// A time after the day is dropped. The bare number 46249 is refused because `allowSerial` is off
// by default.
test.each([
  ['29/02/2028', '2028-02-29'],
  ['15-8-2026 10:00', '2026-08-15'],
  ['2026-08-15T00:00:00', '2026-08-15'],
  ['29/02/2027', 'Masuk tidak ada di kalender: "29/02/2027"'],
  ['1999-12-31', 'Masuk tidak ada di kalender: "1999-12-31"'],
  ['besok', 'Masuk bukan tanggal: "besok" (tulis dd/mm/yyyy, mis. 31/12/2026)'],
  ['46249', 'Masuk bukan tanggal: "46249" (tulis dd/mm/yyyy, mis. 31/12/2026)'],
])('date %s', (text, expected) =>
  expect(outcome(() => parseImportDate(text, 'Masuk'))).toBe(expected),
)

test('a day number is a date only where the workbook stored a number', () => {
  const date = (text: string) =>
    outcome(() => parseImportDate(text, 'Masuk', { allowSerial: true }))
  // The accepted days run from 2000-01-01 to 2100-12-31: 36525 is the last day of 1999 and 73416
  // the first of 2101. The fraction .75 is a time of day and doesn't move the date.
  expect(['46249.75', '36526', '36525', '73416'].map(date)).toEqual([
    '2026-08-15',
    '2000-01-01',
    'Masuk bukan tanggal: "36525"',
    'Masuk bukan tanggal: "73416"',
  ])
})

// A foreign number is told apart from an invalid one, and 0813 has only four digits where fewer
// than nine count as too short.
test.each([
  ['(0813) 9071-2864', '+6281390712864'],
  ['81390712864', '+6281390712864'], // a stored number has lost its zero
  ['+62 813.9071.2864', '+6281390712864'],
  ['\u202a+62\u00a0813‑9071–2864\u202c', '+6281390712864'], // copied from a chat
  ['\u200e+6590712864', 'nomor HP luar negeri belum bisa diimpor: +6590712864'],
  ['+6590712864', 'nomor HP luar negeri belum bisa diimpor: +6590712864'],
  ['0813', 'nomor HP tidak valid (terlalu pendek): 0813'],
  ['081390712864 / 0812', 'nomor HP tidak valid: 081390712864 / 0812'],
  [
    '6.28139E+11',
    'nomor HP rusak oleh Excel ("6.28139E+11" — angka terpotong). Ubah kolom telepon ke format Teks lalu ketik ulang nomornya',
  ],
])('phone %s', (text, expected) => expect(outcome(() => parseImportPhone(text))).toBe(expected))

test('texts lose their line breaks and have a longest length', () => {
  expect(parseImportText(' Jl. Melati 5 \r\n \n Bandung ', 'Alamat')).toBe('Jl. Melati 5 Bandung')
  // Without folding, the break inside the text stays; only the outer ends are trimmed.
  expect(parseImportText('a\nb', 'Catatan', { foldLines: false })).toBe('a\nb')
  expect(parseImportText(' \n ', 'Alamat')).toBeNull()
  expect(outcome(() => parseImportText('x'.repeat(131), 'Nama penghuni'))).toBe(
    'Nama penghuni terlalu panjang (131 huruf, maks. 120)',
  )
  // The rest of a file in one cell is not quoted back to the user.
  expect(outcome(() => parseImportPhone(`0812${'x'.repeat(1e6)}`))).toHaveLength(300)
})
