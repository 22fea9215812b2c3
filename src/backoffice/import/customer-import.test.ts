/*
 * Takes files of customers through pairing, check and save, then compares the messages per row
 * with what the database holds. Most tests import the same person, Rina, several times, because
 * the difficult rules concern repetition: a balance in a file is an opening balance, and only its
 * difference to earlier imports is posted. The others cover damaged cells, merged or doubled
 * customers, and a save that breaks off halfway. `customers` and `debts` read the tables directly,
 * so they show what was really stored.
 */
import { beforeEach, expect, test } from 'vitest'
import { type PickedFile, pickImport, type Rows } from '../../../test/data-import'
import { activityLog, type TestApp, testStore } from '../../../test/store'
import { writeXlsx } from '../../data_io/xlsx-writer'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import { customerCreditBalance, postCustomerCredit } from '../customers/customer-credit'
import { createCustomer } from '../customers/customers'
import { customerPointsBalance, postLoyaltyPoints } from '../customers/loyalty-points'

let app: TestApp
beforeEach(async () => {
  app = await testStore()
})

const pick = (file: PickedFile['file'], more: Partial<PickedFile> = {}) =>
  pickImport(app, { kind: 'customers', file, ...more })

/**
 * Leaves out the walk-in customer, but not merged ones. The order by creation lets tests compare
 * lists by position.
 */
const customers = () =>
  app.db.select(
    `SELECT name, phone, email, address, notes, birth_date, customer_group, credit_limit, points
     FROM customers WHERE id <> 'customer-walk-in' ORDER BY created_at, id`,
  )

/**
 * Needs the phone exactly as stored, such as `+6281234567801`; for an unknown one the access to
 * `id` throws.
 */
const idOf = (phone: string) =>
  app.db.selectOne<{ id: string }>('SELECT id FROM customers WHERE phone = ?', [phone])!.id

const debts = () =>
  app.db.select('SELECT amount, paid_amount, status, due_date FROM receivables ORDER BY at, id')

test('a list of an old program comes in as it was saved on Windows', async () => {
  // Gathers the oddities of such exports: titles and an empty line, amounts like `Rp 1.250.000,-`,
  // a dash for nothing, a phone as a formula or behind an apostrophe, and quotes inside a name.
  // Saved as latin1, the é is a single byte that is not valid UTF-8 before a space, so the name
  // only comes out right if the reader notices the encoding.
  const text = [
    'Daftar Pelanggan;;;;;;',
    'Kos Melati – per 31/12/2026;;;;;;',
    ';;;;;;',
    'Nama Pelanggan;No. HP;Tgl Lahir;Saldo Deposit;Poin;Piutang;Tempo',
    'André Wijaya;0812-3456-7801;17/08/1990;"Rp 1.250.000,-";120;Rp -;',
    ';;;;;;',
    'Siti "Ibu" Aminah;="081234567802";;-;;75.000;31/1/2027',
    "Andre (lagi);'+62 812 3456 7801;;;;;",
  ].join('\r\n')
  const wrong = await pick(
    Buffer.from(text, 'latin1').map((byte) => byte),
    { name: 'lama.csv' },
  )
  expect(wrong.pairing).toMatchObject({ skippedAbove: 4, sheet: { rows: { length: 3 } } })
  expect(wrong.mustMap).toBe(false)
  expect(wrong.rows.map(({ number, action, errors }) => [number, action, ...errors])).toEqual([
    [5, 'create'],
    [7, 'create'],
    [8, 'create', 'nomor HP +6281234567801 sama dengan baris 5'],
  ])
  expect(wrong.save).toThrow(
    'Ada 1 baris yang salah, tidak ada yang disimpan. Baris 8: nomor HP +6281234567801 sama dengan baris 5',
  )
  expect(customers()).toEqual([])

  // Without its last line the same file has no mistakes left.
  const right = await pick(Buffer.from(text.replace(/\r\nAndre.*/, ''), 'latin1'))
  expect(right.rows[0]).toMatchObject({
    display: 'André Wijaya · +6281234567801',
    warnings: ['Saldo awal impor: poin +120, deposit +Rp1.250.000'],
  })
  // The three balances are André's points and deposit and Siti's debt; cells with `Rp -`, `-` or
  // nothing post none.
  expect(right.save()).toEqual({
    total: 2,
    created: 2,
    updated: 0,
    unchanged: 0,
    openingBalances: 3,
  })
  expect(customers()).toMatchObject([
    { name: 'André Wijaya', phone: '+6281234567801', birth_date: '1990-08-17', points: 120 },
    { name: 'Siti "Ibu" Aminah', phone: '+6281234567802', birth_date: null, points: 0 },
  ])
  expect(customerCreditBalance(app.db, idOf('+6281234567801'))).toBe(1_250_000)
  expect(debts()).toEqual([
    { amount: 75_000, paid_amount: 0, status: 'OPEN', due_date: '2027-01-31' },
  ])
  expect(activityLog(app, { action: 'IMPORT' })).toMatchObject([
    { entity: 'customers', after: { kind: 'customers', format: 'csv', created: 2 } },
  ])
})

