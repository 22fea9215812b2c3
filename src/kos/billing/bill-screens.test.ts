/*
 * Runs the bill list, the page of a bill, the payers and the overdue views against a test store,
 * and checks texts, order, amounts and rights. Most tests start from tenantWithBills: one tenant
 * with three bills of Rp1.000.000, due on the first of January, February and March 2026, seen on
 * 24 February. Store and clock are shared by the steps of a test, so each expectation rests on the
 * payments, issues and setMoment calls before it.
 */
import { expect, test } from 'vitest'
import { pay, payInFull, setMoment, tenantWithBills } from '../../../test/bills'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { findRow, updateRow } from '../../db/rows'
import { refreshAllKosInvoices, refreshLeaseInvoices } from './refresh-invoices'

const forbidden = 'Anda tidak memiliki akses untuk tindakan ini'

test('the newest month is listed floor by floor, with what is left to do', async () => {
  setMoment('2026-03-05T03:00:00Z')
  const house = await testStore()
  const { core, app, db } = house
  // Without a single bill the present month is still offered, since kosBillingPeriods adds it to
  // those it finds.
  expect(core.bills.list()).toMatchObject({
    months: [{ value: '2026-03', label: 'Tagihan Maret 2026' }],
    billedText: 'Rp0',
    statuses: [],
    emptyText: expect.stringContaining('Belum ada tagihan Maret 2026.'),
  })
  // Neither the order of adding nor that of text gives 9, 10, 201: as text '10' comes before '9'.
  for (const code of ['201', '10', '9']) {
    addBilledLease(house, addRoom(house, { code, floor: code === '201' ? 2 : 1 }), {
      start_on: '2026-02-01',
    })
  }
  // Rethrowing lets an error in a lease's refresh fail the test here, not later as a missing card.
  refreshAllKosInvoices(app.store(), (error) => {
    throw error
  })
  // These are March bills: both months have some to issue, and the newest wins. In list order they
  // belong to rooms 9, 10 and 201.
  const [first, second, third] = core.bills.list().cards.map(({ id }) => id) as [
    string,
    string,
    string,
  ]
  expect(core.bills.list().cards.map(({ title }) => title.split(' ')[0])).toEqual([
    '9',
    '10',
    '201',
  ])
  expect(core.payments.issueInvoices([first, second])).toEqual([first, second])
  core.payments.markInvoiceSent(second)
  pay(house, { invoiceIds: [first], amountIdr: 400_000 })
  // Cancelled with money on it: nothing is billed, but the money is there.
  updateRow(db, 'bill_invoices', { status: 'VOID' }, 'id = ?', [first])
  // The cancelled bill leaves the billed sum, 2 × Rp1.000.000, but its Rp400.000 stays in the paid
  // one. Nothing is unsent: one bill is cancelled, one marked as sent and one not issued.
  expect(core.bills.list()).toMatchObject({
    months: [{ value: '2026-03' }, { value: '2026-02' }],
    billedText: 'Rp2.000.000',
    paidText: 'Rp400.000',
    statuses: [
      { label: 'Siap kirim', count: 1 },
      { label: 'Terkirim', count: 1 },
      { label: 'Dibatalkan', count: 1 },
    ],
    readyIds: [third],
    unsentIds: [],
  })
  expect(core.bills.list('2026-02').readyIds).toHaveLength(3)
  core.payments.issueInvoices([third])
  // March has nothing left to issue while February still has three bills, so the list opens a
  // month back.
  expect(core.bills.list().month).toBe('2026-02')
})

