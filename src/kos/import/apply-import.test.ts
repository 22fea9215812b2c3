/*
 * Runs the import of a house list against a fresh test store for each test, and reads the tables
 * to see what it wrote. Fixed moments decide which rent period is running, so the expected dates
 * and sums follow from the clock that a test sets. The tests cover the first bills, equality with
 * entry by hand, repeated imports, electricity rules, renewals and a second building. One long
 * random test holds check and apply against each other: what the one calls ready the other must
 * take, and what it refuses must leave no trace.
 */
import { afterAll, beforeEach, expect, test } from 'vitest'
import { setMoment } from '../../../test/bills'
import { csvSheet, type ImportedCells, importSheet } from '../../../test/import-sheet'
import { type Random, randomFrom } from '../../../test/money/random'
import { countAll } from '../../../test/money/recount'
import { addRoom, addRoomType } from '../../../test/rooms'
import { activityLog, addLocation, type TestApp, testStore } from '../../../test/store'
import { addInvoiceLine } from '../../billing/payments/bill-changes'
import { setAppClock } from '../../db/clock'
import type { TableName } from '../../db/schema/tables'
import { changeSetting } from '../../store/settings'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { addLeaseDeposit } from '../leases/lease-money'
import { plainLease } from '../leases/new-lease'
import { saveTenant } from '../tenants/save-tenant'

let app: TestApp

beforeEach(async () => {
  setMoment('2026-03-05T03:00:00Z')
  app = await testStore()
})
// The clock is shared by the whole module, so the fixed moment must not outlive these tests.
afterAll(() => setAppClock(undefined))

/**
 * A table name can't be bound as a parameter, so it stands in the text; its type limits it to
 * known tables.
 */
const rowsOf = (table: TableName) => app.db.select<object>(`SELECT * FROM ${table}`)
const countRows = (table: TableName) => rowsOf(table).length
const apply = async (...rooms: ImportedCells[]) =>
  app.core.kosImport.apply(await importSheet(...rooms))

/**
 * The row that most tests start from, with single cells replaced. On 5 March 2026 a tenant who
 * came on the 15th is in the period that began on 15 February.
 */
const budi = {
  kamar: '001',
  lantai: 2,
  jenis_kamar: 'Standar',
  harga_bulanan: 1_500_000,
  nama_penghuni: 'Budi Santoso',
  hp: '0813-1111-2222',
  tanggal_masuk: '15/08/2025',
}

test("an owner's own list is billed right for its first three months", async () => {
  // The list is read on 2 January 2027, so "paid until" dates in January lie ahead and the
  // contract of room 105 is in its last months.
  setMoment('2027-01-02T03:00:00Z')
  const sheet = csvSheet([
    [
      'No. Kamar',
      'Jenis',
      'Harga Sewa',
      'Nama',
      'WA',
      'Tgl Masuk',
      'Lama Sewa',
      'Lunas s/d',
      'Hutang',
    ],
    ['101', 'Standar', '1.000.000', 'Ani', '081300000101', '15/08/2025', '', '14/01/2027', ''],
    // When the next rent is due.
    ['102', 'Standar', '1.200.000', 'Budi', '081300000102', '20/03/2024', '', '20/01/2027', ''],
    [
      '103',
      'Standar',
      '1.000.000',
      'Citra',
      '081300000103',
      '01/02/2025',
      '',
      '12/2026',
      '150.000',
    ],
    // Has not paid the month that runs, and owes the one before.
    ['104', 'Standar', '1.000.000', 'Dewi', '081300000104', '05/10/2025', '', '', '1.000.000'],
    ['105', 'Standar', '1.000.000', 'Eka', '081300000105', '10/03/2026', '12', '', ''],
  ])
  app.core.kosImport.apply(sheet)
  setMoment('2027-03-31T03:00:00Z')
  // An error of a single invoice would only reach this callback; thrown on, it fails the test.
  refreshAllKosInvoices(app.app.store(), (error) => {
    throw error
  })
  // Sorted by room and start, so that the whole list can be compared, including that no bill is
  // there too many.
  const bills = app.db.select<{ code: string; from: string; idr: number }>(
    `SELECT u.code, i.period_from AS "from", i.subtotal_idr AS idr FROM bill_invoices i
     JOIN kos_leases l ON l.schedule_id = i.schedule_id JOIN kos_units u ON u.id = l.unit_id
     WHERE i.period_from <= '2027-03-31' ORDER BY u.code, i.period_from`,
  )
  // 101 is paid until 14 January and starts on the 15th. 102 names the 20th, its own due day, so
  // its bill starts on that day and not on the 21st. For 103 "12/2026" covers all of December, and
  // the debt makes 1,000,000 + 150,000. 104 names no paid month, so the period from 5 December is
  // billed with the debt, 2,000,000. 105 has a contract of 12 months and gets no bill in this
  // range.
  expect(bills.map(({ code, from, idr }) => `${code} ${from} ${idr}`)).toEqual([
    '101 2027-01-15 1000000',
    '101 2027-02-15 1000000',
    '101 2027-03-15 1000000',
    '102 2027-01-20 1200000',
    '102 2027-02-20 1200000',
    '102 2027-03-20 1200000',
    '103 2027-01-01 1150000',
    '103 2027-02-01 1000000',
    '103 2027-03-01 1000000',
    '104 2026-12-05 2000000',
    '104 2027-01-05 1000000',
    '104 2027-02-05 1000000',
    '104 2027-03-05 1000000',
  ])
})

