/*
 * Adds up the costs of a span by category and by building, and sets them against the money that
 * came in. expensesTable gives its total beside the table, so that profitTable can be fed the same
 * number.
 */
import type { LocalDb } from '../../db/local-db'
import type { ReportSpan } from './report-span'
import { type ReportCell, type ReportTable, sumBy } from './report-table'

interface Expense {
  category: string
  amount: number
  building: string
}

/** What the house cost; money that the owner took out for themselves is no cost. */
export function expensesTable(db: LocalDb, { start, end }: ReportSpan) {
  // One row for each expense, oldest first. The left join keeps costs without a building, under a
  // name of their own.
  const expenses = db.select<Expense>(
    `SELECT e.category, e.amount, coalesce(l.name, 'Tanpa gedung') AS building
     FROM expenses e LEFT JOIN locations l ON l.id = e.location_id
     WHERE e.at >= ? AND e.at < ? AND e.voided_at IS NULL AND e.prive = 0 ORDER BY e.at, e.id`,
    [start, end],
  )
  const amountOf = ({ amount }: Expense) => amount
  const total = expenses.reduce((sum, { amount }) => sum + amount, 0)
  const byBuilding = sumBy(expenses, ({ building }) => building, amountOf)
  // With one group the split would only repeat the total. Categories and buildings each add up to
  // the total, so the rows of the table must not be summed together.
  const buildings: ReportCell[][] =
    byBuilding.size > 1 ? [...byBuilding].map(([name, sum]) => [`Gedung ${name}`, sum]) : []
  const table: ReportTable = {
    title: 'Pengeluaran',
    headers: ['Kategori', { money: 'Jumlah' }],
    rows: [
      ...sumBy(expenses, ({ category }) => category, amountOf),
      ...buildings,
      ['Total', total],
    ],
  }
  return { expenses: total, table }
}

/**
 * An income of 10,000,000 with costs of 3,500,000 leaves 6,500,000; higher costs give a negative
 * result.
 */
export const profitTable = (moneyIn: number, expenses: number): ReportTable => ({
  title: 'Laba sederhana',
  headers: ['', { money: 'Jumlah' }],
  rows: [
    ['Uang masuk', moneyIn],
    ['Pengeluaran', expenses],
    ['Laba sederhana', moneyIn - expenses],
  ],
  note: 'Uang masuk dikurangi pengeluaran. Deposit tidak dihitung.',
})