test('a workbook keeps phones and dates as numbers', async () => {
  // Row one holds what a spreadsheet makes of good data: a phone without its leading zero, 33102
  // as the day number of 17 August 1990, and a limit with a fraction, which is saved as 500000.
  // The other rows are wrong, the second and third in three cells each, to show that a row reports
  // its mistakes together.
  const file = writeXlsx('Data', [
    ['Nama', 'HP', 'Tanggal lahir', 'Limit'],
    ['Rina', 81_234_567_803, 33_102, 500_000.4],
    ['Budi', '8.12E+10', 99_999, '15,000'],
    ['Tono', '0812', '17/08/2090', '-5000'],
    ['', '081234567804', '', ''],
  ])
  const { rows, save } = await pick(file, { name: 'data.xlsx' })
  expect(rows.map(({ errors }) => errors)).toEqual([
    [],
    [
      'nomor HP rusak oleh Excel ("8.12E+10" — angka terpotong). Ubah kolom telepon ke format Teks lalu ketik ulang nomornya',
      'tanggal lahir bukan tanggal: "99999"',
      'limit kredit "15,000" membingungkan (15,000 = 15 atau 15 ribu?). Tulis 15000 atau 15.000',
    ],
    [
      'nomor HP tidak valid (terlalu pendek): 0812',
      'tanggal lahir tidak boleh di masa depan: "17/08/2090"',
      'limit kredit tidak boleh minus',
    ],
    ['nama wajib diisi'],
  ])
  expect(save).toThrow(/^Ada 3 baris yang salah/)
  ;(
    await pick(
      writeXlsx('Data', [
        ['Nama', 'HP', 'Lahir', 'Limit'],
        ['Rina', 81_234_567_803, 33_102, 500_000.4],
      ]),
      { name: 'a.xlsx' },
    )
  ).save()
  expect(customers()).toMatchObject([
    { phone: '+6281234567803', birth_date: '1990-08-17', credit_limit: 500_000 },
  ])
})

const header = [
  'nama',
  'telepon',
  'catatan',
  'poin',
  'saldo_deposit',
  'saldo_piutang',
  'jatuh_tempo',
]
/**
 * Takes points, deposit, debt and due date in this order. The note stays empty, which must not
 * erase a note that the customer has.
 */
const rina = (...balances: (string | number)[]): Rows => [
  header,
  ['Rina', '081234567801', '', ...balances],
]

test('a file that comes again only adds what has changed in it', async () => {
  const id = createCustomer(app.app.store(), { name: 'Rina', phone: '0812-3456-7801' })
  updateRow(app.db, 'customers', { notes: 'Lantai 2' }, 'id = ?', [id])
  // The number is the same but was stored in another form, so the customer is found and only the
  // phone counts as changed.
  const first = await pick(rina(100, 50_000, 75_000, '31/01/2027'))
  expect(first.rows).toMatchObject([
    {
      action: 'update',
      warnings: [
        'diubah: telepon',
        'Saldo awal impor: poin +100, deposit +Rp50.000, piutang Rp75.000',
      ],
    },
  ])
  first.save()
  expect(customers()).toMatchObject([{ phone: '+6281234567801', notes: 'Lantai 2', points: 100 }])

  // Compared with the first import nothing differs, so no balance is posted twice.
  const again = await pick(rina(100, 50_000, 75_000, '31/01/2027'))
  expect(again.rows).toMatchObject([{ action: 'unchanged', warnings: [] }])

  postLoyaltyPoints(app.app.store(), {
    customerId: id,
    points: -80,
    kind: 'REDEEM',
    note: 'Hadiah',
    refType: 'reward_redemption',
  })
  postCustomerCredit(app.app.store(), {
    customerId: id,
    amount: -30_000,
    kind: 'PAYMENT',
    note: null,
  })
  // After the spending 20 points and Rp20.000 are left. Going from 100 to 19 points would take
  // away 81, and from 50.000 to 29.999 it would take 20.001, one rupiah more than there is.
  expect((await pick(rina(19, 29_999, 0, ''))).rows[0]!.errors).toEqual([
    'poin sudah terpakai (sisa 20), tidak bisa diturunkan ke 19 lewat impor — koreksi di rincian pelanggan',
    'saldo deposit sudah terpakai (sisa Rp20.000), tidak bisa diubah ke Rp29.999 lewat impor',
  ])

  // Smaller differences pass: 20 - 10 leaves 10 points, and 20.000 + 10.000 gives a deposit of
  // 30.000. A debt of 0 cancels the old one, while an empty cell would leave it alone. The
  // cancelling counts as a balance too, which makes three.
  const less = await pick(rina(90, 60_000, 0, ''))
  expect(less.rows[0]!.warnings).toEqual([
    'Saldo awal impor: poin -10, deposit +Rp10.000, piutang dibatalkan',
  ])
  expect(less.save().openingBalances).toBe(3)
  expect(customerPointsBalance(app.db, id)).toBe(10)
  expect(customerCreditBalance(app.db, id)).toBe(30_000)
  expect(debts()).toMatchObject([{ status: 'CANCELLED', amount: 75_000 }])
})

