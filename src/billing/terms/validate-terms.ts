/*
 * Checks a terms document as it is stored, with its snake_case keys, before it is written. Rent
 * and due rule must be there, while fees and relief may be missing. Each check goes through
 * require, which throws at once, so the order of the checks decides which message is shown.
 */
import { AppError } from '../../values/app-error'
import { isObject, isText, type JsonObject } from '../../values/json'
import type { TermsDocument } from './terms'

/** Refuses terms that no bill could be planned from, with the first thing that is wrong. */
export function validateScheduleTerms({ rent, due, fees, relief }: TermsDocument) {
  require(isObject(rent) && isAmount(rent.monthly_idr), 'Harga sewa tidak valid')
  require(isObject(due) &&
    (due.rule === 'FOLLOW_START' || due.rule === 'FIXED_DAY'), 'Aturan jatuh tempo tidak valid')
  // Written as "not more than 1" so that a missing period_months passes: Number(undefined) is NaN,
  // and NaN > 1 is false. With FIXED_DAY, 1 passes and 3 is refused.
  require(due.rule === 'FOLLOW_START' || !(Number(rent.period_months) > 1), fixedDayNeedsMonths)
  for (const fee of listOf(fees)) if (isObject(fee) && isGiven(fee.cycle)) checkCycle(fee.cycle)
  for (const entry of listOf(relief)) checkRelief(entry)
}

export const fixedDayNeedsMonths =
  'Kontrak lebih dari 1 bulan selalu jatuh tempo ikut tanggal masuk'

function checkCycle(cycle: unknown) {
  require(isObject(cycle), 'Siklus iuran tidak valid')
  const { every_months, months, from } = cycle
  require(!isGiven(every_months) ||
    [1, 2, 3, 4, 6, 12].includes(
      every_months as number,
    ), 'Siklus iuran harus 1, 2, 3, 4, 6, atau 12 bulan')
  require(!isGiven(months) || isMonthList(months), 'Bulan iuran tidak valid')
  require(isMonthOrNone(from), 'Bulan mulai iuran tidak valid')
}

function checkRelief(relief: unknown) {
  require(isObject(relief) && isText(relief.code), 'Keringanan tidak valid')
  const { mode, amount_idr, bps, from, until }: JsonObject = relief
  require(mode === 'FREE' || mode === 'AMOUNT' || mode === 'PERCENT', 'Keringanan tidak valid')
  require(mode !== 'AMOUNT' || isAmount(amount_idr), 'Nominal keringanan tidak valid')
  // 10,000 bps are the whole amount, so relief cannot exceed what it lightens.
  require(mode !== 'PERCENT' || (isAmount(bps) && bps <= 10_000), 'Persen keringanan tidak valid')
  require(isMonthOrNone(from) && isMonthOrNone(until), 'Bulan keringanan tidak valid')
}

/**
 * The asserts return type narrows the value for the lines after the call; without it,
 * rent.period_months or relief.code would not compile.
 */
function require(condition: boolean, message: string): asserts condition {
  if (!condition) throw new AppError('INVALID', message)
}

const isGiven = (value: unknown) => value !== undefined && value !== null
const listOf = (value: unknown) => (Array.isArray(value) ? value : [])
const isAmount = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 0

/**
 * An empty list passes, since every holds for no elements.
 */
const isMonthList = (months: unknown) =>
  Array.isArray(months) &&
  months.every((month) => Number.isInteger(month) && month >= 1 && month <= 12)

const isMonthOrNone = (month: unknown) =>
  !isGiven(month) || (isText(month) && /^\d{4}-(0[1-9]|1[0-2])$/.test(month))
