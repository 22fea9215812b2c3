import type { AppContext } from '../../store/app-context'
import { utilityModes } from '../settings/utility-rules'
import { saveUnitType, type UnitTypeInput, unitTypeForm } from './room-type-form'
import { unitTypeList } from './room-types'
import { addTypePhoto, readTypePhoto, removeTypePhoto } from './type-photos'

export const roomTypesApi = (app: AppContext) => ({
  list: () => unitTypeList(app.store()),
  form: (id?: string) => unitTypeForm(app.store(), id),
  save: (input: UnitTypeInput, id?: string) => saveUnitType(app.store(), input, id),
  addPhoto: (typeId: string, picture: Uint8Array) => addTypePhoto(app, typeId, picture),
  removePhoto: (typeId: string, photoId: string) => removeTypePhoto(app, typeId, photoId),
  photo: (photoId: string) => readTypePhoto(app, photoId),
  utilityModes: () => utilityModes,
})
