import { signedIn } from '../../store/calls'
import { kosModeChoices } from '../settings/kos-mode'
import { setKosMode, switchRentKind } from '../settings/kos-settings'
import { applyKosSetup, kosSetupForm } from './apply-kos-setup'

export const kosSetupApi = signedIn({
  form: kosSetupForm,
  apply: applyKosSetup,
  mode: kosModeChoices,
  setMode: setKosMode,
  switchRentKind,
})