test('a house comes in with its tenants, their money and their guardians', async () => {
  // Photos of the meter are required here, yet a file can't bring one: the reading below must come
  // in without it.
  changeSetting(app.db, 'kos', { meterPhotoRequired: true })
  const result = await apply(
    {
      ...budi,
      cara_listrik: 'Token',
      nomor_meter_token: '14012345678',
      deposit: 1_000_000,
      tunggakan_awal: 250_000,
      meteran_listrik: '1.245,6',
      nama_wali: 'Rina <b>',
      hp_wali: '081322223333',
      hubungan_wali: 'Tante jauh',
    },
    { ...budi, kamar: '002', jenis_kamar: 'standar', nama_penghuni: 'Eka', hp: '081355556666' },
  )
  // "Standar" and "standar" are one type, so two rooms make one; only the first row names a
  // guardian.
  expect(result).toEqual({ ...nothing, rooms: 2, types: 1, tenants: 2, leases: 2, guardians: 1 })
  // The second row says nothing about electricity, so its room gets no rule of its own.
  expect(rowsOf('kos_units')).toMatchObject([
    { code: '001', floor: 2, status: 'TERISI', electricity_json: '{"mode":"TOKEN"}' },
    { code: '002', electricity_json: null, meter_json: null },
  ])
  // The old debt stands on the first bill, 1,500,000 + 250,000. The deposit does not.
  expect(rowsOf('bill_invoices')).toMatchObject([
    { period_from: '2026-02-15', status: 'DRAFT', subtotal_idr: 1_750_000 },
    { period_from: '2026-02-15', status: 'DRAFT', subtotal_idr: 1_500_000 },
  ])
  // The dot parts thousands and the comma decimals: "1.245,6" is 1245.6, kept in thousandths as
  // 1,245,600. The reading is dated the day before the import.
  expect(rowsOf('kos_meter_readings')).toMatchObject([
    { context: 'MASUK', value_milli: 1_245_600, taken_on: '2026-03-04' },
  ])
  // The tenant is asked; the owner has agreed by bringing them in.
  const { id: owner } = app.db.selectOne<{ id: string }>('SELECT id FROM users')!
  // The angle brackets are dropped from the name. "Tante jauh" is filed as LAIN, with the owner's
  // own words kept in the note.
  expect(rowsOf('kos_guardians')).toMatchObject([
    {
      name: 'Rina b',
      relation: 'LAIN',
      relation_note: 'Tante jauh',
      status: 'MENUNGGU',
      approved_by: owner,
      track_code: expect.stringMatching(/^[\w-]{16}$/),
    },
  ])
  // The import may not record a consent that no tenant has given, though both get a profile.
  expect(countRows('customer_consents')).toBe(0)
  expect(countRows('kos_tenant_profiles')).toBe(2)
})

