/*
 * Checks the list of sales through the app's own entry point: which sales fall into a period, what
 * they sum up to, how a row reads, what a search finds and whose sales a person sees. Each test
 * starts with a new store. Dates, payment states and locations are set directly in the database
 * where selling would not produce them.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { copySale } from '../../../test/many-sales'
import { sell } from '../../../test/sales'
import { addLocation, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { createCustomer } from '../../backoffice/customers/customers'
import { setAppClock } from '../../db/clock'
import { newId } from '../../db/ids'
import { unreturnedLines } from '../returns/refund-plan'
import type { HistoryPeriod } from './history-period'
import { saleEntry } from './sale-entry'

let app: TestApp & { ownerId: string }

beforeEach(async () => {
  app = await testStore()
})

// The clock is shared by the module, so a time fixed by one test would otherwise carry over into
// the next.
afterEach(() => setAppClock(undefined))

const listed = (period: HistoryPeriod = 'today', search = '') =>
  app.core.sales.history({ period, search })

test('each period ends just before the next day of the phone begins', () => {
  const now = new Date(2026, 2, 9, 14)
  setAppClock(() => now)
  // Each date sits on an edge: midnight belongs to the day it begins, and the last millisecond of
  // 8 March is still yesterday. Seen from 9 March, the week starts on the 3rd, making seven days
  // with today, and the month on the 1st, which leaves out 28 February.
  const sold = [
    ['today', new Date(2026, 2, 9)],
    ['yesterday', new Date(2026, 2, 8, 23, 59, 59, 999)],
    ['week', new Date(2026, 2, 3)],
    ['month', new Date(2026, 2, 1)],
    ['before', new Date(2026, 1, 28, 23, 59)],
  ] as const
  const numbers = new Map(
    sold.map(([name, at]) => {
      // All are sold at the fixed time and then moved to their date. The map from number to name
      // lets the expectations speak of names, and the order shows that the newest comes first.
      const { saleId, number } = sell(app)
      app.db.execute('UPDATE sales SET at = ? WHERE id = ?', [at.toISOString(), saleId])
      return [number, name as string]
    }),
  )
  const names = (period: HistoryPeriod) =>
    listed(period).sales.map(({ number }) => numbers.get(number))
  expect(names('today')).toEqual(['today'])
  expect(names('yesterday')).toEqual(['yesterday'])
  expect(names('week')).toEqual(['today', 'yesterday', 'week'])
  expect(names('month')).toEqual(['today', 'yesterday', 'week', 'month'])
})

test('list and sums cover every sale of the period', () => {
  setAppClock(() => new Date(2026, 2, 31, 23))
  const { saleId } = sell(app, { prices: [1000] })
  // 700 copies and the original make 701 sales of 1,000 each, so a limit on the rows read would
  // show in the list as well as in the sums.
  copySale(app.db, saleId, 700)
  const { sales, countText, totalText, returnedText } = listed('month')
  expect(sales).toHaveLength(701)
  expect({ countText, totalText, returnedText }).toEqual({
    countText: '701 transaksi',
    totalText: 'Rp701.000',
    returnedText: undefined,
  })
})

test('a row tells how it was paid and what came of it', async () => {
  const customerId = createCustomer(app.app.store(), { name: 'Rina 50%', phone: null })
  const cash = (amount: number) => ({ method: 'CASH', amount })
  const transfer = { method: 'TRANSFER', amount: 40_000 }
  // The mixed sale pays cash twice, which must read "Tunai" once, and its transfer is unverified,
  // hence "perlu cek". The other transfer is marked as verified below and gets no such remark.
  const sales = {
    mixed: sell(app, { customerId, payments: [cash(50_000), transfer, cash(10_000)] }),
    seen: sell(app, { payments: [{ method: 'TRANSFER', amount: 100_000 }] }),
    returned: sell(app, { prices: [30_000, 20_000] }),
    voided: sell(app),
  }
  app.db.execute("UPDATE payments SET verification_status = 'VERIFIED' WHERE sale_id = ?", [
    sales.seen.saleId,
  ])
  // Only the first line, worth 30,000, is returned, so the sale keeps its status and still counts.
  const [line] = unreturnedLines(app.db, sales.returned.saleId, { restock: false })
  await app.core.returns.refund({
    saleId: sales.returned.saleId,
    lines: [line!],
    method: 'CASH',
    reason: 'Salah catat',
    idempotencyKey: newId(),
  })
  await app.core.voids.cancelSale({ saleId: sales.voided.saleId, reason: 'Salah catat' })

  const history = listed()
  const rows = new Map(history.sales.map((sale) => [sale.number, saleEntry(sale)]))
  // Strips the day and time from the front, so that the texts do not depend on when the test runs.
  const texts = Object.values(sales).map(({ number }) =>
    rows.get(number)!.details.replace(/^\d+ \w+ [\d:]+ · /, ''),
  )
  expect(texts).toEqual([
    'Rina 50% · Tunai + Transfer · perlu cek',
    'Sari Dewi · Transfer',
    'Sari Dewi · Tunai · diretur Rp30.000',
    'Sari Dewi · Tunai · dibatalkan',
  ])
  // The void is among the 4 sales but not in the sum: 100,000 + 100,000 + 50,000 = 250,000. The
  // returned 30,000 is told separately and not taken off the total.
  expect(history).toMatchObject({
    countText: '4 transaksi',
    totalText: 'Rp250.000',
    returnedText: '-Rp30.000',
  })

  const found = (search: string) => listed('today', search).sales.map(({ number }) => number)
  // Spaces around the search and the case of letters do not matter. The percent sign is matched as
  // a plain character; as a wildcard it would find all four sales.
  expect(found(' rina ')).toEqual([sales.mixed.number])
  expect(found('50%')).toEqual([sales.mixed.number])
  expect(found('%')).toHaveLength(1)
  expect(found(sales.seen.number.toLowerCase().slice(-8))).toEqual([sales.seen.number])
})

test('people see the sales of their own locations', () => {
  const { saleId } = sell(app)
  const { id: main } = app.db.selectOne<{ id: string }>('SELECT id FROM locations')!
  const branch = addLocation(app)
  // Signs in a new manager limited to the given locations before listing, so each count is seen
  // through that person's access.
  const counted = (...ids: string[]) => {
    signInAs(app, addStaff(app, 'MANAGER', { location_ids_json: JSON.stringify(ids) }))
    return listed().sales.length
  }
  expect([counted(main), counted(branch)]).toEqual([1, 0])
  // One without a location belongs to the main one.
  app.db.execute('UPDATE sales SET location_id = NULL WHERE id = ?', [saleId])
  // The same result as before: a null location is read as the default one, so the branch manager
  // must still not see the sale.
  expect([counted(main), counted(branch)]).toEqual([1, 0])
})
