/*
 * Plans two random operations for tenants who leave, a notice and a final settlement, each with
 * the refusal to expect where one applies. The settlement takes bills, held money and loose
 * charges from the rows and a few shared helpers, and works out by its own sums what must move.
 * Bills and charges are gathered over a lease and those that it renews, so a renewal hides no
 * older debt. Inside the run the worth of the tenant is measured before and after the real
 * move-out, which ties bills, credit, debt and the refund together in one equation.
 */
import { expect } from 'vitest'
import { customerCreditBalance } from '../../src/backoffice/customers/customer-credit'
import type { BillInvoice } from '../../src/billing/invoices/invoice-rows'
import { computeLateFee } from '../../src/billing/invoices/late-fee'
import type { LocalDb } from '../../src/db/local-db'
import type { Row } from '../../src/db/schema/tables'
import { validateMoveOutFinish } from '../../src/kos/move-out/finish-move-out'
import type { MoveOutChoices } from '../../src/kos/move-out/move-out-choices'
import { validateMoveOutNotice } from '../../src/kos/move-out/move-out-notice'
import { saveMoveOut } from '../../src/kos/move-out/save-move-out'
import { depositHeld, tenantCredit } from '../../src/kos/tenancies/held-money'
import { businessToday } from '../../src/store/business-zone'
import type { StoreService } from '../../src/store/store-service'
import { addDays, type Day, daysBetween } from '../../src/values/days'
import { creditOf, headOf } from './credit'
import type { House, Operation, Plan } from './house'
import { forbidden, isRenewed, leasesOf, someMethod } from './leases'
import { add, countAll } from './recount'
import { withoutShift } from './sales'

const notice: Operation = {
  name: 'tenant will leave',
  weight: 8,
  plan(house) {
    const staying = leasesOf(house, ['AKTIF']).filter(({ id }) => !isRenewed(house, id))
    if (staying.length === 0) return undefined
    const lease = house.random.oneOf(staying)
    const { id, end_on } = lease
    const today = businessToday(house.db)
    const movedInOn = firstDayOf(house, lease)
    // A lease may begin after today. The negative count then becomes 0, so the range drawn from
    // below is not empty.
    const stayed = Math.max(0, daysBetween(movedInOn, today))
    const days = [0, house.random.from(0, stayed), stayed].map((count) => addDays(movedInOn, count))
    // Days sort as text, so the first of the two is the earlier. With a move-in on 1 March, today
    // 10 March and an end on 5 March, a drawn 10 March becomes 5 March. Without an end, nothing
    // after today is chosen.
    const day = [house.random.oneOf(days), end_on ?? today].sort()[0]!
    return {
      run: (store) => validateMoveOutNotice(store, id, day),
      refused: forbidden(house, 'services.manage'),
    }
  },
}

/** When the tenant moved in, maybe under a lease that this one renews. */
const firstDayOf = ({ db }: House, { id }: Row<'kos_leases'>): Day =>
  db.selectOne<{ day: Day }>(
    `WITH RECURSIVE mine(id) AS (SELECT ? UNION
       SELECT l.prev_lease_id FROM mine JOIN kos_leases l ON l.id = mine.id)
     SELECT min(start_on) AS day FROM mine JOIN kos_leases l ON l.id = mine.id`,
    [id],
  )!.day

/** Whoever leaves on the day they came has not lived there, and owes nothing. */
const livedThere = (house: House, lease: Row<'kos_leases'>) =>
  lease.move_out_on! > firstDayOf(house, lease)

/**
 * What the bills of a tenant still come to; below 0 where too much was paid. Rent for the time after
 * their last day is not owed.
 */
function owedBills(house: House, lease: Row<'kos_leases'>) {
  const { db } = house
  const today = businessToday(db)
  const hasLived = livedThere(house, lease)
  // For somebody who did not live there the last day falls before the first, so a bill period that
  // starts on the move-in day already counts as after it.
  const lastDay = hasLived ? lease.move_out_on! : addDays(firstDayOf(house, lease), -1)
  // A lease without an end compares as '9999', later than a real day, so it counts as the last
  // one. A bill that starts after the last day counts only once it was issued. A paid one comes in
  // only under the last lease, and then because its period is after the leaving or because it
  // received more than it asked.
  const bills = db.select<BillInvoice & { isLast: number; isAfter: number; received: number }>(
    `WITH RECURSIVE mine(id) AS (SELECT ?1 UNION
       SELECT l.prev_lease_id FROM mine JOIN kos_leases l ON l.id = mine.id)
     SELECT i.*, coalesce(l.end_on, '9999') >= ?2 AS isLast, i.period_from > ?2 AS isAfter, (SELECT
         coalesce(sum(amount_idr - (alloc_json ->> 'excess')), 0) FROM bill_payments
         WHERE invoice_id = i.id AND deleted_at IS NULL) AS received
     FROM mine JOIN kos_leases l ON l.id = mine.id
       JOIN bill_invoices i ON i.schedule_id = l.schedule_id
     WHERE i.deleted_at IS NULL AND i.status <> 'VOID'
       -- Two phones may have taken the money for one.
       AND (i.status <> 'PAID' OR (isLast AND (isAfter OR received > max(0, subtotal_idr))))
       -- Another phone may have issued one before it heard that the tenant leaves.
       AND (i.period_from <= ?2 OR i.status IN ('ISSUED', 'PART', 'PAID'))`,
    [lease.id, lastDay],
  )
  return bills.map(({ id, status, subtotal_idr, late_fee_idr, received, isLast, isAfter }) => {
    // The late fee is reckoned up to the last day, or up to today while that day is still to come.
    const computed = computeLateFee(db, id, [lastDay, today].sort()[0]!).amountIdr
    // A paid bill can lose some of its late fee here but gains none beyond what it already
    // carries.
    const fee = status === 'PAID' ? Math.min(late_fee_idr ?? 0, computed) : computed
    // The subtotal includes the fee noted on the bill, so that comes out before the new one goes
    // in. With 1,050,000 of which 50,000 is fee, a new fee of 30,000 and 400,000 received,
    // 1,000,000 + 30,000 - 400,000 leaves 630,000.
    const asked = subtotal_idr - (late_fee_idr ?? 0)
    const owed = isLast && isAfter ? usedOn(db, id) : asked
    return (hasLived ? owed : 0) + fee - received
  })
}

