/*
 * Puts the setup form, the setup itself, the mode and the rent kinds behind one object made by
 * signedIn.
 */
import { signedIn } from '../../store/calls'
import { setKosMode, switchRentKind } from '../settings/kos-settings'
import { applyKosSetup, kosSetupForm } from './apply-kos-setup'
import { kosModeChoices } from './kos-mode'

export const kosSetupApi = signedIn({
  form: kosSetupForm,
  apply: applyKosSetup,
  mode: kosModeChoices,
  setMode: setKosMode,
  switchRentKind,
})