/** Without ids, secrets and the moments of writing. */
const plainRows = (table: TableName) =>
  rowsOf(table).map((row) =>
    Object.fromEntries(Object.entries(row).filter(([name]) => !/id$|at$|track_code$/.test(name))),
  )

/**
 * Reads seven tables from the store that app holds at that moment, always in the same order, so
 * that two stores can be compared whole.
 */
const ofLease = () =>
  [
    ...(['kos_leases', 'kos_lease_occupants', 'customer_credits', 'bill_schedules'] as const),
    ...(['bill_schedule_terms', 'bill_invoices', 'bill_invoice_lines'] as const),
  ].map(plainRows)

test('money stands where it would if it had been entered by hand', async () => {
  await apply({ ...budi, deposit: 1_000_000, tunggakan_awal: 250_000 })
  const [customer] = rowsOf('customers') as { id: string }[]
  // The deposit is held for the tenant, and no money has come in.
  expect(countAll(app.db)).toEqual({ [`credit ${customer!.id}`]: 1_000_000 })
  // Must be read before app is replaced by the second store.
  const imported = ofLease()

  app = await testStore()
  const type_id = addRoomType(app, { prices_json: '{"1":1500000}' })
  // By hand the start of the running period has to be named; the import finds 15 February by
  // itself from the day of entry.
  const { leaseId, firstInvoiceId } = app.core.leases.create({
    ...plainLease,
    unitId: addRoom(app, { type_id, code: '001' }),
    name: 'Budi Santoso',
    phone: '081311112222',
    depositIdr: 1_000_000,
    startOn: '2025-08-15',
    billingStartOn: '2026-02-15',
  })
  addLeaseDeposit(app.app.store(), leaseId, 1_000_000, { opening: true })
  const debt = { kind: 'OPENING', label: 'Tunggakan sebelumnya (impor)', amountIdr: 250_000 }
  // Kind and label must match those of the import, because the comparison leaves out only ids,
  // secrets and moments.
  addInvoiceLine(app.app.store(), { invoiceId: firstInvoiceId!, ...debt })
  expect(imported).toEqual(ofLease())
})

test('what is there already stays, and a second import of the file adds nothing', async () => {
  const type_id = addRoomType(app, { prices_json: '{"1":900000}' })
  // The room differs from the row in type, price, floor and electricity, so anything the import
  // overwrote would show.
  addRoom(app, { type_id, code: '001', floor: 1, electricity_json: '{"mode":"TERMASUK"}' })
  const room = { ...budi, jenis_kamar: 'VIP' }
  // Neither a room nor the type "VIP" is added: the tenant moves into the room as it stands.
  expect(await apply(room)).toEqual({ ...nothing, tenants: 1, leases: 1 })
  expect(countRows('kos_unit_types')).toBe(1)
  expect(rowsOf('kos_units')).toMatchObject([{ type_id, floor: 1 }])

  // Counts every table, so a stray log entry of the second import would be noticed too.
  const written = countAllRows()
  expect(await apply(room)).toEqual(nothing)
  expect(countAllRows()).toEqual(written)
  // But a guardian may still come to somebody who is there.
  const guardian = { nama_wali: 'Rina', hp_wali: '081322223333' }
  // The tenant and the lease are found again and only the guardian is new; the same row once more
  // adds nothing.
  expect(await apply({ ...room, ...guardian })).toEqual({ ...nothing, guardians: 1 })
  expect(await apply({ ...room, ...guardian })).toEqual(nothing)
})

/**
 * The result of an import that changes nothing. Tests add to it what they expect, so a count they
 * don't mention must be zero.
 */
const nothing = { rooms: 0, types: 0, tenants: 0, leases: 0, guardians: 0, changedRooms: 0 }

const countAllRows = () =>
  app.db
    .select<{ name: TableName }>(
      "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'",
    )
    .map(({ name }) => [name, countRows(name)])

test('where all pay on one day, nobody gets a part of a month for nothing', async () => {
  // Part months are switched on and would tempt the import to shorten the first bill. Paid until
  // the end of February, the tenant owes the whole of March.
  changeSetting(app.db, 'kos', { dueRule: 'FIXED_DAY', fixedDay: 1, prorateIn: true })
  await apply({ ...budi, sudah_bayar_sampai: '02/2026' })
  expect(rowsOf('bill_invoices')).toMatchObject([
    { period_from: '2026-03-01', period_to: '2026-03-31', subtotal_idr: 1_500_000 },
  ])
})

