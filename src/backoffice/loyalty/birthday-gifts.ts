/*
 * Gives members points and a voucher for their birthday, as the rules of their tier say.
 * grantBirthdayGifts picks the tiers that give something, reads their members, and lets
 * birthdayYear tell whose birthday is recent and which year it counts for. That year and the
 * customer's id make the key from which the ids of the ledger row and the voucher follow. Those
 * ids are looked up before writing, so a second run gives nothing twice.
 */
import { isoUtc } from '../../db/clock'
import { stableIdFromText } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day, daysInMonth, localDay } from '../../values/days'
import { sha256Hex } from '../../values/hash'
import { postLoyaltyPoints } from '../customers/loyalty-points'
import {
  type LoyaltyTier,
  loyaltyConfig,
  loyaltyEnabled,
  type TierVoucherRule,
} from './loyalty-config'
import { plusDays } from './member-tiers'

/**
 * Days after the birthday itself, so a gift can be had on seven days: for 30 December up to and
 * including 5 January.
 */
const DAYS_TO_GIVE = 6

/** On the 28th for who was born on a leap day; undefined for a date that can't be. */
export function birthdayInYear(year: number, birthDate: string): Day | undefined {
  // Without a match both parts are '', which Number turns into 0, and the range check below
  // refuses that.
  const [, month = '', born = ''] = /^\d{4}-(\d{2})-(\d{2})$/.exec(birthDate) ?? []
  if (Number(month) < 1 || Number(month) > 12 || Number(born) < 1 || Number(born) > 31) return
  const isLeapDay = month === '02' && born === '29' && daysInMonth(year, 2) === 28
  return `${year}-${month}-${isLeapDay ? '28' : born}`
}

/** The year of the birthday that was less than a week ago, also across New Year. */
export function birthdayYear(birthDate: string, now: Date): number | undefined {
  const today = localDay(now)
  return [now.getFullYear(), now.getFullYear() - 1].find((year) => {
    const day = birthdayInYear(year, birthDate)
    // Days compare as text, since year, month and day stand in that order. Born 1990-12-30, on
    // 2027-01-02: 2027-12-30 is still to come, 2026-12-30 lies three days back, so the year is
    // 2026.
    return day !== undefined && day <= today && today <= addDays(day, DAYS_TO_GIVE)
  })
}

const CODE_LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

/**
 * Needs 14 hex digits, two for each letter after the B. The 32 letters divide 256 evenly, so the
 * remainder favours none of them; byte 20 in hex is 32 and gives A again, like 00.
 */
export const birthdayVoucherCode = (digest: string) =>
  `B${Array.from({ length: 7 }, (_, index) => {
    const byte = Number.parseInt(digest.slice(2 * index, 2 * index + 2), 16)
    return CODE_LETTERS[byte % CODE_LETTERS.length]
  }).join('')}`

interface Member {
  id: string
  birth_date: string
  tier: string
}

/** Ids and codes follow from person and year: a gift is given once, whichever phone gives it. */
export function grantBirthdayGifts(store: StoreService, now: Date) {
  const { db } = store
  const given = { customers: 0, points: 0, vouchers: 0 }
  if (!loyaltyEnabled(db)) return given
  const tiers = loyaltyConfig(db).tiers.filter(
    ({ birthdayPoints, birthdayVoucher }) => birthdayPoints >= 1 || birthdayVoucher,
  )
  if (tiers.length === 0) return given
  return db.transaction(() => {
    const members = db.select<Member>(
      `SELECT id, birth_date, tier FROM customers
       WHERE deleted_at IS NULL AND merged_into IS NULL AND birth_date IS NOT NULL
         AND tier IN (SELECT value FROM json_each(?)) ORDER BY id`,
      [JSON.stringify(tiers.map(({ key }) => key))],
    )
    for (const member of members) {
      const year = birthdayYear(member.birth_date, now)
      if (year === undefined) continue
      // Found for certain: the query took just members whose tier is one of these keys.
      const tier = tiers.find(({ key }) => key === member.tier)!
      const points = givePoints(store, member.id, tier, year, now)
      // Checked apart from the points, so a voucher rule added later in the week still brings its
      // voucher.
      const isVoucherNew = giveVoucher(db, member.id, tier, year, now)
      given.points += points
      given.vouchers += Number(isVoucherNew)
      given.customers += Number(points > 0 || isVoucherNew)
    }
    return given
  })
}

/**
 * The tier is left out, so moving to another tier within the week doesn't bring the points a
 * second time.
 */
const giftKey = (customerId: string, year: number) => `birthday:${customerId}:${year}`

function givePoints(
  store: StoreService,
  customerId: string,
  { birthdayPoints: points, name }: LoyaltyTier,
  year: number,
  now: Date,
): number {
  const id = stableIdFromText(giftKey(customerId, year))
  const isGiven = store.db.selectOne('SELECT 1 FROM loyalty_ledger WHERE id = ?', [id])
  if (points < 1 || isGiven) return 0
  postLoyaltyPoints(store, {
    id,
    customerId,
    points,
    kind: 'EARN',
    refType: 'birthday_bonus',
    refId: String(year),
    note: `Bonus ulang tahun ${year} (${name})`,
    at: isoUtc(now),
  })
  return points
}

function giveVoucher(
  db: LocalDb,
  customerId: string,
  { birthdayVoucher: rule }: LoyaltyTier,
  year: number,
  now: Date,
): boolean {
  const key = giftKey(customerId, year)
  const id = stableIdFromText(`${key}:voucher`)
  if (!rule || db.selectOne('SELECT 1 FROM loyalty_vouchers WHERE id = ?', [id])) return false
  const code = birthdayVoucherCode(sha256Hex(`voucher:${key}`))
  insertVoucher(db, { id, code, customerId, rule, note: `Voucher ulang tahun ${year}`, now })
  return true
}

interface NewVoucher {
  id: string
  code: string
  customerId: string
  rule: TierVoucherRule
  note: string
  now: Date
}

function insertVoucher(db: LocalDb, { id, code, customerId, rule, note, now }: NewVoucher) {
  // The voucher is valid from the moment of giving, not from the birthday, and validDays count
  // from there.
  const at = isoUtc(now)
  insertRow(db, 'loyalty_vouchers', {
    id,
    code,
    customer_id: customerId,
    source: 'BIRTHDAY',
    note,
    kind: rule.kind,
    value: rule.value,
    max_discount: rule.maxDiscount,
    min_spend: rule.minSpend,
    valid_from: at,
    expires_at: isoUtc(plusDays(now, rule.validDays)),
    created_at: at,
    updated_at: at,
  })
}
