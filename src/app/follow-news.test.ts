/*
 * Lets two phones change the same data apart, syncs them through a pretend cloud and checks that
 * both end up with the same rows. A typical test builds the first phone's data, lets the second
 * join, makes changes that the other can't know of yet, then syncs in turns. Several rounds are
 * needed, since what one phone derives from pulled rows must itself travel back. Some tests also
 * compare the cloud's log cursor, to see that the exchange comes to rest. The pretend clock is
 * shared by both phones and is reset after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { billOf, issueBills, pay, setMoment } from '../../test/bills'
import { addBilledLease } from '../../test/leases'
import { addRoom } from '../../test/rooms'
import { sell } from '../../test/sales'
import { sharedStore, sync } from '../../test/shared-store'
import type { TestApp } from '../../test/store'
import { setAppClock } from '../db/clock'
import { newId } from '../db/ids'
import { changeRow, findRow, updateRow } from '../db/rows'
import type { Row } from '../db/schema/tables'
import { refreshAllKosInvoices } from '../kos/billing/refresh-invoices'
import { writeTicketStatus } from '../kos/tickets/change-status'
import { unreturnedLines } from '../pos/returns/refund-plan'
import { refundApprovedSale } from '../pos/returns/refund-sale'
import { syncedTables } from '../sync/synced-tables'

afterEach(() => setAppClock(undefined))

/** All that phones share, each table's rows as one text. */
const sharedRows = ({ db }: TestApp) =>
  Object.fromEntries(
    [...syncedTables().values()].map(({ name, key, filter }) => {
      // Some tables are shared only in part: there the rows count whose key is in the filter's
      // list, passed as one JSON parameter. The rest may differ between phones without harm.
      const only = filter ? `WHERE key IN (SELECT value FROM json_each(?))` : ''
      const parameters = filter ? [JSON.stringify(filter.values)] : []
      return [name, db.select(`SELECT * FROM "${name}" ${only} ORDER BY "${key[0]}"`, parameters)]
    }),
  )

/**
 * The lease and its bills are synced before the second phone joins, so both start from the same
 * bill ids.
 */
async function houseOfTwoPhones() {
  const store = await sharedStore()
  const { first } = store
  setMoment('2026-02-27T03:00:00Z')
  const lease = addBilledLease(first, addRoom(first), { start_on: '2026-01-01' })
  const bills = issueBills(first, lease.scheduleId)
  await sync(first, first)
  return { ...store, ...lease, bills, second: await store.join() }
}

test('payments that two phones took for one bill are both there, and the phones fall silent', async () => {
  const { cloud, first, second, bills } = await houseOfTwoPhones()
  const [bill = ''] = bills
  await pay(first, { invoiceIds: [bill], amountIdr: 400_000 })
  await pay(second, { invoiceIds: [bill], amountIdr: 600_000 })
  // Neither phone knows of the other's payment yet: 400,000 on one, 600,000 on the other, of a
  // bill of 1,000,000.
  expect([billOf(first, bill).paid, billOf(second, bill).paid]).toEqual([400_000, 600_000])
  for (let round = 0; round < 3; round++) await sync(first, second)
  const paid = { status: 'PAID', total: 1_000_000, paid: 1_000_000 }
  expect([billOf(first, bill), billOf(second, bill)]).toEqual([paid, paid])
  expect(sharedRows(second)).toEqual(sharedRows(first))
  // More rounds must leave the cursor where it is. A pass that wrote rows without a difference
  // would push them again, and the phones would keep answering each other.
  const { cursor } = cloud.sync.log()
  for (let round = 0; round < 3; round++) await sync(first, second)
  expect(cloud.sync.log().cursor).toBe(cursor)
})

test('what a tenant sends becomes the same on two phones that have not heard of each other', async () => {
  const { cloud, first, second, leaseId } = await houseOfTwoPhones()
  const lease = findRow(first.db, 'kos_leases', leaseId)!
  // The tenant's consent further down carries the same hash, h1, and so refers to the terms as
  // they stand on this lease.
  changeRow(first.db, 'kos_leases', lease, { terms_text_hash: 'h1' })
  await sync(first, second)
  const { track_code } = first.db.selectOne<{ track_code: string }>(
    'SELECT track_code FROM kos_lease_occupants',
  )!
  setMoment('2026-02-27T04:00:00Z')
  const { tenants } = cloud
  tenants.ask(track_code, 'GANGGUAN', { category: 'AC', note: 'Menetes' })
  tenants.ask(track_code, 'TAMU', { fromOn: '2026-03-01', toOn: '2026-03-03' })
  tenants.ask(track_code, 'SETUJU', { subject: 'KONTRAK', answer: 'SETUJU', textHash: 'h1' })
  // The phones take in the three requests one after the other, and each must make one ticket, one
  // guest stay and one agreement of them.
  for (const phone of [first, second]) {
    await sync(phone)
    if (phone === first) {
      // What people do about it holds, though the other phone hears of the request later.
      const { id } = first.db.selectOne<{ id: string }>('SELECT id FROM kos_tickets')!
      writeTicketStatus(first.app.store(), id, 'DIKERJAKAN', {})
      // The first phone changed the status at 04:00; the second makes its ticket at 05:00. The
      // later time must not set the ticket back.
      setMoment('2026-02-27T05:00:00Z')
    }
    for (const table of ['kos_tickets', 'kos_guest_stays', 'kos_lease_agreements']) {
      expect(phone.db.select(`SELECT id FROM ${table}`), table).toHaveLength(1)
    }
  }
  for (let round = 0; round < 3; round++) await sync(first, second)
  // Equal rows include equal ids: had the phones chosen ids of their own, one request would now be
  // two tickets.
  expect(sharedRows(second)).toEqual(sharedRows(first))
  expect(second.db.select('SELECT status FROM kos_tickets')).toEqual([{ status: 'DIKERJAKAN' }])
  expect(second.db.select('SELECT id FROM kos_ticket_logs')).toHaveLength(2)
  const { cursor } = cloud.sync.log()
  for (let round = 0; round < 3; round++) await sync(first, second)
  expect(cloud.sync.log().cursor).toBe(cursor)
})

