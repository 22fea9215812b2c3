import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { readJsonList } from '../../values/json'
import { bpsOf, roundMoney } from '../../values/rounding'

/** A discount that applies by itself, as its row has it. */
export interface Promotion {
  id: string
  name: string
  type: string
  scope: string
  targetIds: string[]
  value: number | null
  buyQty: number | null
  getQty: number | null
  minQtyMilli: number | null
  usageLimit: number | null
  usageCount: number
  code: string | null
  startsAt: string | null
  endsAt: string | null
  active: boolean
  /** 0 is Sunday; null: every day. */
  daysOfWeek: number[] | null
  timeFrom: string | null
  timeTo: string | null
}

/** What a promotion sees of a line, in the base unit. */
export interface PromotionLine {
  variantId: string
  categoryId: string | null
  unitPrice: number
  qtyMilli: number
}

/** The promotions in use at a location, the oldest first. */
export const locationPromotions = (db: LocalDb, locationId: string): Promotion[] =>
  db
    .select<Row<'promotions'>>(
      'SELECT * FROM promotions WHERE active = 1 AND deleted_at IS NULL ORDER BY id',
    )
    .filter(({ location_ids_json }) => {
      const places = readJsonList(location_ids_json, 'promotions.location_ids_json')
      return places.length === 0 || places.includes(locationId)
    })
    .map(promotionOf)

const promotionOf = (row: Row<'promotions'>): Promotion => ({
  id: row.id,
  name: row.name,
  type: row.type,
  scope: row.scope,
  targetIds: readJsonList(row.target_ids_json, 'promotions.target_ids_json').map(String),
  value: row.value,
  buyQty: row.buy_qty,
  getQty: row.get_qty,
  minQtyMilli: row.min_qty_milli,
  usageLimit: row.usage_limit,
  usageCount: row.usage_count ?? 0,
  code: row.code,
  startsAt: row.starts_at,
  endsAt: row.ends_at,
  active: row.active === 1,
  daysOfWeek: readDaysOfWeek(row.days_of_week_json),
  timeFrom: row.time_from,
  timeTo: row.time_to,
})

/** A list of nothing but unknown days means never, not always. */
function readDaysOfWeek(json: string | null) {
  const days = readJsonList(json, 'promotions.days_of_week_json')
  if (days.length === 0) return null
  return weekDays.filter((day) => days.includes(day))
}

const weekDays = [0, 1, 2, 3, 4, 5, 6]

/** Whether it applies at that moment; one with a coupon code never applies by itself. */
export function isPromotionActive(promotion: Promotion, now: Date) {
  const { active, code, startsAt, endsAt, usageLimit, usageCount } = promotion
  const starts = momentOf(startsAt)
  const ends = momentOf(endsAt)
  return (
    active &&
    !code &&
    (starts === undefined || now.getTime() >= starts) &&
    (ends === undefined || now.getTime() <= ends) &&
    (usageLimit === null || usageCount < usageLimit) &&
    isInDailyWindow(promotion, now)
  )
}

/** A bare date is its first moment in UTC. */
function momentOf(text: string | null) {
  const moment = Date.parse(text ?? '')
  return Number.isNaN(moment) ? undefined : moment
}

const DAY_MINUTES = 24 * 60

function isInDailyWindow({ daysOfWeek, timeFrom, timeTo }: Promotion, now: Date) {
  const from = minutesOf(timeFrom) ?? 0
  const to = minutesOf(timeTo) ?? DAY_MINUTES
  const minute = now.getHours() * 60 + now.getMinutes()
  let day = now.getDay()
  if (from < to && !(minute >= from && minute < to)) return false
  if (from > to && minute < from) {
    if (minute >= to) return false
    // After midnight the window still belongs to the evening before.
    day = (day + 6) % 7
  }
  return daysOfWeek === null || daysOfWeek.includes(day)
}

function minutesOf(time: string | null) {
  const [, hours, minutes] = /^(\d{1,2}):([0-5]\d)$/.exec(time ?? '') ?? []
  const sum = Number(hours) * 60 + Number(minutes)
  return sum <= DAY_MINUTES ? sum : undefined
}

/** The promotion that gives the most on a line; of equal ones the first. */
export function bestPromotion(promotions: readonly Promotion[], line: PromotionLine) {
  let best: { id: string; discount: number } | undefined
  for (const promotion of promotions) {
    const discount = reaches(promotion, line) ? discountOf(promotion, line) : 0
    if (discount > (best?.discount ?? 0)) best = { id: promotion.id, discount }
  }
  return best
}

function reaches({ scope, targetIds, minQtyMilli }: Promotion, line: PromotionLine) {
  if (line.qtyMilli < (minQtyMilli ?? 0)) return false
  if (scope === 'ALL') return true
  return targetIds.includes((scope === 'CATEGORY' ? line.categoryId : line.variantId) ?? '')
}

function discountOf(promotion: Promotion, { unitPrice, qtyMilli }: PromotionLine) {
  const gross = roundMoney((unitPrice * qtyMilli) / 1000)
  const value = promotion.value ?? 0
  switch (promotion.type) {
    case 'PERCENT_OFF':
      return Math.min(bpsOf(gross, value), gross)
    case 'AMOUNT_OFF':
      return Math.min(roundMoney((value * qtyMilli) / 1000), gross)
    case 'BUY_X_GET_Y': {
      const buy = promotion.buyQty ?? 0
      const free = promotion.getQty ?? 0
      if (buy <= 0 || free <= 0) return 0
      const rounds = Math.floor(Math.floor(qtyMilli / 1000) / (buy + free))
      return Math.min(unitPrice * rounds * free, gross)
    }
    default:
      return 0
  }
}
