/*
 * Checks that two phones which settle the same guest stay without hearing of each other end with
 * the same credit for the tenant. The first phone records the stay and syncs it, the second joins,
 * and each then does its own deeds before they sync again. The clock is set by hand, so the second
 * phone acts an hour after the first.
 */
import { afterEach, expect, test } from 'vitest'
import { setMoment } from '../../../test/bills'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { sharedStore, sync } from '../../../test/shared-store'
import type { TestApp } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { changeSetting } from '../../store/settings'
import { payGuestStay } from './guest-payments'
import { cancelGuestStay, recordGuestStay } from './guest-stays'

// Undoes the moment set in a case, so that the next one doesn't start with it.
afterEach(() => setAppClock(undefined))

/**
 * The device id serves as the key of the payment, so two phones that pay give two different keys.
 */
const pay = ({ app }: TestApp, id: string) => payGuestStay(app.store(), id, app.device.id, 'CASH')
const cancel = ({ app }: TestApp, id: string) => cancelGuestStay(app.store(), id)

type Deed = typeof pay | typeof cancel

// The number is how many credits of the full price the tenant ends with: one for each payment,
// however often the stay was cancelled. In the third case two phones pay and both cancel, which
// gives 2 credits and not 4.
test.each<[string, Deed[], Deed[], number]>([
  ['paid on one phone and cancelled on the other', [pay], [cancel], 1],
  ['paid on both and cancelled on one', [pay, cancel], [pay], 2],
  ['paid and cancelled on both', [pay, cancel], [pay, cancel], 2],
])('money for a guest %s is the tenant’s, once', async (_, here, there, times) => {
  const { cloud, first, join } = await sharedStore()
  setMoment('2026-02-27T03:00:00Z')
  changeSetting(first.db, 'kos', { rules: { overnightPriceIdr: 75_000 } })
  const lease = addBilledLease(first, addRoom(first), { start_on: '2026-01-01' })
  const id = recordGuestStay(first.app.store(), {
    leaseId: lease.leaseId,
    guestName: 'Budi',
    relation: 'TEMAN',
    guestGender: null,
    guestCount: 1,
    fromOn: '2026-02-27',
    toOn: '2026-02-28',
    payMode: 'LANGSUNG',
    note: '',
  })
  await sync(first, first)
  const second = await join()
  for (const deed of here) deed(first, id)
  setMoment('2026-02-27T04:00:00Z')
  for (const deed of there) deed(second, id)
  // More than one round, so that what a phone adds after hearing of the other can travel back.
  for (let round = 0; round < 3; round++) await sync(first, second)
  const price = first.db.selectOne<{ paid: number }>('SELECT grand_total AS paid FROM sales')!.paid
  const credits = ({ db }: TestApp) => db.select('SELECT * FROM customer_credits ORDER BY id')
  expect(credits(first)).toMatchObject(Array(times).fill({ amount: price, kind: 'TOPUP' }))
  expect(credits(second)).toEqual(credits(first))
  // Once the phones agree, further rounds must add nothing to the log. A cursor that moved would
  // mean they keep answering each other with new rows.
  const { cursor } = cloud.sync.log()
  for (let round = 0; round < 2; round++) await sync(first, second)
  expect(cloud.sync.log().cursor).toBe(cursor)
})
