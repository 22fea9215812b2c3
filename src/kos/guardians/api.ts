/*
 * Gives the app's screens one table of calls for guardians and the guard's tasks, all passed
 * through `signedIn`. The keys are the names callers use and may differ from the functions behind
 * them, as `takeTask` does from `takeGuardTask`.
 */
import { signedIn } from '../../store/calls'
import { addGuardian, guardianForm } from './add-guardian'
import { pauseGuardianRequests, recordGuardTaskResult, takeGuardTask } from './guard-task-actions'
import { tickGuardTasks } from './guard-task-alarm'
import { listGuardTasks } from './guard-tasks'
import { consentPage, guardianList } from './guardian-list'
import {
  approveGuardian,
  declineGuardian,
  recordGuardianConsent,
  revokeGuardian,
  rotateGuardianLink,
} from './guardian-steps'

/**
 * Functions such as `addGuardian` take the store first, then the caller's arguments.
 */
export const guardiansApi = signedIn({
  list: guardianList,
  form: guardianForm,
  add: addGuardian,
  approve: approveGuardian,
  consentPage,
  recordConsent: recordGuardianConsent,
  decline: declineGuardian,
  revoke: revokeGuardian,
  rotateLink: rotateGuardianLink,
  tasks: listGuardTasks,
  tick: tickGuardTasks,
  takeTask: takeGuardTask,
  recordTaskResult: recordGuardTaskResult,
  pauseRequests: pauseGuardianRequests,
})