test('bills made months ahead wait for their time, and those of other months are a tap away', async () => {
  const house = await tenantWithBills()
  const { core, app } = house
  // Adds a room with a lease and makes its bills as of the start day, whatever the clock says. The
  // first bill's id is returned.
  const planAhead = (code: string, start_on: string) => {
    const { leaseId } = addBilledLease(house, addRoom(house, { code }), { start_on })
    return refreshLeaseInvoices(app.store(), leaseId, start_on)[0]!
  }
  const june = planAhead('B1', '2026-06-10')
  const list = (month?: string) => core.bills.list(month)
  // The June bill exists, but its month has not begun: it neither moves the opening month nor
  // shows up as ready elsewhere.
  expect(list()).toMatchObject({ month: '2026-03', readyIds: [], readyElsewhere: [] })
  // Asked for by name, June shows the bill under its status READY, yet billsToIssue leaves it out,
  // so it is counted as early and can't be sent from here.
  expect(list('2026-06')).toMatchObject({
    statuses: [{ label: 'Siap kirim' }],
    readyIds: [],
    earlyText: '1 tagihan dibuat lebih awal, belum waktunya dikirim.',
  })
  expect(core.kosHome.view().house?.money?.ready).toBe(0)
  const february = planAhead('B2', '2026-02-20')
  expect(core.kosHome.view().house?.money?.ready).toBe(1)
  // The label has no year because February and June lie in the same one.
  expect(list('2026-06').readyElsewhere).toEqual([
    { month: '2026-02', label: 'Siap kirim 1 · Februari' },
  ])
  // March has bills but none to issue, so February, with one ready, is opened.
  expect(list()).toMatchObject({ month: '2026-02', readyIds: [february] })
  // Sent long before its time: the list still opens on the present month.
  core.payments.issueInvoices([february, june])
  expect(list().month).toBe('2026-03')
  setMoment('2026-06-05T03:00:00Z')
  // Due four days after the new present day, this bill is ready, and June is now the newest month
  // that counts.
  planAhead('B3', '2026-06-09')
  expect(list()).toMatchObject({ month: '2026-06', readyIds: [expect.any(String)] })
})

test('late rent is seen though nobody issued its bill, less what credit pays', async () => {
  setMoment('2026-02-28T03:00:00Z')
  const house = await testStore()
  const { app, core } = house
  // On 28 February the first lease has bills due on 12 January and 12 February, the second one on
  // 12 February. The third is due that very day, so it is not late and the sum is 3 × Rp1.000.000.
  const [first, second] = ['2026-01-12', '2026-02-12', '2026-02-28'].map((start_on, index) =>
    addBilledLease(house, addRoom(house, { code: `A${index}` }), { start_on }),
  )
  refreshAllKosInvoices(app.store(), (error) => {
    throw error
  })
  // The unpaid page and the home page must name the same month; comparing them as a pair catches
  // one drifting from the other.
  const shown = () => [
    core.bills.unpaid().unissued,
    core.kosHome.view().house?.money?.lateMonths.ready,
  ]
  const late = (text: string, month: string) => [{ text, month }, month]
  expect(shown()).toEqual(late('3 tagihan lewat jatuh tempo belum terbit · Rp3.000.000', '2026-01'))
  const credit = { amount: 1_300_000, kind: 'TOPUP', note: null } as const
  // Rp1.300.000 covers January and Rp300.000 of February. That leaves Rp700.000 here and
  // Rp1.000.000 of the second tenant: Rp1.700.000 on two bills, the oldest now of February.
  postCustomerCredit(app.store(), { customerId: first!.customerId, ...credit })
  // The same amount as a deposit must not lower what the second tenant owes for rent.
  const deposit = { refType: 'kos_deposit', refId: 'lease', kind: 'DEPOSIT' } as const
  postCustomerCredit(app.store(), { customerId: second!.customerId, ...credit, ...deposit })
  expect(shown()).toEqual(late('2 tagihan lewat jatuh tempo belum terbit · Rp1.700.000', '2026-02'))
  // Once issued, February takes Rp1.000.000 of the credit. Only Rp300.000 is left for January,
  // which now lacks Rp700.000.
  core.payments.issueInvoices(core.bills.list('2026-02').readyIds)
  // Credit pays what went out first.
  expect(shown()).toEqual(late('1 tagihan lewat jatuh tempo belum terbit · Rp700.000', '2026-01'))
  core.payments.issueInvoices(core.bills.list('2026-01').readyIds)
  expect(shown()).toEqual([undefined, undefined])
})

test('a bill that is gone holds up no other in the queue', async () => {
  const { core, db, bills } = await tenantWithBills()
  const [january, february, march] = bills as [string, string, string]
  core.payments.markInvoiceSent(january)
  // A soft delete: the row stays, but the queue and the bill's page must treat it as gone.
  updateRow(db, 'bill_invoices', { deleted_at: '2026-02-27' }, 'id = ?', [february])
  // The deleted bill is counted as missing and the other two keep their order, so a queue opened
  // from an older list still works.
  expect(core.bills.toSend([january, february, march])).toMatchObject({
    missing: 1,
    bills: [
      { id: january, isSent: true, details: expect.stringMatching(/^Sudah dikirim/) },
      { id: march, isSent: false },
    ],
  })
  expect(() => core.bills.detail(february)).toThrow('Tagihan tidak ditemukan')
})

