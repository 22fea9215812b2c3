/*
 * Records money spent from the cash drawer and keeps the records that speak of it in step. Rights
 * and input are checked first; then one transaction finds the drawer account and the paying shift,
 * takes a number and writes the expense, the account transaction, the cash movement and the audit
 * entry. Who has finance.manage may spend without a shift, and then the cash movement is left out.
 */
import { newRow } from '../../db/ids'
import { findRow, insertRow } from '../../db/rows'
import {
  addCashMovement,
  currentOpenShift,
  requireOpenShift,
  type Shift,
} from '../../pos/cash/open-shifts'
import { cashDrawerAccountOf } from '../../pos/cash/payment-accounts'
import { shiftSummary } from '../../pos/cash/shift-summary'
import { writeAudit } from '../../store/audit'
import { nextDocumentNumber } from '../../store/document-numbers'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import { insertAccountTransaction } from './account-transactions'

export interface NewExpense {
  amount: number
  category: string
  note?: string | null
  payee?: string | null
}

export interface RecordedExpense {
  id: string
  number: string
  /** The shift whose drawer paid it. */
  shiftId: string | null
}

/** Money spent out of the cash drawer of this location; nests in the transaction of what it is for. */
export function recordExpense(store: StoreService, expense: NewExpense): RecordedExpense {
  const { db, session } = store
  const isFinance = store.hasPermission('finance.manage')
  // Throws for a role without this right, before the input is looked at.
  if (!isFinance) store.requireRoleAllows('shift.manage')
  const { amount } = expense
  const category = expense.category.trim()
  const payee = expense.payee?.trim() || null
  const note = expense.note?.trim() || null
  if (!category) throw new AppError('INVALID', 'Kategori wajib diisi')
  // The negated comparison refuses NaN as well, since NaN > 0 is false. Infinity and fractions
  // such as 0.5 pass here and are caught by the next line.
  if (!(amount > 0)) throw new AppError('INVALID', 'Nominal harus lebih dari 0')
  if (!Number.isSafeInteger(amount)) throw new AppError('INVALID', 'Nominal tidak valid')

  return db.transaction(() => {
    const location_id = resolveCurrentLocationId(db)
    const accountId = cashDrawerAccountOf(db, location_id)
    // Without this, a user who lacks finance.manage and has no open shift would get through:
    // payingShift answers undefined then, and the expense would be stored without a shift.
    if (!isFinance) requireOpenShift(store, 'NO_OPEN_SHIFT', 'Buka shift terlebih dahulu')
    requireActiveAccount(store, accountId)
    const shiftId = payingShift(store, { location_id, amount, isFinance })?.id ?? null
    const { id, created_at: at, updated_at } = newRow()
    // Taken after the refusals above, so a refused expense uses up no number.
    const number = nextDocumentNumber(db, 'EXP', 'expenses')
    const reason = `${number} · ${category}`
    insertRow(db, 'expenses', {
      id,
      number,
      at,
      category,
      amount,
      payee,
      note,
      location_id,
      account_id: accountId,
      shift_id: shiftId,
      user_id: session.userId,
      created_at: at,
      updated_at,
    })
    // The category of this row is fixed; the one that the user typed appears only in its note, as
    // in "EXP-… · Gas · Toko Jaya".
    insertAccountTransaction(db, {
      accountId,
      amount,
      at,
      direction: 'OUT',
      category: 'EXPENSE',
      note: payee ? `${reason} · ${payee}` : reason,
      refType: 'expense',
      refId: id,
      userId: session.userId,
    })
    // With no paying shift the account still shows the money leaving, but no shift is charged for
    // it.
    if (shiftId) addCashMovement(store, { shiftId, type: 'OUT', amount, at, reason })
    const after = { category, amount, accountId, payee, note, prive: false, photoUrl: null }
    writeAudit(store, 'CREATE', 'expenses', id, { ...after, number, locationId: location_id })
    return { id, number, shiftId }
  })
}

function requireActiveAccount({ db }: StoreService, accountId: string) {
  const account = findRow(db, 'cash_accounts', accountId)
  if (!account || account.deleted_at) throw notFound('Akun kas/bank')
  if (account.active !== 1) throw new AppError('INVALID', `Akun "${account.name}" nonaktif`)
}

/** The shift from whose drawer the money comes; who looks after the books may pay without one. */
function payingShift(
  store: StoreService,
  { location_id, amount, isFinance }: { location_id: string; amount: number; isFinance: boolean },
): Shift | undefined {
  const shift = currentOpenShift(store)
  // Another location has another drawer.
  if (!shift || shift.location_id !== location_id) return undefined
  // Equal is enough: an expected 80,000 pays 80,000 and leaves 0.
  if (shiftSummary(store.db, shift).expectedCash >= amount) return shift
  if (isFinance) return undefined
  throw new AppError('INVALID', 'Nominal melebihi uang tunai di laci')
}
