import type { LocalDb } from '../../../db/local-db'
import type { Day } from '../../../values/days'
import { isObject, readJsonList } from '../../../values/json'

/** A payment that was taken and isn't stored yet, as it may still be undone. */
export interface PaymentNote {
  /** Under which it is stored, once. */
  idempotencyKey: string
  invoiceIds: string[]
  amountIdr: number
  method: string
  isEarly?: boolean | undefined
  /** Who took the money. */
  userId: string
  /** On which: the late fee counts up to it. */
  day: Day
  /** Why it could not be stored; then it waits for a person. */
  problem?: string
}

const KEY = 'paymentNotes'

export const readPaymentNotes = (db: LocalDb) =>
  readJsonList(db.readMeta(KEY), KEY).filter(isObject) as unknown as PaymentNote[]

/** Puts a note in the place of the one with its key, or takes that away. */
export function writePaymentNote(db: LocalDb, key: string, note: PaymentNote | undefined) {
  const others = readPaymentNotes(db).filter(({ idempotencyKey }) => idempotencyKey !== key)
  if (note || db.readMeta(KEY)) {
    db.writeMeta(KEY, JSON.stringify(note ? [...others, note] : others))
  }
}
