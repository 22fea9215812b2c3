/*
 * Gathers the calls about vacant rooms under core.vacancy, where screens and tests use them
 * without passing the store.
 */
import { signedIn } from '../../store/calls'
import { fetchVacancySlug, saveVacancySlug } from './vacancy-address'
import { vacancyPage } from './vacancy-page'
import { hideVacantRoom, saveVacancySettings } from './vacancy-settings'

export const vacancyApi = signedIn({
  page: vacancyPage,
  saveSettings: saveVacancySettings,
  hideRoom: hideVacantRoom,
  address: fetchVacancySlug,
  saveAddress: saveVacancySlug,
})
