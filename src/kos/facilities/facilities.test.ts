/*
 * Runs facilities through the signed-in calls of a test store, from adding them to checks, stock,
 * purchases, gas shares and the alerts of the home. Every test starts with a new store on 1 March
 * 2027 and moves the clock with `on`. Tasks are due only from the day they were created, so
 * whether `add` comes before or after a move of the clock decides what counts as missed. Other
 * devices are imitated by writing to the tables directly.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addRunningLease } from '../../../test/billed-leases'
import { addRoom } from '../../../test/rooms'
import { addLocation, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { stableIdFromText } from '../../db/ids'
import { findRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { resolveCurrentLocationId } from '../../store/locations'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { facilityAlerts } from './facility-alerts'
import type { FacilityTaskRow } from './facility-page'

let app: TestApp & { ownerId: string }
let building: string

beforeEach(async () => {
  app = await testStore()
  building = resolveCurrentLocationId(app.db)
  on('2027-03-01')
})
// The clock is shared by the whole module, so a fixed day would otherwise outlive its test.
afterEach(() => setAppClock(undefined))

/**
 * 03:00 UTC is 10:00 in WIB, so the UTC date and the date of the house are the same.
 */
const on = (day: string) => setAppClock(() => new Date(`${day}T03:00:00.000Z`))
const add = (...kinds: string[]) => app.core.facilities.add(kinds, building)
const stored = (id: string) => findRow(app.db, 'kos_facilities', id)!
const page = (id: string) => app.core.facilities.page(id)
/**
 * One text per open check, so a single comparison covers titles, details, order and number.
 */
const due = () =>
  app.core.facilities.list().checks.map(({ title, details }) => `${title}: ${details}`)
const rows = (table: 'kos_facility_checks' | 'kos_photos' | 'expenses') =>
  app.db.select(`SELECT * FROM ${table}`)
const photos = () => app.app.phone.files.list('kos_photos')

const picture = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 0, 0])
const fine = { status: 'NORMAL', note: '' }

test('a building gets each kind once, the same on every phone', () => {
  const [gasId] = add('GAS', 'WIFI')
  // The text behind the id is spelled out on purpose: if its form changed, phones would make
  // different rows for the same facility.
  expect(gasId).toBe(stableIdFromText(`kos-facility|${building}|GAS`))
  expect(page(gasId!).tasks).toMatchObject([
    { id: stableIdFromText(`kos-ftask|${gasId}|0`), details: 'Setiap hari · wajib foto' },
  ])
  expect(page(gasId!)).toMatchObject({
    details: 'Terpasang 1 · cadangan 2\nBiaya gas: termasuk sewa',
    settings: { showOnLink: true },
  })
  // GAS is there already, so only the id of APAR comes back.
  expect(add('GAS', 'APAR')).toEqual([stableIdFromText(`kos-facility|${building}|APAR`)])
  expect(() => add('POMPA', 'LAIN')).toThrow('Fasilitas tidak dikenal')
  // GAS, WIFI and APAR; the call with the unknown kind left nothing behind.
  expect(app.core.facilities.list().rows).toHaveLength(3)
  const other = addLocation(app, { name: 'Gedung Utara' })
  // The building is part of the id, so the same kind can be added again elsewhere.
  expect(app.core.facilities.add(['GAS'], other)).toHaveLength(1)
  expect(app.core.facilities.list().rows[0]?.details).toBe('Normal · cadangan 2 · Gedung Utara')
  // The facility of an archived building leaves the list, which goes from four rows back to three.
  updateRow(app.db, 'locations', { archived_at: '2027-03-01' }, 'id = ?', [other])
  expect(app.core.facilities.list().rows).toHaveLength(3)
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(() => add('POMPA')).toThrow('Anda tidak memiliki akses untuk tindakan ini')
})

