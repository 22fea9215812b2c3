import { balanceOperations } from './balances'
import { billOperations } from './bills'
import { cashOperations } from './cash'
import { creditOperations } from './credit'
import { customerOperations } from './customers'
import { facilityOperations } from './facilities'
import { guestOperations } from './guests'
import { handoverOperations } from './handovers'
import type { Operation } from './house'
import { importOperations } from './imports'
import { leaseOperations } from './leases'
import { moveOutOperations } from './move-outs'
import { pickupOperations } from './parcel-pickups'
import { parcelOperations } from './parcels'
import { renewalOperations } from './renewals'
import { repairOperations } from './repairs'
import { returnOperations } from './returns'
import { saleOperations } from './sales'
import { proofOperations } from './transfer-proofs'
import { voidOperations } from './voids'

/** Everything that moves money. What is new joins here and is tried together with all the rest. */
export const operations: readonly Operation[] = [
  ...saleOperations,
  ...returnOperations,
  ...voidOperations,
  ...cashOperations,
  ...facilityOperations,
  ...repairOperations,
  ...handoverOperations,
  ...creditOperations,
  ...customerOperations,
  ...leaseOperations,
  ...importOperations,
  ...renewalOperations,
  ...billOperations,
  ...proofOperations,
  ...guestOperations,
  ...moveOutOperations,
  ...balanceOperations,
  ...parcelOperations,
  ...pickupOperations,
]
