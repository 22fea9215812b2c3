/*
 * Gathers the functions that load, save and confirm a building's public profile, and two more for
 * its point and tile, into one object through signedIn.
 */
import { signedIn } from '../../store/calls'
import { confirmPublicReview } from './confirm-review'
import { directoryProfile } from './directory-profile'
import { decidePendingPoint } from './pending-point'
import { profileTile } from './profile-tile'
import { saveDirectoryProfile } from './save-listing'

export const listingApi = signedIn({
  profile: directoryProfile,
  save: saveDirectoryProfile,
  decidePoint: decidePendingPoint,
  confirmReview: confirmPublicReview,
  tile: profileTile,
})