test('a kind that another device deleted comes back as it was, and is due from that day on', async () => {
  const [id] = add('APAR', 'GAS') as [string]
  const [pressure, refill] = page(id).tasks
  await app.core.facilities.check(pressure!.id, { ...fine, photo: picture })
  app.core.facilities.changeSettings(id, { expiresOn: '2029-01-01' })
  // Deleted below a day before the rest, so this is the task that must not come back.
  const old = app.core.facilities.saveTask(id, { ...weekly, title: 'Lap tabung' })
  const drop = (table: string, key: string, time: string) =>
    app.db.execute(`UPDATE ${table} SET deleted_at = ? WHERE ${key}`, [time])
  drop('kos_facility_tasks', `id = '${old}'`, '2027-03-02T03:00:00.000Z')
  // These three fall within the same second, with the facility last. Comparing full time stamps
  // would leave the task and the check deleted.
  drop('kos_facility_tasks', `id = '${refill!.id}'`, '2027-03-03T03:00:00.100Z')
  drop('kos_facility_checks', `facility_id = '${id}'`, '2027-03-03T03:00:00.200Z')
  drop('kos_facilities', `id = '${id}'`, '2027-03-03T03:00:00.300Z')
  expect(() => page(id)).toThrow('Fasilitas tidak ditemukan')

  // The return restarts the tasks on 20 April, so APAR has nothing missed in spite of the weeks in
  // between. GAS, unchecked since 1 March, reaches the limit of 30 days looked back, 21 March to
  // 19 April.
  on('2027-04-20')
  expect(add('APAR')).toEqual([id])
  expect(
    page(id)
      .tasks.map(({ title }) => title)
      .sort(),
  ).toEqual([pressure!.title, refill!.title].sort())
  expect(page(id).settings.expiresOn).toBe('2029-01-01')
  expect(page(id).history).toHaveLength(1)
  // The gas was there all the time.
  expect(due().filter((text) => text.includes('Terlewat'))).toEqual([
    'Cek gas & bersih dapur: Gas LPG dapur bersama · Terlewat 19 Apr 2027 (30 kali) · wajib foto',
  ])
})

/**
 * A valid form that other tests vary. 1 March 2027 is a Monday, and monthDay is ignored as long as
 * the check is weekly.
 */
const weekly = {
  title: 'Cek selang',
  every: 'WEEKLY',
  weekday: 1,
  monthDay: 1,
  photoRequired: false,
}

test('who checks a facility says how it is, once a day and with a photo where one is asked for', async () => {
  const [id] = add('GAS') as [string]
  const [task] = page(id).tasks as [FacilityTaskRow]
  const check = (found: object = {}) =>
    app.core.facilities.check(task.id, { ...fine, photo: picture, ...found })
  await expect(check({ photo: undefined })).rejects.toThrow('Foto wajib untuk tugas ini')
  // An empty array must be refused just like a missing photo.
  await expect(check({ photo: new Uint8Array() })).rejects.toThrow('Foto wajib')
  expect(due()).toEqual(['Cek gas & bersih dapur: Gas LPG dapur bersama · Hari ini · wajib foto'])

  await check({ status: 'RUSAK', note: ' Selang bocor ' })
  expect(due()).toEqual([])
  // The insert made version 1 and the status from the check version 2.
  expect(stored(id)).toMatchObject({ status: 'RUSAK', version: 2 })
  expect(page(id).history).toMatchObject([
    {
      title: expect.stringContaining(' · Cek gas & bersih dapur'),
      details: 'Sari Dewi · Selang bocor · berfoto',
    },
  ])
  expect(rows('kos_photos')).toMatchObject([
    {
      owner_type: 'FACILITY',
      kind: 'CEK',
      owner_id: stableIdFromText(`kos-fcheck|${task.id}|2027-03-01`),
    },
  ])
  // What fails after the photo was written takes it back.
  await expect(check()).rejects.toThrow('Tugas ini sudah dicek')
  // Only the photo of the first check is left; the refused one had its file removed.
  expect(await photos()).toHaveLength(1)

  await check({ dueOn: '2027-02-28', status: 'RUSAK' })
  // The facility was RUSAK already, so the second check doesn't raise its version.
  expect(stored(id).version).toBe(2)
  // Another device took the check back.
  app.db.execute("UPDATE kos_facility_checks SET deleted_at = at WHERE due_on = '2027-03-01'")
  // A deleted check leaves its day open again. The next answer has the same derived id and must
  // reuse the row.
  expect(due()).toHaveLength(1)
  await check()
  expect(due()).toEqual([])
  expect(stored(id).status).toBe('NORMAL')
})

test('a check counts as missed when nobody did it the last time', async () => {
  const [id] = add('GAS') as [string]
  const [task] = page(id).tasks as [FacilityTaskRow]
  // The daily task exists since 1 March, so the 1st, 2nd and 3rd are missed and the 4th is today.
  on('2027-03-04')
  const today = 'Cek gas & bersih dapur: Gas LPG dapur bersama · Hari ini · wajib foto'
  expect(due()).toEqual([
    'Cek gas & bersih dapur: Gas LPG dapur bersama · Terlewat 3 Mar 2027 (3 kali) · wajib foto',
    today,
  ])
  // Answering the last missed day is enough: the 1st and 2nd stay open, but the task no longer
  // counts as missed.
  await app.core.facilities.check(task.id, { ...fine, photo: picture, dueOn: '2027-03-03' })
  expect(due()).toEqual([today])
  // Another device switched it off.
  updateRow(app.db, 'kos_facility_tasks', { active: 0 }, 'id = ?', [task.id])
  expect(due()).toEqual([])
})