test('who came on the 31st keeps that day, also when they are imported in February', async () => {
  // On 10 March the running period of somebody who came on the 31st is the one that began on the
  // last day of February.
  setAppClock(() => new Date('2026-03-10T03:00:00.000Z'))
  await apply({ ...budi, tanggal_masuk: '31/08/2025' })
  setAppClock(() => new Date('2026-04-28T03:00:00.000Z'))
  refreshAllKosInvoices(app.app.store(), (error) => {
    throw error
  })
  // February ends on the 28th, but the next period goes back to 31 March and April gives the 30th.
  // Counting on from the bill before would have left the tenant on the 28th. Each period ends the
  // day before the next begins.
  expect(rowsOf('bill_invoices')).toMatchObject([
    { period_from: '2026-02-28', period_to: '2026-03-30' },
    { period_from: '2026-03-31', period_to: '2026-04-29' },
    { period_from: '2026-04-30', period_to: '2026-05-30' },
  ])
})

test('somebody whom the house rules would not let in today stays where they live', async () => {
  changeSetting(app.db, 'kos', { rules: { gender: 'WANITA' } })
  // Stored beforehand with a gender that the rules refuse. The import recognises the tenant
  // despite the dashes in the phone number, so no tenant is added.
  saveTenant(app.app.store(), { name: 'Budi Santoso', phone: '081311112222', gender: 'L' })
  expect(await apply(budi)).toMatchObject({ tenants: 0, leases: 1 })
  // The rule does not stop the lease, but the log keeps what it was in conflict with.
  expect(activityLog(app, { action: 'KOS_LEASE_CREATE' })).toMatchObject([
    { after: { ruleWarnings: ['Budi Santoso tidak sesuai jenis kos kamar ini'] } },
  ])
})

/**
 * Electricity billed by the room's own meter, at a price for each kWh.
 */
const byMeter = (price_per_kwh_idr: number) => ({ mode: 'SUBMETER', price_per_kwh_idr })

test.each<[string, { own?: object; type?: object; row?: string }, object | null]>([
  ['of which its row says nothing', {}, null],
  ['that once came in without a price', { own: byMeter(0) }, null],
  ['like the house', { row: 'Submeter' }, byMeter(1500)],
  ['that had a prepaid meter', { own: { mode: 'TOKEN' }, row: 'Submeter' }, byMeter(1500)],
  ['like its type', { type: byMeter(1800), row: 'Submeter' }, byMeter(1800)],
  ['with a price of its own', { own: byMeter(1900), row: 'Submeter' }, byMeter(1900)],
  ['unlike its type', { type: { mode: 'TOKEN' }, row: 'Submeter' }, byMeter(1500)],
  ['with a prepaid meter', { row: 'Token' }, { mode: 'TOKEN' }],
])(
  'a room %s has the way that its row names, with the price of today',
  async (_, { own, type, row = '' }, rule) => {
    // The price of the house, which a room gets only when neither it nor its type has one: 1900 of
    // its own goes before 1800 of the type, and that before 1500.
    changeSetting(app.db, 'kos', { electricity: byMeter(1500) })
    // Undefined stays undefined, so the room or type is added without a rule.
    const json = (some?: object) => some && JSON.stringify(some)
    const type_id = addRoomType(app, { prices_json: '{"1":900000}', electricity_json: json(type) })
    addRoom(app, { type_id, code: '001', electricity_json: json(own) })
    await apply({ ...budi, cara_listrik: row })
    const [room] = rowsOf('kos_units') as { electricity_json: string | null }[]
    // An empty column becomes a JSON null, to be compared with the null of the table above; for a
    // rule only the named fields must agree.
    expect(JSON.parse(room!.electricity_json ?? 'null')).toEqual(
      rule && expect.objectContaining(rule),
    )
  },
)

