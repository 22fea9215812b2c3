/*
 * Checks that a thing done on two phones before either hears of the other ends up in the books
 * once. twoPhones lets one phone begin something, shares it through the cloud and gives back both
 * phones; each then ends or sells it by itself. Only the later runSync calls bring the two
 * outcomes together, so their order decides who hears of what first. The tests then compare the
 * money tables of both phones, or the lines, payments and debts of the one sale.
 */
import { expect, test } from 'vitest'
import { cloudOfOwner } from '../../test/cloud/owner'
import { addRoom } from '../../test/rooms'
import { sell } from '../../test/sales'
import { emptyApp, signInAs, type TestApp, testStore } from '../../test/store'
import { newRow, withIdsFrom } from '../db/ids'
import { insertRow } from '../db/rows'
import { validateAndBook } from '../kos/leases/book-room'
import { validateBookingCancel } from '../kos/leases/open-booking'
import { voidApprovedSale } from '../pos/voids/void-sale'
import { joinStore } from './membership/join-store'
import { switchSyncOn } from './membership/switch-sync'
import { queueAllRows } from './outbox'
import { runSync } from './sync-run'

const moneyTables = ['sales', 'account_transactions', 'customer_credits', 'cash_movements']

/**
 * Sorted by id, so that toEqual compares row with row, in whatever order the rows reached each
 * phone.
 */
const moneyOf = ({ db }: TestApp) =>
  moneyTables.map((table) => db.select(`SELECT * FROM ${table} ORDER BY id`))

const book = (phone: TestApp) => {
  const unitId = addRoom(phone)
  const booking = {
    unitId,
    customerId: null,
    name: 'Budi',
    phone: '081234567890',
    prospectId: null,
  }
  const money = { amount: 500_000, method: 'CASH', bookedUntil: '2099-01-01', note: '' }
  return validateAndBook(phone.app.store(), { ...booking, ...money })
}

const cancel =
  (forfeit: boolean) =>
  ({ app }: TestApp, id: string) =>
    validateBookingCancel(app.store(), id, forfeit, 'Tidak jadi')

/** What was begun on one phone is known to the other; from then on neither hears of the other. */
async function twoPhones<T>(begin: (phone: TestApp) => T) {
  const { cloud, connect } = await cloudOfOwner()
  const one = await testStore({ network: cloud.network })
  await connect(one)
  const joined = async (code: string) => {
    const phone = await emptyApp({ network: cloud.network })
    await connect(phone)
    await joinStore(phone.app, code)
    return phone
  }
  // Begun before sync is switched on and sent by the first runSync, so the second phone already
  // has it when it joins.
  const begun = begin(one)
  await switchSyncOn(one.app.store(), 'H1')
  await runSync(one.app)
  const other = await joined('H2')
  signInAs(other, one.ownerId)
  return { one, other, begun, joined }
}

// cancelSale is wrapped in an arrow function because this table is built while the module loads,
// before that const has its value; naming it directly would throw.
test.each<[string, (phone: TestApp) => string, (phone: TestApp, id: string) => unknown]>([
  ['booking money given back', book, cancel(false)],
  ['booking money kept', book, cancel(true)],
  ['a sale cancelled', (phone) => sell(phone).saleId, (phone, saleId) => cancelSale(phone, saleId)],
])(
  '%s on two phones that have not heard of each other is booked once',
  async (_what, begin, end) => {
    const { one, other, begun: id } = await twoPhones(begin)
    end(one, id)
    // Counted after one phone has ended it and before the other does: this is how many rows of
    // each table a single ending leaves.
    const alone = moneyOf(one).map((rows) => rows.length)
    end(other, id)
    // The first phone sends its ending, the second hears of it and sends its own, and the first
    // needs another turn to hear of that.
    for (const { app } of [one, other, one]) await runSync(app)
    expect(moneyOf(other)).toEqual(moneyOf(one))
    expect(moneyOf(one).map((rows) => rows.length)).toEqual(alone)
  },
)

