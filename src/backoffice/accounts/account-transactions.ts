import { newRow, withIdsOfPart } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import { AppError } from '../../values/app-error'

export interface AccountTransaction {
  accountId: string
  /** Never negative: the direction says which way the money went. */
  amount: number
  at: string
  direction: 'IN' | 'OUT'
  category: string
  note: string | null
  /** The document that moved the money. */
  refType: string
  refId: string
  userId: string | null
}

/** Money that entered or left a cash or bank account; nothing is written for an amount of 0. */
export function insertAccountTransaction(db: LocalDb, moved: AccountTransaction) {
  if (moved.amount <= 0) return
  if (!Number.isSafeInteger(moved.amount)) throw new AppError('INVALID', 'Nominal tidak valid')
  const part = ['account', moved.accountId, moved.refType, moved.refId].join('|')
  const { id, created_at } = withIdsOfPart(part, newRow)
  insertRow(db, 'account_transactions', {
    id,
    created_at,
    account_id: moved.accountId,
    at: moved.at,
    direction: moved.direction,
    amount: moved.amount,
    category: moved.category,
    ref_type: moved.refType,
    ref_id: moved.refId,
    note: moved.note,
    user_id: moved.userId,
  })
}