test('after a rise the next tenant of an imported room pays the new price', async () => {
  changeSetting(app.db, 'kos', { electricity: byMeter(1500) })
  // Takes the name out, so that the second row still has a phone and a date but no tenant, and its
  // room comes in empty.
  const { nama_penghuni, ...empty } = { ...budi, cara_listrik: 'Submeter' }
  await apply({ ...empty, nama_penghuni }, { ...empty, kamar: '002' })
  const { values } = app.core.settings.rentRules()
  // A house of both kinds goes back to what most of its rooms have.
  for (const electricity of [byMeter(1700), { mode: 'TOKEN' }]) {
    app.core.settings.saveRentRules({ ...values, electricity })
    // The tenant keeps the 1,500 of the day they came in, while the empty room follows the rise to
    // 1,700. When the house then turns to prepaid meters, the empty room stays with its meter and
    // that last price.
    expect(app.core.meters.round().lines).toMatchObject([
      { details: 'Budi Santoso · Lantai 2 · Rp1.500/kWh' },
      { details: 'kosong (angka tetap dicatat) · Lantai 2 · Rp1.700/kWh' },
    ])
  }
})

/** Mostly right, as real files are. */
function someRoom({ below, oneOf, percent }: Random): ImportedCells {
  // Wrong cells are rare because a row has many: with more of them hardly a file would be ready,
  // and the taking would go untested.
  const often = (right: string[], wrong: string[]) => oneOf(percent(97) ? right : wrong)
  // Stops at the 28th, so that the date exists in February as well.
  const day = `${below(28) + 1}/${below(2) + 1}/2026`
  const tenant = {
    nama_penghuni: often(['Budi', 'Eka', 'Sari'], ['<>', 'x'.repeat(121)]),
    hp: `08131111${1000 + below(60)}`,
    tanggal_masuk: often([day, `${below(28) + 1}/8/2025`], ['11/3/2026', '31/2/2026', '']),
    lama_sewa: often(['', '0', '0', '12'], ['1', '3', '2']),
    deposit: often(['', '0', '500.000'], ['15,000', '-1']),
    sudah_bayar_sampai: often(['', '02/2026', '3/2026', '12/2025'], ['2026', '12/2099']),
    tunggakan_awal: often(['', '', '', '75000'], ['999999999999']),
    meteran_listrik: often(['', '0', '1245,6'], ['1000000000', '999999999']),
    nama_wali: often(['', '', 'Rina'], ['<>']),
    hp_wali: often(['081322223333'], ['0813']),
    hubungan_wali: oneOf(['', 'Ibu', 'PA']),
  }
  // Rooms come in both cases of the letter and from a small range, so files meet rooms that are
  // there already. About three rows in ten have no tenant at all.
  return {
    kamar: often([`A${below(90)}`, `a${below(90)}`], ['', 'A|1']),
    lantai: often(['', '1', '200'], ['-1']),
    jenis_kamar: oneOf(['', 'Standar', 'STANDAR', `Tipe ${below(9)}`]),
    harga_bulanan: often(['1500000', 'Rp 1.500.000,-'], ['', '0']),
    cara_listrik: often(['', 'token', 'submeter'], ['genset']),
    nomor_meter_token: oneOf(['', '123']),
    ...(percent(70) && tenant),
  }
}

