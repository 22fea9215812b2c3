/*
 * Gathers the calls for listing, viewing, editing and erasing tenants and for settling their
 * balances into one object, wrapped by `signedIn`.
 */
import { signedIn } from '../../store/calls'
import { eraseTenant } from './erase-tenant'
import { saveTenant, tenantForm } from './save-tenant'
import { returnBalance, takeDebt } from './tenant-balance'
import { tenantChoices, tenantList } from './tenant-list'
import { tenantPage } from './tenant-page'

export const tenantsApi = signedIn({
  list: tenantList,
  choices: tenantChoices,
  page: tenantPage,
  form: tenantForm,
  save: saveTenant,
  erase: eraseTenant,
  returnBalance,
  takeDebt,
})