test('the page of a bill offers what its state and its reader allow', async () => {
  const house = await tenantWithBills({ late: { mode: 'ONCE', amount_idr: 20_000 } })
  const { core, bills } = house
  const id = bills[0]!
  // The fee is only pending: it stands beside the balance, not in it, and can already be reduced.
  expect(core.bills.detail(id)).toMatchObject({
    statusLabel: 'Terbit, belum dikirim',
    wasChanged: false,
    canEditLines: true,
    isPayable: true,
    reducibleLateFeeIdr: 20_000,
    totals: { balance: 'Rp1.000.000', lateFee: 'Rp20.000', paid: null, credit: null },
  })
  const discount = { invoiceId: id, amountIdr: -50_000, kind: 'DISCOUNT', label: 'kipas rusak' }
  core.payments.addInvoiceLine(discount)
  const [first] = pay(house, { invoiceIds: [id], amountIdr: 300_000 })
  setMoment('2026-02-27T04:00:00Z')
  const [second] = pay(house, { invoiceIds: [id], amountIdr: 300_000 })
  // The fee stands on the bill now; it can still be reduced.
  expect(core.bills.detail(id).wasChanged).toBe(false)
  // Marking it as sent is what makes wasChanged true: the bill was revised before, but that only
  // counts once a text has gone out.
  core.payments.markInvoiceSent(id)
  // The balance is 1.000.000 − 50.000 + 20.000 − 600.000 = 370.000. Of the three lines only the
  // discount was added by hand, so it alone can be removed.
  expect(core.bills.detail(id)).toMatchObject({
    wasChanged: true,
    lines: [{ canRemove: false }, { label: 'kipas rusak', canRemove: true }, { canRemove: false }],
    reducibleLateFeeIdr: 20_000,
    totals: { lateFee: null, paid: 'Rp600.000', balance: 'Rp370.000' },
    twicePaid: { id: second!.paymentId },
  })
  setMoment('2026-02-27T05:00:00Z')
  await core.payments.cancelPayment({
    paymentId: first!.paymentId,
    reason: 'salah catat',
    pin: '1234',
  })
  // Cancelling adds a counter-payment of −Rp300.000 and keeps the original. Neither has a receipt,
  // and the one payment that still counts has no twin any more.
  expect(core.bills.detail(id)).toMatchObject({
    twicePaid: undefined,
    payments: [
      { method: 'Tunai', isCancelled: true, hasReceipt: false, canCancel: false },
      { isCancelled: false, hasReceipt: true, canCancel: true },
      { amountText: '-Rp300.000', reason: 'salah catat', hasReceipt: false, canCancel: false },
    ],
  })
  expect(core.bills.detail(id).cancelNote).toBeNull()
  // A cashier may read the bill but not cancel its payments. Since money is on it, the page says
  // who can, and so does the page of the sale.
  signInAs(house, addStaff(house, 'CASHIER'))
  const { sale_id } = findRow(house.db, 'bill_payments', second!.paymentId)!
  const whoCan = 'hanya bisa dibatalkan Pemilik atau Admin'
  expect(core.bills.detail(id).cancelNote).toContain(whoCan)
  expect(core.sales.detail(sale_id!).sale?.bill?.text).toContain(whoCan)
  signInAs(house, addStaff(house, 'PETUGAS'))
  // isPayable follows the bill's state alone, so it stays true for staff who may change nothing.
  expect(core.bills.detail(id)).toMatchObject({
    isPayable: true,
    canEditLines: false,
    reducibleLateFeeIdr: 0,
    payments: [{}, { hasReceipt: true, canCancel: false }, {}],
  })
})