// Rows that end after the text expect an error. The others go on with the weekday and month day
// that must be stored.
test.each([
  [{ every: 'MONTHLY', monthDay: 31 }, 'Setiap tanggal 31', null, 31],
  [{ every: 'YEARLY', monthDay: 1231 }, 'Setiap 31 Des', null, 1231],
  [{ every: 'DAILY' }, 'Setiap hari', null, null],
  [{ every: 'WEEKLY', weekday: 7 }, 'Setiap Minggu', 7, null],
  [{ title: ' ab ' }, 'Tulis nama tugas, contoh: Cek gas & bersih dapur'],
  [{ every: 'HOURLY' }, 'Pilih jadwal'],
  [{ weekday: 0 }, 'Pilih hari'],
  [{ weekday: 8 }, 'Pilih hari'],
  [{ every: 'MONTHLY', monthDay: 32 }, 'Pilih tanggal'],
  [{ every: 'YEARLY', monthDay: 1301 }, 'Pilih tanggal & bulan'],
  [{ every: 'YEARLY', monthDay: 100 }, 'Pilih tanggal & bulan'],
])('a weekly check changed to %j: %s', (changes, text, ...days: (number | null)[]) => {
  // WIFI brings no tasks of its own, so the page shows just the check saved here.
  const [id] = add('WIFI') as [string]
  const taskId = app.core.facilities.saveTask(id, weekly)
  const change = () => app.core.facilities.saveTask(id, { ...weekly, ...changes }, taskId)
  // With no expected days the change has to throw, and nothing more is looked at.
  if (days.length === 0) return expect(change).toThrow(text)
  change()
  expect(page(id).tasks).toMatchObject([{ id: taskId, details: text }])
  const { weekday, month_day } = findRow(app.db, 'kos_facility_tasks', taskId)!
  // The form sends both a weekday and a month day; the one that the schedule doesn't use must be
  // stored as null.
  expect([weekday, month_day]).toEqual(days)
})

test('stock is swapped in until nothing is left, and bought by the house', () => {
  const [gas, extinguisher] = add('GAS', 'APAR') as [string, string]
  const record = (event: string, bought: { quantity?: number; priceIdr?: number } = {}) =>
    app.core.facilities.record(gas, { event, ...bought })
  const spare = () => JSON.parse(stored(gas).stock_json!).spare
  const labels = (id: string) => page(id).events.map(({ label }) => label)

  // Marking the gas empty takes nothing from the two spares; only a swap does.
  expect(record('EMPTY')).toEqual([])
  expect(labels(gas)).toEqual(['Ganti tabung', 'Beli', 'Rusak', 'Normal lagi'])
  expect(record('SWAP')).toEqual([])
  expect(stored(gas).status).toBe('NORMAL')
  // The first swap left one spare and this one leaves none, which brings the hint to buy.
  expect(record('SWAP')).toEqual(['BUY_SPARE'])
  // Counted before the refused events, to show that none of them leaves a record or changes the
  // stock.
  const events = rows('kos_facility_checks').length
  expect(() => record('SWAP')).toThrow('Cadangan habis. Beli dulu.')
  expect(() => record('BUY', { quantity: 0 })).toThrow('Isi jumlah yang dibeli')
  expect(() => record('BUY', { priceIdr: -1 })).toThrow('Isi harga')
  expect(() => record('BUY', { priceIdr: 0.5 })).toThrow('Nominal tidak valid')
  expect(() => record('LOST')).toThrow('Tindakan tidak dikenal')
  expect([spare(), rows('kos_facility_checks').length]).toEqual([0, events])

  record('BUY', { quantity: 2 })
  // Without a price the stock grows and no expense is made.
  expect([spare(), rows('expenses')]).toEqual([2, []])
  record('BUY', { quantity: 3, priceIdr: 66_000 })
  const [expense] = rows('expenses') as [Row<'expenses'>]
  expect(expense).toMatchObject({
    amount: 66_000,
    category: 'Gas',
    note: 'Gas LPG dapur bersama: beli 3',
  })
  expect(app.db.select('SELECT * FROM kos_cost_links')).toMatchObject([
    { expense_id: expense.id, facility_id: gas, location_id: building },
  ])
  // Events are kept in the same table as checks. This one holds the stock after the purchase, 2 +
  // 3 = 5 spare, and the amount bought.
  expect(rows('kos_facility_checks').at(-1)).toMatchObject({
    status: 'BUY',
    expense_id: expense.id,
    stock_json: '{"inUse":1,"spare":5,"bought":3}',
  })

  // A kind without counted stock only changes its status, and is offered neither a swap nor a
  // purchase.
  app.core.facilities.record(extinguisher, { event: 'EMPTY' })
  expect(stored(extinguisher)).toMatchObject({ status: 'HABIS', stock_json: null })
  expect(labels(extinguisher)).toEqual(['Rusak', 'Normal lagi'])

  // The house pays nothing through who doesn't look after its cash.
  signInAs(app, addStaff(app, 'PETUGAS'))
  // The refusal must undo the stock as well: five spares and one expense, as before.
  expect(() => record('BUY', { priceIdr: 22_000 })).toThrow('Anda tidak memiliki akses')
  expect([spare(), rows('expenses').length]).toEqual([5, 1])
  expect(page(gas).canSpend).toBe(false)
  // Without a price no right to spend is needed, and a missing quantity counts as one.
  record('BUY')
  expect(spare()).toBe(6)
})

