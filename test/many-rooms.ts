/*
 * Builds a house room by room inside one transaction: first the types, then for each room its row,
 * its chain of leases and at last its status. `addLease` writes a tenant with schedule, lease and
 * occupant, then calls `addBill` for each month, which adds invoice, line, log entries and, if
 * paid, the payment. Both are closures that share the location, the user and today's date. `rowOf`
 * dates the rows of that chain back to the day they belong to.
 */
import { appClock, isoUtc } from '../src/db/clock'
import { newRow } from '../src/db/ids'
import type { LocalDb } from '../src/db/local-db'
import { insertRow } from '../src/db/rows'
import { refreshUnitStatus } from '../src/kos/rooms/room-status'
import { resolveCurrentLocationId } from '../src/store/locations'
import { addDays, type Day, localDay, parseYmd } from '../src/values/days'

const ROOMS_A_FLOOR = 50
const BILLS_A_LEASE = 12
const RENT = 1_000_000
const firstNames = ['Sari', 'Budi', 'Ayu', 'Dimas', 'Putri', 'Rizky', 'Intan', 'Agus', 'Wulan']
const lastNames = ['Wijaya', 'Lestari', 'Pratama', 'Santoso', 'Hidayat', 'Saputra', 'Utami']

/**
 * A large house as it stands after so many months: rooms of a few types, their tenants of now and
 * before, and each month's bill with its payment and its traces in the activity log.
 */
