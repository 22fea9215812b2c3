/*
 * Checks the page object of one tenant against rows put straight into a new test store. Before
 * each test a store is made and one tenant saved in it; the helpers then add leases and bills for
 * that tenant, and page() reads the result through app.core. Most dates are counted from the
 * store's own today, because rooms, lateness and the next bill depend on it.
 */
import { beforeEach, expect, test } from 'vitest'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import { addDays, shortDateText } from '../../values/days'
import { insertLeaseOccupant } from '../leases/lease-occupants'
import { saveTenant } from './save-tenant'
import { listTenants } from './tenant-search'

let app: TestApp
let id: string

beforeEach(async () => {
  app = await testStore()
  id = saveTenant(app.app.store(), {
    name: 'Sari Wijaya',
    phone: '081234567890',
    gender: 'P',
    emergencyPhone: '081311112222',
  })
})

/**
 * The default is read at each call, so it is the id that beforeEach has just set.
 */
const page = (customerId = id) => app.core.tenants.page(customerId)
const today = () => businessToday(app.db)

/**
 * Makes a new room on each call, and the code serves as lease number, too. A second lease in the
 * same room therefore has to go through addBilledLease with the unitId returned here.
 */
function rent(code: string, lease: { start_on: string; end_on?: string; status?: string }) {
  const unitId = addRoom(app, { code })
  return { unitId, ...addBilledLease(app, unitId, { ...lease, customer_id: id, number: code }) }
}

/**
 * The bill hangs on a schedule, through which the page finds its lease. Its amount is fixed at
 * 1,200,000, which the expected texts repeat.
 */
function bill(schedule_id: string, due_on: string, status: string) {
  insertRow(app.db, 'bill_invoices', {
    ...newRow(),
    schedule_id,
    customer_id: id,
    app: 'KOS',
    number: due_on,
    status,
    period: due_on.slice(0, 7),
    period_from: due_on,
    period_to: due_on,
    due_on,
    subtotal_idr: 1_200_000,
  })
}

test('the page begins with where somebody lives, what they owe and what comes next', () => {
  const start = addDays(today(), -70)
  const { unitId, scheduleId, leaseId } = rent('A1', {
    start_on: addDays(today(), -40),
    end_on: addDays(today(), 9),
  })
  // Ends the day before the current lease starts, 41 and 40 days ago, so the stay has no gap.
  const first = { start_on: start, end_on: addDays(today(), -41), status: 'SELESAI' }
  const before = addBilledLease(app, unitId, { ...first, customer_id: id, number: 'A1-0' })
  // With the two leases linked, the page has to say "Sejak" with the start of 70 days ago, not 40.
  updateRow(app.db, 'kos_leases', { prev_lease_id: before.leaseId }, 'id = ?', [leaseId])
  // The lease goes on in the same room.
  const renewal = { start_on: addDays(today(), 10), end_on: addDays(today(), 40) }
  // This one has no prev_lease_id. It joins the stay by its room alone and moves the shown end
  // from day 9 to day 40.
  const next = addBilledLease(app, unitId, { ...renewal, customer_id: id, number: 'A1-2' })
  rent('B2', { start_on: '2020-01-01', status: 'SELESAI' })
  // Three bills, three outcomes: the issued one is 5 days late and unpaid, the paid one appears
  // nowhere, and the draft due in 3 days is the next. That draft belongs to the renewal, so bills
  // of a lease yet to start count as well.
  const [late, due] = [addDays(today(), -5), addDays(today(), 3)]
  bill(scheduleId, late, 'ISSUED')
  bill(scheduleId, addDays(today(), -35), 'PAID')
  bill(next.scheduleId, due, 'DRAFT')

  const { rooms, money, leases, facts, chat } = page()
  const until = shortDateText(renewal.end_on)
  expect(rooms).toEqual([
    {
      unitId,
      title: 'Tinggal di kamar A1',
      details: `Sejak ${shortDateText(start)} · kontrak sampai ${until}`,
    },
  ])
  expect(money).toMatchObject({
    isLate: true,
    unpaid: { title: 'Belum dibayar Rp1.200.000', details: '1 tagihan · telat 5 hari' },
    next: `Tagihan berikutnya jatuh tempo ${shortDateText(due)}`,
  })
  // Ordered by start, newest first: in 10 days, 40 days ago, 70 days ago, 2020.
  expect(leases.map(({ title }) => title)).toEqual([
    'Kamar A1 · A1-2',
    'Kamar A1 · A1',
    'Kamar A1 · A1-0',
    'Kamar B2 · B2',
  ])
  expect(leases[3]!.details).toBe('Selesai · penanggung · 1 Jan 2020')
  // Nickname, home town and campus were not given, so they have no line at all.
  expect(facts).toEqual([
    { label: 'No. HP', value: '081234567890' },
    { label: 'Jenis kelamin', value: 'Wanita' },
    { label: 'Kontak darurat', value: '081311112222' },
    { label: 'Persetujuan data', value: 'Sudah' },
  ])
  expect(chat).toEqual({ phone: '081234567890', text: 'Halo Sari Wijaya, ' })
})

