import { isObject, isText, type JsonObject } from '../../values/json'

/** What the staff decide of a settlement; all else follows from what is stored. */
export interface MoveOutChoices {
  manual: MoveOutManualLine[]
  forfeit: DepositForfeitChoice
}

export interface MoveOutManualLine {
  label: string
  /** Whole rupiah. */
  amount: number
  reason: string
}

export interface DepositForfeitChoice {
  /** Nothing, all that is left of the deposit, or the amount. */
  mode: 'NONE' | 'ALL' | 'AMOUNT'
  amount: number
  reason: string | null
}

export function readMoveOutChoices({ manual, forfeit }: JsonObject): MoveOutChoices {
  const { mode, amount, reason } = isObject(forfeit) ? forfeit : {}
  return {
    manual: (Array.isArray(manual) ? manual : []).filter(isObject).map((line) => ({
      label: textOf(line.label),
      amount: amountOf(line.amount),
      reason: textOf(line.reason),
    })),
    forfeit: {
      mode: mode === 'ALL' || mode === 'AMOUNT' ? mode : 'NONE',
      amount: amountOf(amount),
      reason: isText(reason) ? reason : null,
    },
  }
}

const textOf = (value: unknown) => (isText(value) ? value : '')
const amountOf = (value: unknown) => (Number.isSafeInteger(value) ? Number(value) : 0)
