/*
 * Bundles the calls for room types and wraps them in signedIn; utilityModes is a value, so a
 * function is put around it.
 */
import { signedIn } from '../../store/calls'
import { utilityModes } from '../settings/utility-rules'
import { saveUnitType, unitTypeForm } from './room-type-form'
import { unitTypeList } from './room-types'
import { addTypePhoto, readTypePhoto, removeTypePhoto } from './type-photos'

export const roomTypesApi = signedIn({
  list: unitTypeList,
  form: unitTypeForm,
  save: saveUnitType,
  addPhoto: addTypePhoto,
  removePhoto: removeTypePhoto,
  photo: readTypePhoto,
  utilityModes: () => utilityModes,
})