test('whoever has moved on lives in their new room, and nobody where somebody else does', () => {
  // The old contract ends 3 days ago and the new one begins 2 days ago, so on no day do both run.
  const [past, since] = [addDays(today(), -3), addDays(today(), -2)]
  const { unitId } = rent('A1', { start_on: addDays(today(), -60), end_on: past })
  const titles = () => page().rooms.map(({ title }) => title)
  const listed = () => listTenants(app.app.store()).find((tenant) => tenant.id === id)?.roomCode
  // The contract has run out, but the tenant was not moved out and nobody else came, so page and
  // list both still name A1.
  expect([titles(), listed()]).toEqual([['Tinggal di kamar A1'], 'A1'])
  const { leaseId } = rent('B1', { start_on: since })
  expect([titles(), listed()]).toEqual([['Tinggal di kamar B1'], 'B1'])
  // Cancelling B1 alone could bring A1 back. The lease added next puts somebody else there, and so
  // neither the page nor the list may name a room.
  updateRow(app.db, 'kos_leases', { status: 'BATAL' }, 'id = ?', [leaseId])
  addBilledLease(app, unitId, { start_on: since, number: 'KS-2' })
  expect([titles(), listed()]).toEqual([[], null])
})

test('credit that two phones spent twice is shown as missing', () => {
  rent('A1', { start_on: today() })
  const { id: spentId, created_at } = newRow()
  const spent = { id: spentId, created_at, at: created_at, customer_id: id, kind: 'PAYMENT' }
  // No other movement stands against it, so the credit is 50,000 below zero.
  insertRow(app.db, 'customer_credits', { ...spent, amount: -50_000 })
  expect(page().money).toMatchObject({ held: 'Saldo kurang Rp50.000' })
})

test('what is owed beside the bills is told, also once somebody has left', () => {
  rent('A1', { start_on: '2026-01-01', status: 'SELESAI' })
  expect(page().money).toMatchObject({ unpaid: null, left: null })
  const debt = { ...newRow(), customer_id: id, at: '2026-02-01T03:00:00.000Z', amount: 300_000 }
  // 300,000 less the 100,000 already paid leaves the 200,000 expected below.
  insertRow(app.db, 'receivables', { ...debt, number: 'AR-1', paid_amount: 100_000 })
  // The second newRow() comes after debt so that its id replaces the first one. The row is PAID
  // and must not add to the sum.
  insertRow(app.db, 'receivables', { ...debt, ...newRow(), number: 'AR-2', status: 'PAID' })
  expect(page().money).toMatchObject({ unpaid: null, left: 'Sisa di luar tagihan Rp200.000' })
})

test('a lease or room that is not on this phone leaves a message in its place', () => {
  const { leaseId, unitId } = rent('A1', { start_on: today() })
  // Only the occupant row exists; no lease has this id, so the join gives null for all that
  // belongs to the lease.
  const gone = insertLeaseOccupant(app.db, {
    leaseId: 'taken-away',
    customerId: id,
    role: 'TAMBAHAN',
    fromOn: today(),
  })
  expect(gone).toBeTruthy()
  // Neither broken JSON nor an unknown room type may keep the page from loading.
  updateRow(app.db, 'kos_units', { features_json: '{', type_id: 'deleted' }, '1 = 1', [])
  expect(page().leases).toMatchObject([
    { id: leaseId, title: 'Kamar A1 · A1' },
    { title: 'Kontrak tidak ditemukan', isMissing: true },
  ])
  // Now the lease is there and its room is not: the tenant still lives somewhere, only the name of
  // the room is replaced.
  app.db.execute('DELETE FROM kos_units WHERE id = ?', [unitId])
  expect(page()).toMatchObject({
    rooms: [{ title: 'Tinggal di kamar yang tidak ditemukan' }],
    leases: [{ title: 'Kamar tidak ditemukan · A1' }, {}],
  })
  expect(() => page('nobody')).toThrow('Pelanggan tidak ditemukan')
})

test('each sees what their role allows; an old record leads to who it is now', () => {
  rent('A1', { start_on: today() })
  const old = saveTenant(app.app.store(), { name: 'Sari W.', phone: '081500001111' })
  // Asking for the old id must return the id and name of the record it was merged into.
  updateRow(app.db, 'customers', { merged_into: id }, 'id = ?', [old])
  expect(page(old)).toMatchObject({ id, name: 'Sari Wijaya', canEdit: true })

  const role = app.db.selectOne<{ id: string }>(
    "SELECT id FROM roles WHERE system_role = 'CASHIER'",
  )!
  // Leaves the cashier with the one permission needed to open the page, so each other section must
  // hide itself instead of throwing.
  const permissions_json = JSON.stringify(['customers.view'])
  updateRow(app.db, 'roles', { permissions_json }, 'id = ?', [role.id])
  signInAs(app, addStaff(app, 'CASHIER'))
  const hidden = { money: null, chat: null, identity: null, erase: null }
  expect(page()).toMatchObject({ canEdit: false, ...hidden })
  // The label stays and the number is masked; the owner sees 081311112222 in full in the first
  // test.
  expect(page().facts).toContainEqual({ label: 'Kontak darurat', value: '0813•••••222' })
})