test.each([
  ['FOLLOW_START', 1],
  ['FIXED_DAY', 1],
  ['FIXED_DAY', 25],
])(
  'a file is taken if, and only if, the check calls it ready (%s %i)',
  async (dueRule, fixedDay) => {
    // The seed comes from the case, 13, 10 and 34, so each has its own files and a failure comes
    // back on the next run.
    const random = randomFrom(fixedDay + dueRule.length)
    const rules = { gender: 'WANITA' }
    const settings = { dueRule, fixedDay, prorateIn: true, meterPhotoRequired: true, rules }
    changeSetting(app.db, 'kos', settings)
    // The second type has no price, which a row without one can't fall back on.
    const typeIds = ['{"1":1000000}', '{}'].map((prices_json) => addRoomType(app, { prices_json }))
    const statuses = ['KOSONG', 'KOSONG', 'KOSONG', 'PERBAIKAN', 'NONAKTIF']
    // Rooms A0 to A29 exist and the rows draw from A0 to A89, so known and new rooms both occur.
    // Some point to a type that does not exist or to none.
    for (let index = 0; index < 30; index++) {
      const type_id = random.oneOf([typeIds[0]!, typeIds[0]!, typeIds[1]!, 'deleted', null])
      addRoom(app, { code: `A${index}`, type_id, status: random.oneOf(statuses) })
    }
    let taken = 0
    for (let file = 0; file < 120; file++) {
      // The first 40 files meet a house without this price for electricity, the rest one that has
      // it.
      if (file === 40) changeSetting(app.db, 'kos', { ...settings, electricity: byMeter(1500) })
      const sheet = await importSheet(
        ...Array.from({ length: random.from(1, 2) }, () => someRoom(random)),
      )
      // Nothing may happen between the check and the import, since both must judge the same state
      // of the store.
      const { isReady, rows } = app.core.kosImport.check(sheet)
      if (isReady) {
        app.core.kosImport.apply(sheet)
        taken++
      } else {
        const written = countAllRows()
        const { number, errors } = rows.find((row) => row.errors.length > 0)!
        // The message has to name the first row with an error and the first of its errors, as the
        // check lists them.
        expect(() => app.core.kosImport.apply(sheet)).toThrow(`Baris ${number}: ${errors[0]}`)
        // A file is taken whole or not at all: a good first row must not stay when the second is
        // refused.
        expect(countAllRows()).toEqual(written)
      }
    }
    // Keeps the test from passing on refusals alone.
    expect(taken).toBeGreaterThan(20)
  },
)

test('contracts that came in paid up are renewed as agreed, and nobody pays twice', async () => {
  // Six months from 1 October end on 31 March. The one month below ends on 14 March, yet is paid
  // through April.
  const half = { tanggal_masuk: '01/10/2025', lama_sewa: 6 }
  const month = { tanggal_masuk: '15/02/2026', lama_sewa: 1, sudah_bayar_sampai: '2026-04' }
  const eka = { kamar: '002', nama_penghuni: 'Eka', hp: '081355556666' }
  await apply({ ...budi, ...half }, { ...budi, ...eka, ...month })
  // Finds the contract by its present last day, which each renewal moves on. The offers are read
  // first, as they belong to the contract before it is renewed.
  const renew = (endOn: string, months: number) => {
    const [lease] = app.db.select<{ id: string }>('SELECT id FROM kos_leases WHERE end_on = ?', [
      endOn,
    ])
    const offers = app.core.leases.renewalOffers(lease!.id)
    app.core.leases.renew(lease!.id, { months, depositTopUpIdr: 0 })
    return offers.find((offer) => offer.months === months)
  }
  // Six months at 1,500,000 are offered as one period of 9,000,000.
  expect(renew('2026-03-31', 6)).toMatchObject({ startOn: '2026-04-01', periodPriceIdr: 9_000_000 })
  expect(renew('2026-03-14', 1)).toMatchObject({ startOn: '2026-03-15', periodPriceIdr: 1_500_000 })
  for (const endOn of ['2026-04-14', '2026-05-14']) renew(endOn, 1)
  // Three renewals take the second tenant from 15 March to 14 June, but only the period from 15
  // May is billed, because the earlier ones were paid before the import.
  expect(rowsOf('bill_invoices')).toMatchObject([
    { period_from: '2026-04-01', subtotal_idr: 9_000_000 },
    { period_from: '2026-05-15', subtotal_idr: 1_500_000 },
  ])
})

test('a file for the second building adds its rooms there, also under numbers of the first', async () => {
  const there = addLocation(app, { name: 'Melati 2' })
  const sheet = await importSheet({ kamar: '001', jenis_kamar: 'Standar', harga_bulanan: 1e6 })
  const { kosImport } = app.core
  kosImport.apply(sheet)
  // The notes of the first row tell whether the room is new in that building.
  const isReadyFor = (building?: string) => kosImport.check(sheet, building).rows[0]!.notes
  // Room 001 is known in the first building by now and still new in the second.
  expect(isReadyFor(there)).not.toEqual(isReadyFor())
  kosImport.apply(sheet, there)
  const { locationId } = kosImport.target()
  // The file without a building went to the location that target names, and the same number now
  // stands once in each.
  expect(rowsOf('kos_units')).toMatchObject([{ location_id: locationId }, { location_id: there }])
})