test('a lease that ended on another phone frees the room here', async () => {
  const { first, second, leaseId } = await houseOfTwoPhones()
  const { unit_id } = findRow(first.db, 'kos_leases', leaseId)!
  const roomOf = ({ db }: TestApp) => findRow(db, 'kos_units', unit_id)?.status
  expect(roomOf(second)).toBe('TERISI')
  // A millisecond after the moment at which the house was set up, so that this change is the newer
  // one.
  const ended = { status: 'SELESAI', updated_at: '2026-02-27T03:00:00.001Z' }
  // Only the lease row is written, not the room. The second phone has to work out from the pulled
  // lease that the room is free.
  updateRow(first.db, 'kos_leases', ended, 'id = ?', [leaseId])
  await sync(first, second)
  expect(roomOf(second)).toBe('KOSONG')
})

test('a bill that was issued keeps its lines, whatever a phone without news planned', async () => {
  const store = await sharedStore()
  const { first } = store
  setMoment('2026-02-27T03:00:00Z')
  const lease = addBilledLease(first, addRoom(first), { start_on: '2026-01-01' })
  refreshAllKosInvoices(first.app.store(), () => {})
  await sync(first, first)
  const second = await store.join()
  // Issued after the second phone joined, so that phone still holds the bill as a mere plan.
  const [bill = ''] = issueBills(first, lease.scheduleId)

  setMoment('2026-02-27T04:00:00Z')
  const terms = second.db.selectOne<Row<'bill_schedule_terms'>>(
    'SELECT * FROM bill_schedule_terms WHERE schedule_id = ?',
    [lease.scheduleId],
  )!
  // Raises the rent inside the stored JSON text from 1,000,000 to 1,200,000, on the second phone
  // only.
  const dearer = terms.terms_json.replaceAll('1000000', '1200000')
  changeRow(second.db, 'bill_schedule_terms', terms, { terms_json: dearer })
  refreshAllKosInvoices(second.app.store(), () => {})
  expect([billOf(first, bill).total, billOf(second, bill).total]).toEqual([1_000_000, 1_200_000])

  // The second phone syncs first and an hour later by the clock, so its dearer plan has both order
  // and time on its side. The issued total of 1,000,000 must win all the same.
  for (let round = 0; round < 3; round++) await sync(second, first)
  const issued = { status: 'ISSUED', total: 1_000_000, paid: 0 }
  expect([billOf(first, bill), billOf(second, bill)]).toEqual([issued, issued])
  expect(sharedRows(second)).toEqual(sharedRows(first))
})

test('what two phones took back of one sale counts together', async () => {
  const { first, join } = await sharedStore()
  const { saleId } = sell(first, { prices: [100_000] })
  await sync(first)
  const second = await join()
  for (const phone of [first, second]) {
    // Each phone still sees the whole line as unreturned, as neither has heard of the other's
    // refund.
    const [line] = unreturnedLines(phone.db, saleId, { restock: false })
    refundApprovedSale(phone.app.store(), {
      saleId,
      lines: [{ ...line!, qtyMilli: 400 }],
      method: 'CASH',
      reason: 'Batal',
      idempotencyKey: newId(),
      approvedBy: first.ownerId,
    })
  }
  for (let round = 0; round < 3; round++) await sync(first, second)
  const sale = ({ db }: TestApp) =>
    db.selectOne(
      'SELECT refunded_total, (SELECT refunded_qty_milli FROM sale_items) AS qty FROM sales',
    )
  // Twice 400 thousandths of an item at 100,000 is 800 and 80,000. Were one phone's totals simply
  // to replace the other's, 400 and 40,000 would remain.
  expect([sale(first), sale(second)]).toEqual(Array(2).fill({ refunded_total: 80_000, qty: 800 }))
})
