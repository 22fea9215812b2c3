import { beforeEach, expect, test } from 'vitest'
import { newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow } from '../../db/rows'

let store: TestApp

beforeEach(async () => {
  store = await testStore()
  setAppClock(() => new Date('2027-01-04T03:00:00Z'))
})

test('a new tenant has a lease, a bill and a full room at once', async () => {
  const unitId = addRoom(store)
  const { leaseId, firstInvoiceId } = await store.core.leases.create(
    newLease(unitId, { periodMonths: 12, depositIdr: 500_000, depositPaidIdr: 200_000 }),
  )
  expect(findRow(store.db, 'kos_leases', leaseId)).toMatchObject({
    number: 'KS0001',
    status: 'AKTIF',
    end_on: '2028-01-03',
  })
  expect(findRow(store.db, 'bill_invoices', firstInvoiceId)).toMatchObject({
    subtotal_idr: 12_000_000,
  })
  expect(findRow(store.db, 'kos_units', unitId)?.status).toBe('TERISI')
})
