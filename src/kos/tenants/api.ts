import { signedIn } from '../../store/calls'
import { saveTenant, tenantForm } from './save-tenant'
import { tenantChoices, tenantList } from './tenant-list'

export const tenantsApi = signedIn({
  list: tenantList,
  choices: tenantChoices,
  form: tenantForm,
  save: saveTenant,
})
