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
import { runSync } from './sync-run'

const moneyTables = ['sales', 'account_transactions', 'customer_credits', 'cash_movements']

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
  const other = await emptyApp({ network: cloud.network })
  await connect(one)
  await connect(other)
  const begun = begin(one)
  await switchSyncOn(one.app.store(), 'H1')
  await runSync(one.app)
  await joinStore(other.app, 'H2')
  signInAs(other, one.ownerId)
  return { one, other, begun }
}

test.each<[string, (phone: TestApp) => string, (phone: TestApp, id: string) => unknown]>([
  ['booking money given back', book, cancel(false)],
  ['booking money kept', book, cancel(true)],
  [
    'a sale cancelled',
    (phone) => sell(phone).saleId,
    ({ app }, saleId) => {
      const approvedBy = app.store().session.userId
      voidApprovedSale(app.store(), { saleId, reason: 'Salah', approvedBy })
    },
  ],
])(
  '%s on two phones that have not heard of each other is booked once',
  async (_what, begin, end) => {
    const { one, other, begun: id } = await twoPhones(begin)
    end(one, id)
    const alone = moneyOf(one).map((rows) => rows.length)
    end(other, id)
    for (const { app } of [one, other, one]) await runSync(app)
    expect(moneyOf(other)).toEqual(moneyOf(one))
    expect(moneyOf(one).map((rows) => rows.length)).toEqual(alone)
  },
)

test('a sale that two phones made of more and of fewer lines is paid and owed once', async () => {
  const { one, other, begun } = await twoPhones((phone) => {
    sell(phone, { prices: [1, 1] })
    const row = newRow()
    insertRow(phone.db, 'customers', { ...row, name: 'Sari' })
    return row.id
  })
  const owed = { customerId: begun, idempotencyKey: 'moved out', allowPartial: true, module: 'kos' }
  const payments = [{ method: 'CASH', amount: 1000 }]
  const sellOnce = (phone: TestApp, prices: number[]) =>
    withIdsFrom('moved out', () => sell(phone, { ...owed, payments, prices }))
  sellOnce(one, [3000])
  sellOnce(other, [3000, 500])
  for (const { app } of [one, other, one]) await runSync(app)
  for (const { db } of [one, other]) {
    const [sale] = db.select<{ id: string }>(
      "SELECT id FROM sales WHERE idempotency_key = 'moved out'",
    )
    const ofSale = (table: string) =>
      db.select(`SELECT amount FROM ${table} WHERE sale_id = ?`, [sale!.id])
    expect(ofSale('payments')).toEqual([{ amount: 1000 }])
    expect(ofSale('receivables')).toEqual([{ amount: 2500 }])
  }
})
