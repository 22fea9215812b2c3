import type { AppContext } from '../../store/app-context'
import { loadSession } from '../../store/session'
import { type AuditFilter, auditEntries, auditFilterChoices } from './audit-entries'
import { changeOwnPin } from './own-pin'
import { roleForm, roleList } from './role-views'
import { type RoleInput, saveRole } from './roles'
import { createStaff, type NewStaff, type StaffChanges, updateStaff } from './staff-accounts'
import { staffForm, staffList } from './staff-views'

export const staffApi = (app: AppContext) => ({
  list: () => staffList(app.store()),
  form: (id?: string) => staffForm(app.store(), id),
  create: (staff: NewStaff) => createStaff(app.store(), staff),
  update: async (staff: StaffChanges) => {
    await updateStaff(app.store(), staff)
    // A new role or outlet of one's own counts at once.
    if (staff.id === app.session?.userId) app.setUser(loadSession(app.db, staff.id))
  },
  roles: () => roleList(app.store()),
  roleForm: (id?: string) => roleForm(app.store(), id),
  saveRole: (role: RoleInput) => saveRole(app.store(), role),
  changeOwnPin: (present: string, next: string) => changeOwnPin(app.store(), present, next),
  activity: (filter: AuditFilter) => auditEntries(app.store(), filter),
  activityChoices: () => auditFilterChoices(app.store()),
})
