/*
 * Works out the metered use a leaving tenant still has to pay, and the use already billed for the
 * time after they left. Each utility gets its own meter account over the whole tenancy, which is
 * closed at every change away from the meter and at the final reading. Use beyond the last of
 * these is traced back to its invoice lines and priced there, so that the settlement can take it
 * off those bills.
 */
import { billedPeriods } from '../../billing/invoices/billed-periods'
import type { InvoiceLine } from '../../billing/invoices/invoice-rows'
import type { LocalDb } from '../../db/local-db'
import { type Day, dayBefore } from '../../values/days'
import { roundMoney } from '../../values/rounding'
import { firstOpenMonth, type Stay, type StayTerms } from '../charges/lease-stays'
import { MeterAccount, type MeterHistory, type MeterUse } from '../charges/meter-account'
import { loadMeterHistories } from '../charges/meter-histories'
import { milliText } from '../charges/meter-usage'
import { dayOfYearText } from '../charges/period-range-text'
import type { UseReading } from '../charges/use-readings'
import { meteredUtilities, type Utility, utilities } from '../settings/utility-rules'
import type { SettledCharge } from './settlement'

/**
 * A utility with a warning adds no lines and nothing to notOwed, but the other utility can still
 * add its own.
 */
export interface FinalUsage {
  lines: SettledCharge[]
  warnings: string[]
  /** What bills asked for use after the tenant had left. */
  notOwed: UseAfterLeaving[]
}

export interface UseAfterLeaving {
  invoiceId: string
  utility: Utility
  milli: number
  amountIdr: number
}

/**
 * Use without a price yet; amountsOf looks up the invoice line and turns it into money.
 */
interface TakenUse {
  lineId: string
  utility: Utility
  milli: number
  /** The whole line is for that time, its monthly charge too. */
  isWhole: boolean
}

interface Metering {
  tenancy: readonly Stay[]
  terms: StayTerms
  /** The last one of the tenant. */
  day: Day
}

/**
 * One shared object, also given back by finalUsage for an empty tenancy, so its arrays must not be
 * changed.
 */
export const noUsage: FinalUsage = { lines: [], warnings: [], notOwed: [] }

/** What was used by meter since the last bill that took any, also one that isn't issued yet. */
export function finalUsage(db: LocalDb, metering: Metering): FinalUsage {
  const { tenancy } = metering
  const [first] = tenancy
  if (!first) return noUsage
  const billed = billedPeriods(
    db,
    tenancy.map(({ scheduleId }) => scheduleId),
  )
  const firstOpen = firstOpenMonth(tenancy, billed)
  const held = utilities.map((utility) => {
    const { meter } = meteredUtilities[utility]
    return { unitId: first.unitId, meter, tenancy, firstOpen }
  })
  // The index ties a history to its utility, so held has to keep the order of utilities.
  const usages = loadMeterHistories(db, held, 'ANY').map((history, index) =>
    usageOf(utilities[index]!, history, metering),
  )
  return {
    lines: usages.flatMap(({ lines }) => lines),
    warnings: usages.flatMap(({ warnings }) => warnings),
    notOwed: amountsOf(
      db,
      usages.flatMap(({ taken }) => taken),
    ),
  }
}

/** So that what is left of a line is the price of the use that is left. */
function amountsOf(db: LocalDb, taken: readonly TakenUse[]): UseAfterLeaving[] {
  if (taken.length === 0) return []
  const lines = db.select<InvoiceLine>(
    'SELECT * FROM bill_invoice_lines WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(taken.map(({ lineId }) => lineId))],
  )
  const byId = new Map(lines.map((line) => [line.id, line]))
  return taken.map(({ lineId, utility, milli, isWhole }) => {
    const line = byId.get(lineId)!
    const { qty_milli, unit_price_idr: priceIdr, fixed_idr: fixedIdr } = line
    // A line of 10,000 milli at 2,000 with 5,000 fixed asked for 25,000. With 4,000 milli taken
    // off, 17,000 is left and 8,000 is not owed; a whole line gives back all 25,000.
    const leftIdr = isWhole ? 0 : priceOfUse(qty_milli - milli, { priceIdr, fixedIdr })
    return { invoiceId: line.invoice_id, utility, milli, amountIdr: line.amount_idr - leftIdr }
  })
}

