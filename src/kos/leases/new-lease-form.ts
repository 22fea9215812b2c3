/*
 * Gathers what the form for a new lease starts with: the choices it offers, what the user may do,
 * and the values known from a booking or a prospect. newLeaseForm settles the room first and hands
 * it to newLeaseRoom, which works out prices, deposit, due day, utilities and fees from the room,
 * its type and its building. newLeaseRoom can also be called by itself, for another room. Both
 * mostly read, but the fee list of a building is filled on first use.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { listFeeCatalog, seedFeeCatalogIfEmpty } from '../fees/fee-catalog'
import { feePriceText } from '../fees/fee-list'
import { houseSince } from '../rooms/house-since'
import { loadKosUnit, unitTypeProfileForUnit } from '../rooms/room-records'
import { priceForMonths, unitTypeDescription, unitTypePricesByMonths } from '../rooms/rooms'
import { effectiveKosSettings, kosDefaults } from '../settings/effective-settings'
import { unitUtilityRule, utilityRuleText } from '../settings/utility-rules'
import { bookingMoneyHeld } from '../tenancies/held-money'
import { holderName, loadLeaseBundle } from './lease-bundle'

const { leasePeriods, ruleOptions, templateDisclaimer } = moduleCatalog.kos

/** What the form was opened with. */
export interface NewLeaseOrigin {
  unitId: string | null
  /** The booking that becomes a lease. */
  bookingId: string | null
  /**
   * Brings name, phone and the room that was wished for.
   */
  prospectId: string | null
}

/**
 * Taken from what the function returns, so a value added there reaches the users of this type by
 * itself.
 */
export type NewLeaseForm = ReturnType<typeof newLeaseForm>

export function newLeaseForm(store: StoreService, origin: NewLeaseOrigin) {
  const { db } = store
  store.requirePermission('services.manage')
  const booking = origin.bookingId ? loadLeaseBundle(store, origin.bookingId) : undefined
  const prospect = findRow(db, 'kos_prospects', origin.prospectId)
  // The room of a booking goes before the one the form was opened with. Either of them fixes the
  // room; a prospect's wish does not.
  const fixedUnitId = booking?.unit.id ?? origin.unitId
  const wanted = findRow(db, 'kos_units', prospect?.wanted_unit_id)
  // The wish counts only where no room is fixed, and a deleted room leaves the form without one,
  // so that room is undefined as well.
  const unitId = fixedUnitId ?? (wanted && !wanted.deleted_at ? wanted.id : null)
  // Where both a prospect and a booking are given, the name of the prospect wins; the phone comes
  // from the prospect or stays empty.
  return {
    canTakeMoney: store.hasPermission('sales.checkout'),
    canImport: store.hasPermission('settings.manage'),
    canPickTenants: store.hasPermission('customers.view'),
    isRoomFixed: fixedUnitId !== null,
    room: unitId === null ? undefined : newLeaseRoom(store, unitId),
    /** What was paid to hold the room. */
    booking: booking && {
      heldIdr: bookingMoneyHeld(db, booking.lease.id),
      becomesDeposit: booking.lease.booking_rule === 'JADI_DEPOSIT',
    },
    periods: leasePeriods.map(({ months, label }) => ({ value: months, label })),
    petKinds: ruleOptions.petKinds,
    disclaimer: templateDisclaimer,
    values: {
      unitId,
      customerId: booking?.lease.customer_id ?? null,
      name: prospect?.name ?? (booking ? holderName(booking) : ''),
      phone: prospect?.phone ?? '',
      startOn: booking?.lease.start_on ?? businessToday(db),
    },
  }
}

export type NewLeaseRoom = ReturnType<typeof newLeaseRoom>

/** What holds for a lease of that room unless something else is agreed. */
export function newLeaseRoom(store: StoreService, unitId: string) {
  const { db } = store
  // Asked here as well, since this can be called without newLeaseForm.
  store.requirePermission('services.manage')
  const unit = loadKosUnit(db, unitId)
  const settings = effectiveKosSettings(db, unit.location_id)
  const specs = unitTypeProfileForUnit(db, unit)
  const type = findRow(db, 'kos_unit_types', unit.type_id)
  const prices = type ? unitTypePricesByMonths(type) : {}
  // The surcharge of the room is added for each month: 11,000,000 for a year with 50,000 a month
  // on top gives 11,600,000. Without a type there are no prices to start from.
  const priceOf = (months: number) => priceForMonths(prices, months, specs.priceDeltaIdr)
  // Only a missing setting becomes one month; a 0 stays and means no deposit. Two months at
  // 1,050,000 make 2,100,000.
  const depositMonths = settings.depositMonths ?? 1
  return {
    id: unit.id,
    code: unit.code,
    today: businessToday(db),
    houseSince: houseSince(db, unit),
    description: unitTypeDescription(specs),
    monthlyIdr: priceOf(1),
    /** By months; the rent of all of them together. */
    periodPrices: Object.fromEntries(leasePeriods.map(({ months }) => [months, priceOf(months)])),
    depositMonths,
    depositIdr: priceOf(1) * depositMonths,
    dueRule: settings.dueRule ?? kosDefaults().dueRule,
    /** Of the month, where all bills of the building fall due together. */
    fixedDay: settings.fixedDay ?? kosDefaults().fixedDay,
    electricity: utilityRuleText('electricity', unitUtilityRule(db, unit, 'electricity')),
    water: utilityRuleText('water', unitUtilityRule(db, unit, 'water')),
    fees: feeChoices(db, unit.location_id ?? resolveCurrentLocationId(db)),
  }
}

export type FeeChoice = ReturnType<typeof feeChoices>[number]

function feeChoices(db: LocalDb, locationId: string) {
  // Has to come before the list is read, or a building whose fees were not looked at before would
  // offer none.
  seedFeeCatalogIfEmpty(db, locationId)
  // Fees without a price are listed too, marked as not priced and with a hint where to fill it in,
  // instead of being left out.
  return listFeeCatalog(db, locationId, { activeOnly: true }).map((fee) => ({
    code: fee.code,
    label: fee.label,
    isPriced: fee.amount_idr > 0,
    details:
      fee.amount_idr > 0 ? feePriceText(fee) : 'Isi nominalnya dulu di Pengaturan → Biaya lain',
    /** What one item is called: "motor" */
    unitLabel: fee.unit_label ?? '',
    isCounted: fee.per === 'ITEM',
    needsPlate: fee.needs_plate === 1,
  }))
}
