/*
 * Gathers the calls for gate settings, late entries and visitors behind signedIn. The keys are the
 * names callers use: setPost, for instance, runs setGatePost.
 */
import { signedIn } from '../../store/calls'
import {
  listGateRooms,
  postGuestsInside,
  recordGuestArrival,
  recordGuestExit,
} from '../gate/gate-visitors'
import { lateEntryForm, lateTimeProblem, saveLateEntry } from '../gate/late-entries'
import { gateSettingsView, saveGateSettings, setGatePost } from './gate-settings'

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
