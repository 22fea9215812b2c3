import { mergedCustomerIds } from '../../backoffice/customers/merged-customers'
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { type Day, dayBefore } from '../../values/days'
import { sha256Hex } from '../../values/hash'
import { type ChargeToSettle, chargesToSettle } from '../charges/charges-to-settle'
import { loadStays, type Stay, StayTerms, tenancyOf } from '../charges/lease-stays'
import { deductionChecks } from '../inspections/deductions'
import { isDone, loadInspectionOfLease } from '../inspections/inspection-records'
import { leaseUtilityModes } from '../inspections/start-inspection'
import { loadKosUnit } from '../rooms/room-records'
import {
  bookingMoneyHeld,
  depositHeld,
  openingDepositOf,
  tenantCredit,
} from '../tenancies/held-money'
import { type KosLease, loadKosLease, loadRenewalOf } from '../tenancies/lease-records'
import { OPEN } from '../tenancies/lease-statuses'
import { finalUsage, noUsage } from './final-usage'
import { type HeldMoney, potsForSpent, sumOf, takeFrom } from './held-pots'
import { type MoveOutBill, moveOutBills } from './move-out-bills'
import { type MoveOutChoices, readMoveOutChoices } from './move-out-choices'
import { readMoveOutLines } from './move-out-lines'
import { loadMoveOutOfLease } from './move-out-notice'
import { afterLeavingText, type NotOwed } from './rent-after-leaving'
import { type MoveOutTotals, type SettledCharge, settle } from './settlement'
import { tooEarlyWarning } from './too-early'

export interface MoveOutCalc {
  lease: KosLease
  /** Up to which late fees run: the last day of the tenant, at most today. */
  feeDay: Day
  lastDay: Day
  /** Left on the day they came, or settled before it: they owe nothing by themselves. */
  neverLivedThere: boolean
  /** Of the deposit, what was only noted as held before the app was in use, by a lease that is undone. */
  openingDepositIdr: number
  /** The leases that the tenant has had one after another, the last one last. */
  tenancy: Stay[]
  totals: MoveOutTotals
  held: HeldMoney
  /** No longer part of the held money: the tenant has paid sales with it. */
  spent: HeldMoney
  openBills: MoveOutBill[]
  /** Open bills of which nothing is owed any more. */
  coveredBills: MoveOutBill[]
  /** What bills asked for the time after the last day. */
  notOwed: NotOwed[]
  /** What later bills would have given back. */
  credits: SettledCharge[]
  /** Each of them keeps the settlement from being finished. */
  warnings: string[]
  /** null: the room has not been checked. */
  checkId: string | null
  choices: MoveOutChoices
}

/**
 * What a tenant who leaves owes and gets back, from what is stored now. Without choices it takes those
 * that were saved.
 */
export function computeMoveOut(
  store: StoreService,
  leaseId: string,
  given?: MoveOutChoices,
): MoveOutCalc {
  store.requirePermission('services.operate')
  const { db } = store
  const lease = loadKosLease(db, leaseId)
  const unit = loadKosUnit(db, lease.unit_id)
  const today = businessToday(db)
  const leavesOn = lease.move_out_on ?? today
  const feeDay = lease.move_out_on && lease.move_out_on < today ? lease.move_out_on : today
  const choices =
    given ?? readMoveOutChoices(readMoveOutLines(loadMoveOutOfLease(db, leaseId)).choices)
  const tenancy = tenancyOf(loadStays(db, [leaseId]), leaseId)
  const movedInOn = tenancy[0]?.movedInOn ?? lease.start_on ?? leavesOn
  const neverLivedThere = leavesOn <= movedInOn || today < movedInOn
  const lastDay = neverLivedThere ? dayBefore(movedInOn) : leavesOn
  const terms = new StayTerms(db, tenancy, lastDay)
  const metered = neverLivedThere ? noUsage : finalUsage(db, { tenancy, terms, day: lastDay })
  const leaving = { terms, lastDay, feeDay, neverLivedThere, used: metered.notOwed }
  const { bills, warnings } = moveOutBills(db, tenancy, leaving)
  const openBills = bills.filter(({ amountIdr }) => amountIdr > 0)
  const coveredBills = bills.filter(({ amountIdr }) => amountIdr <= 0)
  const charges = tenancy.length > 0 && !neverLivedThere ? chargesToSettle(db, leaseId) : []
  const credits = charges.filter(({ amountIdr }) => amountIdr < 0).map(creditOf)
  const overpaid = coveredBills
    .filter(({ amountIdr }) => amountIdr < 0)
    .map((bill) => overpaidCredit(bill, lastDay))
  const check = loadInspectionOfLease(db, leaseId, 'KELUAR')
  const held = heldMoney(db, lease, tenancy, [...credits, ...overpaid])
  const openingIdr = neverLivedThere ? Math.min(held.depositIdr, openingDeposit(db, tenancy)) : 0
  held.depositIdr -= openingIdr
  const { overspentIdr } = tenantCredit(db, lease.customer_id)
  const spent = takeFrom(held, overspentIdr, potsForSpent)
  const openingSpentIdr = Math.min(openingIdr, overspentIdr - sumOf(spent))
  spent.depositIdr += openingSpentIdr
  const totals = settle({
    bills: openBills.map((bill) => billCharge(bill, lastDay)),
    usage: [...metered.lines, ...charges.filter(({ amountIdr }) => amountIdr > 0).map(chargeOf)],
    credits: [...overpaid, ...credits],
    held,
    spentIdr: sumOf(spent),
    checks: check ? deductionChecks(check) : [],
    electricityMode: leaseUtilityModes(db, unit, lease, lastDay).electricity,
    manual: choices.manual,
    forfeit: choices.forfeit,
    tenantName: findRow(db, 'customers', lease.customer_id)?.name ?? 'Penghuni',
  })
  return {
    lease,
    feeDay,
    lastDay,
    neverLivedThere,
    openingDepositIdr: openingIdr - openingSpentIdr,
    tenancy,
    totals,
    held,
    spent,
    openBills,
    coveredBills,
    notOwed: bills.flatMap(({ notOwed }) => notOwed),
    credits,
    warnings: [
      // Bills still run on, and what belongs to the last days is on none of them.
      ...(lease.status === 'AKTIF' ? ['Catat dulu tanggal penghuni keluar'] : []),
      ...tooEarlyWarning({ lease, tenancy }, today),
      // The deposit has moved on.
      ...(loadRenewalOf(db, leaseId) ? ['Kontrak ini sudah diperpanjang'] : []),
      ...warnings,
      ...metered.warnings,
      ...(check && !isDone(check) ? ['Selesaikan cek keluar dulu'] : []),
    ],
    checkId: check?.inspection.id ?? null,
    choices,
  }
}

