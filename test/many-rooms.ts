import { appClock } from '../src/db/clock'
import { newRow } from '../src/db/ids'
import type { LocalDb } from '../src/db/local-db'
import { insertRow } from '../src/db/rows'
import { refreshUnitStatus } from '../src/kos/rooms/room-status'
import { resolveCurrentLocationId } from '../src/store/locations'
import { addDays, localDay } from '../src/values/days'

const ROOMS_A_FLOOR = 50
const BILLS_A_LEASE = 6
const firstNames = ['Sari', 'Budi', 'Ayu', 'Dimas', 'Putri', 'Rizky', 'Intan', 'Agus', 'Wulan']
const lastNames = ['Wijaya', 'Lestari', 'Pratama', 'Santoso', 'Hidayat', 'Saputra', 'Utami']

/** A large house as it stands after half a year: rooms of a few types, tenants, and their bills. */
export function fillWithRooms(db: LocalDb, { rooms, leases }: { rooms: number; leases: number }) {
  const today = localDay(appClock())
  db.transaction(() => {
    const location_id = resolveCurrentLocationId(db)
    const typeIds = ['Standar', 'Deluxe AC', 'Suite'].map((name, index) => {
      const type = newRow()
      insertRow(db, 'kos_unit_types', {
        ...type,
        name,
        prices_json: JSON.stringify({ 1: 1_000_000 + index * 500_000 }),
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
      if (index < leases) addLease(index, unit.id, code)
      refreshUnitStatus(db, unit.id, today)
    }

    function addLease(index: number, unit_id: string, code: string) {
      const [tenant, profile, schedule, lease] = [newRow(), newRow(), newRow(), newRow()]
      const name = `${firstNames[index % firstNames.length]} ${lastNames[index % lastNames.length]}`
      const number = `KS${String(index + 1).padStart(4, '0')}`
      // Moving in on different days spreads the due dates over the month.
      const start_on = addDays(today, -30 * (BILLS_A_LEASE - 1) - (index % 28))
      insertRow(db, 'customers', { ...tenant, name })
      insertRow(db, 'kos_tenant_profiles', { ...profile, customer_id: tenant.id })
      insertRow(db, 'bill_schedules', {
        ...schedule,
        ref_id: lease.id,
        customer_id: tenant.id,
        location_id,
        app: 'KOS',
        ref_type: 'kos_lease',
        number_base: number,
        start_on,
      })
      insertRow(db, 'kos_leases', {
        ...lease,
        number,
        unit_id,
        customer_id: tenant.id,
        schedule_id: schedule.id,
        status: 'AKTIF',
        start_on,
        end_on: addDays(start_on, 365 - (index % 10 ? 0 : 190)),
        period_months: 12,
      })
      for (let month = 0; month < BILLS_A_LEASE; month++) {
        const invoice = newRow()
        const due_on = addDays(start_on, 30 * month)
        const isPaid = month < BILLS_A_LEASE - 1 || index % 3 > 0
        insertRow(db, 'bill_invoices', {
          ...invoice,
          schedule_id: schedule.id,
          customer_id: tenant.id,
          location_id,
          app: 'KOS',
          number: `${code}-${month + 1}`,
          period: due_on.slice(0, 7),
          period_from: due_on,
          period_to: addDays(due_on, 29),
          due_on,
          grace_days: 3,
          status: isPaid ? 'PAID' : 'ISSUED',
          subtotal_idr: 1_000_000,
          paid_idr: isPaid ? 1_000_000 : 0,
        })
        insertRow(db, 'bill_invoice_lines', {
          ...newRow(),
          invoice_id: invoice.id,
          kind: 'RENT',
          code: 'RENT',
          label: 'Sewa kamar',
          unit_price_idr: 1_000_000,
          amount_idr: 1_000_000,
          source: 'AUTO',
        })
      }
    }
  })
}