test('the rooms pay for shared gas as soon as its month is over and the owner shares it', () => {
  // The purchase and the start of the lease both have to fall in January, the month that is shared
  // out later.
  on('2027-01-05')
  const [gas] = add('GAS') as [string]
  addRunningLease(app.app, addRoom(app), { start_on: '2027-01-05' })
  app.core.facilities.record(gas, { event: 'BUY', quantity: 2, priceIdr: 90_000 })
  // Any lease that can't be planned fails the test through the callback.
  const plan = () =>
    refreshAllKosInvoices(app.app.store(), (error) => expect(error).toBeUndefined())
  const shares = () =>
    app.db.select(
      "SELECT label, amount_idr FROM bill_invoice_lines WHERE kind = 'GAS_SHARE' AND deleted_at IS NULL",
    )
  on('2027-02-03')
  plan()
  // January is over, but the cost rule still includes gas in the rent, so planning adds no share.
  expect(shares()).toEqual([])
  const share = (costRule: string) => app.core.facilities.changeSettings(gas, { costRule })
  expect(() => share('GRATIS')).toThrow('Pilih cara biaya gas')
  // Changing the rule refreshes the invoices itself, without another plan(). The only lease bears
  // the whole 90,000.
  share('PATUNGAN')
  expect(shares()).toEqual([{ label: 'Iuran gas bersama Jan', amount_idr: 90_000 }])
  // Changing back withdraws the line from the invoice.
  share('TERMASUK')
  expect(shares()).toEqual([])
})

test('the home hears what is used up, broken, over or missed', () => {
  const [gas, water, extinguisher, lamps] = add('GAS', 'GALON', 'APAR', 'LAMPU') as string[]
  const change = (id: string | undefined, values: Partial<Row<'kos_facilities'>>) =>
    updateRow(app.db, 'kos_facilities', values, 'id = ?', [id!])
  // The created_at values "1" to "4" rank the facilities, and the alerts below come in that order.
  // This gas is used up with no spares, yet only "habis" is expected and no separate hint about
  // spares.
  change(gas, {
    name: 'Gas',
    created_at: '1',
    status: 'HABIS',
    stock_json: '{"spare":0}',
    expires_on: '2027-01-01',
  })
  change(water, { name: 'Galon', created_at: '2', stock_json: '{"spare":0}' })
  // Nine days after 2 March, the day on which the alerts are read.
  change(extinguisher, { name: 'APAR', created_at: '3', expires_on: '2027-03-11' })
  change(lamps, { name: 'Lampu', created_at: '4', status: 'RUSAK' })
  // One day after the facilities were added, so the checks due on 1 March are now missed, three in
  // all, and they are reported in one alert.
  on('2027-03-02')
  expect(facilityAlerts(app.app.store())).toEqual([
    { kind: 'FACILITY', text: 'Gas habis', urgent: true },
    { kind: 'FACILITY', text: 'Gas kedaluwarsa', urgent: true },
    { kind: 'FACILITY', text: 'Galon: cadangan habis, beli cadangan', urgent: false },
    { kind: 'FACILITY', text: 'APAR kedaluwarsa 9 hari lagi', urgent: false },
    { kind: 'FACILITY', text: 'Lampu rusak', urgent: true },
    { kind: 'FACILITY_MISSED', text: '3 cek fasilitas terlewat', urgent: true },
  ])
})
