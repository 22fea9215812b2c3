/*
 * Turns the facilities of all buildings into short alert lines for the home. facilityAlerts loads
 * the facilities once, hands them both to checksDue and to alertsOf, and puts one summary line
 * about missed checks after the alerts of the single facilities. Both paths use the same business
 * day, so expiry and missed checks can't disagree about today.
 */
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { checksDue } from './checks-due'
import { facilityExpiryState, type KosFacility, loadFacilities, stockOf } from './facility-records'

export interface FacilityAlert {
  kind: 'FACILITY' | 'FACILITY_MISSED'
  text: string
  urgent: boolean
}

/** What the home says of the facilities of all buildings. */
export function facilityAlerts({ db }: StoreService): FacilityAlert[] {
  const today = businessToday(db)
  const facilities = loadFacilities(db)
  // Counts checks, not misses: one check with missed 3 adds 1.
  const missed = checksDue(db, facilities, today).filter((check) => check.missed > 0).length
  const alerts = facilities.flatMap((facility) => alertsOf(facility, today))
  if (missed === 0) return alerts
  return [
    ...alerts,
    { kind: 'FACILITY_MISSED', text: `${missed} cek fasilitas terlewat`, urgent: true },
  ]
}

function alertsOf(facility: KosFacility, today: string): FacilityAlert[] {
  const { name, status, expires_on } = facility
  const expiry = facilityExpiryState(expires_on, today)
  // More than one may apply: a broken gas facility with spare 0 gives two alerts. HABIS leaves the
  // spare line out, and a kind without stock never gets it.
  const candidates: [applies: boolean, text: string, urgent: boolean][] = [
    [status === 'HABIS', `${name} habis`, true],
    [status === 'RUSAK', `${name} rusak`, true],
    [
      status !== 'HABIS' && stockOf(facility)?.spare === 0,
      `${name}: cadangan habis, beli cadangan`,
      false,
    ],
    [expiry.state === 'EXPIRED', `${name} kedaluwarsa`, true],
    [expiry.state === 'SOON', `${name} kedaluwarsa ${expiry.daysLeft} hari lagi`, false],
  ]
  return candidates.flatMap(([applies, text, urgent]) =>
    applies ? [{ kind: 'FACILITY', text, urgent }] : [],
  )
}
