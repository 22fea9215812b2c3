/*
 * Pins down how cells typed by hand are understood: dates up to which rent is paid, ways to pay
 * for electricity, and relations of guardians. Refusals are compared by their full text, so
 * rewording a message means changing it here too.
 */
import { expect, test } from 'vitest'
import { ImportCellError, parseImportChoice } from '../../data_io/import-cells'
import { electricityModeChoices, parseGuardianRelation, parsePaidUntil } from './kos-cells'

/** The value, or the text with which the cell is refused. */
function outcome(parse: () => unknown) {
  try {
    return parse()
  } catch (error) {
    // Only a refused cell counts as an outcome. Other errors go on and fail the test.
    if (error instanceof ImportCellError) return error.message
    throw error
  }
}

// Day 99 passes as a whole month, since a date that starts with the year is not held against the
// calendar.
test.each([
  ['7-2026', '2026-07'],
  ['2026-10-99', '2026-10'],
  ['31/10/2026', '2026-10'],
  ['2026-10-01', '2026-10'],
  ['14/1/2027', '2027-01-14'],
  ['13/2026', 'Sudah bayar sampai bukan bulan: "13/2026" (tulis mm/yyyy)'],
  ['31/9/2026', 'Sudah bayar sampai tidak ada di kalender: "31/9/2026"'],
])('paid until %s', (text, expected) => expect(outcome(() => parsePaidUntil(text))).toBe(expected))

test('choices and relations are known by their everyday names', () => {
  const mode = (text: string) =>
    outcome(() => parseImportChoice(text, 'Cara listrik', electricityModeChoices))
  expect(['Termasuk_Sewa', ' PRABAYAR', 'surya'].map(mode)).toEqual([
    'TERMASUK',
    'TOKEN',
    'Cara listrik "surya" tidak dikenal. Pilih: termasuk / token / submeter',
  ])
  expect(['Suami/Istri', 'Bpk', ' Ibu kandung', ' '].map(parseGuardianRelation)).toEqual([
    { code: 'PASANGAN', text: null },
    { code: 'AYAH', text: null },
    { code: 'LAIN', text: 'Ibu kandung' },
    null,
  ])
})
