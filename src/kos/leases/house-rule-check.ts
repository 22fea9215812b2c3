/*
 * Compares a lease that is about to be made with the house rules and the parking quotas, and
 * answers with texts instead of refusing the lease. checkHouseRules gathers the people, hands
 * plain values to evaluateHouseRules, which needs no database, and turns the issues that come back
 * into sentences. An issue points to a person by position, so genders and names must come from the
 * same list in the same order. Parking is counted apart from this, in quotaNotes.
 */
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { listFeeCatalog } from '../fees/fee-catalog'
import { usedParkingSlots } from '../fees/fee-list'
import { loadKosUnit } from '../rooms/room-records'
import type { KosUnit } from '../rooms/rooms'
import { effectiveHouseRules, type HouseRules } from '../settings/house-rules'
import { loadKosLease } from '../tenancies/lease-records'
import type { NewLeaseInput } from './new-lease'

export interface HouseRuleCheck {
  /** Parking that would be full; it stops no lease. */
  quotaNotes: string[]
  /** What the house rules say no to; a lease then needs a reason. */
  warnings: string[]
}

/** Before a lease is made: what of it the house doesn't allow. */
export function checkHouseRules(store: StoreService, lease: NewLeaseInput): HouseRuleCheck {
  const { db } = store
  store.requirePermission('services.manage')
  const unit = loadKosUnit(db, lease.unitId)
  const people = peopleOf(db, lease)
  const issues = evaluateHouseRules(
    effectiveHouseRules(db, unit),
    lease.isCouple,
    people.map(({ gender }) => gender),
    lease.pets,
  )
  const names = people.map(({ name }) => name)
  return {
    quotaNotes: quotaNotes(db, unit, lease),
    warnings: issues.map((issue) => houseRuleIssueText(issue, names)),
  }
}

interface Person {
  name: string
  gender: string | null
}

/** The holder first; somebody new has told nothing but a name. */
function peopleOf(db: LocalDb, lease: NewLeaseInput): Person[] {
  const { bookingLeaseId, occupantIds } = lease
  // With a booking, its customer is the holder, whatever customerId says. With neither, the holder
  // is described by the name that was typed in.
  const holderId = bookingLeaseId ? loadKosLease(db, bookingLeaseId).customer_id : lease.customerId
  const known = (id: string) => {
    const person = db.selectOne<{ name: string; gender: string | null }>(
      `SELECT c.name, p.gender FROM customers c
       LEFT JOIN kos_tenant_profiles p ON p.customer_id = c.id WHERE c.id = ?`,
      [id],
    )
    // A customer without a profile, or an id without a row, gets gender null, which
    // evaluateHouseRules passes over instead of counting it as a mismatch.
    return { name: person?.name || 'Penghuni', gender: person?.gender ?? null }
  }
  const holder = holderId
    ? known(holderId)
    : { name: lease.name?.trim() || 'Penghuni', gender: null }
  // The holder's id may be among the occupants too; the filter keeps that person from being judged
  // and named twice.
  return [holder, ...occupantIds.filter((id) => id !== holderId).map(known)]
}

export type HouseRuleIssue =
  | { code: 'GENDER_MISMATCH'; occupant: number }
  | { code: 'PET_NOT_ALLOWED'; pet: string }
  | { code: 'COUPLE_NOT_ALLOWED' }

export function evaluateHouseRules(
  rules: Pick<HouseRules, 'gender' | 'pets' | 'petKinds' | 'couples'>,
  isCouple: boolean,
  genders: readonly (string | null)[],
  pets: readonly string[],
): HouseRuleIssue[] {
  // Holds the gender that is turned away: with PRIA, 'P' is an issue and 'L' passes. CAMPUR gives
  // undefined, which equals no entry of the list.
  const unwanted = { PRIA: 'P', WANITA: 'L', CAMPUR: undefined }[rules.gender]
  // The list of kinds counts under SOME alone; with YES it is not looked at, and with anything
  // else every pet is an issue.
  const isAllowed = (pet: string) =>
    rules.pets === 'YES' || (rules.pets === 'SOME' && rules.petKinds.includes(pet))
  return [
    ...genders.flatMap((gender, occupant) =>
      gender !== null && gender === unwanted
        ? [{ code: 'GENDER_MISMATCH', occupant } as const]
        : [],
    ),
    ...pets
      .filter((pet) => !isAllowed(pet))
      .map((pet) => ({ code: 'PET_NOT_ALLOWED', pet }) as const),
    ...(isCouple && !rules.couples ? [{ code: 'COUPLE_NOT_ALLOWED' } as const] : []),
  ]
}

export function houseRuleIssueText(issue: HouseRuleIssue, names: readonly string[]): string {
  switch (issue.code) {
    case 'GENDER_MISMATCH':
      return `${names[issue.occupant]} tidak sesuai jenis kos kamar ini`
    case 'PET_NOT_ALLOWED':
      return `Hewan ${issue.pet} tidak boleh di kamar ini`
    case 'COUPLE_NOT_ALLOWED':
      return 'Kamar ini tidak menerima pasutri'
  }
}

function quotaNotes(
  db: LocalDb,
  { location_id }: KosUnit,
  { vehicles, renewedLeaseId }: NewLeaseInput,
): string[] {
  if (vehicles.length === 0) return []
  const locationId = location_id ?? resolveCurrentLocationId(db)
  // A renewal keeps the places that its vehicles already have.
  const used = usedParkingSlots(db, locationId, businessToday(db), renewedLeaseId)
  return listFeeCatalog(db, locationId).flatMap(({ code, label, quota }) => {
    const parked = used.get(code) ?? 0
    const added = vehicles.filter(({ feeCode }) => feeCode === code).length
    // Filling the last place is fine: with quota 3 and 1 parked, 2 more pass and 3 more give a
    // note. A null quota means no limit.
    if (quota === null || added === 0 || parked + added <= quota) return []
    // More may be parked than the quota allows: 5 parked with quota 3 reads as "3 slot, terisi 3".
    const taken = Math.min(parked, quota)
    return `${label}: ${quota} slot, terisi ${taken}. Kendaraan baru melebihi kuota.`
  })
}
