/*
 * Brings points, deposits and debts from earlier books into the store without counting them twice.
 * What former imports brought is read once, then each row is read and planned against it, which
 * yields texts and deferred posts but writes nothing. Points and deposits are ledgers, so only the
 * difference is posted; a debt is a single receivable that is added, changed or cancelled. The
 * posts run later, when the customer has an id. The marks put on posted entries are what the next
 * import searches for.
 */
import { parseImportDate } from '../../data_io/import-cells'
import { laterThan } from '../../db/clock'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow, updateRow } from '../../db/rows'
import type { Row, RowChanges, TableName } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import { nextDocumentNumber } from '../../store/document-numbers'
import type { StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { rupiahText } from '../../values/money'
import { customerCreditBalance, postCustomerCredit } from '../customers/customer-credit'
import { customerPointsBalance, postLoyaltyPoints } from '../customers/loyalty-points'
import type { CustomerReader } from './customer-columns'
import type { ImportRowResult } from './import-row'

/**
 * More than a remark: importedDebts finds earlier debts by this exact text. With another wording
 * they would no longer be found, and the same file would add them again.
 */
const NOTE = 'Saldo awal impor'
/**
 * Marks the ledger entries that importedSums adds up. It is put straight into the SQL, so it must
 * not contain a quote.
 */
const REF_TYPE = 'import_opening'
const MOST_POINTS = 100_000_000

/** What a row says; null: nothing. */
interface WantedBalances {
  /**
   * In all of these null means that the file says nothing and the balance stays, whereas 0 in an
   * amount takes back what was imported before.
   */
  points: number | null
  credit: number | null
  debt: number | null
  dueOn: Day | null
}

export interface BalanceChange {
  /** "poin +120" */
  text: string
  /**
   * Takes the id only now, because a new customer has none while the rows are being checked.
   */
  post: (customerId: string) => void
}

/**
 * What customers bring along from the books before. Each balance is marked as imported, so that a
 * file that comes again only adds what has changed in it.
 */
export function openingBalances(store: StoreService, places: ReadonlyMap<string, number>) {
  const { db } = store
  // A due date alone is enough, since it can change a debt that was imported earlier.
  const hasDebts = places.has('saldo_piutang') || places.has('jatuh_tempo')
  // Read once for all rows, and only for the columns that the file has.
  const before = {
    points: places.has('poin') ? importedSums(db, 'loyalty_ledger', 'points') : undefined,
    credit: places.has('saldo_deposit')
      ? importedSums(db, 'customer_credits', 'amount')
      : undefined,
    debts: hasDebts ? importedDebts(db) : undefined,
  }
  return {
    read: ({ read, rupiah, wholeNumber }: CustomerReader): WantedBalances => ({
      points: wholeNumber('poin', 'poin', MOST_POINTS),
      credit: rupiah('saldo_deposit', 'saldo deposit'),
      debt: rupiah('saldo_piutang', 'saldo piutang'),
      dueOn: read('jatuh_tempo', (text, allowSerial) =>
        parseImportDate(text, 'jatuh tempo', { allowSerial }),
      ),
    }),
    /** `customerId` is undefined for somebody new. */
    plan(customerId: string | undefined, wanted: WantedBalances, result: ImportRowResult) {
      // Somebody new has no earlier import: the prior is 0 and the whole wanted amount is posted.
      const priorOf = (sums: ReadonlyMap<string, number> | undefined) =>
        sums?.get(customerId ?? '') ?? 0
      return [
        planPoints(store, customerId, wanted.points, priorOf(before.points), result),
        planCredit(store, customerId, wanted.credit, priorOf(before.credit), result),
        planDebt(store, before.debts?.get(customerId ?? ''), wanted, result),
      ].filter((change) => change !== undefined)
    },
  }
}

/** Who every customer is by now, however often they were merged. */
const people = `WITH RECURSIVE person(id, head) AS (
  SELECT id, id FROM customers WHERE merged_into IS NULL
  UNION SELECT c.id, p.head FROM person p JOIN customers c ON c.merged_into = p.id)`

/** By the customer who has them now. */
const importedSums = (db: LocalDb, table: TableName, column: string): ReadonlyMap<string, number> =>
  new Map(
    db
      .select<{ head: string; sum: number }>(
        `${people} SELECT p.head, sum(l.${column}) AS sum
         FROM ${table} l JOIN person p ON p.id = l.customer_id
         WHERE l.ref_type = '${REF_TYPE}' GROUP BY p.head`,
      )
      .map(({ head, sum }) => [head, sum]),
  )

type Debt = Row<'receivables'>

/** The newest of each customer. */
const importedDebts = (db: LocalDb): ReadonlyMap<string, Debt> =>
  new Map(
    db
      .select<Debt & { head: string }>(
        `${people} SELECT r.*, p.head
         FROM receivables r JOIN person p ON p.id = r.customer_id
         WHERE r.sale_id IS NULL AND r.note = ? AND r.status <> 'CANCELLED' ORDER BY r.at, r.id`,
        [NOTE],
      )
      .map(({ head, ...debt }) => [head, debt]),
  )

type Planned = BalanceChange | undefined

function planPoints(
  store: StoreService,
  customerId: string | undefined,
  wanted: number | null,
  prior: number,
  { errors }: ImportRowResult,
): Planned {
  // With 100 imported before and 120 in the file this gives 20. When the file comes again the
  // prior is 120 and nothing is left to post. An empty cell falls back to the prior and gives 0 as
  // well.
  const points = (wanted ?? prior) - prior
  if (points === 0) return undefined
  // The balance matters only when points are taken away; Infinity lets all other cases pass. With
  // 100 imported, 30 left and 50 wanted, the change is -50 and 30 - 50 is below zero, so the row
  // is refused.
  const balance = customerId && points < 0 ? customerPointsBalance(store.db, customerId) : Infinity
  if (balance + points < 0) {
    errors.push(
      `poin sudah terpakai (sisa ${balance}), tidak bisa diturunkan ke ${wanted} lewat impor — koreksi di rincian pelanggan`,
    )
  }
  // The refType makes this movement part of the prior at the next import.
  const movement = { points, kind: 'ADJUST', note: NOTE, refType: REF_TYPE } as const
  return {
    text: `poin ${points > 0 ? '+' : ''}${points}`,
    post: (id) => postLoyaltyPoints(store, { ...movement, customerId: id }),
  }
}

function planCredit(
  store: StoreService,
  customerId: string | undefined,
  wanted: number | null,
  prior: number,
  { errors }: ImportRowResult,
): Planned {
  // The same reckoning as for points, in rupiah: 50.000 imported and 40.000 wanted post -10.000.
  const amount = (wanted ?? prior) - prior
  if (amount === 0) return undefined
  // Deposits used up since the import limit how far it can be lowered: with 50.000 imported and
  // 20.000 left, 40.000 can still be reached, but 0 would need -50.000 and is refused.
  const balance = customerId && amount < 0 ? customerCreditBalance(store.db, customerId) : Infinity
  if (balance + amount < 0) {
    errors.push(
      `saldo deposit sudah terpakai (sisa ${rupiahText(balance)}), tidak bisa diubah ke ${rupiahText(wanted ?? 0)} lewat impor`,
    )
  }
  const movement = { amount, kind: 'ADJUST', note: NOTE, refType: REF_TYPE } as const
  // The sign is set by hand around the absolute amount, so that a decrease has its minus in front
  // of the currency text.
  return {
    text: `deposit ${amount > 0 ? '+' : '-'}${rupiahText(Math.abs(amount))}`,
    post: (id) => postCustomerCredit(store, { ...movement, customerId: id }),
  }
}

/**
 * Compares with the debt itself and not with a sum, because a debt is changed in place. Without a
 * known debt only an amount other than 0 creates one; a due date on its own just earns a warning.
 */
function planDebt(
  store: StoreService,
  known: Debt | undefined,
  { debt, dueOn }: WantedBalances,
  { errors, warnings }: ImportRowResult,
): Planned {
  if (debt === null && dueOn === null) return undefined
  if (!known) {
    if (debt === null) warnings.push('jatuh tempo diabaikan (tidak ada saldo piutang)')
    if (!debt) return undefined
    return {
      text: `piutang ${rupiahText(debt)}`,
      post: (id) => addDebt(store, id, debt, dueOn),
    }
  }
  // An empty cell keeps what is stored: for a debt of 500.000, a row with only a due date moves
  // the date and leaves the amount.
  const amount = debt ?? known.amount
  const due_date = dueOn ?? known.due_date
  // Comes before the check for payments, so that the same file can be imported again after the
  // customer has begun to pay.
  if (amount === known.amount && due_date === known.due_date) return undefined
  // Once something has been paid or the debt is no longer open, the import may not alter it.
  if (known.status !== 'OPEN' || known.paid_amount !== 0) {
    errors.push(
      `piutang saldo awal sudah dibayar ${rupiahText(known.paid_amount)} — ubah lewat menu Piutang`,
    )
  }
  // An amount of 0 cancels the debt. importedDebts skips cancelled ones, so a later file with an
  // amount adds a new debt.
  return amount === 0
    ? { text: 'piutang dibatalkan', post: () => cancelDebt(store, known) }
    : {
        text: `piutang ${rupiahText(amount)}`,
        post: () => changeDebt(store, known, amount, due_date),
      }
}

/**
 * Leaves sale_id unset and writes the note: by these two marks importedDebts knows the row again.
 */
function addDebt(store: StoreService, customer_id: string, amount: number, due_date: Day | null) {
  const { db } = store
  const row = newRow()
  const number = nextDocumentNumber(db, 'AR', 'receivables')
  insertRow(db, 'receivables', {
    ...row,
    number,
    customer_id,
    at: row.created_at,
    due_date,
    amount,
    note: NOTE,
  })
  const after = { amount, dueDate: due_date, note: NOTE }
  writeAudit(store, 'CREATE', 'receivables', row.id, after)
}

/**
 * Leaves paid_amount and status alone, which planDebt has made sure are 0 and open.
 */
function changeDebt(store: StoreService, debt: Debt, amount: number, due_date: Day | null) {
  updateDebt(store, debt, { amount, due_date })
  const after = { amount, dueDate: due_date, note: NOTE }
  writeAudit(store, 'UPDATE', 'receivables', debt.id, after)
}

/**
 * The row stays in the table with its amount; only its status changes.
 */
function cancelDebt(store: StoreService, debt: Debt) {
  updateDebt(store, debt, { status: 'CANCELLED' })
  writeAudit(store, 'CANCEL', 'receivables', debt.id, undefined, { note: NOTE })
}

const updateDebt = ({ db }: StoreService, debt: Debt, changes: RowChanges<'receivables'>) =>
  updateRow(db, 'receivables', { ...changes, updated_at: laterThan(debt.updated_at) }, 'id = ?', [
    debt.id,
  ])
