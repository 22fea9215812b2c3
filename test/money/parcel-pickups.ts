/*
 * Plans the two ways in which a waiting or fetched parcel changes hands: a pickup that brings cash
 * on delivery back to the house, and a parcel that the wrong person took. Both draw a parcel by
 * its status and give no plan where there is none.
 */
import type { Row } from '../../src/db/schema/tables'
import { recordPackageClaim, resolvePackageClaim } from '../../src/kos/parcels/claims'
import { recordHandOut } from '../../src/kos/parcels/hand-out'
import { addRoom } from '../rooms'
import type { House, Operation } from './house'
import { forbidden } from './leases'
import { withoutShift } from './sales'

/**
 * The fixed order makes the same seed pick the same parcel.
 */
function someParcel({ db, random }: House, status: string) {
  const parcels = db.select<Row<'kos_packages'>>(
    'SELECT * FROM kos_packages WHERE status = ? ORDER BY id',
    [status],
  )
  return parcels.length > 0 ? random.oneOf(parcels) : undefined
}

const pickup: Operation = {
  name: 'parcel fetched and paid back',
  plan(house) {
    const parcel = someParcel(house, 'MENUNGGU')
    if (!parcel) return undefined
    const { id, cod_idr: paid } = parcel
    return {
      // What was paid for the parcel returns to both the drawer and the cash account.
      run: (store) => recordHandOut(store, id, { mode: 'NO_CODE' }),
      moves: { drawer: paid!, [`account ${house.accounts.CASH}`]: paid! },
      refused: withoutShift(house),
    }
  },
}

const mixUp: Operation = {
  name: 'parcel back from the wrong person',
  weight: 4,
  plan(house) {
    const parcel = someParcel(house, 'DIAMBIL')
    if (!parcel) return undefined
    return {
      run: (store) =>
        store.db.transaction(() => {
          // The claim is recorded before it is resolved, both in one transaction.
          recordPackageClaim(store, parcel.id)
          resolvePackageClaim(store, parcel.id, 'TERTUKAR', addRoom(house))
        }),
      refused: forbidden(house, 'services.manage'),
    }
  },
}

export const pickupOperations = [pickup, mixUp]
