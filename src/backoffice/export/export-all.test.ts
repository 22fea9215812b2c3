/*
 * Exercises the export that goes through the phone's file storage, from the core call to the
 * unpacked zip. Each test starts with a fixed clock and a new store, which the helper exports and
 * opens for reading. The tests check the lists and table copies, the withholding of secret values,
 * the replacing of the earlier archive, the permission and the file name.
 */
import { beforeEach, expect, test } from 'vitest'
import { sell } from '../../../test/sales'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { readXlsxRows } from '../../data_io/xlsx-reader'
import { readZipEntries, zipEntryText } from '../../data_io/zip-reader'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { createCustomer } from '../customers/customers'
import { exportFileName } from './export-all'

let store: TestApp

beforeEach(async () => {
  // The clock is fixed before the store is made, so file names and read-me times are known
  // exactly.
  setAppClock(() => new Date('2026-03-15T14:30:00'))
  store = await testStore()
})

async function exported() {
  const { name, content } = await store.core.backups.exportAll()
  const entries = readZipEntries(new Uint8Array(await content.arrayBuffer()))
  return {
    name,
    files: [...entries.byName.keys()],
    text: (file: string) => zipEntryText(entries, file),
    // The header row comes first in the result; the tests split it off themselves.
    async sheet(file: string) {
      const rows = await readXlsxRows(entries.byName.get(file)!.packed)
      return Array.from(rows, ({ cells }) => cells)
    },
  }
}

test('the archive holds lists to read and a copy of every table, and says so', async () => {
  const rina = createCustomer(store.app.store(), { name: 'Rina, "Ria"', phone: null })
  const old = createCustomer(store.app.store(), { name: 'Rina lama', phone: null })
  for (const name of ['Zaki', 'Ayu']) createCustomer(store.app.store(), { name, phone: null })
  // From here on "Rina lama" counts as part of Rina: the list must drop the old record yet keep
  // its points, 5 + 7 = 12.
  store.db.execute('UPDATE customers SET merged_into = ? WHERE id = ?', [rina, old])
  for (const [customer_id, points] of [
    [rina, 5],
    [old, 7],
  ] as const) {
    const { id, created_at } = newRow()
    insertRow(store.db, 'loyalty_ledger', {
      id,
      created_at,
      customer_id,
      points,
      at: created_at,
      kind: 'EARN',
    })
  }
  const { number } = sell(store, { prices: [15_000] })

  const { name, files, text, sheet } = await exported()
  expect(name).toBe('dravio-data-kos-melati-20260315-1430.zip')
  expect(files.slice(0, 3)).toEqual(['BACA-SAYA.txt', 'pelanggan.xlsx', 'produk.xlsx'])
  const readMe = await text('BACA-SAYA.txt')
  expect(readMe).toMatch(/^EKSPOR SEMUA DATA — DRAVIO KOS\r\n\r\nUsaha {8}: Kos Melati\r\n/)
  expect(readMe).toContain('Dibuat       : 15/03/2026 14.30\r\n')
  expect(readMe).toContain('- penjualan.xlsx           Penjualan (per nota) (1 baris)\r\n')
  expect(readMe).toMatch(/bukan file ini\.\r\n$/)

  const customers = await text('lengkap/customers.csv')
  expect(customers).toContain('"Rina, ""Ria"""')
  // One unit sold is stored as 1000 thousandths; the sheet below shows it as 1.
  expect(await text('lengkap/sale_items.csv')).toContain(',1000,')
  const [log] = activityLog(store, { action: 'EXPORT_ALL_DATA' })
  expect(log?.after).toMatchObject({ file: name, rows: expect.any(Number) })
  // Log and read-me must name the same number of tables, as both come from one count.
  expect(readMe).toContain(`FOLDER lengkap/ (${log?.after.tables} tabel)`)

  const [headers, ...people] = await sheet('pelanggan.xlsx')
  // Poin is found by its header, so moving that column does not break the test; cell 1 is the
  // name.
  const points = people.map((row) => [row[1], row[headers!.indexOf('Poin')]])
  expect(points).toContainEqual(['Rina, "Ria"', '12'])
  expect(points.map(([person]) => person)).toEqual(['Ayu', 'Rina, "Ria"', 'Zaki'])
  const [, item] = await sheet('penjualan_item.xlsx')
  expect(item?.slice(0, 7)).toEqual([
    ...[number, expect.any(String), 'COMPLETED', 'Layanan 1', 'TEST-0', '1', '15000'],
  ])
})

