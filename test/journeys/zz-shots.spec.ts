/*
 * A walk through the import of a house from a spreadsheet, which leaves numbered screenshots in
 * `/tmp` and prints how long the save took. It starts its own Chromium and needs the app to answer
 * at the base address. There are no assertions: it fails only when an action or a wait for a text
 * or element times out.
 */
import { mkdtempSync, readFileSync } from 'node:fs'
import { chromium, test } from '@playwright/test'
import { writeXlsx } from '../../src/data_io/xlsx-writer'
import { createStore, openFromHome } from './people'

test('shots', async () => {
  const ctx = await chromium.launchPersistentContext(mkdtempSync('/tmp/shot-'), {
    executablePath: '/usr/bin/chromium',
    viewport: { width: 360, height: 740 },
    baseURL: 'http://localhost:5313',
    acceptDownloads: true,
    locale: 'id-ID',
    timezoneId: 'Asia/Jakarta',
  })
  const page = await ctx.newPage()
  await createStore(page)
  await page.getByTestId('home-menu').click()
  await page.getByTestId('home-menu-settings').click()
  await page.getByTestId('settings-kos-import').scrollIntoViewIfNeeded()
  await page.screenshot({ path: '/tmp/s0.png' })
  await page.getByTestId('settings-kos-import').click()
  await page.waitForTimeout(600)
  await page.screenshot({ path: '/tmp/s1.png' })
  // A download that doesn't come within eight seconds becomes `undefined`, so the template's round
  // trip is skipped and the rest still runs.
  const dl = page.waitForEvent('download', { timeout: 8000 }).catch(() => undefined)
  await page.getByTestId('kimp-template').click()
  const d = await dl
  console.log('template', d?.suggestedFilename())
  if (d) await d.saveAs('/tmp/templat.xlsx')
  const pick = async (buffer: Buffer, name = 'Data kos lama 2026.xlsx') => {
    await page.waitForTimeout(500)
    const c = page.waitForEvent('filechooser')
    await page.getByTestId('kimp-pick').click()
    await (await c).setFiles({ name, mimeType: '', buffer })
  }
  if (d) {
    await pick(readFileSync('/tmp/templat.xlsx'), 'templat.xlsx')
    await page.getByTestId('kimp-summary').waitFor()
    await page.waitForTimeout(900)
    await page.screenshot({ path: '/tmp/s2.png' })
  }
  // The rows below are matched to these names by position, so a column added here needs a value at
  // the same place there.
  const header = [
    'kamar',
    'lantai',
    'jenis_kamar',
    'harga_bulanan',
    'cara_listrik',
    'nama_penghuni',
    'hp',
    'tanggal_masuk',
    'lama_sewa',
    'deposit',
    'sudah_bayar_sampai',
    'tunggakan_awal',
    'Catatan',
    'nama_wali',
    'hp_wali',
    'hubungan_wali',
  ]
  // Fifty rooms to a floor give distinct codes: index 0 is room 101, index 57 is 208 on floor 2,
  // and index 499 is 1050 on floor 10.
  const rows = Array.from({ length: 500 }, (_, i) => [
    `${Math.floor(i / 50) + 1}${String((i % 50) + 1).padStart(2, '0')}`,
    Math.floor(i / 50) + 1,
    i % 3 ? 'Standar' : 'Deluxe AC',
    i % 3 ? 1500000 : 2000000,
    i % 2 ? 'Token' : 'Submeter',
    `Penghuni Nomor ${i + 1}`,
    `08120000${1000 + i}`,
    '15/08/2026',
    0,
    1500000,
    i % 5 ? '12/2026' : '',
    i % 5 ? '' : 250000,
    '',
    i % 4 ? '' : 'Ibu Ratna',
    i % 4 ? '' : '081299990000',
    '',
  ])
  // Each row is copied, since the faults below must not reach `rows`, which is imported afterwards
  // as the correct file.
  const bad = rows.map((r) => [...r])
  // Five cells are spoiled in three rows, and the page counts rows, not faults. Row 400 would have
  // been room 901 and now repeats the code of row 0.
  bad[7]![6] = '0813'
  bad[7]![3] = '15,000'
  bad[100]![7] = '31/02/2026'
  bad[100]![8] = 2
  bad[400]![0] = '101'
  await pick(Buffer.from(writeXlsx('Data', [header, ...bad])))
  await page.getByText('3 baris perlu').waitFor()
  await page.waitForTimeout(900)
  await page.screenshot({ path: '/tmp/s3.png' })
  await pick(Buffer.from(writeXlsx('Data', [header, ...rows])))
  await page.getByText('500 baris siap').waitFor()
  await page.waitForTimeout(900)
  await page.screenshot({ path: '/tmp/s4.png' })
  // The printed time includes the pause of 150 ms and the screenshot taken during the save, so it
  // is an upper bound.
  const at = Date.now()
  await page.getByTestId('kimp-save').click()
  await page.waitForTimeout(150)
  await page.screenshot({ path: '/tmp/s5.png' })
  await page.getByTestId('kimp-done').waitFor()
  console.log('saved in', Date.now() - at)
  await page.waitForTimeout(500)
  await page.screenshot({ path: '/tmp/s6.png' })
  await openFromHome(page, 'home-board')
  await page.waitForTimeout(1500)
  await page.screenshot({ path: '/tmp/s7.png' })
  await ctx.close()
})
