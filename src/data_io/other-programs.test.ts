import { execFileSync, spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, describe, expect, test } from 'vitest'
import { csvText } from './csv-writer'
import { readImportSheet } from './import-reader'
import { writeXlsxWorkbook } from './xlsx-writer'
import { writeZip } from './zip-writer'

// What is written here is opened in programs that users have. Without them the tests are skipped.
const installed = (program: string, option: string) => spawnSync(program, [option]).status === 0

const folder = mkdtempSync(join(tmpdir(), 'data-io-'))
afterAll(() => rmSync(folder, { recursive: true }))

const rows = [
  ['nama', 'telepon', 'harga'],
  ['Siti "Ita" & Budi, lt. 2\n=1+1', '+6281234567890', 1500000.5],
  ['=1+1', '0812', -3],
]

describe.skipIf(!installed('soffice', '--version'))('LibreOffice', () => {
  async function savedAgain(name: string, content: Uint8Array | string) {
    writeFileSync(join(folder, name), content)
    const profile = `-env:UserInstallation=file://${join(folder, 'profile')}`
    const csvFormat = name.endsWith('.csv') ? ['--infilter=CSV:44,34,76'] : [] // comma, quote, UTF-8
    const target = ['--convert-to', 'xlsx', '--outdir', join(folder, 'saved')]
    execFileSync('soffice', [profile, '--headless', ...csvFormat, ...target, join(folder, name)], {
      stdio: 'pipe',
    })
    const saved = name.replace(/\w+$/, 'xlsx')
    const file = new Uint8Array(readFileSync(join(folder, 'saved', saved)))
    return (await readImportSheet(file, saved)).allRows.map(({ cells }) => cells)
  }

  test('opens a workbook', { timeout: 60_000 }, async () => {
    const file = writeXlsxWorkbook([{ name: 'Data', rows, textColumns: new Set([1]) }])
    expect(await savedAgain('data.xlsx', file)).toEqual(rows.map((row) => row.map(String)))
  })

  test('opens a CSV file and runs no formula in it', { timeout: 60_000 }, async () => {
    expect(await savedAgain('tabel.csv', `\ufeff${csvText(rows)}`)).toEqual([
      rows[0],
      [rows[1]![0], '6281234567890', '1500000.5'],
      ["'=1+1", '812', '-3'],
    ])
  })
})

test.skipIf(!installed('unzip', '-v'))('unzip finds every file whole', () => {
  const data = new TextEncoder().encode('Data Anda\r\n')
  const path = join(folder, 'data.zip')
  writeFileSync(
    path,
    writeZip([
      { name: 'BACA-SAYA.txt', data },
      { name: 'lengkap/a.csv', data },
    ]),
  )
  expect(execFileSync('unzip', ['-t', path], { encoding: 'utf8' })).toContain('No errors detected')
  expect(execFileSync('unzip', ['-p', path, 'lengkap/a.csv'], { encoding: 'utf8' })).toBe(
    'Data Anda\r\n',
  )
})
