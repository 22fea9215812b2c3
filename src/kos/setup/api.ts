import { signedIn } from '../../store/calls'
import { setKosMode, switchRentKind } from '../settings/kos-settings'
import { applyKosSetup, kosSetupForm } from './apply-kos-setup'
import { kosSettingsView } from './settings-menu'

export const kosSetupApi = signedIn({
  form: kosSetupForm,
  apply: applyKosSetup,
  settings: kosSettingsView,
  setMode: setKosMode,
  switchRentKind,
})
