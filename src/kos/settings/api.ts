import { signedIn } from '../../store/calls'
import { rentRulesForm, saveRentRules } from './rent-rules'
import { settingsList } from './settings-list'

export const settingsApi = signedIn({
  list: settingsList,
  rentRules: rentRulesForm,
  saveRentRules,
})
