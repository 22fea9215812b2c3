/*
 * Turns a checked request into an active lease, its bill schedule, its occupants and vehicles, and
 * the money already paid for it. createLease does the checks and gathers their results in a
 * LeasePlan, which createLeaseTx then writes inside one database transaction. A booking keeps its
 * row, customer and number and becomes the lease; otherwise a new row is inserted. Rows come
 * first, then money that refers to them, then the room status, the audit entry and the first bill.
 * Ids of a booking or renewal are derived from the lease, so that the same work done on two
 * devices lands on the same rows.
 */
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { getCustomer } from '../../backoffice/customers/customers'
import { mergedCustomerIds } from '../../backoffice/customers/merged-customers'
import { readTerms } from '../../billing/terms/read-terms'
import { createBillSchedule } from '../../billing/terms/schedules'
import type { TermsDocument } from '../../billing/terms/terms'
import { nowIso } from '../../db/clock'
import { withIdsOnce } from '../../db/deeds'
import { doneElsewhere, newId, newRow, withIdsOfVersion } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { addDays, type Day } from '../../values/days'
import { sha256Hex } from '../../values/hash'
import { cleanText } from '../../values/texts'
import { KOS } from '../billing/kos-billing-app'
import { refreshLeaseInvoices } from '../billing/refresh-invoices'
import { seedFeeCatalogIfEmpty } from '../fees/fee-catalog'
import { prospectMovedIn } from '../prospects/prospect-progress'
import { loadKosUnit } from '../rooms/room-records'
import { refreshUnitStatus } from '../rooms/room-status'
import type { KosUnit } from '../rooms/rooms'
import { effectiveKosSettings } from '../settings/effective-settings'
import { houseRuleLines } from '../settings/house-rules'
import { bookingMoneyHeld } from '../tenancies/held-money'
import { type KosLease, loadKosLease } from '../tenancies/lease-records'
import { defaultLeaseTerms } from './default-lease-terms'
import { checkHouseRules } from './house-rule-check'
import { insertVehicle } from './insert-vehicle'
import { nextKosDocumentNumber } from './kos-document-numbers'
import { addLeaseDeposit, receiveHeldMoney } from './lease-money'
import { insertLeaseOccupant } from './lease-occupants'
import { leaseEndDate, leasePeriods } from './lease-period'
import type { CreatedLease, NewLeaseInput } from './new-lease'
import { loadOpenBooking } from './open-booking'
import { billedWithoutRentFrom, leaveOutPaidRent } from './rent-paid-before'
import { checkUnitFree } from './room-availability'
import { tenantForNewLease } from './tenant-for-lease'

/**
 * The holder is not counted here: three others and the holder make the four people named in the
 * error text.
 */
const MOST_OTHER_OCCUPANTS = 3
/** How a deposit came in that enters no drawer any more. */
const OPENING = 'OPENING'

/**
 * Makes a lease, or turns a booking into one, with its first bills. Who makes hundreds at once plans
 * the bills of all of them together afterwards.
 */
export function createLease(
  store: StoreService,
  input: NewLeaseInput,
  { isBilledLater = false } = {},
): CreatedLease {
  const { db } = store
  store.requirePermission('services.manage')
  checkLeaseInput(store, input)
  const unit = loadKosUnit(db, input.unitId)
  // Read before the room is checked, because the booking's own lease id has to be left out of that
  // check. Otherwise the booking would stand in the way of the lease it turns into.
  const booking = input.bookingLeaseId ? bookingOfRoom(db, input.bookingLeaseId, unit) : undefined
  const endOn = leaseEndDate(input.startOn, input.periodMonths)
  checkUnitFree(db, unit, { from: input.startOn, to: endOn, exceptLeaseId: booking?.id })
  const { quotaNotes, warnings: found } = checkHouseRules(store, input)
  // Whoever already lives there was let in before.
  const warnings = input.renewedLeaseId ? [] : found
  // A renewal has an empty warning list by now and needs no reason. For anyone else a single
  // warning stops the lease until a reason is given, and nothing of the lease has been written at
  // that point.
  const reason = cleanText(input.warningReason, 300)
  if (warnings.length > 0 && !reason) {
    throw new AppError('KOS_RULE_WARNING', `${warnings.join('. ')}. Isi alasan untuk tetap lanjut.`)
  }
  // A room without a location of its own counts as belonging to the current one, both for the fee
  // catalog and for the bill schedule.
  const locationId = unit.location_id ?? resolveCurrentLocationId(db)
  // Chosen fees are looked up in this catalog when the terms are made, and a code that is not
  // found there makes the whole lease fail.
  seedFeeCatalogIfEmpty(db, locationId)
  const plan = { input, unit, booking, endOn, locationId, warnings, reason, isBilledLater }
  const create = () => createLeaseTx(store, plan)
  // Only a booking goes through withIdsOnce, under a key made of its lease id. The quota notes are
  // added to the result for the caller to show; unlike warnings they stop nothing.
  return db.transaction(() => ({
    ...(booking ? withIdsOnce(db, `kos-lease|${booking.id}`, create) : create()),
    quotaNotes,
  }))
}

