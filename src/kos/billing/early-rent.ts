import { freeCustomerCredits } from '../../backoffice/customers/customer-credit'
import { headsOf, resolveMergedCustomerId } from '../../backoffice/customers/merged-customers'
import { forecastBills } from '../../billing/invoices/refresh-invoices'
import { loadTermsOfSchedules, termsInEffect } from '../../billing/terms/schedule-terms'
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day, dayBefore, laterDay } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { rupiahText } from '../../values/money'
import { sumOf } from '../../values/sum-of'
import { CAN_STAY } from '../tenancies/ending-leases'
import { RUNNING } from '../tenancies/lease-statuses'
import { BILLED_TO, latestBill } from './billed-to'

interface EarlyPayer {
  customerId: string
  title: string
  phone: string | null
  /** The last bill that was paid: the money stands there until the next one goes out. */
  billId: string
  number: string
  scheduleId: string
  /** 0: the next one is that of a renewal. */
  getsBills: 0 | 1
  canStay: 0 | 1
  months: number
  /** null: it has no end. */
  endOn: Day | null
}

const RUNS = `l.status IN ${RUNNING} AND l.deleted_at IS NULL`

const GETS_BILLS = `coalesce(l.move_out_on, l.end_on, '9999') > coalesce(${BILLED_TO}, '')`

/** By tenant: of several rooms, those that get bills come before one that may be renewed. */
function earlyRooms(store: StoreService) {
  const { db } = store
  const phone = store.hasPermission('customers.contact') ? 'c.phone' : 'NULL'
  const rows = db.select<EarlyPayer>(
    `SELECT l.customer_id AS customerId, u.code || ' · ' || c.name AS title, ${phone} AS phone,
       paid.id AS billId, paid.number, l.schedule_id AS scheduleId, l.period_months AS months,
       l.end_on AS endOn, ${GETS_BILLS} AS getsBills, ${CAN_STAY} AS canStay
     FROM kos_leases l LEFT JOIN kos_leases before ON before.id = l.prev_lease_id
       JOIN kos_units u ON u.id = l.unit_id JOIN customers c ON c.id = l.customer_id
       JOIN bill_invoices paid ON paid.id = coalesce(
         ${latestBill('l.schedule_id', "'PAID'")}, ${latestBill('before.schedule_id', "'PAID'")})
     WHERE ${RUNS} AND (${GETS_BILLS} OR ${CAN_STAY})
     ORDER BY length(u.code), u.code, l.start_on, l.id`,
  )
  const heads = headsOf(
    db,
    rows.map((row) => row.customerId),
  )
  const byPayer = groupBy(
    rows.map((row) => ({ ...row, customerId: heads(row.customerId) })),
    ({ customerId }) => customerId,
  )
  for (const rooms of byPayer.values()) rooms.sort((a, b) => b.getsBills - a.getsBills)
  return byPayer
}

/**
 * Tenants who have paid their bills and will get more of them, or may renew: whoever leaves before that brings
 * no rent any more. Right after a renewal the last bill is still that of the lease before.
 */
export const listEarlyPayers = (store: StoreService): EarlyPayer[] =>
  [...earlyRooms(store).values()].map(([first]) => first!)

/** Whether the tenant still gets a bill for the time before that day: rent for a year is paid at once. */
export function getsBillBefore(db: LocalDb, customerId: string, day: Day) {
  const leases = leasesToBill(db, [resolveMergedCustomerId(db, customerId)])
  const schedules = leases
    .filter(({ getsBills, nextOn }) => getsBills && nextOn < day)
    .flatMap(({ scheduleId }) => findRow(db, 'bill_schedules', scheduleId) ?? [])
  return forecastBills(db, schedules, dayBefore(day)).some(
    ({ amountIdr, isWaiting }) => amountIdr > 0 || isWaiting,
  )
}

/** The same of many for bills with rent, also of a lease that may still be renewed. */
export function getRentBefore(db: LocalDb, customerIds: readonly string[], day: Day) {
  const heads = headsOf(db, customerIds)
  const leases = leasesToBill(db, customerIds.map(heads))
  const terms = loadTermsOfSchedules(
    db,
    leases.filter(({ isBilled }) => !isBilled).map(({ scheduleId }) => scheduleId),
  )
  /** Rent of several months stands on the first bill only, unless it was paid before the app was in use. */
  const isPaidAhead = ({ scheduleId, months, isBilled, nextOn }: LeaseToBill) =>
    months > 1 &&
    (isBilled || termsInEffect(terms.get(scheduleId) ?? [], nextOn)?.rent.periodPriceIdr === 0)
  const payers = new Set(
    leases
      .filter((lease) => {
        const isNextRent = lease.getsBills && !isPaidAhead(lease)
        const rentOn = isNextRent ? lease.nextOn : lease.renewableOn
        return rentOn !== null && rentOn < day
      })
      .map(({ customerId }) => customerId),
  )
  return (id: string) => payers.has(heads(id))
}

interface LeaseToBill {
  customerId: string
  scheduleId: string
  months: number
  isBilled: 0 | 1
  getsBills: 0 | 1
  /** From when on the next bill is. */
  nextOn: Day
  /** null: it has no end, somebody has given notice, or it was renewed. */
  renewableOn: Day | null
}

