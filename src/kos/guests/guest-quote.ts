import type { LocalDb } from '../../db/local-db'
import { type Day, daysBetween } from '../../values/days'
import type { KosUnit } from '../rooms/rooms'
import { leasesOfTenancy } from '../tenancies/same-tenancy'
import { isCalledOff } from './guest-records'
import { type GuestPayMode, type GuestRules, guestRulesForUnit } from './guest-rules'

/** What decides about the price of a stay. */
export interface PlannedStay {
  /** The first night. */
  fromOn: Day
  /** The day on which the guests leave. */
  toOn: Day
  guestCount: number
  /** null: not told. */
  guestGender: 'L' | 'P' | null
  /** null: as the room has it. */
  payMode: GuestPayMode | null
}

export type GuestWarning = 'NOT_ALLOWED' | 'OVER_CONSECUTIVE' | 'OVER_MONTH' | 'OPPOSITE_GENDER'

export interface GuestQuote {
  nights: number
  freeNights: number
  amountIdr: number
  payMode: GuestPayMode
  /** They inform; nobody is turned away because of them. */
  warnings: GuestWarning[]
}

/** The nights of other guests in the month. */
export interface UsedNights {
  nights: number
  freeNights: number
}

/** What a stay comes to after those that the tenant has had; `exceptId` is its own, once stored. */
export function checkGuestStay(
  db: LocalDb,
  unit: KosUnit,
  stay: PlannedStay & { leaseId: string },
  { status = 'MENGINAP', exceptId = '' }: { status?: string; exceptId?: string } = {},
): GuestQuote {
  const used = usedNights(db, stay, exceptId)
  return evaluateGuestStay(guestRulesForUnit(db, unit), stay, used, status)
}

/** A stay counts in the month of its first night, also with the nights after the month's end. */
const usedNights = (
  db: LocalDb,
  { leaseId, fromOn }: { leaseId: string; fromOn: Day },
  exceptId: string,
) =>
  db.selectOne<UsedNights>(
    `SELECT coalesce(sum(nights), 0) AS nights, coalesce(sum(free_nights), 0) AS freeNights
     FROM kos_guest_stays
     WHERE lease_id IN (SELECT value FROM json_each(?)) AND substr(from_on, 1, 7) = ? AND id <> ?
       AND deleted_at IS NULL AND status NOT IN ('BATAL', 'DITOLAK')`,
    [
      JSON.stringify(leasesOfTenancy(db, leaseId).map(({ id }) => id)),
      fromOn.slice(0, 7),
      exceptId,
    ],
  )!

export function evaluateGuestStay(
  rules: GuestRules,
  { fromOn, toOn, guestCount, guestGender, payMode: chosen }: PlannedStay,
  used: UsedNights,
  status = 'MENGINAP',
): GuestQuote {
  const nights = Math.max(0, daysBetween(fromOn, toOn))
  const payMode = chosen ?? rules.payMode
  const freeLeft = Math.max(0, rules.freeNightsPerMonth - used.freeNights)
  const freeNights = isCalledOff(status) ? 0 : Math.min(nights, freeLeft)
  const isFree = isCalledOff(status) || payMode === 'GRATIS'
  const perNightIdr = rules.pricePerNightIdr * (rules.isPerPerson ? guestCount : 1)
  const warnings: [GuestWarning, boolean][] = [
    ['NOT_ALLOWED', !rules.isAllowed],
    ['OVER_CONSECUTIVE', nights > rules.maxNightsInRow],
    ['OVER_MONTH', used.nights + nights > rules.maxNightsPerMonth],
    ['OPPOSITE_GENDER', isOppositeGender(rules, guestGender)],
  ]
  return {
    nights,
    freeNights,
    amountIdr: isFree ? 0 : (nights - freeNights) * perNightIdr,
    payMode,
    warnings: warnings.flatMap(([code, applies]) => (applies ? code : [])),
  }
}

const isOppositeGender = (
  { isOppositeGenderAllowed, houseGender }: GuestRules,
  gender: PlannedStay['guestGender'],
) =>
  !isOppositeGenderAllowed &&
  ((houseGender === 'PRIA' && gender === 'P') || (houseGender === 'WANITA' && gender === 'L'))
