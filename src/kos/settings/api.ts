/*
 * Collects the settings functions under the names the screens call on core.settings, and passes
 * them through signedIn as one group.
 */
import { signedIn } from '../../store/calls'
import { billingRulesForm, saveBillingRules } from './billing-rules'
import { emergencyForm, saveEmergencyForm, saveEmergencyInfo } from './emergency-info'
import { houseRulesForm, houseRulesPreview, saveHouseRules } from './house-rules-form'
import { saveHouseZone } from './house-zone'
import { rentRulesForm, saveRentRules } from './rent-rules'
import { saveWaTexts, waTextsForm } from './wa-texts'

/**
 * Mind the emergency names: saveEmergencyInfo here runs saveEmergencyForm, while the function
 * called saveEmergencyInfo is behind addEmergencyPhoto.
 */
export const settingsApi = signedIn({
  rentRules: rentRulesForm,
  saveRentRules,
  billingRules: billingRulesForm,
  saveBillingRules,
  waTexts: waTextsForm,
  saveWaTexts,
  houseRules: houseRulesForm,
  houseRulesPreview,
  saveHouseRules,
  emergencyInfo: emergencyForm,
  saveEmergencyInfo: saveEmergencyForm,
  addEmergencyPhoto: saveEmergencyInfo,
  saveZone: saveHouseZone,
})
