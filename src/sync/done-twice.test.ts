/*
 * Lets two phones do the same deed differently while neither knows of the other, syncs them, and
 * checks that one version stands whole on both. Each deed has a beginning that is synced first,
 * whose id both phones then act on. The books are summed up per table and compared with what each
 * phone had alone, so a mixture of both versions fails. Further tests cover a deed that arrived
 * only in part, phones that hand out ids differently, and a refund on the version that stands.
 */
import { expect, test } from 'vitest'
import { issueBills, payInFull, setMoment } from '../../test/bills'
import { cloudOfOwner } from '../../test/cloud/owner'
import { receiveRequest } from '../../test/cloud/tenants'
import { addBilledLease, newLease } from '../../test/leases'
import { allFaults } from '../../test/money/faults'
import { emptyHouse, type House } from '../../test/money/house'
import { countAll } from '../../test/money/recount'
import { addRoom } from '../../test/rooms'
import { emptyApp, signInAs } from '../../test/store'
import { voidBillPayment } from '../billing/payments/void-payment'
import { newId } from '../db/ids'
import { sharedIds } from '../db/shared-ids'
import { validateAndBook } from '../kos/leases/book-room'
import { createLease } from '../kos/leases/create-lease'
import { addLeaseDeposit } from '../kos/leases/lease-money'
import { validateBookingCancel } from '../kos/leases/open-booking'
import { validateRenewal } from '../kos/leases/renew-lease'
import { acceptTransferProof } from '../kos/link/transfer-proofs'
import { validateMoveOutFinish } from '../kos/move-out/finish-move-out'
import { validateMoveOutNotice } from '../kos/move-out/move-out-notice'
import { saveMoveOut } from '../kos/move-out/save-move-out'
import { closeShiftCounted } from '../pos/cash/close-shift'
import { insertShift, openShifts } from '../pos/cash/open-shifts'
import { refundApprovedSale } from '../pos/returns/refund-sale'
import { joinStore } from './membership/join-store'
import { switchSyncOn } from './membership/switch-sync'
import { newsFollowedUp } from './news-listeners'
import { queueAllRows } from './outbox'
import { runSync } from './sync-run'
import { syncedTables } from './synced-tables'

/**
 * The columns that make up the books of each table. Rows are compared with their ids, so equal
 * sums under other ids would not pass.
 */
const sums: Record<string, string> = {
  sales: 'status, grand_total, paid_total, refunded_total',
  sale_items: 'sale_id, total',
  payments: 'sale_id, method, amount',
  receivables: 'sale_id, status, amount',
  refunds: 'sale_id, total',
  account_transactions: 'account_id, direction, amount, ref_type',
  customer_credits: 'amount, ref_type, ref_id',
  cash_movements: 'type, amount',
  bill_payments: 'amount_idr, method, sale_id',
  bill_invoices: 'status, subtotal_idr, paid_idr',
  kos_moveouts: 'status, refund_idr, forfeit_idr',
  shifts: 'status, counted_cash - expected_cash AS difference',
}

/** Each phone opens its own drawer, and plans the next bills in its own time. */
const booksOf = ({ db }: House) =>
  Object.entries(sums).map(([table, columns]) => [
    table,
    ...db
      .select<{ status?: string }>(`SELECT id, ${columns} FROM ${table} ORDER BY id`)
      .filter(({ status }) => status !== 'DRAFT' && !(table === 'shifts' && status === 'OPEN')),
  ])

const day = '2026-02-27'

/**
 * Of the deposit of 900,000 only 500,000 is paid. That leaves 400,000 for a renewal to top up, and
 * bounds what a move-out can pay back.
 */
function addTenant(house: House, end_on: string | null = null) {
  const lease = { start_on: '2026-01-01', end_on, deposit_idr: 900_000 }
  const tenant = addBilledLease(house, addRoom(house), lease)
  addLeaseDeposit(house.app.store(), tenant.leaseId, 500_000)
  return tenant
}

function sendProof(house: House) {
  const { leaseId, scheduleId } = addTenant(house)
  // The first bill stays open for the proof; the others are paid before the phones part.
  const [invoiceId, ...others] = issueBills(house, scheduleId) as [string]
  // What is sent too much stays credit.
  payInFull(house, others)
  return receiveRequest(house, { leaseId }, 'BUKTI', { invoiceId, amount: 1_000_000 })
}

