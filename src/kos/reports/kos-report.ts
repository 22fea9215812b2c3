/*
 * Builds the report of one month: first the permission, then the span of days, then the tables
 * from their own modules. Occupancy, income, expenses, bills and deposits hand back figures along
 * with their tables, so the figures and the rows come from the same call. Tables that get the span
 * speak of the month, while those that get only the database or the store are not told which month
 * was asked for.
 */
import type { Month } from '../../billing/terms/terms'
import type { StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { feedbackTables } from '../feedback/feedback-tables'
import { billedAndReceived, billedFees, unpaidTable } from './bill-tables'
import { expensesTable, profitTable } from './expenses'
import { facilityTables } from './facility-tables'
import { depositsTable } from './held-deposits'
import { incomeTables, yearlyIncomeRecap } from './income'
import { occupancyTables } from './occupancy'
import { parcelTable } from './parcel-table'
import { monthSpan } from './report-span'
import type { ReportTable } from './report-table'
import { endingLeasesTable, guestsTable, prospectsTable, vehiclesTable } from './tenant-tables'
import { ticketTables } from './ticket-tables'

/** How a month went. */
export interface KosReport {
  /**
   * Both days belong to the month: for March 2026 the 1st and the 31st.
   */
  from: Day
  to: Day
  tables: ReportTable[]
  figures: ReportFigures
}

export interface ReportFigures {
  moneyIn: number
  expenses: number
  profit: number
  /** undefined: this person does not work with bills. */
  unpaid?: number
  /** undefined: this person does not see deposits. */
  depositsHeld?: number
  /**
   * Both go by the rooms as they stand now, also in the report of an earlier month.
   */
  filled: number
  rooms: number
}

/** Without the tables that this person may not read. */
export function kosReport(store: StoreService, month: Month): KosReport {
  // Comes before any reading, so without this permission the call throws and nothing is built.
  store.requirePermission('reports.view')
  const { db } = store
  const span = monthSpan(db, month)
  const { filled, rooms, tables: occupancy } = occupancyTables(db, span)
  const { moneyIn, tables: income } = incomeTables(db, span)
  const { expenses, table: spent } = expensesTable(db, span)
  // Without the permission the table is not even asked for, and undefined then drops both the
  // figure and the table below. The same goes for deposits.
  const bills = store.hasPermission('services.operate') ? unpaidTable(store) : undefined
  const deposits = store.hasPermission('services.manage') ? depositsTable(store) : undefined
  return {
    from: span.from,
    to: span.to,
    figures: {
      moneyIn,
      expenses,
      profit: moneyIn - expenses,
      ...(bills && { unpaid: bills.unpaid }),
      ...(deposits && { depositsHeld: deposits.depositsHeld }),
      filled,
      rooms,
    },
    tables: [
      ...occupancy,
      ...income,
      billedAndReceived(db, span),
      ...(bills ? [bills.table] : []),
      ...(deposits ? [deposits.table] : []),
      spent,
      profitTable(moneyIn, expenses),
      endingLeasesTable(db),
      prospectsTable(db),
      guestsTable(db, span),
      billedFees(db, span),
      vehiclesTable(db),
      ...ticketTables(db, span),
      parcelTable(db, span),
      ...facilityTables(db, span),
      ...feedbackTables(db, span),
      yearlyIncomeRecap(db, month.slice(0, 4)),
    ],
  }
}
