/*
 * Writes a computed settlement into the books. Holds are rearranged and credits posted first, then
 * bills are corrected, closed or paid, the charges sold, the forfeited part turned into income and
 * the rest paid back. One copy of the held pots runs from the open bills to the payout, and each
 * step takes its share out of it. The order must therefore stay that of `settle`, whose totals are
 * used here and not worked out again. Sales are paid with store credit, so booking and deposit
 * money is made free credit before a sale uses it.
 */
import { moveCustomerCredit, postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { loadBillInvoice } from '../../billing/invoices/invoice-rows'
import { isIssuedStatus, recomputeInvoiceStatus } from '../../billing/invoices/invoice-status'
import { issueInvoice } from '../../billing/invoices/issue-invoices'
import { writeInvoiceLine } from '../../billing/payments/bill-changes'
import { lowerLateFeeLine } from '../../billing/payments/late-fee-line'
import { creditOverpaid } from '../../billing/payments/overpaid-bill'
import { payInvoice } from '../../billing/payments/pay-invoice'
import { moduleCatalog } from '../../catalog/module-catalog'
import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { sharedIds } from '../../db/shared-ids'
import { kosEnsureCashShift } from '../../pos/cash/kos-cash'
import { saleFromLines } from '../../pos/checkout/sale-from-lines'
import { ensureServiceVariantBySku } from '../../pos/checkout/service-variants'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { kosCashOut } from '../leases/lease-money'
import { bookingMoneyHeld, type HeldRef, OPENING_DEPOSIT } from '../tenancies/held-money'
import type { MoveOutCalc } from './compute-move-out'
import { type HeldMoney, potsForDamage, sumOf, takeFrom } from './held-pots'
import type { MoveOutBill } from './move-out-bills'
import { afterLeavingText } from './rent-after-leaving'
import { labelInSentence, type MoveOutLine } from './settlement'

interface Payout {
  /**
   * Part of the idempotency keys of payments and sales, so one move-out must keep the same id.
   */
  moveOutId: string
  refundMethod: string
}

/** Turns a settlement into payments, sales and the money that goes back, as it was computed. */
export function moveSettledMoney(store: StoreService, calc: MoveOutCalc, payout: Payout) {
  const { db } = store
  const { lease, totals, openBills, coveredBills, credits } = calc
  if (totals.lines.some(({ kind }) => kind !== 'SPENT')) kosEnsureCashShift(store)
  // Under this rule booking money still held becomes deposit before anything else, so that the
  // later moves out of `kos_deposit` find it there.
  if (lease.booking_rule === 'JADI_DEPOSIT') {
    const note = `Tanda jadi ${lease.number} jadi deposit`
    moveHeldCredit(store, calc, bookingMoneyHeld(db, lease.id), 'kos_booking', note, 'kos_deposit')
  }
  // These sales were paid earlier. Only the hold on that much money is lifted, and no sale or
  // payment is written.
  const spentNote = `Sudah dipakai untuk belanja ${lease.number}`
  moveHeldCredit(store, calc, calc.spent.depositIdr, 'kos_deposit', spentNote)
  moveHeldCredit(store, calc, calc.spent.bookingIdr, 'kos_booking', spentNote)
  // The settlement counts credits as part of the held money, so they are posted before anything is
  // paid out of it.
  for (const { label, amountIdr } of credits) {
    postCredit(store, calc, amountIdr, `${label} ${lease.number}`)
  }
  // Runs over both lists before any bill is closed or paid, so that money meets the bills at their
  // lowered amounts.
  for (const bill of [...coveredBills, ...openBills]) takeOffNotOwed(store, calc, bill)
  for (const bill of coveredBills) closeCoveredBill(store, calc, bill)
  // A copy, so that `calc` stays as computed while the steps below empty the pots. With a deposit
  // of 500000, bills of 200000 and charges of 100000, `payBack` finds 200000 left.
  const held = { ...calc.held }
  for (const bill of openBills) payBill(store, calc, bill, held, payout.moveOutId)
  sellCharges(store, calc, held, payout.moveOutId)
  forfeitDeposit(store, calc, held, payout.moveOutId)
  // It came without cash, and goes so: the lease that takes the place of this one notes it again.
  const undoneNote = `${OPENING_DEPOSIT} ${lease.number} dibatalkan`
  postCredit(store, calc, -calc.openingDepositIdr, undoneNote, 'kos_deposit')
  payBack(store, calc, held, payout.refundMethod)
}

const { saleLines } = moduleCatalog.kos

/** Adds to the tenant's credit, or with a negative amount takes from it. */
function postCredit(
  store: StoreService,
  { lease: { id, customer_id: customerId } }: MoveOutCalc,
  amount: number,
  note: string,
  refType?: HeldRef | 'kos_moveout',
) {
  // Also catches -0, which negating an empty pot gives.
  if (amount === 0) return
  // Without a `refType` nothing is spread into the posting, and it counts as free credit; with one
  // it is tied to the lease.
  const ref = refType && { refType, refId: id }
  postCustomerCredit(store, { customerId, amount, kind: 'ADJUST', note, at: nowIso(), ...ref })
}

/** Makes held money free credit, out of which bills and sales are paid, or holds it as something else. */
function moveHeldCredit(
  store: StoreService,
  calc: MoveOutCalc,
  amount: number,
  from: HeldRef,
  note: string,
  to?: HeldRef,
) {
  if (amount < 1) return
  const { id: refId, customer_id: customerId } = calc.lease
  const movement = { customerId, amount, kind: 'ADJUST', note, at: nowIso() } as const
  moveCustomerCredit(store, movement, { refType: from, refId }, to ? { refType: to, refId } : {})
}

/** Also off a bill that nobody pays now: the rest of it stays owed. */
function takeOffNotOwed(
  store: StoreService,
  { feeDay, lastDay }: MoveOutCalc,
  { invoiceId, notOwed }: MoveOutBill,
) {
  if (notOwed.length === 0) return
  const invoice = loadBillInvoice(store.db, invoiceId)
  for (const part of notOwed) {
    // Each part gets its own line with the sign turned: 75000 not owed is written as -75000.
    const { code, usage, amountIdr } = part
    const text = afterLeavingText([part], lastDay)
    const label = `Tidak ditagih: ${text}${usage ? `, ${usage}` : ''}`
    const line = { invoiceId, kind: 'CORRECTION', code, label, amountIdr: -amountIdr }
    // With two lines of this code on the bill the new one is number 3. The count is read again for
    // each part, so two parts with the same code get different ids.
    const count = countLines(store.db, invoiceId, code) + 1
    writeInvoiceLine(store, invoice, line, sharedIds.invoiceLine(invoiceId, code, count))
  }
  // The late fee is looked at after the corrections, and the status last, so that it reflects
  // both.
  lowerLateFeeLine(store.db, invoice, feeDay)
  recomputeInvoiceStatus(store.db, invoiceId)
}

/** Also those that were removed: no line is written in the place of one. */
const countLines = (db: LocalDb, invoiceId: string, code: string) =>
  db.selectOne<{ count: number }>(
    'SELECT count(*) AS count FROM bill_invoice_lines WHERE invoice_id = ? AND code = ?',
    [invoiceId, code],
  )!.count

/** A bill that costs less by now than was paid for it, or nothing at all. */
function closeCoveredBill(store: StoreService, calc: MoveOutCalc, { invoiceId }: MoveOutBill) {
  const { db } = store
  const invoice = loadBillInvoice(db, invoiceId)
  if (!isIssuedStatus(invoice.status)) issueInvoice(store, invoiceId)
  lowerLateFeeLine(db, invoice, calc.feeDay)
  creditOverpaid(store, invoice)
  recomputeInvoiceStatus(db, invoiceId)
  // Read again, because `invoice` dates from before the changes above. A subtotal of -20000 gives
  // the tenant 20000 as credit; one above zero gives 0, which `postCredit` skips.
  const { subtotal_idr } = loadBillInvoice(db, invoiceId)
  postCredit(store, calc, Math.max(0, -subtotal_idr), `Kelebihan tagihan ${invoice.number}`)
}

function payBill(
  store: StoreService,
  calc: MoveOutCalc,
  { invoiceId, number, amountIdr }: MoveOutBill,
  held: HeldMoney,
  moveOutId: string,
) {
  const { lease, feeDay: day } = calc
  const { status } = loadBillInvoice(store.db, invoiceId)
  // Also one that stays owed: only bills that went out are asked for.
  if (!isIssuedStatus(status)) issueInvoice(store, invoiceId)
  // Takes no more than the pots hold and lowers them for the next bill. When they are empty the
  // bill stays issued and unpaid.
  const { bookingIdr, creditIdr, depositIdr } = takeFrom(held, amountIdr)
  if (bookingIdr + creditIdr + depositIdr < 1) return
  const note = `Tanda jadi ${lease.number} untuk ${number}`
  moveHeldCredit(store, calc, bookingIdr, 'kos_booking', note)
  const pay = (method: string, part: string, amount: number) => {
    if (amount < 1) return
    // `part` keeps the two payments of one bill apart, while the same part of the same move-out
    // gets the same key again.
    const idempotencyKey = `kos-moveout|${moveOutId}|${part}|${invoiceId}`
    const payment = { invoiceId, amountIdr: amount, method, idempotencyKey, day }
    payInvoice(store, { ...payment, depositRefId: lease.id })
  }
  // The booking money was made free credit just above, so 100000 of it and 50000 of credit are one
  // SALDO payment of 150000. The deposit isn't moved first; it is paid by its own method, with the
  // lease as reference.
  pay('SALDO', 'book', bookingIdr + creditIdr)
  pay('DEPOSIT', 'dep', depositIdr)
}

/** The last use and the deductions are one sale; what the held money doesn't cover stays owed. */
function sellCharges(store: StoreService, calc: MoveOutCalc, held: HeldMoney, moveOutId: string) {
  const { lease, totals } = calc
  const charges = totals.lines.filter(({ kind }) => ['USAGE', 'DAMAGE', 'OTHER'].includes(kind))
  if (charges.length === 0) return
  const { number } = lease
  const usageIdr = charges.reduce(
    (sum, { kind, amount }) => sum + (kind === 'USAGE' ? amount : 0),
    0,
  )
  // Usage takes before damage, as in `settle`, and damage only from `potsForDamage`. Swapped, the
  // pots could be emptied differently from what was computed.
  const forUsage = takeFrom(held, usageIdr)
  const forDamage = takeFrom(held, totals.deductionsIdr, potsForDamage)
  const note = `Tanda jadi ${number} untuk tagihan terakhir`
  moveHeldCredit(store, calc, forUsage.bookingIdr, 'kos_booking', note)
  const depositIdr = forUsage.depositIdr + forDamage.depositIdr
  const depositNote = `${saleLines.DAMAGE} & tagihan terakhir ${number}`
  moveHeldCredit(store, calc, depositIdr, 'kos_deposit', depositNote)
  // Charges of 200000 with 150000 taken from the pots leave 50000 owed, due on today's business
  // day. Fully covered charges get no due date, and a partial payment isn't allowed.
  const isOwed = totals.chargesLeftIdr > 0
  saleFromLines(store, {
    customerId: lease.customer_id,
    idempotencyKey: `kos-moveout|${moveOutId}|charges`,
    lines: charges.map((line, index) => {
      const { key, text } = saleTextOf(line)
      return {
        key: `mo-${index}`,
        variantId: ensureServiceVariantBySku(store, `KOS-MOVEOUT-${key}`, saleLineName(key)),
        qtyMilli: 1000,
        unitPriceOverride: line.amount,
        note: `${text} (${number})`,
      }
    }),
    note: `Hitung keluar ${number}`,
    payments: [{ method: 'STORE_CREDIT', amount: sumOf(forUsage) + sumOf(forDamage) }],
    module: 'kos',
    allowPartial: isOwed,
    dueDate: isOwed ? businessToday(store.db) : null,
  })
}

/**
 * A code without a name of its own is sold under the FEE name.
 */
const saleLineName = (key: string) => (saleLines as Record<string, string>)[key] ?? saleLines.FEE

function saleTextOf({ kind, code, label }: MoveOutLine) {
  if (kind === 'USAGE') return { key: code, text: saleLineName(code) }
  // The condition that `settle` added to a damage label comes off again: "Kipas rusak baru"
  // becomes "Kipas", and then "kipas" in the text. A manual label such as "Kunci hilang" keeps its
  // ending, since that was typed.
  const thing = kind === 'DAMAGE' ? label.replace(/ (rusak baru|hilang)$/, '') : label
  return { key: 'DAMAGE', text: `${saleLines.DAMAGE}: ${labelInSentence(thing)}` }
}

/** Sells the tenant nothing for the money, so that it counts as income. */
function forfeitDeposit(
  store: StoreService,
  calc: MoveOutCalc,
  held: HeldMoney,
  moveOutId: string,
) {
  const { lease, totals, choices } = calc
  const { forfeitIdr: amount } = totals
  if (amount < 1) return
  const label = saleLines.DEPOSIT_FORFEIT
  const note = `${label} ${lease.number}`
  // Taken out of the pot so that `payBack` doesn't return it as well. `settle` capped the amount
  // at the deposit left after all charges, so the pot doesn't fall below zero.
  held.depositIdr -= amount
  moveHeldCredit(store, calc, amount, 'kos_deposit', note)
  const variantId = ensureServiceVariantBySku(store, 'KOS-DEPOSIT-FORFEIT', label)
  saleFromLines(store, {
    customerId: lease.customer_id,
    idempotencyKey: `kos-moveout|${moveOutId}|forfeit`,
    lines: [{ key: 'forfeit', variantId, qtyMilli: 1000, unitPriceOverride: amount, note }],
    note: `${note}: ${(choices.forfeit.reason ?? '').trim()}`,
    payments: [{ method: 'STORE_CREDIT', amount }],
  })
}

function payBack(store: StoreService, calc: MoveOutCalc, held: HeldMoney, method: string) {
  // Whatever the earlier steps left. A deposit of 300000 and credit of 20000 are two postings that
  // lower the tenant's credit, but one cash-out of 320000.
  const amount = sumOf(held)
  if (amount < 1) return
  const { id, number } = calc.lease
  const note = `Deposit dikembalikan ${number}`
  postCredit(store, calc, -held.depositIdr, note, 'kos_deposit')
  postCredit(store, calc, -held.bookingIdr, `Tanda jadi dikembalikan ${number}`, 'kos_booking')
  postCredit(store, calc, -held.creditIdr, `Saldo dikembalikan ${number}`, 'kos_moveout')
  kosCashOut(store, { amount, at: nowIso(), method, note, refType: 'kos_deposit', refId: id })
}
