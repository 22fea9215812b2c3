import type { LocalDb } from '../../db/local-db'
import { type Day, dayBefore } from '../../values/days'
import { roundMoney } from '../../values/rounding'
import { isBilled } from '../billing/billed-lines'
import type { Stay, StayTerms } from '../billing/lease-stays'
import { meterUsage, milliText } from '../billing/meter-usage'
import { dayOfYearText } from '../billing/period-range-text'
import { type MeterReading, selectMeterReadings } from '../meters/meter-readings'
import { meteredUtilities, type Utility } from '../settings/utility-rules'
import type { SettledCharge } from './settlement'

interface UseReading extends MeterReading {
  leaseId: string | null
  /** A bill, also one that isn't issued yet, takes the use up to it. */
  isBilled: number
}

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

/** What was used by meter since the last bill that took any, over all leases of the tenant. */
export function finalUsage(db: LocalDb, metering: Metering): FinalUsage {
  const [first] = metering.tenancy
  if (!first) return { lines: [], warnings: [] }
  const readings = selectMeterReadings<UseReading>(
    db,
    `kos_meter_readings m WHERE m.unit_id = ? AND m.taken_on >= ? AND m.context IN
       ('MASUK', 'BULANAN', 'GANTI_CARA', 'GANTI_METER_TUTUP', 'GANTI_METER_BUKA', 'KELUAR')
     AND (m.deleted_at IS NULL OR ${billed})`,
    [first.unitId, first.movedInOn],
    `, m.lease_id AS leaseId, ${billed} AS isBilled`,
  )
  const usages = (Object.keys(meteredUtilities) as Utility[]).map((utility) =>
    usageOf(utility, readings, metering),
  )
  return {
    lines: usages.flatMap(({ lines }) => lines),
    warnings: usages.flatMap(({ warnings }) => warnings),
  }
}

const billed = isBilled('m.id', 'ANY')

function usageOf(
  utility: Utility,
  all: readonly UseReading[],
  { tenancy, terms, day }: Metering,
): FinalUsage {
  const { meter, mode, label } = meteredUtilities[utility]
  const ruleOn = (on: Day) =>
    terms.on(tenancy.findLast(({ startOn }) => startOn <= on) ?? tenancy[0]!, on)?.[utility]
  const isMetered = ruleOn(day)?.mode === mode
  const readings = all.filter((reading) => reading.meter === meter)
  const isOwn = ({ leaseId }: UseReading) =>
    !leaseId || tenancy.some((stay) => stay.leaseId === leaseId)
  const end = isMetered
    ? readings.findLast((reading) => reading.context === 'KELUAR' && isOwn(reading))
    : // It left the meter while the tenant lived there.
      readings.findLast(({ context }) => context === 'GANTI_CARA')
  if (!end) {
    const missing = `Isi angka meteran ${label.toLowerCase()} saat keluar (cek keluar)`
    return { lines: [], warnings: isMetered ? [missing] : [] }
  }
  const lines: SettledCharge[] = []
  for (const span of spansUpTo(end, readings)) {
    const closing = span.at(-1)!
    const rule = ruleOn(closing === end && isMetered ? day : dayBefore(closing.takenOn))
    if (rule?.mode !== mode) continue
    const { milli } = meterUsage(span)
    if (milli === undefined) {
      const text = `Angka meteran ${label.toLowerCase()} saat keluar lebih kecil dari sebelumnya`
      return { lines: [], warnings: [text] }
    }
    if (milli > 0) lines.push(usageLine(utility, span, milli, rule))
  }
  return { lines, warnings: [] }
}

/**
 * The readings from the last billed one on, cut where the room changed its way of paying: what was
 * used while it cost nothing is not charged afterwards.
 */
function spansUpTo(end: UseReading, readings: readonly UseReading[]): UseReading[][] {
  const last = readings.indexOf(end)
  // A bill may have taken a value that was read after the tenant left.
  const lastBilled = readings.findLastIndex(({ isBilled }) => isBilled)
  const moveIn = readings.findIndex(({ context }) => context === 'MASUK')
  const start = [lastBilled, moveIn].find((index) => index >= 0) ?? 0
  if (start >= last) return []
  const spans: UseReading[][] = [[readings[start]!]]
  for (const reading of readings.slice(start + 1, last + 1)) {
    const isOutdated = reading.context === 'KELUAR' && reading !== end
    // A monthly value that no bill took says nothing in between, unless the meter went round.
    if (isOutdated || (reading.context === 'BULANAN' && !reading.rollover)) continue
    spans.at(-1)!.push(reading)
    if (reading.context === 'GANTI_CARA' && reading !== end) spans.push([reading])
  }
  return spans
}

function usageLine(
  utility: Utility,
  span: readonly UseReading[],
  milli: number,
  { priceIdr, fixedIdr }: { priceIdr: number; fixedIdr: number },
): SettledCharge {
  const { lineKind: code, label, unit } = meteredUtilities[utility]
  const [opening, closing] = [span[0]!, span.at(-1)!]
  const range = `${milliText(opening.valueMilli)} → ${milliText(closing.valueMilli)}`
  const until =
    closing.context === 'KELUAR' ? 'keluar' : `${dayOfYearText(closing.takenOn)}, ganti cara`
  return {
    code,
    label: `${label} ${range}, ${milliText(milli)} ${unit} (sampai ${until})`,
    amountIdr: fixedIdr + roundMoney((priceIdr * milli) / 1000),
  }
}
