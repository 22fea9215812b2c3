import type { BillInvoice, InvoiceLine } from '../../billing/invoices/invoice-rows'
import { endsByDays, rentLines, shareOfMonth } from '../../billing/plan/rent-lines'
import { walkPeriods } from '../../billing/plan/rent-plan'
import type { Terms } from '../../billing/terms/terms'
import { addDays, type Day, dayBefore, daysBetween } from '../../values/days'
import { readJsonObject } from '../../values/json'
import { AFTER_LEAVING, owedWithoutRent } from '../billing/bills-after-leaving'
import type { Stay, StayTerms } from '../charges/lease-stays'
import { milliText } from '../charges/meter-usage'
import { dayOfYearText } from '../charges/period-range-text'
import { meteredUtilities } from '../settings/utility-rules'
import type { UseAfterLeaving } from './final-usage'

/** What a bill asked for the time after the last day. */
export interface NotOwed {
  /** Of the line that takes it off the bill. */
  code: string
  what: 'sewa' | 'listrik' | 'air'
  /** "20 kWh"; null: it was not used by meter. */
  usage: string | null
  amountIdr: number
}

/** "sewa, listrik dan air sesudah 28 Feb" */
export function afterLeavingText(notOwed: readonly Pick<NotOwed, 'what'>[], lastDay: Day) {
  const things = [...new Set(notOwed.map(({ what }) => what))].join(', ')
  return `${things.replace(/, (?=\w+$)/, ' dan ')} sesudah ${dayOfYearText(lastDay)}`
}

/** All that a bill asks of somebody who never lived there. */
export function wholeBill(lines: readonly InvoiceLine[]): NotOwed[] {
  const amountIdr = lines.reduce(
    (sum, { kind, amount_idr }) => sum + (kind === 'LATE_FEE' ? 0 : amount_idr),
    0,
  )
  return amountIdr > 0 ? [{ code: AFTER_LEAVING, what: 'sewa', usage: null, amountIdr }] : []
}

/** Rent and monthly fees first, then what the bill has of the use of others. */
export function notOwedOf(
  invoice: Pick<BillInvoice, 'period_from' | 'period_to'>,
  lines: readonly InvoiceLine[],
  uses: readonly UseAfterLeaving[],
  leaving: { stay: Stay; terms: StayTerms; lastDay: Day } | undefined,
): NotOwed[] {
  const used = uses.map(({ utility, milli, amountIdr }): NotOwed => {
    const { lineKind, unit } = meteredUtilities[utility]
    const what = utility === 'water' ? 'air' : 'listrik'
    const code = `${AFTER_LEAVING}:${lineKind}`
    return { code, what, usage: `${milliText(milli)} ${unit}`, amountIdr }
  })
  const usedIdr = used.reduce((sum, { amountIdr }) => sum + amountIdr, 0)
  const rentIdr = leaving ? chargedAfterLeaving(invoice, lines, usedIdr, leaving) : 0
  const rent = { code: AFTER_LEAVING, what: 'sewa', usage: null, amountIdr: rentIdr } as const
  return [rent, ...used].filter(({ amountIdr }) => amountIdr > 0)
}

/**
 * What a bill asks for time in which the tenant no longer lives there: it went out before they said
 * when they leave, or a whole month was due in which the lease ends. What they used, and what was
 * done for them, belongs to the time before and stays owed.
 */
function chargedAfterLeaving(
  invoice: Pick<BillInvoice, 'period_from' | 'period_to'>,
  lines: readonly InvoiceLine[],
  /** By others, on the same bill. */
  usedAfterIdr: number,
  { stay, terms, lastDay }: { stay: Stay; terms: StayTerms; lastDay: Day },
) {
  const sum = (some: readonly InvoiceLine[]) =>
    some.reduce((total, { amount_idr }) => total + amount_idr, 0)
  if (invoice.period_from > lastDay) {
    const asked = lines.filter(({ kind }) => kind !== 'LATE_FEE')
    const others = asked.filter((line) => !isForItsPeriod(line))
    const owed = owedWithoutRent(others, usedAfterIdr)
    return Math.max(0, sum(asked) - usedAfterIdr - owed)
  }
  const rentIdr = sum(lines.filter(({ code }) => code === 'RENT' || code === AFTER_LEAVING))
  const rent = terms.on(stay, invoice.period_from)?.rent
  return rent ? Math.min(rentIdr, rentAfter(invoice, rent, stay, terms, lastDay)) : 0
}

/** Rent and what is paid by the month, as the terms have it. */
const isForItsPeriod = ({ kind, code, source, ref_id, detail_json }: InvoiceLine) =>
  code === AFTER_LEAVING ||
  (source === 'AUTO' &&
    !ref_id &&
    (['RENT', 'FEE', 'ADDON', 'DISCOUNT'].includes(kind) ||
      readJsonObject(detail_json, 'bill_invoice_lines.detail_json').fixed === true))

function rentAfter(
  { period_from, period_to }: Pick<BillInvoice, 'period_from' | 'period_to'>,
  rent: Terms['rent'],
  stay: Stay,
  terms: StayTerms,
  lastDay: Day,
) {
  const first = terms.on(stay, stay.startOn)
  if (!first || first.missing) return 0
  const months = first.rent.periodMonths
  const endless = { startOn: stay.startOn, endOn: null, moveOutOn: null }
  const periods = walkPeriods(endless, first, addDays(period_from, 31 * months))
  const index = periods.findIndex(({ from }) => from === period_from)
  const window = periods[index]
  const last = periods[index + months - 1]
  if (!window || !last) return 0
  if (endsByDays(window, rent)) {
    const rentTo = (to: Day) =>
      rentLines(rent, { ...window, to }).reduce((total, { amountIdr }) => total + amountIdr, 0)
    return lastDay < period_to ? rentTo(period_to) - rentTo(lastDay) : 0
  }
  // Whoever goes earlier pays to the end of their lease, and nobody beyond it.
  const end = stay.endOn && stay.endOn > lastDay ? stay.endOn : lastDay
  const paidTo = dayBefore(last.bound.next)
  if (!stay.endOn || end >= paidTo) return 0
  const monthlyIdr = months > 1 ? (rent.periodPriceIdr ?? 0) / months : rent.monthlyIdr
  return shareOfMonth(monthlyIdr, last.bound.from, daysBetween(end, paidTo))
}
