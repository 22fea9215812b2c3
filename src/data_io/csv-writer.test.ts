/*
 * Checks that written cells survive a round through a spreadsheet: quoting keeps separators and
 * line breaks inside a cell, and formula-like texts get an apostrophe.
 */
import { expect, test } from 'vitest'
import { csvText } from './csv-writer'

test('separators, quotes and line breaks stay inside their cell', () => {
  expect(csvText([['a,b', 'c"d', 'e\r\nf', 'g;h'], [1.5]])).toBe(
    '"a,b","c""d","e\r\nf",g;h\r\n1.5\r\n',
  )
  // Quoting follows the separator in use, so the comma now stays bare.
  expect(csvText([['a,b', 'g;h']], ';')).toBe('a,b;"g;h"\r\n')
})

test.each([
  ['=HYPERLINK("http://contoh")', '"\'=HYPERLINK(""http://contoh"")"\r\n'],
  ['@SUM(A1)', "'@SUM(A1)\r\n"],
  ['+cmd|x', "'+cmd|x\r\n"],
  ['- lantai 2', "'- lantai 2\r\n"],
  ['+62 812-3456-7890', '+62 812-3456-7890\r\n'],
  ['-250.000', '-250.000\r\n'],
  [-2500, '-2500\r\n'],
  ['a=b', 'a=b\r\n'],
])('%s cannot run as a formula', (cell, line) => expect(csvText([[cell]])).toBe(line))
