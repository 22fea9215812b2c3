/*
 * Checks what happens to a tenant's money after moving out: debts are taken, credit is given back,
 * and erasing is allowed only once both are settled. Most tests start from leaver, which plays a
 * whole move-out with a chosen damage charge. They then act through the core, as the screens do,
 * and compare cash, bank and credit before and after. Several write rows directly to play a second
 * phone whose work arrives later. Amounts passed as shown stand for what the user saw, and a stale
 * one must be refused.
 */
import { expect, test } from 'vitest'
import { billOf, issueBills, moneyOf, pay, setMoment, tenantWithBills } from '../../../test/bills'
import { ownerPin } from '../../../test/store'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { recountReceivables } from '../../pos/cash/receivable-payments'
import { readMoveOutChoices } from '../move-out/move-out-choices'
import { payBackBalance } from './tenant-balance'

/** Has lived there since January, owes nothing but what the last day costs, and leaves today. */
async function leaver(damageIdr: number, { paysAll = true } = {}) {
  // The steps build on each other: bills are paid first, then notice is given for the same day,
  // the choices are saved, and finishing settles them. With all bills paid, the damage is the only
  // debt that remains.
  const house = await tenantWithBills()
  const { core, bills, leaseId, scheduleId } = house
  setMoment('2026-03-31T03:00:00Z')
  if (paysAll) pay(house, { invoiceIds: bills, amountIdr: 3_000_000 })
  core.leases.giveNotice(leaseId, '2026-03-31')
  // At zero there is no charge at all, so the tenant leaves with nothing owed.
  const manual =
    damageIdr > 0 ? [{ label: 'Lemari', amount: damageIdr, reason: 'Pintunya pecah' }] : []
  core.moveOuts.save(leaseId, { ...readMoveOutChoices({}), manual }, 'CASH')
  const how = { refundMethod: 'CASH', roomAfter: 'KOSONG', pin: ownerPin } as const
  await core.moveOuts.finish(leaseId, how)
  return { ...house, scheduleId }
}

test('what a deposit did not cover is paid after the tenant has left, in parts', async () => {
  const house = await leaver(300_000)
  const { core, db, customerId } = house
  const before = moneyOf(house, customerId)
  // Read anew at each call, because the page changes with every payment.
  const money = () => core.tenants.page(customerId).money!
  expect(money()).toMatchObject({ take: { owedIdr: 300_000 }, giveBack: null })
  expect(core.tenants.page(customerId).erase).toMatchObject({ canErase: false })
  const left = { title: 'Sisa hitung keluar: Sari Wijaya', details: 'Rp300.000' }
  expect(core.bills.unpaid()).toMatchObject({
    totalText: 'Rp0',
    left: [{ ...left, path: `/penghuni/${customerId}` }],
  })
  const take = (amountIdr: number, method: string, shownIdr = 300_000) =>
    core.tenants.takeDebt(customerId, { amountIdr, method, shownIdr })
  // One rupiah more than the debt of 300,000 is already refused.
  expect(() => take(300_001, 'CASH')).toThrow('Nominal tidak valid')
  take(100_000, 'CASH')
  // The first part brought the debt down to 200,000, but this call still says 300,000 was shown.
  // It is refused although 100,000 would fit, which also stops a payment sent twice.
  expect(() => take(100_000, 'CASH')).toThrow('sudah berubah')
  take(200_000, 'TRANSFER', 200_000)
  // Cash and drawer rise by the 100,000 taken in cash, the bank by the 200,000 transferred. The
  // refused attempts leave no trace.
  expect(moneyOf(house, customerId)).toEqual({
    ...before,
    cash: before.cash + 100_000,
    drawer: before.drawer + 100_000,
    bank: before.bank + 200_000,
  })
  // The sale behind the settlement must be closed as well, not only the debt on the tenant's page.
  expect(
    db.selectOne("SELECT due_amount, payment_status FROM sales WHERE note LIKE 'Hitung%'"),
  ).toEqual({ due_amount: 0, payment_status: 'PAID' })
  expect(money()).toMatchObject({ take: null, left: null })
  expect(core.bills.unpaid().left).toEqual([])
  expect(core.tenants.page(customerId).erase).toMatchObject({ canErase: true })
})