/**
 * The amount accepted may differ from the 1,000,000 that the proof names; the phones disagree in
 * just this.
 */
const acceptProof =
  (amount: number, cancels = false) =>
  ({ app }: House, id: string) => {
    acceptTransferProof(app.store(), id, amount)
    // The payment's id is derived from the proof, so it can be named here without looking it up,
    // and is the same on both phones.
    if (cancels) voidBillPayment(app.store(), sharedIds.linkProof(id), 'Salah catat')
  }

/**
 * The notice is given before the second phone joins, so both finish the same move-out.
 */
function leave(house: House) {
  const { leaseId } = addTenant(house)
  validateMoveOutNotice(house.app.store(), leaseId, day)
  return leaseId
}

/**
 * Damage and forfeited money are both optional: zero gives an empty list and the mode NONE.
 */
const settleWith =
  (damage: number, refundMethod: string, forfeited = 0) =>
  ({ app }: House, leaseId: string) => {
    const manual = damage > 0 ? [{ label: 'Lemari', amount: damage, reason: 'Pecah' }] : []
    const mode = forfeited > 0 ? ('AMOUNT' as const) : ('NONE' as const)
    const forfeit = { mode, amount: forfeited, reason: 'Tanpa kabar' }
    // The settlement is saved first, then finished with the same way of paying back.
    saveMoveOut(app.store(), leaseId, { manual, forfeit }, refundMethod)
    validateMoveOutFinish(app.store(), leaseId, { refundMethod, roomAfter: 'KOSONG' })
  }

/**
 * Gives the id of the booking's lease, which the deeds below end or turn into a tenancy.
 */
function book(house: House) {
  const guest = { customerId: null, name: 'Budi', phone: '081234567890', prospectId: null }
  const money = { amount: 500_000, method: 'CASH', bookedUntil: '2026-03-09', note: '' }
  return validateAndBook(house.app.store(), { unitId: addRoom(house), ...guest, ...money })
}

const endBooking =
  (forfeit: boolean) =>
  ({ app }: House, id: string) =>
    validateBookingCancel(app.store(), id, forfeit, 'Tidak jadi')

const moveIn =
  (depositPaidIdr: number, method: string) =>
  ({ app, db }: House, bookingLeaseId: string) => {
    // A deed is handed only the id, so the room is read from the booking on the phone that acts.
    const [booking] = db.select<{ unit_id: string }>(
      'SELECT unit_id FROM kos_leases WHERE id = ?',
      [bookingLeaseId],
    )
    const deposit = { depositIdr: 900_000, depositPaidIdr, method }
    const lease = newLease(booking!.unit_id, { startOn: day, bookingLeaseId, ...deposit })
    createLease(app.store(), lease)
  }

/**
 * The lease renewed in the cases ends on 2026-02-28, the day after the deeds are done.
 */
const renew =
  (depositTopUpIdr: number) =>
  ({ app }: House, leaseId: string) =>
    validateRenewal(app.store(), leaseId, { months: 1, depositTopUpIdr })

const openDrawer = ({ app, db }: House) =>
  db.transaction(() => {
    // Opened with 50,000 and nothing moved since: a count of 40,000 is 10,000 short, 60,000 is
    // 10,000 over and 50,000 is right.
    const shift = { action: 'OPEN', openingCash: 50_000, note: null }
    return insertShift(app.store(), shift).id
  })

const countDrawer =
  (countedCash: number) =>
  ({ app, db }: House, id: string) => {
    // The second phone finds the drawer too, since it was opened before the first sync.
    const shift = openShifts(db).find((open) => open.id === id)!
    db.transaction(() =>
      closeShiftCounted(app.store(), shift, { action: 'CLOSE', countedCash, note: '' }),
    )
  }

/**
 * The id is the one that the beginning of the same case returned.
 */
type Deed = (house: House, id: string) => unknown

/**
 * Name, beginning, and the two ways in which the phones do the deed. Below, each entry is run in
 * both orders, and each way is also done on both phones alike.
 */
