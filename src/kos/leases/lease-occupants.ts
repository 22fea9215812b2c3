import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import type { Day } from '../../values/days'

export interface NewOccupant {
  /** For one that two phones may add. */
  id?: string
  leaseId: string
  customerId: string
  /** Whoever holds the contract, or somebody who lives there as well. */
  role: 'PENANGGUNG' | 'TAMBAHAN'
  fromOn: Day
}

/** In the transaction of the lease; gives the occupant's id. */
export function insertLeaseOccupant(db: LocalDb, occupant: NewOccupant): string {
  const row = { ...newRow(), ...(occupant.id && { id: occupant.id }) }
  insertRow(db, 'kos_lease_occupants', {
    ...row,
    lease_id: occupant.leaseId,
    customer_id: occupant.customerId,
    role: occupant.role,
    from_on: occupant.fromOn,
    track_code: newTrackCode(),
  })
  return row.id
}

/** The secret in the address of a tenant's own web page: 16 signs that an address can hold. */
export const newTrackCode = () =>
  btoa(String.fromCharCode(...crypto.getRandomValues(new Uint8Array(12))))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
