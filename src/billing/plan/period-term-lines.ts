/*
 * Turns the fees, add-ons and reliefs of the terms into the lines of one period's bill. Fees are
 * first sifted by cycle and quantity, and reliefs are then worked out from the fee lines that
 * remain, so a relief without a charged fee adds nothing. A charge from beside the terms takes its
 * own way through `chargeLine`, which adds the amount that its draft lacks.
 */
import { bpsOf, roundMoney } from '../../values/rounding'
import type { Fee, Month, Relief, Terms } from '../terms/terms'
import type { ChargeLineDraft, InvoiceLineDraft } from './rent-plan-types'

interface TermsPeriod {
  period: Month
  firstPeriod: Month
  occupants: number
}

/** Fees, extra equipment and what lightens the fees. */
export function periodTermLines(terms: Terms, period: TermsPeriod): InvoiceLineDraft[] {
  const fees = terms.fees
    .filter((fee) => feeAppliesInPeriod(fee, period))
    .map((fee) => ({ fee, qty: quantityOf(fee, period.occupants) }))
    .filter(({ qty }) => qty > 0)
    .map(({ fee, qty }) => ({
      code: fee.code,
      line: lineOf('FEE', `FEE:${fee.code}`, fee.label, fee.amountIdr, qty),
    }))
  const addons = terms.addons.map(({ code, label, amountIdr }) =>
    lineOf('ADDON', `ADDON:${code}`, label, amountIdr),
  )
  // `find` stops at the first relief with the fee's code. If that one doesn't hold in the period,
  // a later one isn't tried.
  const reliefs = fees.flatMap(({ code, line }) => {
    const relief = terms.relief.find((entry) => entry.code === code)
    return relief && holdsIn(relief, period.period) ? reliefLines(relief, line) : []
  })
  return [...fees.map(({ line }) => line), ...addons, ...reliefs]
}

function quantityOf({ per, qty }: Fee, occupants: number) {
  if (per === 'UNIT') return 1
  return per === 'PERSON' ? occupants : qty
}

export function feeAppliesInPeriod(
  { cycle }: Pick<Fee, 'cycle'>,
  { period, firstPeriod }: Pick<TermsPeriod, 'period' | 'firstPeriod'>,
) {
  if (!cycle) return true
  const { from, months, everyMonths } = cycle
  if (from && period < from) return false
  if (months.length > 0) return months.includes(Number(period.slice(5, 7)))
  // From 2025-01 to 2025-07 the distance is 6, so a fee of every 3 months is due. Earlier months
  // need their own check, since a distance of -3 also leaves no remainder.
  const distance = monthIndex(period) - monthIndex(from ?? firstPeriod)
  return distance >= 0 && distance % everyMonths === 0
}

const monthIndex = (month: Month) => Number(month.slice(0, 4)) * 12 + Number(month.slice(5, 7)) - 1

const holdsIn = ({ from, until }: Relief, period: Month) =>
  !(from && period < from) && !(until && period > until)

/**
 * A positive amount, no higher than the fee. An unknown mode gives 0, for which `reliefLines`
 * makes no line.
 */
export function reliefAmount({ mode, amountIdr, bps }: Relief, feeIdr: number) {
  switch (mode) {
    case 'FREE':
      return feeIdr
    case 'AMOUNT':
      return Math.min(feeIdr, amountIdr)
    case 'PERCENT':
      return bpsOf(feeIdr, Math.min(bps, 10_000))
    default:
      return 0
  }
}

/**
 * The relief is taken from the whole line: two items at 100,000 with `FREE` give -200,000.
 */
function reliefLines(relief: Relief, fee: InvoiceLineDraft): InvoiceLineDraft[] {
  const amount = reliefAmount(relief, fee.amountIdr)
  if (amount <= 0) return []
  const label = `Keringanan ${fee.label.charAt(0).toLowerCase()}${fee.label.slice(1)}`
  const { mode, reasonId } = relief
  return [
    {
      ...lineOf('DISCOUNT', `RELIEF:${relief.code}`, label, -amount),
      detail: { relief: mode, ...(reasonId && { reasonId }) },
    },
  ]
}

const lineOf = (
  kind: string,
  code: string,
  label: string,
  unitPriceIdr: number,
  qty = 1,
): InvoiceLineDraft => ({
  kind,
  code,
  label,
  qtyMilli: qty * 1000,
  unitPriceIdr,
  fixedIdr: 0,
  amountIdr: qty * unitPriceIdr,
  refType: null,
  refId: null,
  detail: null,
})

/**
 * Only the product is rounded: 65,500 thousandths at 1,333 make 87,311.5, so 87,312, and a fixed
 * 10,000 brings it to 97,312.
 */
export const chargeLine = ({ period: _, ...charge }: ChargeLineDraft): InvoiceLineDraft => ({
  ...charge,
  amountIdr: charge.fixedIdr + roundMoney((charge.qtyMilli * charge.unitPriceIdr) / 1000),
})