/**
 * Runs before anything is read or written for the lease. Errors carry the name of the input field
 * they belong to.
 */
function checkLeaseInput(store: StoreService, input: NewLeaseInput) {
  const { periodMonths, depositIdr, depositPaidIdr, method, occupantIds } = input
  if (!leasePeriods.includes(periodMonths)) {
    throw new AppError('INVALID', 'Lama sewa tidak valid').at('periodMonths')
  }
  // Amounts are whole and not negative, and no more can be paid than was agreed: a deposit of
  // 1,000,000 with 400,000 paid passes, with 1,200,000 paid it is refused.
  const isAmount = (amount: number) => Number.isSafeInteger(amount) && amount >= 0
  if (!isAmount(depositIdr) || !isAmount(depositPaidIdr) || depositPaidIdr > depositIdr) {
    throw new AppError('INVALID', 'Nominal deposit tidak valid').at('depositIdr')
  }
  // Taking money needs the checkout permission on top of the one for managing leases. An opening
  // deposit enters no drawer, so it does without.
  if (depositPaidIdr > 0 && method !== OPENING) store.requirePermission('sales.checkout')
  // Counts the list as it was sent, before createLeaseTx drops repeated ids and the holder.
  if (occupantIds.length > MOST_OTHER_OCCUPANTS) {
    throw new AppError('INVALID', 'Paling banyak 4 penghuni per kamar').at('occupantIds')
  }
}

function bookingOfRoom(db: LocalDb, bookingId: string, unit: KosUnit): KosLease {
  const booking = loadOpenBooking(db, bookingId)
  // The lease columns later overwrite unit_id on the booking's row, so without this check a
  // booking would silently move to another room.
  if (booking.unit_id !== unit.id) {
    throw new AppError('INVALID', 'Tanda jadi ini untuk kamar lain')
  }
  return booking
}

/**
 * What createLease has settled before the transaction, so that the writing steps need not work it
 * out again. For a renewal the warnings are empty, whatever the house rules said.
 */
interface LeasePlan {
  input: NewLeaseInput
  unit: KosUnit
  booking: KosLease | undefined
  endOn: Day | null
  locationId: string
  warnings: string[]
  reason: string | null
  isBilledLater: boolean
}

