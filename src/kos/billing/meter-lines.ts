import type { ChargeLineDraft, PeriodWindow } from '../../billing/plan/rent-plan-types'
import type { Month, Terms } from '../../billing/terms/terms'
import { type Day, dayBefore, monthAfter } from '../../values/days'
import type { JsonObject } from '../../values/json'
import type { MeterReading } from '../meters/meter-readings'
import { meteredUtilities, type Utility } from '../settings/utility-rules'
import { meterUsage, milliText } from './meter-usage'
import { dayOfYearText } from './period-range-text'

export interface BillableReading extends MeterReading {
  /** A bill that can't change any more charges the use up to it. */
  isBilled: boolean
  /** Replaced since; it still counts as the end of what it billed. */
  isDeleted: boolean
}

export interface MeteredStay {
  /** The periods of the lease, in time order. */
  windows: readonly PeriodWindow[]
  isIssued: (period: Month) => boolean
  /** The periods of the lease that this one renews: the use runs on from it. */
  previous: readonly PeriodWindow[]
  /** Whether the bill for which a reading was taken can't change any more, also of an earlier lease. */
  isFixed: (period: Month) => boolean
  /** The first month of the tenant, from before any renewal: only its rent is billed. */
  firstPeriod: Month
  /** When the first renewal began. */
  renewedOn: Day | undefined
  termsOn: (day: Day) => Terms | undefined
  occupantsOn: (day: Day) => number
  /** Of the room since the tenant came, in the order in which they were taken. */
  readings: readonly BillableReading[]
}

/**
 * The first month that bills what was used before it, given those in which the lease begins and in which
 * the one that it renews had its last bill. The first month of a tenant has nothing before it. A renewed
 * lease that begins in the month of the old one's last bill has no reading of its own for that month: its
 * next bill takes all.
 */
export function firstMeteredMonth(begins: Month, lastBefore: Month | undefined): Month {
  const next = monthAfter(lastBefore ?? begins)
  return next > begins ? next : begins
}

function meteredPeriods({ windows, previous }: MeteredStay): PeriodWindow[] {
  const [first] = windows
  if (!first) return []
  const from = firstMeteredMonth(first.period, previous.at(-1)?.period)
  return windows.filter(({ period }) => period >= from)
}

const utilities = Object.keys(meteredUtilities) as Utility[]

/** Electricity and water on the bills that can still change. */
export function meterLines(stay: MeteredStay): ChargeLineDraft[] {
  const meters = utilities.map((utility) => new UtilityMeter(stay, utility))
  return stay.windows
    .filter(({ period }) => !stay.isIssued(period))
    .flatMap((window) => [
      ...meters.flatMap((meter) => meter.linesOf(window)),
      ...fixedWaterLines(stay, window),
    ])
}

const billingContexts = new Set([
  'MASUK',
  'BULANAN',
  'GANTI_CARA',
  'GANTI_METER_TUTUP',
  'GANTI_METER_BUKA',
  'KELUAR',
])

const waitingTexts = {
  MISSING: 'menunggu angka meteran',
  CONFLICT: '2 angka meteran berbeda',
  SMALLER: 'angka lebih kecil, cek lagi',
}

type MeterProblem = keyof typeof waitingTexts

interface MonthlyUse {
  problem?: MeterProblem
  /** That are in conflict. */
  values?: number[]
  /** None: there is nothing yet to count from. */
  opening?: BillableReading
  closing?: BillableReading
}

export const isWaitingLine = ({ detail }: { detail: JsonObject | null }) => detail?.waiting === true

/** One meter of a room over the time of a tenant. */
class UtilityMeter {
  readonly #stay: MeteredStay
  readonly #utility: Utility
  readonly #metered: (typeof meteredUtilities)[Utility]
  readonly #periods: PeriodWindow[]
  readonly #readings: BillableReading[]
  readonly #openings: ReadonlySet<BillableReading>
  readonly #uses = new Map<Month, MonthlyUse>()

