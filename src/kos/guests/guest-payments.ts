/*
 * Takes payment for guests at the desk, works out what is still owed, and turns money for
 * called-off guests into credit for their host. A payment is an ordinary sale, tied to its stay by
 * the idempotency key; the balance is computed from those sales and from credits that refer to the
 * stay, and is not stored. The key prefix, the sale's note and the credit's reference are
 * therefore each written in one function and read back in another, and must change together.
 */
import { isCreditPosted, postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { billingConfig, paymentMethodLabel } from '../../billing/billing-settings'
import { isCreditMethod, paymentMethodByCode } from '../../billing/payments/payment-methods'
import { nextReceiptNumber } from '../../billing/payments/receipt-number'
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { kosEnsureCashShift } from '../../pos/cash/kos-cash'
import { saleFromLines } from '../../pos/checkout/sale-from-lines'
import { ensureServiceVariantBySku } from '../../pos/checkout/service-variants'
import { inviteLineShown } from '../../pos/printer/made-with-footer'
import { type Actor, writeAudit } from '../../store/audit'
import { businessProfile } from '../../store/business-profile'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import { shortDateText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { allowedBillPayMethods } from '../billing/payments/pay-kos-bills'
import { offeredBillPayMethods } from '../billing/payments/pay-methods'
import type { TenantMessage } from '../billing/payments/payment-texts'
import { periodRangeText } from '../charges/period-range-text'
import { loadKosUnit } from '../rooms/room-records'
import { type GuestStay, isCalledOff, loadGuestStay } from './guest-records'

/**
 * receiptNumber is empty when an earlier payment's note does not yield one.
 */
export interface GuestPayment {
  amountIdr: number
  receiptNumber: string
  saleId: string
}

/** The tenant's credit and deposit are for the rent. */
const guestPayMethods = (store: StoreService) =>
  allowedBillPayMethods(store).filter((code) => !isCreditMethod(code))

/** Takes the money at the desk; one key makes one payment, however often it is asked for. */
export function payGuestStay(
  store: StoreService,
  stayId: string,
  key: string,
  method: string,
): GuestPayment {
  const { db } = store
  store.requirePermission('services.operate')
  store.requirePermission('sales.checkout')
  // Checked before the key is looked up, so repeating a payment also needs a method that is
  // allowed now.
  if (!guestPayMethods(store).includes(method)) {
    throw new AppError('FORBIDDEN', 'Cara bayar ini tidak bisa dipakai')
  }
  return db.transaction(() => {
    const stay = loadGuestStay(db, stayId)
    const idempotencyKey = `${paymentKeys(stayId)}${key}`
    // Must come before the checks below. After the first payment nothing is owed, so a repeat with
    // the same key would fail as already paid when it should get its payment back.
    const earlier = paymentOfKey(db, idempotencyKey)
    if (earlier) return earlier
    if (stay.pay_mode !== 'LANGSUNG') {
      throw new AppError('INVALID', 'Tamu ini tidak dibayar langsung')
    }
    // The caller does not name an amount: a payment covers the whole balance as it stands inside
    // this transaction.
    const amountIdr = guestStayUnpaid(db, stay)
    if (amountIdr === 0) throw new AppError('INVALID', 'Biaya tamu ini sudah lunas')
    return newPayment(store, stay, { amountIdr, method, idempotencyKey })
  })
}

/**
 * The closing bar ends the stay's id, so the keys of one stay cannot run into those of another
 * whose id begins the same. guestSales also swaps this last character to find the end of its
 * range.
 */
const paymentKeys = (stayId: string) => `kos-guest|${stayId}|`

/**
 * Rebuilds the result of an earlier payment from its sale. The receipt number exists there as the
 * end of the note, so the pattern has to match what newPayment writes: from "Tamu menginap 12:
 * Budi, … · kamar A1 · R-7" it takes "R-7". The greedy middle part finds the last separator, and
 * the s flag allows line breaks in the guest's name.
 */
function paymentOfKey(db: LocalDb, idempotencyKey: string): GuestPayment | undefined {
  const sale = db.selectOne<{ id: string; grand_total: number; note: string | null }>(
    'SELECT id, grand_total, note FROM sales WHERE idempotency_key = ?',
    [idempotencyKey],
  )
  if (!sale) return undefined
  // Numbers begin with the building's own code where it has one, and a guest may be called anything.
  const receiptNumber = / · kamar .* · (\S+)$/s.exec(sale.note ?? '')?.[1] ?? ''
  return { amountIdr: sale.grand_total, receiptNumber, saleId: sale.id }
}

/**
 * Runs inside the transaction of payGuestStay, which has already checked the permissions, the
 * method and the balance.
 */
function newPayment(
  store: StoreService,
  stay: GuestStay,
  paid: { amountIdr: number; method: string; idempotencyKey: string },
): GuestPayment {
  const { db } = store
  const { amountIdr, method, idempotencyKey } = paid
  // Drawn before the sale is made, because the sale's note has to carry it.
  const receiptNumber = nextReceiptNumber(db)
  const { code } = loadKosUnit(db, stay.unit_id)
  const note = `Tamu menginap ${stay.number}: ${stayText(stay)}`
  kosEnsureCashShift(store)
  const variantId = ensureServiceVariantBySku(
    store,
    'BILL-KOS-GUEST',
    moduleCatalog.kos.saleLines.GUEST,
  )
  // One line with a quantity of 1000 thousandths, that is one piece, priced at the whole amount,
  // so the line and the payment come to the same sum.
  const { saleId } = saleFromLines(store, {
    customerId: stay.host_customer_id,
    idempotencyKey,
    lines: [{ key: 'guest', variantId, qtyMilli: 1000, unitPriceOverride: amountIdr, note }],
    note: `${note} · kamar ${code} · ${receiptNumber}`,
    payments: [{ method: paymentMethodByCode(method), amount: amountIdr }],
  })
  // Keeps the first sale if there is one already. Later payments are found by their key and not
  // through this column.
  changeRow(db, 'kos_guest_stays', stay, { sale_id: stay.sale_id ?? saleId })
  const after = { amount: amountIdr, method, receipt: receiptNumber }
  writeAudit(store, 'KOS_GUEST_PAY', 'kos_guest_stays', stay.id, after)
  return { amountIdr, receiptNumber, saleId }
}

/** "Budi, 2 malam (3 sampai 4 Mar)" */
const stayText = ({ guest_name, nights, from_on, to_on }: GuestStay) =>
  `${guest_name}, ${nights} malam (${periodRangeText(from_on, to_on)})`

/** What is still to be paid at the desk. */
export function guestStayUnpaid(db: LocalDb, stay: GuestStay): number {
  if (stay.pay_mode !== 'LANGSUNG' || isCalledOff(stay.status)) return 0
  // With 150,000 charged and 100,000 taken, 50,000 is left. If more was taken than the stay now
  // costs, the result is 0 and not negative.
  return Math.max(0, stay.amount_idr - guestStayPaid(db, stay.id))
}

/** What was taken, without what went back. */
const guestStayPaid = (db: LocalDb, stayId: string) =>
  guestSales(db, stayId).reduce((sum, { paid }) => sum + paid, 0) -
  db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(amount), 0) AS sum FROM customer_credits
     WHERE kind = 'TOPUP' AND ref_type = 'kos_guest_stay' AND ref_id = ?`,
    [stayId],
  )!.sum

/** With what the till has not given back of each. */
function guestSales(db: LocalDb, stayId: string) {
  const keys = paymentKeys(stayId)
  // A sale of 150,000 of which 50,000 was refunded counts as 100,000. Sales in another status than
  // COMPLETED are left out altogether.
  return db.select<{ id: string; paid: number }>(
    `SELECT id, grand_total - refunded_total AS paid FROM sales
     WHERE idempotency_key >= ? AND idempotency_key < ? AND status = 'COMPLETED'`,
    // "}" follows "|": between them lie the keys of all payments.
    [keys, `${keys.slice(0, -1)}}`],
  )
}

/**
 * What was paid for guests who were called off becomes their host's credit. Each payment goes back by
 * itself: another phone may know of others.
 */
export function refundGuestOverpayment(actor: Actor, stay: GuestStay) {
  const { id, host_customer_id: customerId, number, pay_mode, status } = stay
  if (pay_mode !== 'LANGSUNG' || !isCalledOff(status)) return
  const { db } = actor
  for (const sale of guestSales(db, id)) {
    // The credit's id follows from the sale's, so running this again finds the credit posted and
    // skips it. That makes it repeatable after each change to the stay.
    const creditId = sharedIds.guestRefund(sale.id)
    const isBack = isCreditPosted(db, creditId)
    // Stands before the check for a host, so a stay without one raises an error just when there is
    // money left to give back.
    if (sale.paid <= 0 || isBack) continue
    if (!customerId) throw notFound('Penghuni')
    // refType and refId are what guestStayPaid looks for when it subtracts money that went back;
    // with other values the stay would still count as paid.
    postCustomerCredit(actor, {
      id: creditId,
      customerId,
      amount: sale.paid,
      kind: 'TOPUP',
      note: `Kelebihan bayar tamu ${number}`,
      refType: 'kos_guest_stay',
      refId: id,
    })
  }
}

/** One phone may have taken the money while another called the guests off. */
export function followGuestPayments(db: LocalDb, stayIds: readonly string[]) {
  // Stays without a host are filtered out here, since refundGuestOverpayment would throw for them
  // and stop the loop before the remaining stays. An empty list of ids selects nothing.
  const stays = db.select<GuestStay>(
    `SELECT * FROM kos_guest_stays
     WHERE id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
       AND pay_mode = 'LANGSUNG' AND status = 'BATAL' AND host_customer_id IS NOT NULL`,
    [JSON.stringify(stayIds)],
  )
  for (const stay of stays) refundGuestOverpayment({ db }, stay)
}

export type GuestDue = NonNullable<ReturnType<typeof guestDue>>

/** null: nothing is to be paid at the desk, or not to this person. */
export function guestDue(store: StoreService, stayId: string) {
  // The balance is 0 for a stay that is not paid at the desk, is called off or is settled, so one
  // test covers all three.
  const amountIdr = guestStayUnpaid(store.db, loadGuestStay(store.db, stayId))
  if (amountIdr === 0 || !store.hasPermission('sales.checkout')) return null
  // Credit methods are left out here as in guestPayMethods, which checks the chosen one again when
  // payGuestStay is called.
  return {
    stayId,
    amountIdr,
    methods: offeredBillPayMethods(store)
      .filter((code) => !isCreditMethod(code))
      .map((code) => ({ code, label: paymentMethodLabel(code) })),
  }
}

/** For the host's chat. */
export function guestReceipt(
  store: StoreService,
  stayId: string,
  payment: GuestPayment,
): TenantMessage {
  const { db } = store
  store.requirePermission('services.operate')
  const host = findRow(db, 'customers', loadGuestStay(db, stayId).host_customer_id)
  // Without the right to contact customers the phone is null, but the text is still given.
  return {
    phone: store.hasPermission('customers.contact') ? (host?.phone ?? null) : null,
    text: guestReceiptText(store, stayId, payment),
  }
}

export function guestReceiptText(
  { db, session }: StoreService,
  stayId: string,
  { receiptNumber, amountIdr }: GuestPayment,
): string {
  const stay = loadGuestStay(db, stayId)
  const host = findRow(db, 'customers', stay.host_customer_id)?.name ?? ''
  // The amount is that of this one payment, not of the stay. The closing line is dropped just when
  // inviteLineShown returns exactly false.
  return [
    businessProfile(db).name,
    `KUITANSI ${receiptNumber}`,
    `Tanggal ${shortDateText(businessToday(db))}`,
    `Diterima dari ${host} (kamar ${loadKosUnit(db, stay.unit_id).code})`,
    `Tamu menginap: ${stayText(stay)}`,
    `Jumlah ${rupiahText(amountIdr)}`,
    `Penerima ${session.name}`,
    ...(inviteLineShown(db) === false ? [] : [billingConfig.receipt.madeWith]),
  ].join('\n')
}
