/*
 * Gathers the gate functions for settings, visitors and late entries under the names their callers
 * use, and hands them to `signedIn` as one object, with no logic of its own.
 */
import { signedIn } from '../../store/calls'
import { gateSettingsView, saveGateSettings, setGatePost } from './gate-settings'
import {
  listGateRooms,
  postGuestsInside,
  recordGuestArrival,
  recordGuestExit,
} from './gate-visitors'
import { lateEntryForm, lateTimeProblem, saveLateEntry } from './late-entries'

export const gateApi = signedIn({
  settings: gateSettingsView,
  saveSettings: saveGateSettings,
  setPost: setGatePost,
  lateEntryForm,
  lateTimeProblem,
  saveLateEntry,
  guestsInside: postGuestsInside,
  rooms: listGateRooms,
  recordGuestArrival,
  recordGuestExit,
})