test('credit that somebody left behind pays their debt first, and then goes back to them', async () => {
  const house = await leaver(300_000)
  const { app, core, customerId, leaseId } = house
  const credit = { customerId, kind: 'ADJUST', note: null } as const
  // 350,000 here and 150,000 tied to the lease's deposit make 500,000 of credit.
  postCustomerCredit(app.store(), { ...credit, amount: 350_000 })
  // Another phone had taken a deposit that was still on its way.
  const deposit = { refType: 'kos_deposit', refId: leaseId }
  postCustomerCredit(app.store(), { ...credit, ...deposit, amount: 150_000 })
  const before = moneyOf(house, customerId)
  const money = () => core.tenants.page(customerId).money!
  // While 300,000 is owed nothing is offered back, even though the credit is larger than the debt.
  expect(money()).toMatchObject({ take: { creditIdr: 500_000 }, giveBack: null })
  // Paying from credit moves no cash: 500,000 less 300,000 leaves 200,000 to return.
  core.tenants.takeDebt(customerId, { amountIdr: 300_000, method: 'SALDO', shownIdr: 300_000 })
  expect(money()).toMatchObject({ take: null, giveBack: { amountIdr: 200_000 } })
  const giveBack = (pin: string, shownIdr = 200_000) =>
    core.tenants.returnBalance(customerId, { method: 'CASH', shownIdr, pin })
  // A wrong PIN changes nothing, so the same amount is still right for the next call.
  await expect(giveBack('9999')).rejects.toThrow('PIN salah')
  await giveBack(ownerPin)
  // The balance is now zero. Repeating the old amount is refused as changed, while naming zero is
  // refused because nothing is there to give.
  await expect(giveBack(ownerPin)).rejects.toThrow('sudah berubah')
  await expect(giveBack(ownerPin, 0)).rejects.toThrow('Tidak ada saldo')
  // Only the 200,000 handed back leaves the drawer, and both the free and the held part of the
  // credit end at zero.
  expect(moneyOf(house, customerId)).toEqual({
    ...before,
    cash: before.cash - 200_000,
    drawer: before.drawer - 200_000,
    free: 0,
    held: 0,
    credit: 0,
  })
  expect(core.tenants.page(customerId).erase).toMatchObject({ canErase: true })
})

test('two phones that give back one balance write the same rows', async () => {
  const { app, db, customerId, leaseId } = await leaver(0)
  const credit = { customerId, kind: 'ADJUST', note: null } as const
  // Two sources of credit, 100,000 and 50,000, so that the payback of 150,000 has to cover both.
  postCustomerCredit(app.store(), { ...credit, amount: 100_000 })
  const deposit = { refType: 'kos_deposit', refId: leaseId }
  postCustomerCredit(app.store(), { ...credit, ...deposit, amount: 50_000 })
  // Gathers the ids of the three tables a payback writes to; comparing with the set taken before
  // leaves just the new ones.
  const ids = () =>
    ['customer_credits', 'account_transactions', 'cash_movements'].flatMap((table) =>
      db.select<{ id: string }>(`SELECT id FROM ${table}`).map(({ id }) => id),
    )
  const before = new Set(ids())
  // Runs the payback in a transaction and throws at the end to undo it, so the second run meets
  // the same balance as the first. The ids are read before the throw, while the rows still exist.
  const onePhone = () => {
    let written: string[] = []
    const elsewhere = new Error('What it wrote is on the other phone')
    expect(() =>
      db.transaction(() => {
        payBackBalance(app.store(), customerId, { method: 'CASH', shownIdr: 150_000 })
        written = ids().filter((id) => !before.has(id))
        throw elsewhere
      }),
    ).toThrow(elsewhere)
    return written
  }
  const written = onePhone()
  expect(written).toHaveLength(5)
  // Equal ids mean that both phones describe one payback. With random ids the two would add up,
  // and the balance would count as returned twice.
  expect(onePhone()).toEqual(written)
})