  constructor(stay: MeteredStay, utility: Utility) {
    this.#stay = stay
    this.#utility = utility
    this.#metered = meteredUtilities[utility]
    this.#periods = meteredPeriods(stay)
    this.#readings = stay.readings.filter(
      ({ meter, context }) => meter === this.#metered.meter && billingContexts.has(context),
    )
    this.#openings = openingReadings(stay, this.#readings, (period) => this.#willBill(period))
  }

  linesOf({ period }: PeriodWindow): ChargeLineDraft[] {
    const index = this.#periods.findIndex((window) => window.period === period)
    const window = this.#periods[index]
    if (!window) return []
    const line = this.#monthlyLine(window)
    const spike = line?.refId && spikeX10(line.qtyMilli, this.#usagesBefore(index))
    if (line && spike) line.detail = { ...line.detail, spikeX10: spike }
    return [...this.#closingLines(window), ...(line ? [line] : [])]
  }

  #rule(day: Day) {
    return this.#stay.termsOn(day)?.[this.#utility]
  }

  #isMeteredOn(day: Day) {
    return this.#rule(day)?.mode === this.#metered.mode
  }

  /**
   * Whether the use up to a reading for that month comes on a bill that can still change. It doesn't when
   * the room came to the meter only after the month had begun.
   */
  #willBill(period: Month | null) {
    const { previous, windows, isFixed } = this.#stay
    const window = [...previous, ...windows].find((other) => other.period === period)
    return window !== undefined && !isFixed(window.period) && this.#isMeteredOn(window.from)
  }

  /** undefined: the period isn't metered, or there is nothing yet to count from. */
  #monthlyLine(window: PeriodWindow): ChargeLineDraft | undefined {
    if (!this.#isMeteredOn(window.from)) return undefined
    const { closing, opening, problem, values } = this.#consumptionFor(window.period)
    if (problem) return this.#waitingLine(window, problem, values)
    return closing && opening && this.#usageLine(opening, closing, window)
  }

  /** What the readings for a month say. After one that is in doubt the next one says nothing either. */
  #consumptionFor(period: Month): MonthlyUse {
    let use = this.#uses.get(period)
    if (!use) {
      use = this.#readUse(period)
      this.#uses.set(period, use)
    }
    return use
  }

  #readUse(period: Month): MonthlyUse {
    const monthly = this.#readings.filter(
      (reading) => isMonthlyOf(reading, period) && !reading.isDeleted,
    )
    const closing = monthly.at(-1)
    if (!closing) return { problem: 'MISSING' }
    const values = [...new Set(monthly.map(({ valueMilli }) => valueMilli))].sort((a, b) => a - b)
    if (values.length > 1) return { problem: 'CONFLICT', values }
    const opening = this.#openingBefore(closing, period)
    if (!opening) return {}
    const doubt = this.#doubtOf(opening)
    if (doubt) return { problem: doubt }
    return meterUsage(this.#span(opening, closing, period)).milli === undefined
      ? { problem: 'SMALLER' }
      : { opening, closing }
  }

  /**
   * What was used up to a day on which the room left the meter for another way of paying: on the first
   * bill from that day on that can still change.
   */
  #closingLines(window: PeriodWindow): ChargeLineDraft[] {
    const { previous, isFixed, isIssued } = this.#stay
    const isFirstFrom = (day: Day) =>
      !previous.some(({ from, period }) => from >= day && !isFixed(period)) &&
      this.#periods.find(({ from, period }) => from >= day && !isIssued(period)) === window
    return this.#readings
      .filter(
        ({ context, takenOn, isBilled }) =>
          context === 'GANTI_CARA' &&
          !isBilled &&
          isFirstFrom(takenOn) &&
          !this.#isMeteredOn(takenOn) &&
          this.#isMeteredOn(dayBefore(takenOn)),
      )
      .flatMap((closing) => this.#closingLine(closing, window) ?? [])
  }

  #closingLine(closing: BillableReading, window: PeriodWindow): ChargeLineDraft | undefined {
    // A monthly value of the same bill counts only where the bill takes the use before it as well.
    const notFrom = this.#isMeteredOn(window.from) ? undefined : window.period
    const opening = this.#openingBefore(closing, notFrom)
    const doubt = opening && this.#doubtOf(opening)
    if (doubt) return this.#waitingLine(window, doubt)
    const line = opening && this.#usageLine(opening, closing, window)
    if (!line) return undefined
    const label = `${line.label}, sampai ${dayOfYearText(closing.takenOn)} (ganti cara)`
    return { ...line, label, detail: { ...line.detail, closing: true } }
  }

  /** Why the use up to a reading that opens the next one isn't known. */
  #doubtOf({ context, isBilled, period }: BillableReading) {
    return context === 'BULANAN' && !isBilled
      ? this.#consumptionFor(period ?? '').problem
      : undefined
  }

  #openingBefore(closing: BillableReading, notFrom: Month | undefined) {
    return this.#readings
      .slice(0, this.#readings.indexOf(closing))
      .findLast((reading) => this.#openings.has(reading) && !isMonthlyOf(reading, notFrom))
  }

  /** undefined: the value fell. */
  #usageLine(
    opening: BillableReading,
    closing: BillableReading,
    window: PeriodWindow,
  ): ChargeLineDraft | undefined {
    const { meter, lineKind, label, unit } = this.#metered
    const { milli, replaced, rollover } = meterUsage(this.#span(opening, closing, window.period))
    if (milli === undefined) return undefined
    const [fromMilli, toMilli] = [opening.valueMilli, closing.valueMilli]
    const rule = this.#rule(this.#isMeteredOn(opening.takenOn) ? opening.takenOn : window.from)
    const remarks = `${replaced ? ' (meteran diganti)' : ''}${rollover ? ' (berputar dari nol)' : ''}`
    return {
      period: window.period,
      kind: lineKind,
      code: lineKind,
      label: `${label} ${milliText(fromMilli)} → ${milliText(toMilli)}, ${milliText(milli)} ${unit}${remarks}`,
      qtyMilli: milli,
      unitPriceIdr: rule?.priceIdr ?? 0,
      fixedIdr: rule?.fixedIdr ?? 0,
      refType: 'kos_meter_reading',
      refId: closing.id,
      detail: {
        meter,
        fromMilli,
        toMilli,
        fromOn: opening.takenOn,
        toOn: closing.takenOn,
        readingId: closing.id,
        ...(replaced && { replaced }),
        ...(rollover && { rollover }),
      },
    }
  }

  /** A monthly value that no bill begins from says nothing in between, unless the meter went round. */
  #span(opening: BillableReading, closing: BillableReading, period: Month) {
    const readings = this.#readings
    const between = readings
      .slice(readings.indexOf(opening) + 1, readings.indexOf(closing))
      .filter(
        (reading) =>
          !reading.isDeleted &&
          !isMonthlyOf(reading, period) &&
          (reading.context !== 'BULANAN' || this.#openings.has(reading) || reading.rollover),
      )
    return [opening, ...between, closing]
  }

  /** Holds the bill up until the reading is there or was put right. */
  #waitingLine(
    { period, from }: PeriodWindow,
    reason: MeterProblem,
    values?: number[],
  ): ChargeLineDraft {
    const { meter, lineKind, label } = this.#metered
    return {
      period,
      kind: lineKind,
      code: lineKind,
      label: `${label} (${waitingTexts[reason]})`,
      qtyMilli: 0,
      unitPriceIdr: this.#rule(from)?.priceIdr ?? 0,
      fixedIdr: 0,
      refType: null,
      refId: null,
      detail: { meter, waiting: true, reason, ...(values && { values }) },
    }
  }

  /** The last three, the latest first. */
  #usagesBefore(index: number) {
    const usages: number[] = []
    for (let before = index - 1; before >= 0 && usages.length < 3; before--) {
      const line = this.#monthlyLine(this.#periods[before]!)
      if (line?.refId) usages.push(line.qtyMilli)
    }
    return usages
  }
}