const deeds: [string, (house: House) => string, Deed, Deed][] = [
  ['a proof, too much on one phone', sendProof, acceptProof(1_000_000), acceptProof(1_200_000)],
  ['a proof, too much on both', sendProof, acceptProof(1_100_000), acceptProof(1_200_000)],
  ['a proof, a part on one phone', sendProof, acceptProof(400_000), acceptProof(1_200_000)],
  [
    'a proof that one phone cancels again',
    sendProof,
    acceptProof(1_100_000, true),
    acceptProof(1_200_000),
  ],
  [
    'a proof that both cancel again',
    sendProof,
    acceptProof(900_000, true),
    acceptProof(1_200_000, true),
  ],
  ['a move-out, damage on one phone', leave, settleWith(0, 'CASH'), settleWith(50_000, 'CASH')],
  [
    'a move-out, paid back in two ways',
    leave,
    settleWith(70_000, 'CASH'),
    settleWith(70_000, 'TRANSFER'),
  ],
  [
    'a move-out, money kept on one phone',
    leave,
    settleWith(0, 'CASH', 300_000),
    settleWith(4_000_000, 'CASH'),
  ],
  ['a booking, its money kept or not', book, endBooking(true), endBooking(false)],
  ['a booking that moves in', book, moveIn(0, 'CASH'), moveIn(400_000, 'CASH')],
  [
    'a booking that moves in, paid in two ways',
    book,
    moveIn(300_000, 'TRANSFER'),
    moveIn(400_000, 'CASH'),
  ],
  [
    'a renewal, more deposit on one phone',
    (house) => addTenant(house, '2026-02-28').leaseId,
    renew(0),
    renew(400_000),
  ],
  ['a drawer that was counted twice', openDrawer, countDrawer(40_000), countDrawer(60_000)],
  ['a drawer in which one found a fault', openDrawer, countDrawer(50_000), countDrawer(60_000)],
]

/** The one or the other is later, and what is later comes second or first. */
const cases = deeds.flatMap(([name, begin, one, other]) => [
  [name, { begin, deeds: [one, other], isLaterFirst: false }] as const,
  [`${name}, the other way round`, { begin, deeds: [other, one], isLaterFirst: true }] as const,
])

/**
 * The order matters: the beginning is written and synced by the first phone before the second
 * joins, so that both start from the same rows.
 */
async function twoPhones(begin: (house: House) => string) {
  setMoment(`${day}T03:00:00Z`)
  const { cloud, connect } = await cloudOfOwner()
  const one = await emptyHouse(1, { network: cloud.network })
  await connect(one)
  const joined = async (code: string): Promise<House> => {
    const phone = await emptyApp({ network: cloud.network })
    await connect(phone)
    await joinStore(phone.app, code)
    signInAs(phone, one.people[0]!)
    // The phone's own app and database must replace those of the first; the ids of the house and
    // its people stay shared.
    return { ...one, ...phone }
  }
  const id = begin(one)
  await switchSyncOn(one.app.store(), 'H1')
  await runSync(one.app)
  return { cloud, id, one, other: await joined('H2'), joined }
}

async function syncAll(phones: readonly House[]) {
  // Three rounds, since a phone that synced first learns only in a later round what the other
  // sent, and what it then changes has to travel back.
  for (const phone of [...phones, ...phones, ...phones]) {
    await runSync(phone.app)
    // Work set off by pulled rows must be finished before the next phone syncs, or its result
    // would be missed in this round.
    await newsFollowedUp(phone.db)
  }
}

function expectBooks(phones: readonly House[], books: unknown) {
  for (const phone of phones) {
    expect(booksOf(phone)).toEqual(books)
    // The expected money is counted anew from this phone's database, as sync has changed it since
    // the house was set up.
    phone.pots = countAll(phone.db)
    expect(allFaults(phone)).toEqual([])
  }
}

test.each(cases)('%s: one set of books stands on all phones', async (_, deed) => {
  const { id, one, other, joined } = await twoPhones(deed.begin)
  const phones = [one, other]
  const alone = phones.map((phone, index) => {
    // The first phone acts at 03:01, the second at 03:02, and neither syncs in between.
    setMoment(`${day}T03:0${index + 1}:00Z`)
    deed.deeds[index]!(phone, id)
    return booksOf(phone)
  })
  // Turns round only who syncs first. The second phone still acted later, so its version now
  // reaches the cloud before the earlier one.
  if (deed.isLaterFirst) phones.reverse()
  await syncAll(phones)
  const books = booksOf(one)
  // The result must equal the books of one phone entirely; parts of both would match neither.
  expect(alone).toContainEqual(books)
  // A third phone that joins afterwards has only the cloud to learn from, and must come to the
  // same books.
  expectBooks([...phones, await joined('H3')], books)
})