function createLeaseTx(store: StoreService, plan: LeasePlan) {
  const { db } = store
  const { input, unit, booking } = plan
  const { startOn } = input
  // The customer of the booking wins over whoever was entered in the form; a tenant is looked for
  // in the input only without a booking.
  const holderId = booking?.customer_id ?? tenantForNewLease(store, input)
  // Somebody listed twice, or listed although they are the holder, must not get a second occupant
  // row or be counted twice in the terms.
  const others = [...new Set(input.occupantIds)]
    .filter((id) => id !== holderId)
    .map((id) => getCustomer(store, id).id)
  // The holder is added to the count: two others give terms for 3 people.
  const terms = defaultLeaseTerms(db, input, others.length + 1)
  const withoutRentFrom = billedWithoutRentFrom(input, plan.endOn, businessToday(db))
  // The first of three that is present: the day from which rent is billed after time left without
  // it, the agreed start of billing, the start of the lease.
  const billedFrom = withoutRentFrom ?? input.billingStartOn ?? startOn

  const row = newRow()
  // Two phones may renew one lease, or turn one booking into a lease: they meet on the same rows.
  const leaseId = booking?.id ?? renewalId(db, input.renewedLeaseId) ?? row.id
  // A lease that took the fresh row id gets random ids for its parts. For a booking or renewal
  // each id follows from the lease id and the name of the part, so these names must stay stable.
  const idOf = (part: string) => (leaseId === row.id ? newId() : sharedIds.leasePart(leaseId, part))
  const scheduleId = idOf('schedule')
  // An existing schedule under this id means the lease was already made from the same booking or
  // renewal. It is checked before a document number is taken.
  if (db.selectOne('SELECT 1 FROM bill_schedules WHERE id = ?', [scheduleId])) {
    throw doneElsewhere()
  }
  const number = booking?.number ?? nextKosDocumentNumber(db, 'KS')
  const schedule_id = createBillSchedule(store, {
    id: scheduleId,
    app: KOS,
    refType: 'kos_lease',
    refId: leaseId,
    customerId: holderId,
    locationId: plan.locationId,
    numberBase: number,
    startOn: billedFrom,
    endOn: plan.endOn,
    terms,
  })
  // Needs the id of the schedule, so it can only follow its creation.
  if (withoutRentFrom) leaveOutPaidRent(store, schedule_id, withoutRentFrom)
  const columns = { ...leaseColumns(db, plan), number, customer_id: holderId, schedule_id }
  // A booking already has its lease row and holder, so both are changed in place. Inserting them
  // would leave two holders on one lease.
  if (booking) {
    changeRow(db, 'kos_leases', booking, columns)
    moveHolderIn(db, leaseId, startOn)
  } else {
    insertRow(db, 'kos_leases', { ...row, ...columns, id: leaseId })
    const holder = { id: idOf(holderId), leaseId, customerId: holderId, fromOn: startOn }
    insertLeaseOccupant(db, { ...holder, role: 'PENANGGUNG' })
  }
  for (const customerId of others) {
    const occupant = { id: idOf(customerId), leaseId, customerId, fromOn: startOn }
    insertLeaseOccupant(db, { ...occupant, role: 'TAMBAHAN' })
  }
  // Vehicles are named by position, the first being "vehicle 1", so the order of the input decides
  // which derived id each one gets.
  for (const [index, vehicle] of input.vehicles.entries()) {
    insertVehicle(db, { id: idOf(`vehicle ${index + 1}`), leaseId, vehicle, from: startOn })
  }

  // Loaded again after the change, because settling the booking money reads the booking rule and
  // number from the stored lease.
  const lease = loadKosLease(db, leaseId)
  withIdsOfVersion(
    [booking && bookingMoneyHeld(db, leaseId), input.depositPaidIdr, input.method],
    () => {
      if (booking) settleBookingMoney(store, lease, row.created_at)
      // An opening deposit is only recorded on the lease, while any other method is received as a
      // payment from the holder. With nothing paid neither branch runs.
      if (input.depositPaidIdr > 0 && input.method === OPENING) {
        addLeaseDeposit(store, leaseId, input.depositPaidIdr, { opening: true })
      } else if (input.depositPaidIdr > 0) {
        receiveHeldMoney(store, holderId, {
          amount: input.depositPaidIdr,
          at: row.created_at,
          method: input.method,
          note: `Uang jaminan ${number} kamar ${unit.code}`,
          refType: 'kos_deposit',
          refId: leaseId,
        })
      }
    },
  )
  prospectMovedIn(db, input.prospectId, leaseId)
  for (const customerId of [holderId, ...others]) cancelIdPurge(db, customerId)
  // Comes after the lease row is written, since the status of the room has to take the new lease
  // into account.
  refreshUnitStatus(db, unit.id)
  auditNewLease(store, leaseId, plan)
  const firstInvoiceId = plan.isBilledLater ? null : firstBill(store, leaseId, billedFrom, terms)
  return { leaseId, firstInvoiceId }
}

/** undefined also after a renewal that came to nothing. */
function renewalId(db: LocalDb, renewedLeaseId: string | null) {
  // Without a renewal there is no id here, and the caller falls back to the fresh row id.
  const id = renewedLeaseId && sharedIds.renewal(renewedLeaseId)
  return id && !findRow(db, 'kos_leases', id) ? id : undefined
}

