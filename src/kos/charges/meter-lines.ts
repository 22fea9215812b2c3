import type { ChargeLineDraft, PeriodWindow } from '../../billing/plan/rent-plan-types'
import type { Month, Terms } from '../../billing/terms/terms'
import { type Day, monthAfter } from '../../values/days'
import { meteredUtilities, type Utility } from '../settings/utility-rules'
import { MeterAccount, type MeterHistory, type MeterUse } from './meter-account'
import { milliText } from './meter-usage'
import { dayOfYearText } from './period-range-text'
import { inOrder, type UseReading } from './use-readings'

export interface MeteredBill extends PeriodWindow {
  /** Of the lease whose bills are planned, and not of one that it renews. */
  isOwn: boolean
  /** The first one of a tenant has no use before it. */
  takesUse: boolean
}

export interface MeteredStay {
  /** All bills of the tenant that can still change, in time order. */
  bills: readonly MeteredBill[]
  /** The tenant has given notice: after the closing value no bill waits for another one. */
  isLeaving: boolean
  termsOn: (day: Day) => Terms | undefined
  occupantsOn: (day: Day) => number
  meters: Record<Utility, MeterHistory>
  /** What the last bills of the lease charged, the oldest first. */
  usages: Record<Utility, readonly number[]>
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

/** Electricity and water on the bills that can still change. */
export function meterLines(stay: MeteredStay): ChargeLineDraft[] {
  const metered = [utilityLines(stay, 'electricity'), utilityLines(stay, 'water')]
  return stay.bills
    .filter(({ isOwn }) => isOwn)
    .flatMap((bill) => [
      ...metered.flatMap((lines) => lines.get(bill) ?? []),
      ...fixedWaterLines(stay, bill),
    ])
}

const waitingTexts = {
  MISSING: 'menunggu angka meteran',
  CONFLICT: '2 angka meteran berbeda',
  SMALLER: 'angka lebih kecil, cek lagi',
}

type MeterProblem = keyof typeof waitingTexts

interface BillValue {
  bill: MeteredBill
  /** Up to which the bill takes the use. */
  value: UseReading
  /** Different ones, of which somebody has to choose. */
  conflict?: number[]
}

/**
 * What each bill has for one meter. Bills and readings come in any order: first each bill gets its value,
 * then the use is cut between them.
 */
function utilityLines(stay: MeteredStay, utility: Utility) {
  const { bills, termsOn, isLeaving } = stay
  const { mode } = meteredUtilities[utility]
  const isMeteredOn = (day: Day) => termsOn(day)?.[utility].mode === mode
  const account = new MeterAccount(stay.meters[utility], isMeteredOn)
  const closing = isLeaving ? account.closing : undefined
  const lines = new Map<MeteredBill, ChargeLineDraft[]>()
  const put = (bill: MeteredBill, line: ChargeLineDraft) =>
    lines.set(bill, [...(lines.get(bill) ?? []), line])
  const wait = (bill: MeteredBill, problem: MeterProblem, values?: number[]) => {
    // After the closing value the settlement counts from the last one that is sure.
    if (!closing) put(bill, waitingLine(utility, bill, problem, termsOn(bill.from), values))
  }

  const found: BillValue[] = []
  const { leavings } = account
  const untaken = leavings.filter((value) => !account.isTaken(value))
  for (const bill of bills) {
    if (!bill.takesUse || !isMeteredOn(bill.from)) continue
    // What was read after the closing value is no longer the tenant's.
    const monthly = account
      .monthly(bill.period)
      .filter((reading) => !closing || inOrder(reading, closing) < 0)
    // A bill for which nobody read the meter ends with the value with which the tenant left it.
    const end = leavings.find(({ takenOn }) => takenOn > bill.from) ?? closing
    const value = monthly.at(-1) ?? end
    if (!value) wait(bill, 'MISSING')
    else {
      const values = [...new Set(monthly.map(({ valueMilli }) => valueMilli))]
      found.push({
        bill,
        value,
        ...(values.length > 1 && { conflict: values.sort((a, b) => a - b) }),
      })
    }
  }
  // The first bill that counts up to there or on from there takes it: it may go out before all others.
  const isAfter = (bill: MeteredBill, value: UseReading) =>
    bill.from >= value.takenOn ||
    found.some((other) => other.bill === bill && inOrder(other.value, value) >= 0)
  for (const value of untaken) {
    const bill = bills.find((bill) => bill.takesUse && isAfter(bill, value))
    const isThere = found.some((other) => other.bill === bill && other.value === value)
    if (bill && !isThere) found.unshift({ bill, value })
  }

  const usages = [...stay.usages[utility]]
  let doubt: MeterProblem | undefined
  // In the order of the bills: once one is out, all use up to its value counts as billed.
  const placeOf = ({ bill }: BillValue) => bills.indexOf(bill)
  found.sort((a, b) => placeOf(a) - placeOf(b) || inOrder(a.value, b.value))
  for (const { bill, value, conflict } of found) {
    const use = conflict || doubt ? undefined : account.take(value)
    if (conflict) doubt = 'CONFLICT'
    else if (use && use.milli === undefined) doubt = 'SMALLER'
    if (doubt) wait(bill, doubt, conflict)
    const line = use && lineOfUse(utility, bill, use, termsOn)
    if (!line) continue
    if (bill.isOwn && line.refId && !line.detail?.closing) {
      const spike = spikeX10(line.qtyMilli, usages.slice(-3))
      if (spike) line.detail = { ...line.detail, spikeX10: spike }
      usages.push(line.qtyMilli)
    }
    put(bill, line)
  }
  return lines
}

/** undefined: the value fell. */
function lineOfUse(
  utility: Utility,
  { period, from }: MeteredBill,
  { opening, closing, milli, billedMilli, replaced, rollover, isTaken }: MeterUse,
  termsOn: MeteredStay['termsOn'],
): ChargeLineDraft | undefined {
  if (milli === undefined) return undefined
  const { meter, mode, lineKind, label, unit } = meteredUtilities[utility]
  const [fromMilli, toMilli] = [opening.valueMilli, closing.valueMilli]
  const atOpening = termsOn(opening.takenOn)?.[utility]
  const rule = atOpening?.mode === mode ? atOpening : termsOn(from)?.[utility]
  const isLeaving = closing.context === 'GANTI_CARA'
  const remarks = [
    billedMilli > 0 && ` (${milliText(billedMilli)} ${unit} sudah ditagih)`,
    replaced && ' (meteran diganti)',
    rollover && ' (berputar dari nol)',
    isLeaving && `, sampai ${dayOfYearText(closing.takenOn)} (ganti cara)`,
  ]
  return {
    period,
    kind: lineKind,
    code: lineKind,
    label: [
      `${label} ${milliText(fromMilli)} → ${milliText(toMilli)}, ${milliText(milli)} ${unit}`,
      ...remarks.filter(Boolean),
    ].join(''),
    qtyMilli: milli,
    unitPriceIdr: rule?.priceIdr ?? 0,
    fixedIdr: rule?.fixedIdr ?? 0,
    // A value stands on one line only, also where it ends several bills.
    refType: isTaken ? null : 'kos_meter_reading',
    refId: isTaken ? null : closing.id,
    detail: {
      meter,
      fromMilli,
      toMilli,
      fromOn: opening.takenOn,
      toOn: closing.takenOn,
      readingId: closing.id,
      ...(replaced && { replaced }),
      ...(rollover && { rollover }),
      ...(isLeaving && { closing: true }),
    },
  }
}

/** Holds the bill up until the reading is there or was put right. */
function waitingLine(
  utility: Utility,
  { period }: MeteredBill,
  reason: MeterProblem,
  terms: Terms | undefined,
  values?: number[],
): ChargeLineDraft {
  const { meter, lineKind, label } = meteredUtilities[utility]
  return {
    period,
    kind: lineKind,
    code: lineKind,
    label: `${label} (${waitingTexts[reason]})`,
    qtyMilli: 0,
    unitPriceIdr: terms?.[utility].priceIdr ?? 0,
    fixedIdr: 0,
    refType: null,
    refId: null,
    detail: { meter, waiting: true, reason, ...(values && { values }) },
  }
}

/** How many times the usual use this is, times ten; undefined up to twice or without three months. */
export function spikeX10(usage: number, before: readonly number[]): number | undefined {
  const sum = before.reduce((total, value) => total + value, 0)
  if (before.length < 3 || sum <= 0 || 3 * usage <= 2 * sum) return undefined
  return Math.floor((sum + 60 * usage) / (2 * sum))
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
