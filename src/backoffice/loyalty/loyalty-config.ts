/*
 * Reads the loyalty rules from the 'loyalty' setting and checks them before use. A field that is
 * absent takes its default, but a number or tier that fails its check makes loyaltyConfig return
 * the defaults as a whole, in which loyalty is off. The helpers report failure by a value of their
 * own, NaN for numbers and undefined for tiers, and loyaltyConfig gathers these. The voucher of a
 * tier is the exception: a rule that can't be read costs just that voucher.
 */
import type { LocalDb } from '../../db/local-db'
import { isModuleOn } from '../../store/module-flags'
import { readSetting } from '../../store/settings'
import { isObject, isText, type JsonObject } from '../../values/json'

/** What the voucher of a member's birthday is worth. */
export interface TierVoucherRule {
  kind: 'AMOUNT' | 'PERCENT'
  value: number
  /** null: no limit. */
  maxDiscount: number | null
  minSpend: number
  validDays: number
}

export interface LoyaltyTier {
  key: string
  name: string
  /** Who spent as much in a year belongs to it. */
  minSpendYear: number
  /** 10000: points count once. */
  multiplierBps: number
  discountBps: number
  birthdayPoints: number
  birthdayVoucher: TierVoucherRule | null
}

export interface LoyaltyConfig {
  enabled: boolean
  earnPerRupiah: number
  minSpend: number
  redeemValue: number
  minRedeem: number
  /** 0: points never expire. */
  expiryMonths: number
  tiers: LoyaltyTier[]
}

/**
 * Spread into the default tiers, which so give neither discount nor birthday gifts.
 */
const plainTier = { discountBps: 0, birthdayPoints: 0, birthdayVoucher: null }

const defaults: LoyaltyConfig = {
  enabled: false,
  earnPerRupiah: 10_000,
  minSpend: 0,
  redeemValue: 100,
  minRedeem: 10,
  expiryMonths: 12,
  tiers: [
    { key: 'SILVER', name: 'Silver', minSpendYear: 0, multiplierBps: 10_000, ...plainTier },
    { key: 'GOLD', name: 'Gold', minSpendYear: 5_000_000, multiplierBps: 12_500, ...plainTier },
    {
      key: 'PLATINUM',
      name: 'Platinum',
      minSpendYear: 15_000_000,
      multiplierBps: 15_000,
      ...plainTier,
    },
  ],
}

/** One wrong value, and none holds: points are money, and half a set of rules is another one. */
export function loyaltyConfig(db: LocalDb): LoyaltyConfig {
  const stored = readSetting(db, 'loyalty')
  if (!isObject(stored)) return defaults
  const { enabled = false } = stored
  const tiers = readTiers(stored.tiers)
  const numbers = {
    earnPerRupiah: wholeNumber(stored, 'earnPerRupiah', 1),
    minSpend: wholeNumber(stored, 'minSpend', 0),
    redeemValue: wholeNumber(stored, 'redeemValue', 1),
    minRedeem: wholeNumber(stored, 'minRedeem', 1),
    expiryMonths: wholeNumber(stored, 'expiryMonths', 0),
  }
  // An empty list of tiers passes, as an array is truthy. With { enabled: true, minRedeem: 1.5 }
  // the NaN of minRedeem leads to the defaults, so enabled ends up false too.
  const isSound =
    typeof enabled === 'boolean' && tiers && !Object.values(numbers).some(Number.isNaN)
  return isSound ? { enabled, ...numbers, tiers } : defaults
}

/** Boarding houses give no points: nothing of it happens there. */
export const loyaltyEnabled = (db: LocalDb) =>
  isModuleOn(db, 'loyalty') && loyaltyConfig(db).enabled

type NumberKey = Exclude<keyof LoyaltyConfig, 'enabled' | 'tiers'>

/** NaN: it can't be used. */
function wholeNumber(stored: JsonObject, key: NumberKey, least: number) {
  // Just undefined takes the default; null counts as a wrong value and ends in NaN.
  const value = stored[key] === undefined ? defaults[key] : stored[key]
  return isWhole(value) && value >= least ? value : Number.NaN
}

/**
 * Refuses fractions, numeric strings and integers too large to be exact.
 */
const isWhole = (value: unknown): value is number => Number.isSafeInteger(value)

/** undefined: one of them can't be used. */
function readTiers(value: unknown): LoyaltyTier[] | undefined {
  if (value === undefined || value === null) return defaults.tiers
  // Anything but an array becomes a list with one unusable tier, so the check below refuses it.
  const tiers = Array.isArray(value) ? value.map(readTier) : [undefined]
  return tiers.every((tier) => tier !== undefined) ? tiers : undefined
}

function readTier(value: unknown): LoyaltyTier | undefined {
  if (!isObject(value)) return undefined
  const { key, name, minSpendYear, multiplierBps, discountBps, birthdayPoints } = value
  // Here null counts as absent too, unlike in wholeNumber.
  const [discount, points] = [discountBps ?? 0, birthdayPoints ?? 0]
  if (!isText(key) || !isText(name) || !isWhole(minSpendYear) || !isWhole(multiplierBps)) return
  if (!isWhole(discount) || !isWhole(points)) return
  // The key is brought to one form, ' gold  plus ' to 'GOLD_PLUS', as the birthday gifts compare
  // it exactly with the tier stored for a customer.
  return {
    key: key.trim().toUpperCase().replace(/\s+/g, '_'),
    name: name.trim(),
    minSpendYear,
    multiplierBps,
    discountBps: discount,
    birthdayPoints: points,
    birthdayVoucher: readVoucherRule(value.birthdayVoucher),
  }
}

/** null: the tier has no voucher. */
function readVoucherRule(rule: unknown): TierVoucherRule | null {
  if (!isObject(rule)) return null
  const { kind, value, maxDiscount, minSpend, validDays } = rule
  if ((kind !== 'AMOUNT' && kind !== 'PERCENT') || !isWhole(value) || value < 1) return null
  // Limits that are absent or unusable fall back one by one: no cap, no least spend, 30 days.
  return {
    kind,
    value,
    maxDiscount: isWhole(maxDiscount) ? maxDiscount : null,
    minSpend: isWhole(minSpend) ? minSpend : 0,
    validDays: isWhole(validDays) ? validDays : 30,
  }
}
