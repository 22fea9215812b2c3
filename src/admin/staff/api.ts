/*
 * Gathers the staff calls that the app offers. Those passed to signedIn are written for a store,
 * while update takes the app itself, because it may have to replace the session as well as save.
 */
import type { AppContext } from '../../store/app-context'
import { signedIn } from '../../store/calls'
import { loadSession } from '../../store/session'
import { auditEntries, auditFilterChoices } from './audit-entries'
import { changeOwnPin } from './own-pin'
import { roleForm, roleList } from './role-views'
import { saveRole } from './roles'
import { createStaff, type StaffChanges, updateStaff } from './staff-accounts'
import { staffForm, staffList } from './staff-views'

export const staffApi = {
  ...signedIn({
    list: staffList,
    form: staffForm,
    create: createStaff,
    roles: roleList,
    roleForm,
    saveRole,
    changeOwnPin,
    activity: auditEntries,
    activityChoices: auditFilterChoices,
  }),
  async update(app: AppContext, staff: StaffChanges) {
    // Has to finish first: loadSession below reads the person back from the database.
    await updateStaff(app.store(), staff)
    // A new role or location of one's own counts at once.
    if (staff.id === app.session?.userId) app.setUser(loadSession(app.db, staff.id))
  },
}
