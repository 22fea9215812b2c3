/*
 * Offers the old-contract photo functions to signed-in callers, under short names.
 */
import { signedIn } from '../../store/calls'
import { addOldContractPhoto, readOldContractPhoto } from './old-contract-photos'

export const oldContractsApi = signedIn({
  addPhoto: addOldContractPhoto,
  photo: readOldContractPhoto,
})