const chargeOf = ({ kind, refType, label, amountIdr }: ChargeToSettle): SettledCharge => ({
  code: refType === 'kos_guest_stay' ? 'GUEST' : kind,
  label,
  amountIdr,
})

const creditOf = (charge: ChargeToSettle): SettledCharge => ({
  ...chargeOf(charge),
  amountIdr: -charge.amountIdr,
})

const billCharge = ({ number, amountIdr, notOwed }: MoveOutBill, lastDay: Day) => ({
  code: number,
  label: `Tagihan ${number}${notOwed.length > 0 ? ` tanpa ${afterLeavingText(notOwed, lastDay)}` : ''}`,
  amountIdr,
})

const overpaidCredit = ({ number, amountIdr, notOwed }: MoveOutBill, lastDay: Day) => ({
  code: number,
  label: `Kelebihan tagihan ${number}${notOwed.length > 0 ? ` (${afterLeavingText(notOwed, lastDay)})` : ''}`,
  amountIdr: -amountIdr,
})

const openingDeposit = (db: LocalDb, tenancy: readonly Stay[]) =>
  tenancy.reduce((sum, { leaseId }) => sum + openingDepositOf(db, leaseId), 0)

/** Booking money counts as the lease's rule has it. */
function heldMoney(
  db: LocalDb,
  { id, customer_id, booking_rule }: KosLease,
  tenancy: readonly Stay[],
  credits: readonly SettledCharge[],
): HeldMoney {
  const bookingIdr = Math.max(0, bookingMoneyHeld(db, id))
  const rule = booking_rule || 'POTONG_SEWA'
  const freeIdr = hasOtherLease(db, customer_id, [id, ...tenancy.map(({ leaseId }) => leaseId)])
    ? 0
    : tenantCredit(db, customer_id).freeIdr
  // Another phone may have given it back with the lease before, while this one took it over.
  const missingIdr = tenancy.reduce(
    (sum, { leaseId }) => (leaseId === id ? sum : sum + Math.min(0, depositHeld(db, leaseId))),
    0,
  )
  return {
    bookingIdr: rule === 'POTONG_SEWA' ? bookingIdr : 0,
    creditIdr: credits.reduce((sum, { amountIdr }) => sum + amountIdr, freeIdr),
    depositIdr:
      Math.max(0, depositHeld(db, id) + missingIdr) + (rule === 'JADI_DEPOSIT' ? bookingIdr : 0),
  }
}

/** Free credit stays for the rent of another room. */
const hasOtherLease = (db: LocalDb, customerId: string, leaseIds: readonly string[]) =>
  db.selectOne(
    `SELECT 1 FROM kos_leases WHERE customer_id IN (SELECT value FROM json_each(?))
       AND deleted_at IS NULL AND status IN ${OPEN}
       AND id NOT IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(mergedCustomerIds(db, customerId)), JSON.stringify(leaseIds)],
  ) !== undefined

/** Tells whether anything has changed since; every phone makes the same of the same settlement. */
export const settlementHash = ({ totals }: Pick<MoveOutCalc, 'totals'>) => {
  const { lines, refundIdr: refund, leftIdr: left, sentence } = totals
  return sha256Hex(JSON.stringify({ lines, refund, left, sentence }))
}
