import { signedIn } from '../../store/calls'
import { billingRulesForm, saveBillingRules } from './billing-rules'
import { rentRulesForm, saveRentRules } from './rent-rules'
import { settingsList } from './settings-list'
import { saveWaTexts, waTextsForm } from './wa-texts'

export const settingsApi = signedIn({
  list: settingsList,
  rentRules: rentRulesForm,
  saveRentRules,
  billingRules: billingRulesForm,
  saveBillingRules,
  waTexts: waTextsForm,
  saveWaTexts,
})
