import { signedIn } from '../../store/calls'
import { cancelGateEvent, setGateEventVehicle } from './gate-corrections'
import { recordTenantMovement } from './gate-movements'
import { gateSettingsView, saveGateSettings, setGatePost } from './gate-settings'
import {
  gateGuestsInside,
  listGateRooms,
  recordGuestArrival,
  recordGuestExit,
} from './gate-visitors'
import { lateEntryForm, lateTimeProblem, saveLateEntry } from './late-entries'

export const gateApi = signedIn({
  settings: gateSettingsView,
  saveSettings: saveGateSettings,
  setPost: setGatePost,
  recordMovement: recordTenantMovement,
  cancel: cancelGateEvent,
  setVehicle: setGateEventVehicle,
  lateEntryForm,
  lateTimeProblem,
  saveLateEntry,
  guestsInside: gateGuestsInside,
  rooms: listGateRooms,
  recordGuestArrival,
  recordGuestExit,
})