const isMonthlyOf = ({ context, period }: MeterReading, wanted: Month | undefined) =>
  context === 'BULANAN' && period === wanted

/** How many times the usual use this is, times ten; undefined up to twice or without three months. */
export function spikeX10(usage: number, before: readonly number[]): number | undefined {
  const sum = before.reduce((total, value) => total + value, 0)
  if (before.length < 3 || sum <= 0 || 3 * usage <= 2 * sum) return undefined
  return Math.floor((sum + 60 * usage) / (2 * sum))
}

/**
 * The readings from which use may be counted. A monthly one counts for the next bill once a bill took
 * the use before it: one that came from another phone after the bill was issued would make that use
 * free, unless nothing was there to count from. Where a room left the meter and came back to it, the
 * value of its return is the later one.
 */
function openingReadings(
  { firstPeriod, renewedOn }: MeteredStay,
  readings: readonly BillableReading[],
  willBill: (period: Month | null) => boolean,
): ReadonlySet<BillableReading> {
  const openings = new Set<BillableReading>()
  const opens = ({ context, takenOn, period, isBilled }: BillableReading) => {
    const isFirst = openings.size === 0
    switch (context) {
      case 'MASUK':
        return isFirst || !renewedOn || takenOn < renewedOn
      case 'GANTI_CARA':
        return true
      case 'BULANAN':
        return period !== firstPeriod && (isBilled || isFirst || willBill(period))
      default:
        return false
    }
  }
  for (const reading of readings) if (opens(reading)) openings.add(reading)
  return openings
}

function fixedWaterLines(
  { termsOn, occupantsOn }: MeteredStay,
  { period, from }: PeriodWindow,
): ChargeLineDraft[] {
  const water = termsOn(from)?.water
  if (water?.mode !== 'TETAP') return []
  const persons = water.per === 'PERSON' ? occupantsOn(from) : 1
  if (persons <= 0) return []
  return [
    {
      period,
      kind: 'WATER',
      code: 'WATER',
      label: `Air (biaya tetap)${persons > 1 ? ` × ${persons} orang` : ''}`,
      qtyMilli: persons * 1000,
      unitPriceIdr: water.amountIdr,
      fixedIdr: 0,
      refType: null,
      refId: null,
      detail: { meter: 'AIR', fixed: true },
    },
  ]
}
