/*
 * Checks which bills a refresh makes, rereads, drops and brings back, with the clock at 1 April
 * 2025. The tests set up leases, run a refresh over all of them, in steps or for one lease, and
 * then read the months straight from bill_invoices. Adding a lease makes no bills here, so what
 * they find comes from the refresh.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { addRunningLease } from '../../../test/billed-leases'
import { addRoom } from '../../../test/rooms'
import { addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import { dropInvoicesAfter } from './dropped-bills'
import {
  refreshAllKosInvoices,
  refreshKosInvoicesInSteps,
  refreshLeaseInvoices,
  resyncLeaseInvoices,
} from './refresh-invoices'

let store: TestApp

beforeEach(async () => {
  setAppClock(() => new Date('2025-04-01T03:00:00.000Z'))
  store = await testStore()
})

const service = () => store.app.store()

/**
 * One entry for each bill, not for each month: two leases with a bill of March give '2025-03'
 * twice. That is how a bill too many shows up.
 */
const periods = (condition = 'deleted_at IS NULL') =>
  store.db
    .select<{ period: string }>(
      `SELECT period FROM bill_invoices WHERE ${condition} ORDER BY period`,
    )
    .map(({ period }) => period)

test('all bills are made by somebody who may, and a lease that fails holds up no other', () => {
  const [first, second] = ['A-1', 'A-2'].map((code) =>
    addRunningLease(store.app, addRoom(store, { code }), { start_on: '2025-03-15' }),
  )
  store.db.execute("UPDATE bill_schedule_terms SET terms_json = '{}' WHERE schedule_id = ?", [
    first!.schedule_id,
  ])
  // Both runs over all leases write to this one list, so its single entry at the end also proves
  // that the run without the right reported nothing.
  const errors: unknown[] = []
  signInAs(store, addStaff(store, 'GUDANG'))
  expect(refreshAllKosInvoices(service(), (error) => errors.push(error))).toEqual([])
  expect(refreshLeaseInvoices(service(), second!.id)).toEqual([])
  signInAs(store, addStaff(store, 'OWNER'))
  expect(refreshAllKosInvoices(service(), (error) => errors.push(error))).toHaveLength(1)
  expect(errors).toHaveLength(1)
  expect(periods()).toEqual(['2025-03'])
})

test('a lease that ends while bills are made in steps gets none', async () => {
  const [ended] = ['A-1', 'A-2'].map((code) =>
    addRunningLease(store.app, addRoom(store, { code }), { start_on: '2025-03-15' }),
  )
  // Not awaited yet: the call runs up to its first pause, with the ids of both leases already
  // collected. The lease must end before the await below, or its bill would be made and March
  // would appear twice.
  const done = refreshKosInvoicesInSteps(service(), (error) => expect.fail(String(error)))
  updateRow(store.db, 'bill_schedules', { status: 'ENDED' }, 'id = ?', [ended!.schedule_id])
  await done
  expect(periods()).toEqual(['2025-03'])
})

test('of all bills only those are read that can still change', async () => {
  addRunningLease(store.app, addRoom(store), { start_on: '2025-01-05' })
  const refresh = () => refreshKosInvoicesInSteps(service(), (error) => expect.fail(String(error)))
  await refresh()
  store.db.execute("UPDATE bill_invoices SET status = 'ISSUED' WHERE period < '2025-03'")
  const select = vi.spyOn(store.db, 'select')
  await refresh()
  // Ids are searched for as text, so one inside a JSON list within a parameter is found too.
  // January and February are issued and must not turn up.
  const asked = JSON.stringify(select.mock.calls.map(([, parameters]) => parameters))
  select.mockRestore()
  const read = store.db
    .select<{ id: string; period: string }>('SELECT id, period FROM bill_invoices ORDER BY period')
    .filter(({ id }) => asked.includes(id))
  expect(read.map(({ period }) => period)).toEqual(['2025-03', '2025-04'])
})

test('the bills of a tenant who leaves end with their last day, and come back when they stay', () => {
  const lease = addRunningLease(store.app, addRoom(store), { start_on: '2025-01-05' })
  refreshLeaseInvoices(service(), lease.id)
  store.db.execute("UPDATE bill_invoices SET status = 'ISSUED' WHERE period = '2025-03'")
  expect(periods()).toEqual(['2025-01', '2025-02', '2025-03', '2025-04'])
  // March stays, though it is later than the given day, because it is issued. April is only marked
  // as deleted, and its version goes up.
  dropInvoicesAfter(store.db, lease.schedule_id, '2025-02-05')
  expect(periods()).toEqual(['2025-01', '2025-02', '2025-03'])
  expect(periods('deleted_at IS NOT NULL AND version = 2')).toEqual(['2025-04'])
  // The lease itself has no last day yet, so the refresh brings April back.
  refreshLeaseInvoices(service(), lease.id)
  expect(periods()).toHaveLength(4)
  store.db.execute("UPDATE kos_leases SET status = 'AKAN_KELUAR', move_out_on = '2025-04-04'")
  resyncLeaseInvoices(service(), lease.id)
  // The second call must change nothing: the refresh at the end of a resync may not bring back the
  // April bill that was just dropped.
  resyncLeaseInvoices(service(), lease.id)
  expect(periods()).toEqual(['2025-01', '2025-02', '2025-03'])
})
