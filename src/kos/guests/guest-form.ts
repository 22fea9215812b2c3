/*
 * Prepares the form for an overnight guest and prices the stay while it is being filled in. Both
 * functions go from the lease to its room, since the guest rules are looked up by room. Neither
 * writes anything: the warnings are texts to show, and a stay that breaks a rule still gets its
 * price.
 */
import { asOptions, moduleCatalog } from '../../catalog/module-catalog'
import { newId } from '../../db/ids'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day } from '../../values/days'
import { rupiahText } from '../../values/money'
import { currentNight } from '../gate/gate-closing'
import { loadKosUnit } from '../rooms/room-records'
import { loadKosLease } from '../tenancies/lease-records'
import { checkGuestStay, type GuestWarning, type PlannedStay } from './guest-quote'
import { guestPayModes, guestRulesForUnit } from './guest-rules'
import type { GuestStayInput } from './guest-stays'

export type GuestForm = ReturnType<typeof guestForm>

/** `night`: left out, the one that goes on; after midnight that is still yesterday's. */
export function guestForm(store: StoreService, leaseId: string, night?: Day) {
  const { db } = store
  const unit = loadKosUnit(db, loadKosLease(db, leaseId).unit_id)
  // The stay starts out as one night: a fromOn of 2027-01-10 gives a toOn of 2027-01-11, the day
  // the guest leaves.
  const fromOn = night ?? currentNight(db)
  return {
    /** Under which the stay is recorded, once. */
    stayId: newId(),
    roomCode: unit.code,
    canSave: store.hasPermission('services.operate'),
    relations: asOptions(moduleCatalog.kos.guestRelations),
    payModes: asOptions(guestPayModes),
    values: {
      guestName: '',
      relation: 'TEMAN',
      guestGender: null,
      guestCount: 1,
      fromOn,
      toOn: addDays(fromOn, 1),
      payMode: guestRulesForUnit(db, unit).payMode,
      note: '',
    } satisfies Omit<GuestStayInput, 'leaseId'> as Omit<GuestStayInput, 'leaseId'>,
  }
}

/**
 * As a Record over GuestWarning this fails to type-check when a new warning code has no text here.
 */
const warningTexts: Record<GuestWarning, string> = {
  NOT_ALLOWED: 'Aturan kos ini tidak membolehkan tamu menginap',
  OVER_CONSECUTIVE: 'Lebih dari batas malam berturut-turut',
  OVER_MONTH: 'Lebih dari batas malam per bulan. Pertimbangkan jadikan penghuni tambahan.',
  OPPOSITE_GENDER: 'Tamu lawan jenis di kos khusus pria atau wanita',
}

/** While the form is filled in; null: the guests would leave before they come. */
export function guestQuoteView(
  { db }: StoreService,
  { leaseId, ...stay }: PlannedStay & { leaseId: string },
) {
  // Days are year-first strings, so comparing them as text follows the calendar. Equal days also
  // give null, because toOn is the day of leaving and no night lies between.
  if (stay.toOn <= stay.fromOn) return null
  const unit = loadKosUnit(db, loadKosLease(db, leaseId).unit_id)
  const quote = checkGuestStay(db, unit, { leaseId, ...stay })
  // For 3 nights of which 1 is free the text becomes "3 malam (gratis 1)"; with none free the
  // bracket is left out.
  const free = quote.freeNights > 0 ? ` (gratis ${quote.freeNights})` : ''
  return {
    nights: `${quote.nights} malam${free}`,
    amount: rupiahText(quote.amountIdr),
    warnings: quote.warnings.map((code) => warningTexts[code]),
  }
}
