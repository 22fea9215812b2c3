import { rupiahText } from '../../values/money'
import {
  type DeductionCheck,
  type DeductionProblem,
  deductionProblem,
  MIN_REASON,
} from '../inspections/deductions'
import { type HeldMoney, potsForDamage, sumOf, takeFrom } from './held-pots'
import type { DepositForfeitChoice, MoveOutManualLine } from './move-out-choices'

export interface MoveOutLine {
  /** CREDIT is given back to the tenant; all others are taken from what is held. */
  kind: 'BILL' | 'USAGE' | 'DAMAGE' | 'OTHER' | 'FORFEIT' | 'CREDIT' | 'SPENT'
  code: string
  label: string
  /** At least 1. */
  amount: number
}

/** What can't be charged as it stands, by the code of its line. */
export interface SettlementProblem {
  code: string
  problem: DeductionProblem
}

/** What is charged, or for CREDIT given back, without anybody having a say in it. */
export interface SettledCharge {
  code: string
  label: string
  amountIdr: number
}

export interface SettlementInput {
  bills: readonly SettledCharge[]
  usage: readonly SettledCharge[]
  /** Part of the held money already. */
  credits: readonly SettledCharge[]
  held: HeldMoney
  /** What the tenant has already paid sales with; not in the held money any more. */
  spentIdr: number
  checks: readonly DeductionCheck[]
  electricityMode: string
  manual: readonly MoveOutManualLine[]
  forfeit: DepositForfeitChoice
  tenantName: string
}

export type MoveOutTotals = ReturnType<typeof settle>

/** Held money pays bills first, then the last use, then damage; the rest is forfeited or given back. */
export function settle(input: SettlementInput) {
  const held = { ...input.held }
  const { spentIdr } = input
  const bills = input.bills.map((bill) => line('BILL', bill))
  const usage = input.usage.map((charge) => line('USAGE', charge))
  const deductions = deductionLines(input)
  const pay = (lines: readonly MoveOutLine[], pots?: typeof potsForDamage) => {
    const totalIdr = lines.reduce((sum, { amount }) => sum + amount, 0)
    return { totalIdr, unpaidIdr: totalIdr - sumOf(takeFrom(held, totalIdr, pots)) }
  }
  const paid = {
    bills: pay(bills),
    usage: pay(usage),
    deductions: pay(deductions.lines, potsForDamage),
  }
  const forfeit = forfeited(input.forfeit, held.depositIdr)
  const totals = {
    lines: [
      ...input.credits.map((credit) => line('CREDIT', credit)),
      ...(spentIdr > 0 ? [line('SPENT', { ...spentLine, amountIdr: spentIdr })] : []),
      ...bills,
      ...usage,
      ...deductions.lines,
      ...forfeit.lines,
    ],
    rejected: [...deductions.rejected, ...forfeit.rejected],
    /** Without the credits, which are lines of their own. */
    heldIdr: input.credits.reduce(
      (sum, { amountIdr }) => sum - amountIdr,
      sumOf(input.held) + spentIdr,
    ),
    deductionsIdr: paid.deductions.totalIdr,
    forfeitIdr: forfeit.amountIdr,
    /** Only the deposit can be forfeited. */
    refundIdr: sumOf(held) - forfeit.amountIdr,
    /** What the held money doesn't cover. */
    leftIdr: paid.bills.unpaidIdr + paid.usage.unpaidIdr + paid.deductions.unpaidIdr,
    /** Of the last use and the deductions: their sale leaves it owed. */
    chargesLeftIdr: paid.usage.unpaidIdr + paid.deductions.unpaidIdr,
  }
  const coveredIdr =
    paid.bills.totalIdr - paid.bills.unpaidIdr + paid.usage.totalIdr - paid.usage.unpaidIdr
  const { names } = deductions
  return { ...totals, sentence: sentenceOf(input.tenantName, totals, coveredIdr, names) }
}