/** What a bill asks beside the rent and fees of its own month; a discount never makes that less than 0. */
function usedOn(db: LocalDb, invoiceId: string) {
  // IS NOT also keeps lines whose code is null, which <> would drop. Rent that did not come from
  // 'AUTO' stays in the sum. Without a matching line the sum is null and counts as 0.
  const lines = db.select<{ sum: number | null }>(
    `SELECT sum(amount_idr) AS sum FROM bill_invoice_lines
     WHERE invoice_id = ? AND deleted_at IS NULL AND code IS NOT 'AFTER_LEAVING' AND kind <> 'LATE_FEE'
       AND NOT (source = 'AUTO' AND kind IN ('RENT', 'FEE', 'ADDON'))`,
    [invoiceId],
  )
  return Math.max(0, lines[0]?.sum ?? 0)
}

/** Guests and repairs for the next bill, which no longer comes. */
const unbilled = ({ db }: House, leaseId: string) =>
  db.selectOne<{ sum: number }>(
    `WITH RECURSIVE mine(id) AS (SELECT ? UNION
       SELECT l.prev_lease_id FROM mine JOIN kos_leases l ON l.id = mine.id)
     SELECT coalesce(sum(amount_idr), 0) AS sum FROM (
         SELECT id, lease_id, amount_idr FROM kos_guest_stays
         WHERE pay_mode = 'TAGIHAN' AND status <> 'BATAL'
         UNION ALL SELECT id, lease_id, cost_idr FROM kos_tickets t WHERE charge_to_tenant = 1
           -- Without the day on which somebody said so, which may be on its way, it is on no bill.
           AND EXISTS (SELECT 1 FROM kos_ticket_logs
             WHERE ticket_id = t.id AND tenant_note LIKE 'Biaya perbaikan %')) g
     WHERE lease_id IN (SELECT id FROM mine)
       AND NOT EXISTS (SELECT 1 FROM bill_invoice_lines l JOIN bill_invoices i ON i.id = l.invoice_id
         WHERE l.ref_id = g.id AND l.deleted_at IS NULL AND i.deleted_at IS NULL
           AND i.status <> 'VOID')`,
    [leaseId],
  )!.sum

/**
 * Deposit noted with the opening balance, under this lease or one that it renews. The note text is
 * the mark that tells it from other deposits.
 */
const openingDeposit = ({ db }: House, leaseId: string) =>
  db.selectOne<{ sum: number }>(
    `WITH RECURSIVE mine(id) AS (SELECT ? UNION
       SELECT l.prev_lease_id FROM mine JOIN kos_leases l ON l.id = mine.id)
     SELECT coalesce(sum(amount), 0) AS sum FROM customer_credits
     WHERE ref_type = 'kos_deposit' AND ref_id IN (SELECT id FROM mine)
       AND note LIKE 'Saldo awal deposit%'`,
    [leaseId],
  )!.sum

const sum = (amounts: readonly number[]) => amounts.reduce((total, amount) => total + amount, 0)

/** One in another room than this lease and those that it renews. */
const hasOtherLease = (house: House, { unit_id, customer_id }: Row<'kos_leases'>) =>
  leasesOf(house, ['DIPESAN', 'AKTIF', 'AKAN_KELUAR']).some(
    (lease) =>
      lease.unit_id !== unit_id && headOf(house, lease.customer_id) === headOf(house, customer_id),
  )

/**
 * Held money pays bills first, then charges; a forfeit can take only what is left of the deposit,
 * and the remainder is refunded.
 */
