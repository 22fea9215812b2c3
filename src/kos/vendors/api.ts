/*
 * Groups the listing and saving of vendors into calls wrapped by signedIn.
 */
import { signedIn } from '../../store/calls'
import type { StoreService } from '../../store/store-service'
import { listActiveVendors, saveVendor } from './vendors'

export const vendorsApi = signedIn({
  list: ({ db }: StoreService) => listActiveVendors(db),
  save: saveVendor,
})
