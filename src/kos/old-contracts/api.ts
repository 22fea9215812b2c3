import { signedIn } from '../../store/calls'
import { addOldContractPhoto, oldContractPhotos, readOldContractPhoto } from './old-contract-photos'

export const oldContractsApi = signedIn({
  photos: oldContractPhotos,
  addPhoto: addOldContractPhoto,
  photo: readOldContractPhoto,
})