test('nothing is done on a phone that has parts of it from another one', async () => {
  const { cloud, id, one, other } = await twoPhones(book)
  moveIn(0, 'CASH')(one, id)
  // After days without sync all is sent table by table: money before leases.
  queueAllRows(one.db)
  one.db.writeMeta('sync_push_rows', '1')
  // The push that carries a bill schedule breaks off, so the second phone gets only what was sent
  // before it.
  const line = { about: '"table":"bill_schedules"' }
  const mend = cloud.fail('POST /api/v1/sync/push', { breaks: 'before' }, line)
  for (const { app } of [one, other]) await runSync(app)
  mend()
  // The second phone has some rows of the move-in, so its own is refused instead of becoming
  // another version.
  expect(() => moveIn(400_000, 'CASH')(other, id)).toThrow('belum lengkap di HP ini')
  const books = booksOf(one)
  await syncAll([one, other])
  // Once the rest has arrived, the first phone's move-in stands alone on both.
  expectBooks([one, other], books)
})

/** Each phone has its own log, drawer and names of what it sells, and plans bills in its own time. */
const ownRows = [
  ...['audit_logs', 'shifts', 'items', 'item_variants', 'settings'],
  ...['bill_invoices', 'bill_invoice_lines'],
]

/**
 * Counts rows and ignores their contents: a deed kept twice shows as a higher count.
 */
const rowsOf = ({ db }: House) =>
  [...syncedTables().keys()]
    .filter((table) => !ownRows.includes(table))
    .map((table) => [table, db.select(`SELECT 1 FROM "${table}"`).length])

/** As a later version may, that writes a row more somewhere. */
function takeMoreIds({ db }: House) {
  const execute: typeof db.execute = (sql, parameters) => {
    // Uses up one id at each insert, so that the ids handed out afterwards no longer fall in step
    // with the other phone's.
    if (sql.startsWith('INSERT')) newId()
    // Calls the method of the class; db.execute is this very function by now and would call itself
    // without end.
    Object.getPrototypeOf(db).execute.call(db, sql, parameters)
  }
  Object.assign(db, { execute })
}

test.each(
  deeds.flatMap(([name, begin, ...both]) =>
    both.map((deed, index) => [`${name}, ${index + 1}`, begin, deed] as const),
  ),
)('%s: phones of two versions write the same rows', async (_, begin, deed) => {
  const { id, one, other } = await twoPhones(begin)
  takeMoreIds(other)
  deed(one, id)
  deed(other, id)
  // Counted before syncing, when the first phone has only its own rows. Two times the same deed
  // must leave just as many.
  const alone = rowsOf(one)
  await syncAll([one, other])
  expect([rowsOf(one), rowsOf(other)]).toEqual([alone, alone])
})

test('the version that stands still does when something of it is returned', async () => {
  const { id, one, other } = await twoPhones(leave)
  // Damage of 600,000 is more than the 500,000 paid as deposit; the other phone's 500,000 uses it
  // up exactly.
  settleWith(600_000, 'CASH')(one, id)
  setMoment(`${day}T03:01:00Z`)
  settleWith(500_000, 'CASH')(other, id)
  await syncAll([one, other])
  // A line of 500,000 comes from the second phone's later version, so finding it here shows that
  // this version stood after the sync.
  const sold = other.db.selectOne<{ id: string; sale_id: string }>(
    'SELECT id, sale_id FROM sale_items WHERE total = 500000',
  )!
  refundApprovedSale(other.app.store(), {
    saleId: sold.sale_id,
    lines: [{ saleItemId: sold.id, qtyMilli: 1000, restock: false }],
    method: 'TRANSFER',
    reason: 'Salah catat',
    idempotencyKey: newId(),
    approvedBy: other.people[0]!,
  })
  // Taken after the refund: syncing again must neither bring back the other version nor lose the
  // refund.
  const books = booksOf(other)
  await syncAll([one, other])
  expectBooks([one, other], books)
})
