import { billedPeriods } from '../../billing/invoices/billed-periods'
import type { LocalDb } from '../../db/local-db'
import { type Day, dayBefore } from '../../values/days'
import { roundMoney } from '../../values/rounding'
import { firstOpenMonth, type Stay, type StayTerms } from '../billing/lease-stays'
import { MeterAccount, type MeterHistory, type MeterUse } from '../billing/meter-account'
import { loadMeterHistories } from '../billing/meter-histories'
import { milliText } from '../billing/meter-usage'
import { dayOfYearText } from '../billing/period-range-text'
import { meteredUtilities, type Utility } from '../settings/utility-rules'
import type { SettledCharge } from './settlement'

export interface FinalUsage {
  lines: SettledCharge[]
  warnings: string[]
}

interface Metering {
  tenancy: readonly Stay[]
  terms: StayTerms
  /** The last one of the tenant. */
  day: Day
}

const utilities = Object.keys(meteredUtilities) as Utility[]

/** What was used by meter since the last bill that took any, also one that isn't issued yet. */
export function finalUsage(db: LocalDb, metering: Metering): FinalUsage {
  const { tenancy } = metering
  const [first] = tenancy
  if (!first) return { lines: [], warnings: [] }
  const billed = billedPeriods(
    db,
    tenancy.map(({ scheduleId }) => scheduleId),
  )
  const firstOpen = firstOpenMonth(tenancy, billed)
  const held = utilities.map((utility) => {
    const { meter } = meteredUtilities[utility]
    return { unitId: first.unitId, meter, tenancy, firstOpen }
  })
  const usages = loadMeterHistories(db, held, 'ANY').map((history, index) =>
    usageOf(utilities[index]!, history, metering),
  )
  return {
    lines: usages.flatMap(({ lines }) => lines),
    warnings: usages.flatMap(({ warnings }) => warnings),
  }
}

function usageOf(
  utility: Utility,
  history: MeterHistory,
  { tenancy, terms, day }: Metering,
): FinalUsage {
  const { mode, label } = meteredUtilities[utility]
  const ruleOn = (on: Day) => terms.ofTenancy(tenancy, on)?.[utility]
  const isMeteredOn = (on: Day) => ruleOn(on)?.mode === mode
  const account = new MeterAccount(history, isMeteredOn)
  const end = isMeteredOn(day) ? account.closing : undefined
  if (isMeteredOn(day) && !end) {
    return {
      lines: [],
      warnings: [`Isi angka meteran ${label.toLowerCase()} saat keluar (cek keluar)`],
    }
  }
  const lines: SettledCharge[] = []
  for (const closing of [...account.leavings, ...(end ? [end] : [])]) {
    const use = account.take(closing)
    if (!use) continue
    if (use.milli === undefined) {
      const text = `Angka meteran ${label.toLowerCase()} saat keluar lebih kecil dari sebelumnya`
      return { lines: [], warnings: [text] }
    }
    const rule = ruleOn(closing === end ? day : dayBefore(closing.takenOn))
    if (rule && use.milli > 0) lines.push(usageLine(utility, use, use.milli, rule))
  }
  return { lines, warnings: [] }
}

function usageLine(
  utility: Utility,
  { opening, closing }: MeterUse,
  milli: number,
  { priceIdr, fixedIdr }: { priceIdr: number; fixedIdr: number },
): SettledCharge {
  const { lineKind: code, label, unit } = meteredUtilities[utility]
  const range = `${milliText(opening.valueMilli)} → ${milliText(closing.valueMilli)}`
  const until =
    closing.context === 'KELUAR' ? 'keluar' : `${dayOfYearText(closing.takenOn)}, ganti cara`
  return {
    code,
    label: `${label} ${range}, ${milliText(milli)} ${unit} (sampai ${until})`,
    amountIdr: fixedIdr + roundMoney((priceIdr * milli) / 1000),
  }
}
