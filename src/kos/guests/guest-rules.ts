import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import type { KosUnit } from '../rooms/rooms'
import { effectiveKosSettings } from '../settings/effective-settings'
import { effectiveHouseRules, type HouseRules } from '../settings/house-rules'

const { guestDefaults } = moduleCatalog.kos

export const { guestPayModes } = moduleCatalog.kos

/** On the next bill, at the desk, or for nothing. */
export type GuestPayMode = (typeof guestPayModes)[number]['code']

export const isGuestPayMode = (code: unknown): code is GuestPayMode =>
  guestPayModes.some((mode) => mode.code === code)

/** What holds for guests who stay the night in a room. */
export interface GuestRules {
  isAllowed: boolean
  pricePerNightIdr: number
  /** Otherwise the room pays the same for any number of guests. */
  isPerPerson: boolean
  freeNightsPerMonth: number
  maxNightsInRow: number
  maxNightsPerMonth: number
  /** Whether men may stay in a house for women, and women in one for men. */
  isOppositeGenderAllowed: boolean
  houseGender: HouseRules['gender']
  payMode: GuestPayMode
}

export function guestRulesForUnit(db: LocalDb, unit: KosUnit): GuestRules {
  const house = effectiveHouseRules(db, unit)
  const guest = { ...guestDefaults, ...effectiveKosSettings(db, unit.location_id).guest }
  return {
    isAllowed: house.overnight !== 'NO',
    pricePerNightIdr: countOr(house.overnightPriceIdr, 0),
    isPerPerson: house.overnightPer !== 'UNIT',
    freeNightsPerMonth: countOr(guest.freeNightsPerMonth, 0),
    maxNightsInRow: countOr(house.overnightMaxRow, 3),
    maxNightsPerMonth: countOr(house.overnightMaxMonth, 7),
    isOppositeGenderAllowed: house.overnightOpposite === true,
    houseGender: house.gender,
    payMode: isGuestPayMode(guest.payMode) ? guest.payMode : 'TAGIHAN',
  }
}

/** Other devices may have stored something else. */
const countOr = (value: unknown, otherwise: number) =>
  Number.isSafeInteger(value) && Number(value) >= 0 ? Number(value) : otherwise