test('what was paid of an old debt stays as it is', async () => {
  const debtOnly = { receivablesOnly: true }
  const noDebt = await pick(rina('', '', '', '31/01/2027'), debtOnly)
  expect(noDebt.rows[0]!.warnings).toEqual(['jatuh tempo diabaikan (tidak ada saldo piutang)'])
  ;(await pick(rina('', '', 75_000, ''), debtOnly)).save()
  ;(await pick(rina('', '', '', '31/01/2027'), debtOnly)).save()
  expect(debts()).toMatchObject([{ amount: 75_000, due_date: '2027-01-31' }])
  // From here on a part is paid, so another amount is refused, while the same 75.000 still passes
  // as unchanged.
  updateRow(app.db, 'receivables', { paid_amount: 25_000 }, '1', [])
  expect((await pick(rina('', '', 50_000, ''), debtOnly)).rows[0]!.errors).toEqual([
    'piutang saldo awal sudah dibayar Rp25.000 — ubah lewat menu Piutang',
  ])
  expect((await pick(rina('', '', 75_000, ''), debtOnly)).rows[0]!.action).toBe('unchanged')
})

test('balances count for the whole chain of a merged customer', async () => {
  ;(await pick(rina(100, 50_000, 75_000, ''))).save()
  const [row, between] = [newRow(), newRow()]
  insertRow(app.db, 'customers', { ...row, name: 'Rina K', phone: '081234567801' })
  insertRow(app.db, 'customers', { ...between, name: 'Rina', merged_into: row.id })
  // Finds only the first customer, because the new one has the same number in its local form. The
  // chain is then Rina, the one between, Rina K.
  updateRow(app.db, 'customers', { merged_into: between.id }, 'phone = ?', ['+6281234567801'])
  const { rows } = await pick(rina(100, 60_000, 75_000, ''))
  // The points and the debt of the first customer are found through the chain and need nothing
  // more; of the deposit only 60.000 - 50.000 is missing.
  expect(rows[0]!.warnings).toEqual([
    'diubah: nama, telepon',
    'Saldo awal impor: deposit +Rp10.000',
  ])
})

test('an import that fails leaves nothing, and the walk-in customer is nobody', async () => {
  const walkIn = { id: 'customer-walk-in', name: 'Umum', phone: '081234567801' }
  insertRow(app.db, 'customers', { ...newRow(), ...walkIn })
  // The walk-in customer has this very number, and still the row creates somebody new.
  const { rows, save } = await pick(rina('', 50_000, '', ''))
  expect(rows).toMatchObject([{ action: 'create' }])
  // The deposit is posted after its customer was inserted, so this trigger stops the save halfway.
  // The empty list below proves that the customer was rolled back as well.
  app.db.execute(
    "CREATE TRIGGER full BEFORE INSERT ON customer_credits BEGIN SELECT raise(ABORT, 'full'); END",
  )
  expect(save).toThrow()
  expect(customers()).toEqual([])
  expect(activityLog(app, { action: 'IMPORT' })).toEqual([])
})

test('who was entered twice is one customer after the import', async () => {
  for (const name of ['Budi', 'Budi S.']) {
    insertRow(app.db, 'customers', { ...newRow(), name, phone: '081234567809' })
  }
  const { save } = await pick(Buffer.from('Nama;Telepon;Saldo Deposit\nBudi;081234567809;50000'))
  save()
  const live = app.db.select<{ id: string }>(
    "SELECT id FROM customers WHERE phone LIKE '%81234567809' AND merged_into IS NULL",
  )
  // One entry in the list means that one of the two is left unmerged, and its amount that the
  // deposit is found there.
  expect(live.map(({ id }) => customerCreditBalance(app.db, id))).toEqual([50_000])
})
