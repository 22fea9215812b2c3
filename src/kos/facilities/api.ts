/*
 * Gathers the facility functions under the names that callers use and wraps them in signedIn,
 * which fills in the store: facilities.add(kinds, building) reaches addFacilitiesFromTemplates
 * with the store put first.
 */
import { signedIn } from '../../store/calls'
import { addFacilitiesFromTemplates } from './add-facilities'
import { saveFacilityCostRule, saveFacilityTask } from './change-facility'
import { checkFacilityTask } from './check-facility'
import { recordFacilityEvent } from './facility-events'
import { facilityList } from './facility-list'
import { facilityPage } from './facility-page'

export const facilitiesApi = signedIn({
  list: facilityList,
  add: addFacilitiesFromTemplates,
  page: facilityPage,
  check: checkFacilityTask,
  record: recordFacilityEvent,
  saveTask: saveFacilityTask,
  changeSettings: saveFacilityCostRule,
})
