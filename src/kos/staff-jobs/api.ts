/*
 * Hands the staff page and the rights setter to signedIn together.
 */
import { signedIn } from '../../store/calls'
import { setStaffRights } from './staff-jobs'
import { staffJobsPage } from './staff-jobs-page'

export const staffJobsApi = signedIn({ page: staffJobsPage, setRights: setStaffRights })
