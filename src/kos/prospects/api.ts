/*
 * Bundles the calls for prospects, both reading and changing, behind signedIn; the tests reach
 * them as core.prospects.
 */
import { signedIn } from '../../store/calls'
import { prospectList } from './prospect-list'
import { setProspectStatus } from './prospect-progress'
import { prospectForm, saveProspect } from './save-prospect'
import { vacantRooms } from './vacant-rooms'

export const prospectsApi = signedIn({
  list: prospectList,
  setStatus: setProspectStatus,
  form: prospectForm,
  save: saveProspect,
  vacantRooms,
})