/** Of these, as they are now, with all that was ever merged into them. */
const leasesToBill = (db: LocalDb, customerIds: readonly string[]) =>
  db.select<LeaseToBill>(
    `WITH RECURSIVE record(head, id) AS (
       SELECT value, value FROM json_each(?)
       UNION SELECT record.head, c.id FROM record JOIN customers c ON c.merged_into = record.id)
     SELECT record.head AS customerId, l.schedule_id AS scheduleId, l.period_months AS months,
       ${BILLED_TO} IS NOT NULL AS isBilled, ${GETS_BILLS} AS getsBills,
       coalesce(date(${BILLED_TO}, '+1 day'), s.start_on) AS nextOn,
       iif(${CAN_STAY}, date(l.end_on, '+1 day'), NULL) AS renewableOn
     FROM record JOIN kos_leases l ON l.customer_id = record.id
       JOIN bill_schedules s ON s.id = l.schedule_id
     WHERE ${RUNS}`,
    [JSON.stringify(customerIds)],
  )

export function creditOf(db: LocalDb, customerIds: readonly string[]) {
  const credits = freeCustomerCredits(db, customerIds, moduleCatalog.kos.heldCreditRefs)
  return (id: string) => credits.get(id) ?? 0
}

export type EarlyRent = NonNullable<ReturnType<typeof earlyRent>>

/** What taking money for the next bill starts from; undefined: this tenant gets none. */
export function earlyRent(store: StoreService, customerId: string) {
  const { db } = store
  const head = resolveMergedCustomerId(db, customerId)
  const rooms = earlyRooms(store).get(head) ?? []
  const [payer] = rooms
  if (!payer) return undefined
  const creditIdr = creditOf(db, [head])(head)
  // Rent of a room that may be renewed is asked for where no other is due.
  const certain = nextBills(
    db,
    rooms.filter(({ getsBills }) => getsBills),
    creditIdr,
  )
  const next = certain.length > 0 ? certain : nextBills(db, rooms, creditIdr)
  const asked = next.filter(({ amountIdr }) => amountIdr > 0)
  return {
    billId: payer.billId,
    title: payer.title,
    creditText: creditIdr > 0 ? rupiahText(creditIdr) : undefined,
    amountIdr: sumOf(next, ({ amountIdr }) => amountIdr),
    /** Without it there is no next bill. */
    needsRenewal:
      asked.length > 0 ? asked.every(({ isOfRenewal }) => isOfRenewal) : !payer.getsBills,
    /** What the meters will show comes on top of it. */
    lacksUse: next.some(({ amountIdr, isWaiting }) => isWaiting && amountIdr > 0),
  }
}

/** Who pays for several rooms brings all rent that is due within these days. */
const TOGETHER_DAYS = 5
/** Rent is brought so long before its time: nobody who has just paid for a year brings the next one. */
export const SOON_DAYS = 62
/** Soon after it was due, rent that waits for a meter or a renewal may be noted again by somebody else. */
const HELD_UP_DAYS = 10

/** The bills that come next if the tenant stays, with what their credit leaves of them. */
function nextBills(db: LocalDb, rooms: readonly EarlyPayer[], creditIdr: number) {
  const today = businessToday(db)
  const endOf = (id: string) => rooms.find(({ scheduleId }) => scheduleId === id)?.endOn ?? '9999'
  const bills = forecastBills(db, schedulesIfTheyStay(db, rooms), addDays(today, SOON_DAYS))
    .filter(({ amountIdr, isWaiting }) => amountIdr > 0 || isWaiting)
    .map((bill) => ({ ...bill, isOfRenewal: endOf(bill.scheduleId) < bill.from }))
    .sort((a, b) => (a.from < b.from ? -1 : 1))
  // Bills that could have been sent out by now are not the next ones.
  const isDue = ({ from, isWaiting, isOfRenewal }: (typeof bills)[number]) =>
    from <= (isWaiting || isOfRenewal ? addDays(today, -HELD_UP_DAYS) : today)
  const isNext = ({ scheduleId, from }: (typeof bills)[number]) =>
    from === bills.find((bill) => bill.scheduleId === scheduleId && !isDue(bill))?.from
  let leftIdr = creditIdr
  const open = bills
    .filter((bill) => isNext(bill) || bill.from <= addDays(today, TOGETHER_DAYS))
    .flatMap((bill) => {
      const coveredIdr = Math.min(leftIdr, bill.amountIdr)
      leftIdr -= coveredIdr
      const amountIdr = bill.amountIdr - coveredIdr
      return amountIdr > 0 || bill.isWaiting ? [{ ...bill, amountIdr }] : []
    })
  const first = open.find(({ amountIdr }) => amountIdr > 0) ?? open[0]
  const until = addDays(laterDay(today, first?.from), TOGETHER_DAYS)
  return open.filter(({ from }) => from <= until)
}

/** Their rent for several months begins anew with a renewal, also where the first was paid before the app was in use. */
const schedulesIfTheyStay = (db: LocalDb, rooms: readonly EarlyPayer[]) =>
  rooms.flatMap(({ scheduleId, getsBills, canStay, months }) => {
    const schedule = findRow(db, 'bill_schedules', scheduleId)
    if (!schedule || !canStay) return schedule ?? []
    const { start_on, end_on } = schedule
    const isOver = end_on && months > 1 && !getsBills
    return { ...schedule, start_on: isOver ? addDays(end_on, 1) : start_on, end_on: null }
  })
