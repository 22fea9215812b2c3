/*
 * Tests the home as a person sees it, through core.kosHome on a fresh store for each test. Some
 * states are reached through the services, others are written straight into the tables. The clock
 * is set by hand, and many cases come in pairs on either side of a limit, so a rule that is off by
 * one day fails. After signInAs every later look at the home is that of the new person, so the
 * order of the steps matters.
 */
import { afterEach, expect, test } from 'vitest'
import { pay, payInFull, setMoment, tenantWithBills } from '../../../test/bills'
import { receiveRequest } from '../../../test/cloud/tenants'
import { addBilledLease, newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { addLocation, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import type { NewRow, Row } from '../../db/schema/tables'
import { resolveCurrentLocationId } from '../../store/locations'
import { setKosMode } from '../settings/kos-settings'

// The clock outlives a single test, so a moment set in one would otherwise still hold in the next.
afterEach(() => setAppClock(() => new Date()))

/**
 * Puts the part about the house beside the frame, so that a test can read both from one object. It
 * suits only people who see the whole house: for others "house" is undefined, the spread adds
 * nothing and the fields are simply missing. Tests for a technician or a guard therefore call
 * view() themselves.
 */
function home({ core }: TestApp) {
  const { house, ...frame } = core.kosHome.view()
  return { ...frame, ...house! }
}

test('a house without rooms is led to its set-up, and each person to what they may do', async () => {
  const store = await testStore()
  // The owner may add tenants, yet canAddTenant is false, because kosHomeFrame also wants at least
  // one room that isn't deleted.
  expect(home(store)).toMatchObject({
    greeting: 'Halo, Sari Dewi · Pemilik',
    setUpText: expect.stringMatching(/^Kos lengkap\. /),
    rooms: undefined,
    money: undefined,
    canAddTenant: false,
  })
  addRoom(store)
  expect(home(store)).toMatchObject({
    setUpText: undefined,
    rooms: { TOTAL: 1, KOSONG: 1 },
    money: { unpaid: { count: 0 }, canReceive: true },
    canAddTenant: true,
  })
  // From here on the home is Budi's. The room still exists, so canAddTenant turns false only for
  // want of services.manage.
  signInAs(store, addStaff(store, 'PETUGAS', { name: 'Budi' }))
  const { money, menu, canAddTenant } = home(store)
  expect(money).toMatchObject({ canReceive: true, canKeepTwice: false, canCancelPayments: false })
  expect(canAddTenant).toBe(false)
  const offered = menu.map(({ key }) => key)
  expect(offered).toEqual(expect.arrayContaining(['home-board', 'home-unpaid', 'home-settings']))
  // These four need services.manage, customers.view, shift.manage and sales.view, in this order,
  // so the loop shows that each of these rights is respected.
  for (const key of ['home-new-lease', 'home-tenants', 'home-shift', 'home-sales']) {
    expect(offered).not.toContain(key)
  }
  const settings = store.core.kosHome.settingsMenu().flatMap(({ entries }) => entries)
  // Compares the whole list with its order, so a new or moved settings row without a condition has
  // to be entered here, too.
  expect(settings.map(({ key }) => key)).toEqual([
    ...[
      'settings-types',
      'settings-rules',
      'settings-gate',
      'settings-rent',
      'settings-wa',
      'settings-sync',
      'settings-printer',
      'settings-support',
      'settings-update',
    ],
  ])
})

test('late rooms, owed money, lapsed bookings and ending leases are counted to the day', async () => {
  const store = await tenantWithBills()
  const { db } = store
  // At 03:00 UTC it is already daytime of the same date in all Indonesian time zones, so the day
  // is not in doubt.
  setMoment('2026-03-10T03:00:00Z')
  const lease = (code: string, row: object) => {
    const { leaseId } = addBilledLease(store, addRoom(store, { code }), { start_on: '2026-01-01' })
    // Names and values come from the same object and so keep the same order, which the
    // placeholders rely on. The keys of "row" have to be real column names, as they go into the
    // SQL as they are.
    const [set, values] = [Object.keys(row), Object.values(row)]
    db.execute(`UPDATE kos_leases SET ${set.map((name) => `${name} = ?`)} WHERE id = ?`, [
      ...values,
      leaseId,
    ])
  }
  // A booking that ran until yesterday is overdue; B2, which runs until today, is not.
  lease('B1', { status: 'DIPESAN', booked_until: '2026-03-09' })
  lease('B2', { status: 'DIPESAN', booked_until: '2026-03-10' })
  // 9 April is 30 days after 10 March and still counts as ending soon; 10 April, at 31 days, does
  // not.
  lease('E1', { end_on: '2026-04-09' })
  lease('E2', { end_on: '2026-04-10' })
  const { rooms, money, overdueBookings, endingLeases } = home(store)
  // Four rooms are added here and one comes with tenantWithBills. Only that one is late, with
  // three bills of Rp1.000.000.
  expect(rooms).toMatchObject({ TOTAL: 5, TELAT: 1 })
  expect(money?.unpaid).toMatchObject({ count: 3, title: 'Belum bayar Rp3.000.000' })
  expect(overdueBookings).toMatchObject([
    {
      roomCode: 'B1',
      details: 'Dipesan sampai 9 Mar 2026. Perpanjang, hanguskan, atau kembalikan.',
    },
  ])
  expect(endingLeases).toMatchObject({ count: 1, first: [{ details: 'Habis 9 Apr 2026' }] })
})

// Looked at on 14 February. A3 ends that very day, so it is still ending and not yet ended. A4 was
// renewed and A5 is settled, so neither appears.
test('a lease that has run out stays on the home until it is renewed or settled', async () => {
  const store = await testStore()
  setMoment('2026-01-20T03:00:00Z')
  const lease = (code: string, end_on: string, changes = {}) =>
    addBilledLease(store, addRoom(store, { code }), {
      start_on: '2026-01-01',
      end_on,
      number: code,
      ...changes,
    }).leaseId
  lease('A1', '2026-01-31')
  lease('A2', '2026-02-13')
  lease('A3', '2026-02-14')
  const renewed = lease('A4', '2026-01-31')
  lease('A5', '2026-01-31', { status: 'SELESAI' })
  const leaving = lease('A6', '2026-12-31')
  // The notice counts before the end in the contract: A6 would run until 31 December, but is shown
  // as gone since 4 February.
  store.core.leases.giveNotice(leaving, '2026-02-04')
  store.core.leases.renew(renewed, { months: 3, depositTopUpIdr: 0 })
  setMoment('2026-02-14T03:00:00Z')
  expect(home(store).endingLeases).toMatchObject({ count: 1, first: [{ title: /A3/ }] })
  // The longest ended comes first: 31 January, 4 February, 13 February.
  expect(home(store).endedLeases.map(({ title, details }) => [title, details])).toEqual([
    ['A1 · Sari Wijaya', 'Habis 14 hari lalu'],
    ['A6 · Sari Wijaya', 'Keluar 10 hari lalu, belum dihitung'],
    ['A2 · Sari Wijaya', 'Habis kemarin'],
  ])
})

test('two equal payments are asked about for 30 days, until somebody decides', async () => {
  const store = await tenantWithBills()
  const { core, bills } = store
  const [invoiceId] = bills as [string]
  const twicePaid = () => home(store).money!.twicePaid
  // Each payment is half of a bill of Rp1.000.000, so the two together fill it exactly. What
  // raises the question is that they are equal, not that too much was paid.
  pay(store, { invoiceIds: [invoiceId], amountIdr: 500_000 })
  expect(twicePaid()).toEqual([])
  pay(store, { invoiceIds: [invoiceId], amountIdr: 500_000 })
  const [pair] = twicePaid()
  expect(pair).toMatchObject({ invoiceId, payment: { amountText: 'Rp500.000' } })
  // The 30 days run to the hour and not to the end of the day: on 29 March the pair is still asked
  // about at 02:00 UTC, but no longer at 04:00.
  setMoment('2026-03-29T02:00:00Z')
  expect(twicePaid()).toHaveLength(1)
  // Older ones are neither counted nor shown, also while another pair is new.
  setMoment('2026-03-29T04:00:00Z')
  pay(store, { invoiceIds: [bills[1]!], amountIdr: 500_000 })
  pay(store, { invoiceIds: [bills[1]!], amountIdr: 500_000 })
  expect(twicePaid()).toMatchObject([{ invoiceId: bills[1] }])
  // Keeping both also answers the question, so the pair leaves the list although neither payment
  // was cancelled.
  core.payments.keepBothPayments(twicePaid()[0]!.payment.id)
  expect(twicePaid()).toEqual([])
})

test('what two phones took beyond a bill is asked about, and becomes credit when both are right', async () => {
  const store = await tenantWithBills()
  const { core, db, bills } = store
  pay(store, { invoiceIds: bills, amountIdr: 3_000_000 })
  expect(home(store).money!.twicePaid).toEqual([])
  const [payment] = db.select<Row<'bill_payments'>>('SELECT * FROM bill_payments')
  // Stands for a payment taken on another phone: a copy of the first with an id, number and sum of
  // its own. The bills of Rp3.000.000 have then received Rp3.300.000.
  const other = { ...newRow(), number: 'KW-H2-1', amount_idr: 300_000, sale_id: null }
  insertRow(db, 'bill_payments', { ...payment!, ...other, at: '2026-02-28T04:00:00Z' })
  const [asked] = home(store).money!.twicePaid
  expect(asked).toMatchObject({
    details: expect.stringContaining('dibayar lebih Rp300.000'),
    payment: { number: 'KW-H2-1' },
  })
  // Once both are kept, the same Rp300.000 moves from the question about paying twice to the
  // balance of the tenant.
  core.payments.keepBothPayments(asked!.payment.id)
  expect(home(store).money).toMatchObject({
    twicePaid: [],
    overpaid: [{ details: expect.stringContaining('Saldo Rp300.000') }],
  })
})

test('money paid too much is shown, and a deposit is not', async () => {
  const store = await tenantWithBills()
  pay(store, { invoiceIds: store.bills, amountIdr: 3_250_000 })
  const { overpaid } = home(store).money!
  expect(overpaid).toMatchObject([{ details: expect.stringContaining('Saldo Rp250.000 dipakai') }])
  // Merged records share one balance, which is shown once.
  const merged = { ...newRow(), name: 'Rina Wati' }
  insertRow(store.db, 'customers', merged)
  // The old record now points to "Rina Wati", so the balance appears under her name. The expected
  // list has one element and the same details, so a balance shown once for each record would fail.
  updateRow(store.db, 'customers', { merged_into: merged.id }, 'id = ?', [overpaid[0]!.customerId])
  expect(home(store).money!.overpaid).toMatchObject([
    { title: 'Kelebihan bayar, periksa: Rina Wati', details: overpaid[0]!.details },
  ])
})

// All bills up to March are paid, so the further payment is for April. From 16 March it passes as
// early rent, one day sooner it has to be looked at.
test.each([
  ['2026-03-16', 0],
  // So soon it may well be somebody else's, noted for the wrong tenant.
  ['2026-03-15', 1],
])(
  'rent that came on %s, before April, needs %i looks until no bill takes it',
  async (day, looks) => {
    const store = await tenantWithBills()
    const { core, bills, leaseId } = store
    pay(store, { invoiceIds: bills, amountIdr: 3_000_000 })
    setMoment(`${day}T03:00:00Z`)
    pay(store, { invoiceIds: bills.slice(2), isEarly: true })
    expect(home(store).money!.overpaid).toHaveLength(looks)
    // With the lease ending on 31 March no April bill will come, so the money needs a look in both
    // cases, and still just once.
    core.leases.giveNotice(leaseId, '2026-03-31')
    expect(home(store).money!.overpaid).toHaveLength(1)
  },
)

// Two separate payments on the first day pass as rent for two months. The same money in one sum,
// or two days later, has to be checked.
test.each([
  ['2026-03-10', [1_000_000, 1_000_000], 0],
  // It may well be the deposit.
  ['2026-03-10', [2_000_000], 1],
  ['2026-03-12', [1_000_000, 1_000_000], 1],
])(
  'on %s somebody who came on 10 March brings %j for two months: %i to check',
  async (day, sums, looks) => {
    setMoment('2026-03-10T03:00:00Z')
    const store = await testStore()
    const lease = newLease(addRoom(store), { startOn: '2026-03-10' })
    const bill = store.core.leases.create(lease).firstInvoiceId!
    setMoment(`${day}T03:00:00Z`)
    // Only the second payment is marked as early; the first one settles the bill of the first
    // month.
    sums.forEach((amountIdr, index) => {
      pay(store, { invoiceIds: [bill], amountIdr, isEarly: index > 0 })
    })
    expect(home(store).money!.overpaid).toHaveLength(looks)
  },
)

test('who once paid Rp5.000 too much may bring rent early like everybody else', async () => {
  const store = await tenantWithBills()
  const { bills } = store
  // Rp5.000 more than the bill. At the end neither this remainder nor the early rent may be left
  // to check.
  pay(store, { invoiceIds: bills.slice(0, 1), amountIdr: 1_005_000 })
  for (const bill of bills.slice(1)) payInFull(store, [bill])
  setMoment('2026-03-20T03:00:00Z')
  pay(store, { invoiceIds: bills.slice(2), isEarly: true })
  expect(home(store).money!.overpaid).toEqual([])
})

// The lease in the second building and the prospect are made while everything is visible, so
// nothing counts as hidden until the mode changes.
test('what the simple mode hides can still be finished', async () => {
  const store = await testStore()
  const { app, core, db } = store
  const location_id = addLocation(store, { name: 'Kos Mawar' })
  addBilledLease(store, addRoom(store, { code: 'M1', location_id }), { start_on: '2026-01-01' })
  insertRow(db, 'kos_prospects', { ...newRow(), name: 'Rina', status: 'SURVEI' })
  expect(home(store)).toMatchObject({
    running: undefined,
    houseName: expect.stringMatching(/^Kos Melati · ./),
  })
  setKosMode(app.store(), 'SEDERHANA')
  // The title counts both entries, while the details name the first, which is the lease because
  // leases come before prospects.
  expect(home(store).running).toEqual({
    title: 'Masih berjalan (2)',
    details: 'Kontrak kamar M1 (Kos Mawar)',
  })
  expect(core.kosHome.runningItems()).toMatchObject([
    { kind: 'lease', status: 'gedung lain, masih berjalan' },
    { kind: 'prospects', status: '1 masih berjalan', path: '/calon' },
  ])
})

test('assigned repairs, checks and shared gas can be finished in the simple mode, too', async () => {
  setMoment('2027-01-05T03:00:00Z')
  const store = await testStore()
  const { app, core, db, ownerId } = store
  const [gas] = core.facilities.add(['GAS'], resolveCurrentLocationId(db)) as [string]
  addBilledLease(store, addRoom(store), { start_on: '2027-01-05' })
  core.facilities.record(gas, { event: 'BUY', quantity: 1, priceIdr: 90_000 })
  setMoment('2027-02-03T03:00:00Z')
  core.facilities.changeSettings(gas, { costRule: 'PATUNGAN' })
  // Only G-0001 is expected later: G-0002 is finished, and G-0003 is assigned to nobody.
  for (const [number, ticket] of Object.entries({
    'G-0001': { status: 'DIKERJAKAN', assignee_user_id: ownerId },
    'G-0002': { status: 'BERES', assignee_user_id: ownerId },
    'G-0003': { status: 'DITERIMA' },
  })) {
    insertRow(db, 'kos_tickets', { ...newRow(), number, ...ticket })
  }
  const running = () => core.kosHome.runningItems().map(({ title, status }) => [title, status])
  expect(running()).toEqual([])
  setKosMode(app.store(), 'SEDERHANA')
  const ticket = ['Gangguan G-0001 sudah ditugaskan', 'belum selesai']
  expect(running()).toEqual([ticket, [expect.stringMatching(/^Cek .+: ./), 'terlewat']])
  // With the checks of the gas switched off, its shared cost is listed in place of the missed
  // check.
  updateRow(db, 'kos_facility_tasks', { active: 0 }, 'facility_id = ?', [gas])
  expect(running()).toEqual([
    ticket,
    [expect.stringMatching(/^Patungan ./), 'sudah masuk draf tagihan'],
  ])
})

test('a technician finds own tickets at the home, the rest of the house does not', async () => {
  setMoment('2026-03-10T03:00:00Z')
  const store = await testStore()
  const { core, db, ownerId } = store
  const budi = addStaff(store, 'PETUGAS', { name: 'Budi' })
  core.staffJobs.setRights(budi, { job: 'TEKNISI' })
  // Fields passed in replace the defaults, so a bare call gives an open ticket for Budi.
  const add = (ticket: Partial<NewRow<'kos_tickets'>>) =>
    insertRow(db, 'kos_tickets', {
      ...newRow(),
      number: 'G-0001',
      category: 'AC',
      assignee_user_id: budi,
      ...ticket,
    })
  add({ number: 'G-0002', urgency: 'DARURAT', created_at: '2026-03-10T01:00:00Z' })
  add({ number: 'G-0003', status: 'DIKERJAKAN', created_at: '2026-03-01T01:00:00Z' })
  add({ status: 'BERES' })
  add({ assignee_user_id: ownerId })

  addRoom(store)
  // The owner sees the tickets of everybody: three are open, as the one marked BERES doesn't
  // count, and the oldest dates from 1 March, nine days earlier.
  expect(core.kosHome.view()).toMatchObject({
    technician: undefined,
    house: {
      comfort: [
        { kind: 'TICKETS', text: '3 gangguan terbuka, tertua 9 hari', path: '/gangguan' },
        { kind: 'LATE', urgent: true, path: '/gangguan?pilih=LATE' },
      ],
    },
  })
  signInAs(store, budi)
  // Budi gets only his own two open tickets. The emergency is late after two hours, the other one
  // not even after nine days.
  expect(core.kosHome.view()).toMatchObject({
    greeting: 'Halo, Budi · Teknisi',
    house: undefined,
    technician: [
      { title: 'G-0002 · AC & kipas', details: 'Lainnya · Diterima · Darurat', isLate: true },
      { title: 'G-0003 · AC & kipas', details: 'Lainnya · Dikerjakan', isLate: false },
    ],
  })
  expect(core.kosHome.moreMenu().map(({ label }) => label)).toEqual([
    ...['Semua gangguan', 'Pengaturan'],
  ])
})

// One proof, two other requests and two guests come in. Of the guests only the one with status
// MENUNGGU waits for an answer, hence 1.
test('what tenants sent waits on the home of those who may answer it', async () => {
  const store = await testStore()
  const { core, db } = store
  const unit_id = addRoom(store, { code: 'A1' })
  const from = { leaseId: addBilledLease(store, unit_id, { start_on: '2026-01-01' }).leaseId }
  const sent = () => {
    const { linkGuests, money } = home(store)
    return { linkGuests, ...money!.fromTenants }
  }
  expect(sent()).toEqual({ linkGuests: 0, proofs: 0, requests: 0 })
  receiveRequest(store, from, 'BUKTI', { invoiceId: 'i1', amount: 500_000 })
  receiveRequest(store, from, 'PERPANJANG', { months: 3 })
  receiveRequest(store, from, 'KELUAR', { date: '2026-12-31' })
  const guest = {
    number: 'T-0001',
    guest_name: 'Dewi',
    unit_id,
    reported_via: 'TAUTAN',
    from_on: '2026-03-10',
    to_on: '2026-03-11',
  }
  for (const status of ['MENUNGGU', 'DILAPOR']) {
    insertRow(db, 'kos_guest_stays', { ...newRow(), ...guest, status })
  }
  expect(sent()).toEqual({ linkGuests: 1, proofs: 1, requests: 2 })
  const pages = ['more-proofs', 'more-link-guests', 'more-requests']
  const offered = () =>
    core.kosHome.moreMenu().flatMap(({ key }) => (pages.includes(key) ? key : []))
  // Also checks the order, which is that of the rows at 'more'.
  expect(offered()).toEqual(pages)

  // A cashier takes money, but does not decide that a transfer came.
  const rights = JSON.stringify(['services.operate', 'sales.checkout'])
  db.execute("UPDATE roles SET permissions_json = ? WHERE system_role = 'PETUGAS'", [rights])
  signInAs(store, addStaff(store, 'PETUGAS', { name: 'Rina' }))
  expect(sent().proofs).toBe(0)
  // Guests and requests need just services.operate, which the cashier has, so only the proofs
  // disappear.
  expect(offered()).toEqual(pages.slice(1))
  const agus = addStaff(store, 'PETUGAS', { name: 'Agus' })
  // Rina is still signed in at this point, so the owner has to come back before the job is given.
  signInAs(store, store.ownerId)
  core.staffJobs.setRights(agus, { job: 'SATPAM' })
  signInAs(store, agus)
  // A guard has a home of their own, so the number stands under "guard" and the list comes from
  // the rows at 'SATPAM', which hold neither proofs nor requests.
  expect(core.kosHome.view().guard?.work?.linkGuests).toBe(1)
  expect(offered()).toEqual(['more-link-guests'])
})
