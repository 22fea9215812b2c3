import type { Month } from '../../billing/terms/terms'
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { monthSpan, type ReportSpan } from './report-span'
import { type ReportTable, shortMonthText, sumBy } from './report-table'

/** What the house earned with one thing in one building, less what was given back. */
interface Income {
  name: string
  locationId: string | null
  amount: number
}

/** Bills that were paid, and what the house sells beside them. */
export const kosIncome = (db: LocalDb, { start, end }: ReportSpan): Income[] =>
  db.select<Income>(
    // Joined across, so that SQLite starts from the sales of these days. Returns say themselves what
    // went back; where they have not arrived from the other phone yet, the quantity tells.
    `SELECT si.name_snapshot AS name, s.location_id AS locationId, sum(
       CASE WHEN si.refunded_qty_milli = 0 OR si.qty_milli <= 0 THEN si.total
         ELSE coalesce(
           si.total - (SELECT sum(amount) FROM refund_items WHERE sale_item_id = si.id),
           round(1.0 * si.total * (si.qty_milli - si.refunded_qty_milli) / si.qty_milli)) END
       ) AS amount
     FROM sales s CROSS JOIN sale_items si ON si.sale_id = s.id
     WHERE s.at >= ? AND s.at < ? AND s.status <> 'VOIDED' AND si.variant_id IN (
       SELECT id FROM item_variants WHERE sku LIKE 'BILL-KOS-%' OR sku LIKE 'KOS-%')
     GROUP BY name, locationId ORDER BY name, locationId`,
    [start, end],
  )

const sumOf = (income: readonly Income[]) => income.reduce((sum, { amount }) => sum + amount, 0)

export function incomeTables(db: LocalDb, span: ReportSpan) {
  const income = kosIncome(db, span)
  const moneyIn = sumOf(income)
  const byName = [...sumBy(income, ({ name }) => name, amountOf)].sort((a, b) => b[1] - a[1])
  const held = moneyHeldForTenants(db, span)
  const tables: ReportTable[] = [
    {
      title: 'Uang masuk per jenis',
      headers: ['Jenis', { money: 'Jumlah' }],
      rows: [...byName, ['Total', moneyIn], ...(held === 0 ? [] : [['Titipan penghuni', held]])],
    },
  ]
  const buildings = new Map(
    db
      .select<{ id: string; name: string }>('SELECT id, name FROM locations')
      .map(({ id, name }) => [id, name]),
  )
  const byBuilding = sumBy(
    income,
    ({ locationId }) => buildings.get(locationId ?? '') ?? 'Gedung',
    amountOf,
  )
  if (byBuilding.size > 1) {
    const headers = ['Gedung', { money: 'Jumlah' }]
    tables.push({ title: 'Uang masuk per gedung', headers, rows: [...byBuilding] })
  }
  return { moneyIn, tables }
}

const amountOf = ({ amount }: Income) => amount

/** Paid too much: it stays the tenants' own until it pays a bill. */
const moneyHeldForTenants = (db: LocalDb, { start, end }: ReportSpan) =>
  db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(iif(direction = 'IN', amount, -amount)), 0) AS sum
     FROM account_transactions
     WHERE ref_type IN ('kos_titipan', 'kos_titipan_void') AND at >= ? AND at < ?`,
    [start, end],
  )!.sum

const { RENT_KOS, RENT_UNIT } = moduleCatalog.kos.saleLines

/** For the tax office, which asks for rooms and whole units apart. */
export function yearlyIncomeRecap(db: LocalDb, year: string): ReportTable {
  const months: Month[] = Array.from(
    { length: 12 },
    (_, index) => `${year}-${String(index + 1).padStart(2, '0')}`,
  )
  const rents = months.map((month) => {
    const income = kosIncome(db, monthSpan(db, month))
    const rentOf = (line: string) => sumOf(income.filter(({ name }) => name === line))
    return { month, kos: rentOf(RENT_KOS), unit: rentOf(RENT_UNIT) }
  })
  const total = (kind: 'kos' | 'unit') => rents.reduce((sum, rent) => sum + rent[kind], 0)
  return {
    title: `Rekap per jenis sewa ${year}`,
    headers: ['Bulan', { money: 'Kos' }, { money: 'Kontrakan & unit utuh' }],
    rows: [
      ...rents.map(({ month, kos, unit }) => [shortMonthText(month), kos, unit]),
      ['Setahun', total('kos'), total('unit')],
    ],
    note: 'Dravio hanya merekap angka. Untuk pajak, tanyakan ke kantor pajak atau konsultan.',
  }
}