/** What belongs to the one sale of this key. */
const saleOf = ({ db }: TestApp) => {
  const [sale] = db.select<{ id: string; status: string }>(
    "SELECT id, status FROM sales WHERE idempotency_key = 'moved out'",
  )
  const amounts = (table: string, column = 'amount') =>
    db
      .select<{ amount: number }>(
        `SELECT ${column} AS amount FROM ${table} WHERE sale_id = ? ORDER BY id`,
        [sale!.id],
      )
      .map(({ amount }) => amount)
  const lines = amounts('sale_items', 'total')
  return [sale!.status, lines, amounts('payments'), amounts('receivables')]
}

/** Two phones that know the same customer and services. */
const withCustomer = () =>
  twoPhones((phone) => {
    sell(phone, { prices: [1, 1] })
    const row = newRow()
    insertRow(phone.db, 'customers', { ...row, name: 'Sari' })
    return row.id
  })

function sellOnce(phone: TestApp, customerId: string, prices: number[], paid: number[]) {
  const payments = paid.map((amount) => ({ method: 'CASH', amount }))
  const owed = { customerId, idempotencyKey: 'moved out', allowPartial: true, module: 'kos' }
  // Both phones sell under the same key, so their sales share one id while lines and payments
  // differ; saleOf finds the sale by that key.
  return withIdsFrom('moved out', () => sell(phone, { ...owed, payments, prices }))
}

const cancelSale = ({ app }: TestApp, saleId: string) => {
  const approvedBy = app.store().session.userId
  voidApprovedSale(app.store(), { saleId, reason: 'Salah', approvedBy })
}

test('of a sale that two phones made with different sums one version stands, whole', async () => {
  const { one, other, begun, joined } = await withCustomer()
  const { saleId } = sellOnce(one, begun, [3000], [1000, 500])
  // Without this gap both sales could bear the same millisecond, and time would not tell which is
  // the later one.
  await new Promise((resolve) => setTimeout(resolve, 2))
  sellOnce(other, begun, [3000, 500], [1000])
  for (const { app } of [one, other]) await runSync(app)
  // The second phone's version: 3000 + 500 sold, 1000 paid, so 2500 is still owed.
  const later = ['COMPLETED', [3000, 500], [1000], [2500]]
  expect(saleOf(other)).toEqual(later)

  // Somebody cancels the earlier version where nothing is known of the later one, and sends it all again.
  queueAllRows(one.db)
  cancelSale(one, saleId)
  for (const { app } of [one, other, one]) await runSync(app)
  // The earlier version is back as a whole: 3000 sold, 1000 + 500 paid, 1500 owed. A mix of the
  // two would show in one of the lists.
  const cancelled = ['VOIDED', [3000], [1000, 500], [1500]]
  expect([saleOf(one), saleOf(other)]).toEqual([cancelled, cancelled])
  expect(moneyOf(other)).toEqual(moneyOf(one))

  // A phone that joins later hears of both versions at once.
  expect(saleOf(await joined('H3'))).toEqual(cancelled)

  // After days without sync the version that doesn't stand goes once more, too.
  queueAllRows(other.db)
  const aside = other.db.select<{ isSent: number }>(
    'SELECT row_id IN (SELECT row_id FROM sync_outbox) AS isSent FROM sync_other_versions',
  )
  // A set of just 1 means that each row set aside waits in the outbox; it would also fail if none
  // were set aside.
  expect(new Set(aside.map(({ isSent }) => isSent))).toEqual(new Set([1]))
})

test('two phones that each cancelled their own version gave back what one of them took', async () => {
  const { one, other, begun } = await withCustomer()
  cancelSale(one, sellOnce(one, begun, [3000], [1000]).saleId)
  cancelSale(other, sellOnce(other, begun, [3500], [2000]).saleId)
  for (const { app } of [one, other, one, other]) await runSync(app)
  expect(moneyOf(other)).toEqual(moneyOf(one))
  // Money in counts as plus and money out as minus. One version whole gives 1000 - 1000 or 2000 -
  // 2000; a payment of one with the refund of the other would leave 1000 or -1000.
  const [moved] = one.db.select(
    `SELECT count(*) AS rows, sum(iif(direction = 'IN', amount, -amount)) AS left
     FROM account_transactions WHERE ref_id IN (SELECT id FROM sales WHERE idempotency_key = 'moved out')`,
  )
  expect(moved).toEqual({ rows: 2, left: 0 })
})
