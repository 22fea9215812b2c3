import type { AppContext } from '../../store/app-context'
import { branchPicker, chooseBranch, moveDevice } from './device-location'
import { locationForm, readTypedLocation, type TypedLocation } from './location-form'
import { branchList } from './location-list'
import { archiveLocation, restoreLocation, setLocationActive } from './location-state'
import { saveLocation } from './save-location'

export const branchesApi = (app: AppContext) => ({
  picker: () => branchPicker(app.db),
  choose: (locationId: string) => chooseBranch(app, locationId),
  moveDevice: (locationId: string) => moveDevice(app, locationId),
  list: () => branchList(app.store()),
  form: (id?: string) => locationForm(app.store(), id),
  save: (typed: TypedLocation, id?: string) =>
    saveLocation(app.store(), readTypedLocation(typed), id),
  setActive: (id: string, active: boolean, force?: boolean) =>
    setLocationActive(app.store(), id, active, force),
  archive: (id: string, typedName: string, pin: string) =>
    archiveLocation(app.store(), id, typedName, pin),
  restore: (id: string, pin: string) => restoreLocation(app.store(), id, pin),
})
