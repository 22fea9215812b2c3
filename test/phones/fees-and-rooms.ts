/*
 * Supplies operations that change bills and rooms, and two queries that show afterwards what came
 * of them. Each plan picks a row from what its own phone has stored, and the run it returns writes
 * through the store, so that phones which have not synced yet can act on the same row in different
 * ways. Work given to asOwner runs with the owner signed in, and the carrier of the phone is
 * signed in again even when the work throws.
 */
import { markInvoiceSent } from '../../src/billing/invoices/issue-invoices'
import { waiveLateFee } from '../../src/billing/payments/bill-changes'
import { createLease } from '../../src/kos/leases/create-lease'
import { setUnitStatus } from '../../src/kos/rooms/room-status'
import { businessToday } from '../../src/store/business-zone'
import type { StoreService } from '../../src/store/store-service'
import { newLease } from '../leases'
import { anyCustomerId, type House, type Operation, personOf } from '../money/house'
import { addRoom } from '../rooms'
import { signInAs } from '../store'

/** Everybody has to do with the few newest. */
const someOf = ({ db, random }: House, sql: string) => {
  // The id settles ties between equal created_at values, so that the three rows do not depend on
  // how SQLite scans the table.
  const rows = db.select<{ id: string; status: string }>(
    `${sql} ORDER BY created_at DESC, id LIMIT 3`,
  )
  return rows.length > 0 ? random.oneOf(rows) : undefined
}

/** The owner borrows the phone. */
function asOwner(house: House, work: (store: StoreService) => unknown) {
  const person = personOf(house)
  signInAs(house, house.people[0]!)
  try {
    // Nothing is awaited here: only what the work does before it returns is sure to run as the
    // owner.
    work(house.app.store())
  } finally {
    signInAs(house, person)
  }
}

const billWork = (name: string, work: (house: House, id: string) => unknown): Operation => ({
  name,
  weight: 200,
  plan(house) {
    const bill = someOf(
      house,
      "SELECT * FROM bill_invoices WHERE status IN ('ISSUED', 'PART', 'PAID')",
    )
    return bill && { run: () => work(house, bill.id) }
  },
})

/**
 * A lease of whatever status counts, deleted or not, so a room whose tenant has left is not empty
 * in this sense.
 */
const emptyRooms = `SELECT * FROM kos_units u WHERE deleted_at IS NULL
  AND NOT EXISTS (SELECT 1 FROM kos_leases WHERE unit_id = u.id)`

/** What one phone does to a bill or a room while another one goes on with it as it was. */
export const feesAndRooms: readonly Operation[] = [
  billWork('late fee waived', (house, id) =>
    asOwner(house, (store) =>
      waiveLateFee(store, id, house.random.from(1, 9000), `Sakit ${house.random.below(1e9)}`),
    ),
  ),
  billWork('bill sent again', ({ app }, id) => markInvoiceSent(app.store(), id)),
  {
    name: 'room put out of use, or back',
    weight: 60,
    plan(house) {
      const room = someOf(house, emptyRooms)
      if (!room) return { run: () => addRoom(house) }
      const status = room.status === 'NONAKTIF' ? null : 'NONAKTIF'
      return { run: () => asOwner(house, (store) => setUnitStatus(store, room.id, status)) }
    },
  },
  {
    name: 'tenant moved into a room that was empty',
    weight: 40,
    plan(house) {
      const room = someOf(house, emptyRooms)
      const input = { customerId: anyCustomerId(house), startOn: businessToday(house.db) }
      return (
        room && {
          run: () => asOwner(house, (store) => createLease(store, newLease(room.id, input))),
        }
      )
    },
  },
]

/** When and why, of each late fee that was waived. */
export const waivedFees = ({ db }: House) =>
  db
    .select<{ waiver: string }>(
      `SELECT w.value ->> 'at' || ' ' || (w.value ->> 'amount') || ' ' || (w.value ->> 'reason') AS waiver
       FROM bill_invoices i, json_each(i.late_fee_waived_json) w ORDER BY waiver`,
    )
    .map(({ waiver }) => waiver)

/**
 * One phone may move a tenant in while another, which still sees the room empty, puts it out of
 * use. A row here means that both changes stand; the test expects none once the phones agree.
 */
export const livedInButUnused = ({ db }: House) =>
  db.select(
    `SELECT u.id FROM kos_units u JOIN kos_leases l ON l.unit_id = u.id
     WHERE u.status = 'NONAKTIF' AND l.deleted_at IS NULL
       AND l.status IN ('DIPESAN', 'AKTIF', 'AKAN_KELUAR')`,
  )
