import { profileForm } from '../../store/business-profile'
import type { StoreService } from '../../store/store-service'
import { inviteLineView } from './invite-line'

export function profileView(store: StoreService) {
  store.requirePermission('settings.manage')
  return { form: profileForm(store.db), inviteLine: inviteLineView(store) }
}
