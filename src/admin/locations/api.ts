import { signedIn } from '../../store/calls'
import { chooseLocation, locationPicker, moveDevice } from './device-location'
import { locationForm, saveTypedLocation } from './location-form'
import { locationList } from './location-list'
import { archiveLocation, restoreLocation, setLocationActive } from './location-state'

export const locationsApi = {
  ...signedIn({
    list: locationList,
    form: locationForm,
    save: saveTypedLocation,
    setActive: setLocationActive,
    archive: archiveLocation,
    restore: restoreLocation,
  }),
  picker: locationPicker,
  choose: chooseLocation,
  moveDevice,
}
