/*
 * Gathers the location calls in one object. `signedIn` wraps those that work on a signed-in store;
 * the picker, first choice and move take the app context, as the first choice happens before any
 * sign-in.
 */
import { signedIn } from '../../store/calls'
import { chooseLocation, locationPicker, moveDevice } from './device-location'
import { locationForm, saveTypedLocation } from './location-form'
import { locationList } from './location-list'
import { archiveLocation, restoreLocation, setLocationActive } from './location-state'
import { saveOpeningHours } from './save-location'

export const locationsApi = {
  ...signedIn({
    list: locationList,
    form: locationForm,
    save: saveTypedLocation,
    saveHours: saveOpeningHours,
    setActive: setLocationActive,
    archive: archiveLocation,
    restore: restoreLocation,
  }),
  picker: locationPicker,
  choose: chooseLocation,
  moveDevice,
}