export function fillWithRooms(
  db: LocalDb,
  { rooms, leases, months = 6 }: { rooms: number; leases: number; months?: number },
) {
  const today = localDay(appClock())
  db.transaction(() => {
    const location_id = resolveCurrentLocationId(db)
    const user_id = db.selectOne<{ id: string }>('SELECT id FROM users')?.id ?? null
    // The price rises by 500,000 with each type, from 1,000,000 to 2,000,000; the bills below
    // charge `RENT` whatever the type.
    const typeIds = ['Standar', 'Deluxe AC', 'Suite'].map((name, index) => {
      const type = newRow()
      insertRow(db, 'kos_unit_types', {
        ...type,
        name,
        prices_json: JSON.stringify({ 1: RENT + index * 500_000 }),
        bed: 'SINGLE',
        window: index === 0 ? 'TANPA' : 'ADA',
        bathroom: index === 0 ? 'LUAR' : 'DALAM',
        ac: index === 0 ? 'KIPAS' : 'AC',
        facilities_json: JSON.stringify(['lemari', 'meja', 'kursi', 'wifi']),
        sort: index + 1,
      })
      return type.id
    })
    for (let index = 0; index < rooms; index++) {
      const unit = newRow()
      const floor = Math.floor(index / ROOMS_A_FLOOR) + 1
      // Floor and place on it: index 0 is 101, index 49 is 150 and index 50 is 201.
      const code = `${floor}${String((index % ROOMS_A_FLOOR) + 1).padStart(2, '0')}`
      insertRow(db, 'kos_units', {
        ...unit,
        location_id,
        type_id: typeIds[index % typeIds.length] as string,
        code,
        floor,
        features_json: index % 4 ? null : JSON.stringify({ priceDeltaIdr: 100_000 }),
        sort: index + 1,
      })
      if (index < leases) {
        // Goes from the oldest lease to the newest in steps of twelve months: months = 30 gives
        // leases that began 30, 18 and 6 months ago. The last step is at most 12, which is what
        // `addLease` takes as running.
        for (let bills = months; bills > 0; bills -= BILLS_A_LEASE) addLease(index, unit.id, bills)
      }
      // Comes once the leases are written, so that the status can reflect them.
      refreshUnitStatus(db, unit.id, today)
    }

    /** The lease whose first bill fell due so many months ago; the last one still runs. */
    function addLease(index: number, unit_id: string, monthsAgo: number) {
      // Moving in on different days spreads the due dates over the month.
      const start_on = addDays(today, -30 * (monthsAgo - 1) - (index % 28))
      const isRunning = monthsAgo <= BILLS_A_LEASE
      // The ids are made before anything is inserted because schedule and lease refer to each
      // other.
      const [tenant, schedule, lease] = [rowOf(start_on), rowOf(start_on), rowOf(start_on)]
      const turn = index + monthsAgo
      const name = `${firstNames[turn % firstNames.length]} ${lastNames[turn % lastNames.length]}`
      const number = `KS${String(index + 1).padStart(4, '0')}-${monthsAgo}`
      const customer_id = tenant.id
      insertRow(db, 'customers', { ...tenant, name })
      insertRow(db, 'kos_tenant_profiles', { ...rowOf(start_on), customer_id })
      insertRow(db, 'bill_schedules', {
        ...schedule,
        ref_id: lease.id,
        customer_id,
        location_id,
        app: 'KOS',
        ref_type: 'kos_lease',
        number_base: number,
        start_on,
        status: isRunning ? 'ACTIVE' : 'ENDED',
      })
      // A running lease ends in 200 days, but that of every tenth room in 10. A finished one
      // covers 360 days including its first, so it ends the day before the next lease of the room
      // starts.
      insertRow(db, 'kos_leases', {
        ...lease,
        number,
        unit_id,
        customer_id,
        schedule_id: schedule.id,
        status: isRunning ? 'AKTIF' : 'SELESAI',
        start_on,
        end_on: isRunning
          ? addDays(today, 200 - (index % 10 ? 0 : 190))
          : addDays(start_on, 30 * BILLS_A_LEASE - 1),
        period_months: 12,
      })
      insertRow(db, 'kos_lease_occupants', {
        ...rowOf(start_on),
        lease_id: lease.id,
        customer_id,
        from_on: start_on,
      })
      for (let month = 0; month < Math.min(monthsAgo, BILLS_A_LEASE); month++) {
        // Only true in a running lease, as a finished one has monthsAgo above 12 and its loop
        // stops at month 11. Running leases whose index divides by three leave this newest bill
        // unpaid.
        const isLast = month === monthsAgo - 1
        addBill(addDays(start_on, 30 * month), `${number}-${month}`, !isLast || index % 3 > 0)
      }

      function addBill(due_on: Day, billNumber: string, isPaid: boolean) {
        const invoice = rowOf(due_on)
        const at = invoice.created_at
        insertRow(db, 'bill_invoices', {
          ...invoice,
          schedule_id: schedule.id,
          customer_id,
          location_id,
          app: 'KOS',
          number: billNumber,
          period: due_on.slice(0, 7),
          period_from: due_on,
          period_to: addDays(due_on, 29),
          due_on,
          grace_days: 3,
          status: isPaid ? 'PAID' : 'ISSUED',
          subtotal_idr: RENT,
          paid_idr: isPaid ? RENT : 0,
        })
        insertRow(db, 'bill_invoice_lines', {
          ...rowOf(due_on),
          invoice_id: invoice.id,
          kind: 'RENT',
          code: 'RENT',
          label: 'Sewa kamar',
          unit_price_idr: RENT,
          amount_idr: RENT,
          source: 'AUTO',
        })
        const trace = { at, user_id, location_id, entity: 'bill_invoices', entity_id: invoice.id }
        insertRow(db, 'audit_logs', { ...trace, id: newRow().id, action: 'BILL_ISSUE' })
        if (!isPaid) return
        insertRow(db, 'bill_payments', {
          ...rowOf(due_on),
          invoice_id: invoice.id,
          user_id,
          number: `KWT-${billNumber}`,
          amount_idr: RENT,
          method: 'TRANSFER',
          at,
        })
        insertRow(db, 'audit_logs', { ...trace, id: newRow().id, action: 'BILL_PAY' })
      }
    }
  })
}

/** As if it had been written on that day. */
function rowOf(day: Day) {
  const at = isoUtc(parseYmd(day))
  return { id: newRow().id, created_at: at, updated_at: at }
}
