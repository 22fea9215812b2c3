/*
 * Gathers the calls for reading and saving the house's settings into one object, wrapped by
 * signedIn.
 */
import { signedIn } from '../../store/calls'
import { saveWaTexts, waTextsForm } from '../messages/wa-texts'
import { billingRulesForm, saveBillingRules } from '../settings/billing-rules'
import { emergencyForm, saveEmergencyForm, saveEmergencyInfo } from '../settings/emergency-info'
import { houseRulesForm, houseRulesPreview, saveHouseRules } from '../settings/house-rules-form'
import { saveHouseZone } from '../settings/house-zone'
import { rentRulesForm, saveRentRules } from '../settings/rent-rules'

/**
 * Mind the emergency names: saveEmergencyInfo here runs saveEmergencyForm, while the imported
 * saveEmergencyInfo is reached as addEmergencyPhoto.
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