function auditNewLease(store: StoreService, leaseId: string, plan: LeasePlan) {
  const { input, unit, warnings, reason } = plan
  // A reason typed without any warning is not kept in the audit entry.
  const wasWarned = warnings.length > 0
  const after = {
    unit: unit.code,
    months: input.periodMonths,
    start: input.startOn,
    deposit: input.depositIdr,
    ...(wasWarned && { ruleWarnings: warnings }),
  }
  const note = wasWarned ? reason : null
  writeAudit(store, 'KOS_LEASE_CREATE', 'kos_leases', leaseId, after, { note })
}

/** It is there at once, also for a lease that starts later. */
function firstBill(store: StoreService, leaseId: string, billedFrom: Day, terms: TermsDocument) {
  const draftOn = addDays(billedFrom, -readTerms(terms).due.draftDaysBefore)
  // Days are ISO text, so sorting puts them in time order and the second is the later one. Billed
  // from 15 March with drafts 5 days ahead, the draft day is 10 March: on 1 March the bills are
  // made as of the 10th, on 12 March as of today.
  const [, day] = [draftOn, businessToday(store.db)].sort()
  return refreshLeaseInvoices(store, leaseId, day)[0] ?? null
}

function leaseColumns(db: LocalDb, { input, unit, booking, endOn }: LeasePlan) {
  const settings = effectiveKosSettings(db, unit.location_id)
  // The rule agreed with the booking goes before the present setting, so changing the setting does
  // not change what happens to money already held.
  return {
    unit_id: unit.id,
    status: 'AKTIF',
    start_on: input.startOn,
    end_on: endOn,
    period_months: input.periodMonths,
    deposit_idr: input.depositIdr,
    booking_rule: booking?.booking_rule ?? settings.bookingRule ?? undefined,
    notice_days: settings.noticeDays ?? undefined,
    source: 'PETUGAS',
    show_bill_to_all: settings.showBillToAll === true ? 1 : 0,
    rules_version: rulesVersionOf(houseRuleLines(db, unit)),
    ...(input.renewedLeaseId && { prev_lease_id: input.renewedLeaseId }),
  }
}

/** Tells later whether the tenant knew the rules as they are now. */
export const rulesVersionOf = (sentences: readonly string[]) => sha256Hex(sentences.join('\n'))

function moveHolderIn(db: LocalDb, leaseId: string, from_on: Day) {
  // Only the holder still on the lease is moved to the start day; removed rows keep their dates.
  const holders = db.select<Row<'kos_lease_occupants'>>(
    `SELECT * FROM kos_lease_occupants
     WHERE lease_id = ? AND role = 'PENANGGUNG' AND deleted_at IS NULL`,
    [leaseId],
  )
  for (const holder of holders) changeRow(db, 'kos_lease_occupants', holder, { from_on })
}

/** What held the room becomes deposit, or the tenant's own to pay the first rent with. */
function settleBookingMoney(store: StoreService, lease: KosLease, at: string) {
  const { id, number, customer_id: customerId } = lease
  const held = bookingMoneyHeld(store.db, id)
  // A booking without money held leaves no credit entries behind.
  if (held <= 0) return
  const move = { customerId, kind: 'ADJUST', at } as const
  // What comes in goes first: it is the tenant's even if another phone has spent their balance.
  postCustomerCredit(store, {
    ...move,
    amount: held,
    ...(lease.booking_rule === 'JADI_DEPOSIT'
      ? { note: `Tanda jadi ${number} jadi deposit`, refType: 'kos_deposit', refId: id }
      : { note: `Tanda jadi ${number} untuk sewa pertama` }),
  })
  const note = `Tanda jadi ${number} dipakai`
  // Takes the same amount off the booking. With 500,000 held, the two entries are +500,000 and
  // -500,000: the customer's total stays the same and only what the money is for changes.
  postCustomerCredit(store, { ...move, amount: -held, note, refType: 'kos_booking', refId: id })
}

/** Somebody who comes back keeps the identity papers that were about to be deleted. */
export const cancelIdPurge = (db: LocalDb, customerId: string) =>
  db.execute(
    `UPDATE kos_identity_docs SET purge_at = NULL, updated_at = ?
     WHERE customer_id IN (SELECT value FROM json_each(?)) AND purge_at IS NOT NULL`,
    [nowIso(), JSON.stringify(mergedCustomerIds(db, customerId))],
  )