test('credit that two phones spent twice is paid back to the house', async () => {
  const house = await leaver(0)
  const { core, db, customerId } = house
  const { id, created_at } = newRow()
  const spent = { id, created_at, at: created_at, customer_id: customerId, kind: 'PAYMENT' }
  // Written straight into the table, past the checks that guard a normal payment. It leaves the
  // credit at minus 50,000.
  insertRow(db, 'customer_credits', { ...spent, amount: -50_000 })
  // The shortfall counts as a debt like any other: 50,000 in cash brings the credit back to zero.
  core.tenants.takeDebt(customerId, { amountIdr: 50_000, method: 'CASH', shownIdr: 50_000 })
  expect(moneyOf(house, customerId)).toMatchObject({ credit: 0 })
  expect(core.tenants.page(customerId)).toMatchObject({
    money: { take: null },
    erase: { canErase: true },
  })
})

test('nothing goes back while a lease runs', async () => {
  const house = await tenantWithBills()
  const { app, core, customerId, bills } = house
  // This is 50,000 more than the 3,000,000 with which leaver pays the same bills. The bills are
  // paid from it, yet no return is offered, as the lease has not ended.
  postCustomerCredit(app.store(), { customerId, amount: 3_050_000, kind: 'TOPUP', note: null })
  expect(core.tenants.page(customerId).money).toMatchObject({ giveBack: null })
  expect(billOf(house, bills[2]!).status).toBe('PAID')
})

test('bills that a settlement leaves owed go out with it', async () => {
  setMoment('2026-03-31T03:00:00Z')
  const house = await tenantWithBills()
  const { core, db, bills, leaseId, scheduleId } = house
  // Issuing again yields the same bills, not a second set.
  expect(issueBills(house, scheduleId)).toEqual(bills)
  // One bill goes back to being a draft, as if it had not been sent when the tenant leaves.
  db.execute("UPDATE bill_invoices SET status = 'DRAFT' WHERE id = ?", [bills[2]!])
  setMoment('2026-03-31T03:00:00Z')
  core.leases.giveNotice(leaseId, '2026-03-31')
  core.moveOuts.save(leaseId, readMoveOutChoices({}), 'CASH')
  const how = { refundMethod: 'CASH', roomAfter: 'KOSONG', pin: ownerPin } as const
  await core.moveOuts.finish(leaseId, how)
  // The total has to include the bill that was a draft; finishing the move-out makes it payable
  // with the others.
  expect(core.bills.unpaid().totalText).toBe('Rp3.000.000')
})

test('parts of one debt that two phones took add up, and what was too much goes back', async () => {
  const house = await leaver(300_000)
  const { core, db, customerId } = house
  const debt = db.selectOne<{ id: string }>('SELECT id FROM receivables')!
  // Plays a payment from another phone: the row is inserted without asking whether the debt still
  // allows it, and the totals are then counted again from the rows.
  const paidElsewhere = (amount: number) => {
    const { id, created_at: at } = newRow()
    insertRow(db, 'receivable_payments', { id, at, created_at: at, amount, receivable_id: debt.id })
    recountReceivables(db)
    return db.selectOne('SELECT paid_amount, status FROM receivables')
  }
  expect(paidElsewhere(100_000)).toEqual({ paid_amount: 100_000, status: 'OPEN' })
  // 100,000 and 250,000 make 350,000 against a debt of 300,000. The sum is kept as it is and not
  // cut off at the debt.
  expect(paidElsewhere(250_000)).toEqual({ paid_amount: 350_000, status: 'PAID' })
  const { money, erase } = core.tenants.page(customerId)
  // The 50,000 too much is offered back, and until it is returned the tenant cannot be erased.
  expect(money).toMatchObject({ take: null, giveBack: { amountIdr: 50_000 } })
  expect(erase).toMatchObject({ canErase: false })
  await core.tenants.returnBalance(customerId, { method: 'CASH', shownIdr: 50_000, pin: ownerPin })
  // Counted once more after the return, to show that the 300,000 follows from the rows themselves
  // and is not undone by the next count.
  recountReceivables(db)
  expect(db.selectOne('SELECT paid_amount, status FROM receivables')).toEqual({
    paid_amount: 300_000,
    status: 'PAID',
  })
  expect(moneyOf(house, customerId).credit).toBe(0)
  expect(core.tenants.page(customerId).erase).toMatchObject({ canErase: true })
})