/**
 * The price is for 1,000 milli. The fixed charge is added even when no use is left.
 */
const priceOfUse = (
  milli: number,
  { priceIdr, fixedIdr }: { priceIdr: number; fixedIdr: number },
) => fixedIdr + roundMoney((priceIdr * milli) / 1000)

function usageOf(utility: Utility, history: MeterHistory, { tenancy, terms, day }: Metering) {
  const { mode, label } = meteredUtilities[utility]
  const ruleOn = (on: Day) => terms.ofTenancy(tenancy, on)?.[utility]
  const isMeteredOn = (on: Day) => ruleOn(on)?.mode === mode
  const account = new MeterAccount(history, isMeteredOn)
  // Whoever no longer pays by meter on the last day needs no final reading; the changes before it
  // are still settled.
  const end = isMeteredOn(day) ? account.closing : undefined
  if (isMeteredOn(day) && !end) {
    const text = `Isi angka meteran ${label.toLowerCase()} saat keluar (cek keluar)`
    return { lines: [], warnings: [text], taken: [] }
  }
  const lines: SettledCharge[] = []
  for (const closing of [...account.leavings, ...(end ? [end] : [])]) {
    const use = account.take(closing)
    if (!use) continue
    if (use.milli === undefined) {
      // This also drops the lines gathered so far for the utility, so no part of its use is
      // charged until the reading is put right.
      const text = `Angka meteran ${label.toLowerCase()} saat keluar lebih kecil dari sebelumnya`
      return { lines: [], warnings: [text], taken: [] }
    }
    // A reading at a change is taken on the day the new way begins, so the use before it goes by
    // the rule of the day before: for 1 March, that of 28 February.
    const rule = ruleOn(closing === end ? day : dayBefore(closing.takenOn))
    // Without use there is no line, and so no fixed charge either.
    if (rule && use.milli > 0) lines.push(usageLine(utility, use, use.milli, rule))
  }
  // With neither a final reading nor a change there is no point after which billed use could be
  // given back.
  const last = end ?? account.leavings.at(-1)
  return { lines, warnings: [], taken: last ? takenBeyond(account, utility, last) : [] }
}

const takenBeyond = (account: MeterAccount, utility: Utility, end: UseReading): TakenUse[] =>
  account.takenBeyond(end).map(({ reading: { billed }, milli }) => {
    const { lineId, fromOn, milli: billedMilli } = billed!
    // Both must hold: all the use of the line is taken off, and its time starts no sooner than the
    // last reading. Otherwise the fixed charge stays owed.
    const isWhole = milli === billedMilli && fromOn >= end.takenOn
    return { lineId, utility, milli, isWhole }
  })

function usageLine(
  utility: Utility,
  { opening, closing, billedMilli }: MeterUse,
  milli: number,
  rule: { priceIdr: number; fixedIdr: number },
): SettledCharge {
  const { lineKind: code, label, unit } = meteredUtilities[utility]
  const range = `${milliText(opening.valueMilli)} → ${milliText(closing.valueMilli)}`
  // The range shows the full readings, so the part that bills have asked for already is named
  // beside the use charged here.
  const billed = billedMilli > 0 ? `, ${milliText(billedMilli)} ${unit} sudah ditagih` : ''
  const until =
    closing.context === 'KELUAR' ? 'keluar' : `${dayOfYearText(closing.takenOn)}, ganti cara`
  return {
    code,
    label: `${label} ${range}, ${milliText(milli)} ${unit} (sampai ${until}${billed})`,
    amountIdr: priceOfUse(milli, rule),
  }
}