const settlement: Operation = {
  name: 'tenant moved out',
  weight: 12,
  plan(house) {
    const { db, random, accounts } = house
    const leaving = leasesOf(house, ['AKAN_KELUAR']).filter(({ id }) => !isRenewed(house, id))
    if (leaving.length === 0) return undefined
    const lease = random.oneOf(leaving)
    const { id, customer_id } = lease
    const owed = owedBills(house, lease)
    const damage = random.oneOf([0, 50_000, random.from(1, 3_000_000)])
    const hasLived = livedThere(house, lease)
    // Guest stays and repairs that reached no bill are charged only to somebody who lived there;
    // damage is charged either way.
    const charge = damage + (hasLived ? unbilled(house, id) : 0)
    const mode = random.oneOf(['NONE', 'NONE', 'ALL', 'AMOUNT'] as const)
    const choices: MoveOutChoices = {
      manual: damage > 0 ? [{ label: 'Lemari', amount: damage, reason: 'Pecah' }] : [],
      forfeit: { mode, amount: random.from(1, 800_000), reason: 'Tanpa kabar' },
    }
    const refundMethod = someMethod(house)

    const { heldIdr, freeIdr } = tenantCredit(db, customer_id)
    // Free credit stays untouched while the tenant, or a customer with the same head, has a lease
    // in another room.
    const spent = hasOtherLease(house, lease) ? 0 : freeIdr
    const overpaid = -sum(owed.filter((amount) => amount < 0))
    // Sales take held money too: what they took comes out of the deposit, then out of what was overpaid.
    const overspent = Math.max(0, heldIdr - creditOf(house, customer_id))
    // What was noted as held since before the app goes as it came.
    const opening = hasLived ? 0 : Math.min(openingDeposit(house, id), depositHeld(db, id))
    const paidDeposit = depositHeld(db, id) - opening
    // With 1,000,000 held but a credit of only 700,000, 300,000 is overspent. A paid deposit of
    // 1,000,000 shrinks to 700,000. One of 200,000 shrinks to 0 and leaves 100,000 to be filled
    // from what was overpaid.
    const deposit = Math.max(0, paidDeposit - overspent)
    const filled = Math.min(overpaid, Math.max(0, overspent - paidDeposit))
    // The opening deposit bears only the overspending that neither the paid deposit nor the
    // overpaid money could cover. Of 500,000 with 100,000 still uncovered, 400,000 is undone.
    const undone = opening - Math.min(opening, Math.max(0, overspent - paidDeposit - filled))
    const billed = sum(owed.filter((amount) => amount > 0))
    const held = deposit + spent + overpaid - filled
    // With 700,000 held, 500,000 billed and 50,000 charged, 550,000 is paid and 150,000 is left.
    // Mode 'ALL' then forfeits that, as far as it is deposit, and a forfeit of 40,000 would leave
    // 110,000 to refund.
    const paid = Math.min(held, billed + charge)
    const depositLeft = Math.min(deposit, held - paid)
    const forfeit = {
      NONE: 0,
      ALL: depositLeft,
      AMOUNT: Math.min(choices.forfeit.amount, depositLeft),
    }[mode]
    const refund = held - paid - forfeit

    const moves: Plan['moves'] = {}
    // Overpaid money lies in the bills and not in the credit, so it does not lower this pot; the
    // part that fills overspending raises it.
    add(moves, `credit ${headOf(house, customer_id)}`, filled - deposit - spent - undone)
    add(moves, `account ${accounts[refundMethod]}`, -refund)
    if (refundMethod === 'CASH') add(moves, 'drawer', -refund)
    // Bills are paid before charges, so only what was paid beyond them lowers the new debt. With
    // 520,000 paid, 500,000 billed and a charge of 50,000, a debt of 30,000 remains.
    add(moves, 'debt', charge - Math.max(0, paid - billed))

    // A refund by transfer alone needs no drawer, while any payment, charge or forfeit does,
    // whatever the refund method is.
    const needsShift = paid + charge + forfeit > 0 || (refund > 0 && refundMethod === 'CASH')
    const noShift = needsShift ? withoutShift(house) : undefined
    return {
      run: (store) =>
        db.transaction(() => {
          // This has to be read before anything is saved. The planned lease row is used both
          // times, so both readings reckon with the same last day.
          const before = worth(house, lease, store)
          // The finish below is not handed the choices, so they must be saved first.
          saveMoveOut(store, id, choices, refundMethod)
          const paidBack = validateMoveOutFinish(store, id, { refundMethod, roomAfter: 'KOSONG' })
          const after = worth(house, lease, store)
          // What the tenant had with the house paid what the lease cost, came back or remains.
          expect(before - charge - forfeit - undone).toBe(after + paidBack)
        }),
      moves,
      refused: forbidden(house, 'services.manage', 'sales.checkout') ?? noShift,
    }
  },
}

/** The credit of a tenant without all that they owe. */
const worth = (house: House, lease: Row<'kos_leases'>, { db }: StoreService) =>
  customerCreditBalance(db, lease.customer_id) -
  sum(owedBills(house, lease)) -
  (countAll(db).debt ?? 0)

export const moveOutOperations = [notice, settlement]