test('nothing that opens a door, a page or an account goes out', async () => {
  // Sixteen characters, the shortest code that the link mask in exportCell replaces. The hyphen
  // checks that it is matched as part of the code.
  const track_code = '8vAKTz7r50YJV-yS'
  const secrets = [track_code, 'kode-4711', 'hash-pin', 'nik-tersandi', 'token-hp', 'DK1.kartu']
  const { db } = store
  const at = newRow().created_at
  const stamps = { created_at: at, updated_at: at }
  db.execute("UPDATE users SET pin_hash = 'hash-pin'")
  db.writeMeta('api_token', 'token-hp')
  // Whole rows sit here as JSON, so no column name gives the hash away and the table has to be
  // left out altogether.
  db.execute(
    `INSERT INTO sync_unapplied_changes VALUES ('users', 'u9', '{"pin_hash":"hash-pin"}', ?)`,
    [at],
  )
  db.execute(
    `INSERT INTO sync_other_versions VALUES ('users', 'u9', 'deed', '{"pin_hash":"hash-pin"}')`,
  )
  // The name must go out and the code must not, which shows that the column is dropped and not the
  // table.
  insertRow(db, 'kos_guardians', {
    id: 'g1',
    occupant_id: 'o1',
    lease_id: 'l1',
    relation: 'IBU',
    name: 'Ratna',
    ...stamps,
    track_code,
  })
  const parcel = { location_id: 'x', number: 'P-1', status: 'MENUNGGU', pickup_code: 'kode-4711' }
  insertRow(db, 'kos_packages', { ...newRow(), ...parcel })
  // The number is exported and the code is not; a column called code is withheld for this table
  // only.
  const card = { location_id: 'x', kind: 'PENGHUNI', code: 'DK1.kartu', number: 'K-01' }
  insertRow(db, 'kos_gate_cards', { ...newRow(), ...card })
  // Here the code sits inside free text, beyond the reach of a filter on column names.
  const reminder = { kind: 'KOS_BILL', message: `Buka https://kos.example/c/${track_code} ya` }
  insertRow(db, 'customer_reminders', { ...newRow(), ...reminder })
  db.execute(
    `INSERT INTO kos_identity_docs (id, customer_id, nik_enc, nik_masked, captured_at, created_at,
       updated_at) VALUES ('d1', 'c1', 'nik-tersandi', '3174****0001', ?, ?, ?)`,
    [at, at, at],
  )
  const { files, text } = await exported()
  expect(await text('lengkap/kos_guardians.csv')).toContain('Ratna')
  expect(await text('lengkap/kos_gate_cards.csv')).toContain('K-01')
  expect(await text('lengkap/customer_reminders.csv')).toContain('https://kos.example/c/••• ya')
  for (const file of files.filter((name) => name.endsWith('.csv'))) {
    const content = await text(file)
    for (const secret of secrets)
      expect(content.includes(secret), `${secret} in ${file}`).toBe(false)
    // The first line holds the column names, so a withheld column would show even if its cells
    // were empty.
    expect(content.split('\r\n')[0]).not.toMatch(/track_code|pickup_code|pin_hash/)
  }
})

test('only the newest export stays, and only who may back up can make one', async () => {
  await exported()
  // A minute later the file name differs, so a single file left proves deletion and not
  // overwriting.
  setAppClock(() => new Date('2026-03-15T14:31:00'))
  await exported()
  expect(await store.app.phone.files.list('ekspor')).toHaveLength(1)
  signInAs(store, addStaff(store, 'ADMIN'))
  await expect(store.core.backups.exportAll()).rejects.toMatchObject({ code: 'FORBIDDEN' })
})

// "***" shrinks to one hyphen and then to nothing, which gives usaha; fifty letters are cut to
// forty.
test.each([
  ['Kos Melati (Pusat)!', 'kos-melati-pusat'],
  ['***', 'usaha'],
  [null, 'usaha'],
  ['A'.repeat(50), 'a'.repeat(40)],
])('the file of "%s" is named after %s', (name, slug) =>
  expect(exportFileName(name, new Date('2026-03-05T04:05:00'))).toBe(
    `dravio-data-${slug}-20260305-0405.zip`,
  ),
)