test('who owes most days stands first, and pays the oldest bill first', async () => {
  const house = await tenantWithBills({ late: { mode: 'PER_DAY', amount_idr: 1_000 } })
  const { core, db, customerId, bills } = house
  // The fees are 54 × Rp1.000 for January and 23 × Rp1.000 for February. March is not due yet,
  // which makes Rp3.077.000.
  expect(core.bills.payers()).toMatchObject([
    { customerId, details: '3 tagihan · Rp3.077.000 · telat 54 hari', isLate: true },
  ])
  // What the cards say comes to the total.
  expect(core.bills.unpaid()).toMatchObject({
    totalText: 'Rp3.077.000',
    ages: [
      { cards: [{ lateText: undefined }] },
      { cards: [{ lateText: 'Telat 23 hari · denda Rp23.000' }] },
      { cards: [{ lateText: 'Telat 54 hari · denda Rp54.000' }] },
    ],
  })
  expect(core.bills.payForm({ customerId })).toMatchObject({
    customerId,
    chosenIds: bills,
    bills: bills.map((id) => ({ id })),
  })
  // Opened from one bill, the form ticks only that one but still offers all that the tenant owes.
  expect(core.bills.payForm({ invoiceId: bills[1]! })).toMatchObject({
    customerId,
    chosenIds: [bills[1]],
    bills: [{}, {}, {}],
  })
  // Their records were merged: it is still one person with three bills.
  const { customerId: other } = addBilledLease(house, addRoom(house, { code: 'B1' }), {
    start_on: '2026-06-01',
  })
  // The other tenant's lease starts in June, so the three bills can only come from the merged
  // record. The form must find them by the old id too.
  updateRow(db, 'customers', { merged_into: other }, 'id = ?', [customerId])
  expect(core.bills.payers()).toMatchObject([{ customerId: other }])
  expect(core.bills.payForm({ customerId }).bills).toHaveLength(3)
})

test('unpaid bills are grouped by the days since they were due', async () => {
  const { core } = await tenantWithBills()
  const ages = () => core.bills.unpaid().ages.map(({ label }) => label)
  expect(ages()).toEqual(['Belum jatuh tempo (1)', 'Lewat 1–30 hari (1)', 'Lewat 31–60 hari (1)'])
  setMoment('2026-03-03T03:00:00Z') // 61 days after 1 January, 30 after 1 February
  // Both edges are tested: 30 days still belongs to the group 1–30, and 61 is the first day past
  // 60. The March bill is two days late.
  expect(ages()).toEqual(['Lewat 1–30 hari (2)', 'Lewat > 60 hari (1)'])
  expect(core.bills.unpaid().totalText).toBe('Rp3.000.000')
})

test('nobody reads bills without the right', async () => {
  const house = await tenantWithBills()
  const { core, customerId, bills } = house
  signInAs(house, addStaff(house, 'GUDANG'))
  // Wrapped in functions, so that each call throws inside expect. A new method that reads bills
  // belongs in this list.
  for (const read of [
    () => core.bills.list(),
    () => core.bills.detail(bills[0]!),
    () => core.bills.toSend(bills),
    () => core.bills.payers(),
    () => core.bills.payForm({ customerId }),
    () => core.bills.unpaid(),
    () => core.bills.reminders(),
  ]) {
    expect(read).toThrow(forbidden)
  }
})

test('money is taken for rent before an old fine', async () => {
  const house = await tenantWithBills({ late: { mode: 'PER_DAY', amount_idr: 10_000 } })
  const { core, leaseId, bills } = house
  const [january, february, march] = bills as [string, string, string]
  payInFull(house, [february])
  // January's fine is 54 × Rp10.000. The payment covers the rent and Rp100.000 of that, so only
  // fine is left, and March's rent goes first though it is not due yet.
  pay(house, { invoiceIds: [january], amountIdr: 1_100_000 })
  expect(core.leases.page(leaseId).payableBillId).toBe(march)
  payInFull(house, [march])
  expect(core.leases.page(leaseId).payableBillId).toBe(january)
})

test('a room shows the bills of who lives there, and takes money for the oldest first', async () => {
  const house = await tenantWithBills()
  const { core, db, bills } = house
  const { id: room } = db.selectOne<{ id: string }>('SELECT id FROM kos_units')!
  const [january, february, march] = bills as [string, string, string]
  pay(house, { invoiceIds: [january] })
  pay(house, { invoiceIds: [february], amountIdr: 100_000 })
  const { bills: cards, payableBillId } = core.rooms.detail(room)
  // Cards run from the newest bill to the oldest, while money goes to the oldest open one:
  // February, paid in part.
  expect(cards.map(({ id }) => id)).toEqual([march, february, january])
  expect(payableBillId).toBe(february)
  signInAs(house, addStaff(house, 'GUDANG'))
  // Without the right to bills the room still opens, with an empty list where the bill pages would
  // throw.
  expect(core.rooms.detail(room)).toMatchObject({ bills: [] })
})
