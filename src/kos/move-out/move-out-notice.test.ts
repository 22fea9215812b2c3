/*
 * Runs notices and their cancellation against a test store and checks what they leave behind: the
 * planned bills, the status of lease and room, the activity log and the begun settlement. Each
 * test starts from one lease from 15 January to 14 July 2026, with the clock at 12 March, so bills
 * for January to March exist. The refusals are checked together with the state after them, since a
 * refused change must leave nothing half done.
 */
import { beforeEach, expect, test } from 'vitest'
import { billsOf } from '../../../test/billing'
import { addBilledLease } from '../../../test/leases'
import { addLease, addRoom } from '../../../test/rooms'
import { activityLog, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { addDays } from '../../values/days'
import { refreshLeaseInvoices } from '../billing/refresh-invoices'
import { loadMoveOutOfLease } from './move-out-notice'

let app: TestApp
let unitId: string
let leaseId: string
let scheduleId: string

// The clock has to be set before the bills are planned, as the tests count on the three periods
// that exist on that day.
beforeEach(async () => {
  app = await testStore()
  setAppClock(() => new Date('2026-03-12T05:00:00Z'))
  unitId = addRoom(app)
  const lease = { start_on: '2026-01-15', end_on: '2026-07-14' }
  ;({ leaseId, scheduleId } = addBilledLease(app, unitId, lease))
  refreshLeaseInvoices(app.app.store(), leaseId)
})

/**
 * Reads the store anew on each call, so the same helper serves before and after a change.
 */
const periods = () => billsOf(app, scheduleId).map(({ period }) => period)
const lease = () => findRow(app.db, 'kos_leases', leaseId)

// The last day, 14 March, is the day before the March period begins, so that bill goes as a whole
// while February stays.
test('a notice drops the later bills, and taking it back brings them back', () => {
  expect(periods()).toEqual(['2026-01', '2026-02', '2026-03'])
  const discount = {
    label: 'Potongan',
    kind: 'DISCOUNT',
    code: 'DISCOUNT',
    amount_idr: -50_000,
    sort: 9,
  }
  // A line written by hand can't be planned again from the terms of the lease. Finding it after
  // the cancellation shows that it was restored and not just that a new bill was made.
  insertRow(app.db, 'bill_invoice_lines', {
    ...newRow(),
    ...discount,
    invoice_id: sharedIds.invoice(scheduleId, '2026-03'),
    source: 'MANUAL',
  })
  // Whoever may manage leases but runs no errands plans bills all the same.
  const { session } = app.app.store()
  // A copy, so that the permissions of the session in use stay as they are.
  const permissions = new Set(session.permissions)
  permissions.delete('services.operate')
  app.app.setUser({ ...session, permissions })

  app.core.leases.giveNotice(leaseId, '2026-03-14')
  expect(periods()).toEqual(['2026-01', '2026-02'])
  expect(lease()).toMatchObject({ status: 'AKAN_KELUAR', move_out_on: '2026-03-14' })
  expect(findRow(app.db, 'kos_units', unitId)?.status).toBe('AKAN_KOSONG')

  app.core.leases.takeNoticeBack(leaseId)
  expect(periods()).toEqual(['2026-01', '2026-02', '2026-03'])
  // 950,000 is what a rent of 1,000,000 comes to with the restored discount of 50,000.
  expect(billsOf(app, scheduleId).at(-1)).toMatchObject({
    subtotal_idr: 950_000,
    lines: [{ kind: 'RENT' }, discount],
  })
  expect(lease()).toMatchObject({ status: 'AKTIF', move_out_on: null })
  expect(findRow(app.db, 'kos_units', unitId)?.status).toBe('TERISI')
  expect(activityLog(app, { entityId: leaseId }).map(({ action }) => action)).toEqual([
    'KOS_MOVE_OUT_SET',
    'KOS_MOVE_OUT_CANCEL',
  ])
})

// Each day lies just one day outside the lease: before the move-in on 15 January, and after the
// end on 14 July.
test.each([
  ['2026-01-14', 'Tanggal keluar sebelum tanggal masuk'],
  ['2026-07-15', 'Tanggal keluar sesudah kontrak habis (14 Jul 2026). Perpanjang dulu.'],
])('nobody leaves on %s', (day, message) => {
  expect(() => app.core.leases.giveNotice(leaseId, day)).toThrow(message)
  expect(lease()?.status).toBe('AKTIF')
})

// Both days are past the end of the lease. On 20 July the room is still free, so the advice is to
// charge the extra days, as a renewal would run into the next tenant. On 25 July that tenant is
// there, and this refusal comes first.
test('who stays a few days longer before the next tenant comes pays them in the settlement', () => {
  addLease(app, unitId, { number: 'KS0002', start_on: '2026-07-25' }, { name: 'Budi' })
  const leave = (day: string) => () => app.core.leases.giveNotice(leaseId, day)
  expect(leave('2026-07-20')).toThrow(
    'Isi 14 Jul 2026, lalu tagih hari tambahannya dengan "Potongan lain" di Hitung keluar.',
  )
  expect(leave('2026-07-25')).toThrow('Kamar 101 sudah dipesan Budi mulai 25 Jul 2026')
})

test('the first and the last day are fine, and a new day takes the place of the old one', () => {
  app.core.leases.giveNotice(leaseId, '2026-01-15')
  expect(periods()).toEqual(['2026-01'])
  // Moving the day later has to bring back February and March, which the first notice dropped.
  // April is missing only because the clock stands in March.
  app.core.leases.giveNotice(leaseId, '2026-07-14')
  expect(periods()).toEqual(['2026-01', '2026-02', '2026-03'])
})

// A finished lease blocks as well: its tenant was in the room during days that the first one would
// now claim.
test.each([
  ['booked', { status: 'DIPESAN', start_on: '2026-04-03' }, 'dipesan Budi mulai 3 Apr 2026'],
  ['signed', { start_on: '2026-04-03' }, 'dipesan Budi mulai 3 Apr 2026'],
  ['moved in', { start_on: '2026-03-11' }, 'ditempati Budi mulai 11 Mar 2026'],
  [
    'been there',
    { start_on: '2026-03-03', status: 'SELESAI', move_out_on: '2026-03-11' },
    'ditempati Budi mulai 3 Mar 2026',
  ],
])('a tenant who leaves does not stay longer where somebody has %s', (_, next, taken) => {
  const dayBefore = addDays(next.start_on, -1)
  // Leaves one free day between the two tenants. With a start on 3 April, the notice is for 1
  // April, 3 April is refused, and 2 April is accepted further down.
  app.core.leases.giveNotice(leaseId, addDays(next.start_on, -2))
  const other = addLease(app, unitId, { number: 'KS0002', ...next }, { name: 'Budi' })
  const before = periods()
  expect(() => app.core.leases.takeNoticeBack(leaseId)).toThrow(`Kamar 101 sudah ${taken}`)
  expect(() => app.core.leases.giveNotice(leaseId, next.start_on)).toThrow(taken)
  expect(periods()).toEqual(before)
  // A wrong day is put right all the same.
  app.core.leases.giveNotice(leaseId, dayBefore)
  expect(lease()).toMatchObject({ status: 'AKAN_KELUAR', move_out_on: dayBefore })
  // Once the other lease is cancelled nothing stands in the way, so the same call that failed
  // above must now pass.
  updateRow(app.db, 'kos_leases', { status: 'BATAL' }, 'id = ?', [other])
  app.core.leases.takeNoticeBack(leaseId)
})

// February, still only planned, goes; January stays because the last day falls within it, and
// March because it was issued.
test('a bill that was issued stays, whenever the tenant leaves', () => {
  const issued = sharedIds.invoice(scheduleId, '2026-03')
  updateRow(app.db, 'bill_invoices', { status: 'ISSUED' }, 'id = ?', [issued])
  app.core.leases.giveNotice(leaseId, '2026-01-20')
  expect(periods()).toEqual(['2026-01', '2026-03'])
})

test('a notice taken back discards what was begun of the settlement, never a finished one', () => {
  // The id has to be the one derived from the lease, since that is how the settlement of a lease
  // is looked up.
  const addMoveOut = (status: string) =>
    insertRow(app.db, 'kos_moveouts', {
      ...newRow(),
      id: sharedIds.moveOut(leaseId),
      lease_id: leaseId,
      status,
    })
  app.core.leases.giveNotice(leaseId, '2026-04-14')
  addMoveOut('DIKIRIM')
  app.core.leases.takeNoticeBack(leaseId)
  expect(loadMoveOutOfLease(app.db, leaseId)).toBeUndefined()
  expect(() => app.core.leases.takeNoticeBack(leaseId)).toThrow('tidak sedang keluar')

  app.core.leases.giveNotice(leaseId, '2026-04-14')
  // Brings the discarded row back to life instead of adding one, as the id of a lease's settlement
  // is fixed.
  updateRow(app.db, 'kos_moveouts', { status: 'SELESAI', deleted_at: null }, 'lease_id = ?', [
    leaseId,
  ])
  expect(() => app.core.leases.takeNoticeBack(leaseId)).toThrow('Hitung keluar sudah selesai')
  // The day itself would be allowed, being within the lease, so only the finished settlement can
  // cause this refusal.
  expect(() => app.core.leases.giveNotice(leaseId, '2026-05-14')).toThrow('sudah selesai')
})
