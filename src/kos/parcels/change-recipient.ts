/*
 * Gives a waiting parcel another owner and works out the columns that change with it. The choice
 * is matched against the current occupants, the change is logged, and the id of that log entry
 * feeds a new pickup code where one is due. Settling a claim uses the same two helpers for a
 * parcel that went to the wrong person.
 */
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isWaiting } from './parcel-age'
import { addPackageLog, loadPackage, updatePackageRow } from './parcel-records'
import { codeOfEntry, NOT_WAITING_TEXT } from './pickup-code'
import { currentOccupants, matchPackageRecipient, type RecipientMatch } from './recipients'

type Parcel = Row<'kos_packages'>

/**
 * Either field may be missing; with neither, the match gets no name to go by either.
 */
export interface ChosenRecipient {
  customerId?: string
  unitId?: string
}

/** Points a parcel that still waits at the right tenant or room. */
export function changePackageRecipient(
  store: StoreService,
  packageId: string,
  chosen: ChosenRecipient,
) {
  store.requirePermission('services.operate')
  const { db } = store
  db.transaction(() => {
    const { row } = loadPackage(store, packageId)
    if (!isWaiting(row.status)) throw new AppError('INVALID', NOT_WAITING_TEXT)
    // What is written on it tells apart the people of one room, but chooses nobody by itself.
    const recipientName = chosen.customerId || chosen.unitId ? row.recipient_name : null
    const match = matchPackageRecipient({ ...chosen, recipientName }, currentOccupants(db))
    const { unitId, customerId, owner } = match
    // Logged before the row is updated, because a new pickup code is derived from this entry's id.
    const entryId = addPackageLog(store, packageId, 'UBAH_PENERIMA', {
      from: ownerOf(row),
      to: { unitId, customerId, owner },
    })
    // A parcel with a code that moves from room 1 to room 2 gets a new code; moved between two
    // people of room 1, it keeps the old one.
    updatePackageRow(db, packageId, ownerColumns(db, row, match, entryId))
  })
}

export const ownerOf = ({ unit_id, customer_id }: Parcel) => ({
  unitId: unit_id,
  customerId: customer_id,
})

/** The people of its former room know the old code. */
export const ownerColumns = (
  db: LocalDb,
  parcel: Parcel,
  { unitId, customerId }: RecipientMatch,
  entryId: string,
) => ({
  unit_id: unitId,
  customer_id: customerId,
  location_id: unitId
    ? (findRow(db, 'kos_units', unitId)?.location_id ?? null)
    : parcel.location_id,
  ...(parcel.pickup_code &&
    parcel.unit_id &&
    parcel.unit_id !== unitId && { pickup_code: codeOfEntry(entryId) }),
})
