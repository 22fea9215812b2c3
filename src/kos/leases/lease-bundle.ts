import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { loadKosUnit } from '../rooms/room-records'
import type { KosUnit } from '../rooms/rooms'
import { type KosLease, loadKosLease } from '../tenancies/lease-records'

export type LeaseVehicle = Row<'kos_lease_vehicles'>

export interface LeaseOccupant extends Row<'kos_lease_occupants'> {
  name: string
  /** null also for a person who may not see contacts. */
  phone: string | null
}

/** A lease with what hangs on it. */
export interface LeaseBundle {
  lease: KosLease
  unit: KosUnit
  /** The holder first; also those who have left. */
  occupants: LeaseOccupant[]
  /** Also those that are gone. */
  vehicles: LeaseVehicle[]
}

export function loadLeaseBundle(store: StoreService, leaseId: string): LeaseBundle {
  const { db } = store
  const lease = loadKosLease(db, leaseId)
  const seesContacts = store.hasPermission('customers.contact')
  return {
    lease,
    unit: loadKosUnit(db, lease.unit_id),
    occupants: db
      .select<LeaseOccupant>(
        // Somebody whose own row has not arrived from the other phone yet lives here all the same.
        `SELECT o.*, coalesce(c.name, '') AS name, c.phone
         FROM kos_lease_occupants o LEFT JOIN customers c ON c.id = o.customer_id
         WHERE o.lease_id = ? AND o.deleted_at IS NULL
         ORDER BY o.role <> 'PENANGGUNG', o.created_at, o.id`,
        [leaseId],
      )
      .map((occupant) => (seesContacts ? occupant : { ...occupant, phone: null })),
    vehicles: db.select<LeaseVehicle>(
      `SELECT * FROM kos_lease_vehicles WHERE lease_id = ? AND deleted_at IS NULL
       ORDER BY from_on, plate, id`,
      [leaseId],
    ),
  }
}

export const holderName = ({ occupants }: Pick<LeaseBundle, 'occupants'>) =>
  occupants.find(({ role }) => role === 'PENANGGUNG')?.name ?? ''
