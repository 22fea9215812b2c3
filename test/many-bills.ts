import { createBillSchedule } from '../src/billing/terms/schedules'
import { newRow } from '../src/db/ids'
import { insertRow } from '../src/db/rows'
import type { NewRow } from '../src/db/schema/tables'
import { refreshAllKosInvoices } from '../src/kos/billing/refresh-invoices'
import type { AppContext } from '../src/store/app-context'
import { businessToday } from '../src/store/business-zone'
import { resolveCurrentLocationId } from '../src/store/locations'
import { addDays, type Day, monthDate } from '../src/values/days'

const RENT = 1_000_000

/**
 * A large house with its bills as the app itself plans them: every other tenant renews each year, two
 * of three pay electricity by meter, and all bills up to today are out. Nothing is due to be planned.
 */
export function fillWithBills(
  app: AppContext,
  { rooms, months = 36 }: { rooms: number; months?: number },
) {
  const { db } = app
  const today = businessToday(db)
  db.transaction(() => {
    for (let index = 0; index < rooms; index++) letRoom(app, index, months, today)
  })
  refreshAllKosInvoices(app.store(), (error) => {
    throw error
  })
  const lately = addDays(today, -31)
  db.execute(
    `UPDATE bill_invoices SET issued_at = due_on || 'T03:00:00.000Z',
       status = CASE WHEN due_on < ? THEN 'PAID' ELSE 'ISSUED' END,
       paid_idr = CASE WHEN due_on < ? THEN subtotal_idr ELSE 0 END`,
    [lately, lately],
  )
}

function letRoom(app: AppContext, index: number, months: number, today: Day) {
  const { db } = app
  const [unit, tenant] = [newRow(), newRow()]
  const location_id = resolveCurrentLocationId(db)
  const code = `${Math.floor(index / 50) + 1}${String((index % 50) + 1).padStart(2, '0')}`
  insertRow(db, 'kos_units', { ...unit, location_id, code, status: 'TERISI' })
  insertRow(db, 'customers', { ...tenant, name: `Penghuni ${index + 1}` })
  const [year, month] = today.split('-').map(Number) as [number, number]
  // Moving in on different days spreads the due dates over the month, but for those drafted today.
  const day = (Number(today.slice(8)) + 10 + (index % 12)) % 28 || 28
  const startOf = (monthsAgo: number) => monthDate(year, month - monthsAgo, day)
  const isMetered = index % 3 > 0
  const stay = { unit_id: unit.id, customer_id: tenant.id, location_id, isMetered }
  if (index % 2) addLease(app, stay, index, startOf(months), null, null)
  else {
    let prev: string | null = null
    for (let left = months; left > 0; left -= 12) {
      const end = left > 12 ? addDays(startOf(left - 12), -1) : addDays(startOf(-6), -1)
      prev = addLease(app, stay, index, startOf(left), end, prev)
    }
  }
  if (isMetered) readMeter(app, unit.id, startOf, months, today)
}

function addLease(
  app: AppContext,
  stay: { unit_id: string; customer_id: string; location_id: string | null; isMetered: boolean },
  index: number,
  start_on: Day,
  end_on: Day | null,
  prev_lease_id: string | null,
) {
  const { isMetered, location_id, ...who } = stay
  const row = newRow()
  const number = `KS${String(index + 1).padStart(4, '0')}-${start_on.slice(2, 4)}`
  const schedule_id = createBillSchedule(app.store(), {
    ...{ app: 'KOS', refType: 'kos_lease', refId: row.id, customerId: who.customer_id },
    ...{ locationId: location_id, numberBase: number, startOn: start_on, endOn: end_on },
    terms: {
      rent: { monthly_idr: RENT, period_months: 1, period_price_idr: RENT },
      due: { rule: 'FOLLOW_START', day: 1, draft_days_before: 5 },
      late: { mode: 'PER_DAY', amount_idr: 5000, cap_idr: 100_000 },
      fees: [{ code: 'sampah', label: 'Iuran sampah', amount_idr: 20_000 }],
      electricity: isMetered ? { mode: 'SUBMETER', price_per_kwh_idr: 1500 } : { mode: 'TOKEN' },
    },
  })
  const lease: NewRow<'kos_leases'> = { ...row, ...who, number, schedule_id, start_on, end_on }
  insertRow(app.db, 'kos_leases', { ...lease, prev_lease_id, status: 'AKTIF' })
  const occupant = { lease_id: row.id, customer_id: who.customer_id, from_on: start_on }
  insertRow(app.db, 'kos_lease_occupants', { ...newRow(), ...occupant })
  return row.id
}

function readMeter(
  { db }: AppContext,
  unit_id: string,
  startOf: (monthsAgo: number) => Day,
  months: number,
  today: Day,
) {
  for (let ago = months; startOf(ago) <= addDays(today, 5); ago--) {
    const [taken_on, isFirst] = [startOf(ago), ago === months]
    insertRow(db, 'kos_meter_readings', {
      ...{ ...newRow(), unit_id, taken_on, meter: 'LISTRIK', at: `${taken_on}T03:00:00.000Z` },
      context: isFirst ? 'MASUK' : 'BULANAN',
      period: isFirst ? null : taken_on.slice(0, 7),
      value_milli: 1_000_000 + (months - ago) * 80_000,
    })
  }
}