const line = (
  kind: MoveOutLine['kind'],
  { code, label, amountIdr: amount }: SettledCharge,
): MoveOutLine => ({ kind, code, label, amount })

const spentLine = { code: 'spent', label: 'Sudah dipakai untuk belanja' }

const conditionTexts: Record<string, string> = { RUSAK_BARU: 'rusak baru', HILANG: 'hilang' }

function deductionLines({ checks, electricityMode, manual }: SettlementInput) {
  const lines: MoveOutLine[] = []
  /** As the summary mentions them. */
  const names: string[] = []
  const rejected: SettlementProblem[] = []
  const add = (
    kind: 'DAMAGE' | 'OTHER',
    { name, ...charge }: SettledCharge & { name: string },
    problem: DeductionProblem | false | undefined,
  ) => {
    if (problem) return rejected.push({ code: charge.code, problem })
    lines.push(line(kind, charge))
    names.push(labelInSentence(name))
  }
  for (const check of checks) {
    const { code, label: name, amountIdr } = check
    if (amountIdr === 0) continue
    const label = `${name} ${conditionTexts[check.conditionNow ?? '']}`
    add('DAMAGE', { code, label, name, amountIdr }, deductionProblem(check, electricityMode))
  }
  for (const [index, { label, amount: amountIdr, reason }] of manual.entries()) {
    const isAmount = Number.isSafeInteger(amountIdr) && amountIdr > 0
    const problem = isAmount ? !isReason(reason) && 'NO_REASON' : 'NEGATIVE'
    add('OTHER', { code: `manual:${index + 1}`, label, name: label, amountIdr }, problem)
  }
  return { lines, names, rejected }
}

const isReason = (typed: string | null) => (typed ?? '').trim().length >= MIN_REASON

function forfeited({ mode, amount, reason }: DepositForfeitChoice, depositIdr: number) {
  const wanted = { NONE: 0, ALL: depositIdr, AMOUNT: Math.min(Math.max(0, amount), depositIdr) }
  const amountIdr = wanted[mode]
  const nothing = { amountIdr: 0, lines: [], rejected: [] }
  if (amountIdr < 1) return nothing
  if (!isReason(reason)) {
    const problem: SettlementProblem = { code: 'forfeit', problem: 'NO_REASON' }
    return { ...nothing, rejected: [problem] }
  }
  const forfeit = { code: 'forfeit', label: 'Deposit hangus', amountIdr }
  return { amountIdr, lines: [line('FORFEIT', forfeit)], rejected: [] }
}

/** "Kunci kamar" → "kunci kamar", but "AC" stays. */
export const labelInSentence = (text: string) =>
  /^.\p{Lu}/u.test(text) ? text : text.charAt(0).toLowerCase() + text.slice(1)

function sentenceOf(
  name: string,
  totals: {
    heldIdr: number
    refundIdr: number
    deductionsIdr: number
    forfeitIdr: number
    leftIdr: number
  },
  coveredIdr: number,
  deductions: readonly string[],
) {
  const { heldIdr, refundIdr, deductionsIdr, forfeitIdr, leftIdr } = totals
  const end =
    (refundIdr > 0 && `Kembalikan deposit ${rupiahText(refundIdr)} ke ${name}?`) ||
    (heldIdr > 0 ? `Deposit ${name} habis terpakai.` : `${name} tidak punya deposit.`)
  return [
    end,
    coveredIdr > 0 && `Dipakai untuk tagihan ${rupiahText(coveredIdr)}.`,
    deductionsIdr > 0 && `Potongan ${rupiahText(deductionsIdr)} untuk ${deductions.join(', ')}.`,
    forfeitIdr > 0 && `Deposit hangus ${rupiahText(forfeitIdr)}.`,
    leftIdr > 0 && `Masih kurang ${rupiahText(leftIdr)}, tetap tercatat belum bayar.`,
  ]
    .filter(Boolean)
    .join(' ')
}
