/*
 * Loads and saves the setting that mails a daily report. Loading combines the stored setting with
 * the state of the cloud connection and tells whether the user may change it. Saving checks
 * permission, ownership and address before it writes the setting and its audit entry in one
 * transaction. Both need settings.manage, but only saving demands the owner.
 */
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { ownerSessionOf } from '../../sync/owner-account/owner-session'
import { emailProblem } from '../../values/account-rules'
import { AppError } from '../../values/app-error'
import { longDayText } from '../../values/days'
import { patchDailyEmailSetting, readDailyEmailSetting } from './daily-email-setting'

export interface DailyEmailForm {
  enabled: boolean
  to: string
}

const isOwner = ({ session }: StoreService) => session.systemRole === 'OWNER'

export async function dailyEmailForm(store: StoreService) {
  store.requirePermission('settings.manage')
  const isConnected = !(await store.cloud.needsToken())
  const { enabled, to, lastSentFor, lastError } = readDailyEmailSetting(store.db)
  // The stored address wins; the account's is merely a suggestion, and loading the form doesn't
  // save it.
  const values: DailyEmailForm = { enabled, to: to ?? (await accountEmail(store)) ?? '' }
  return {
    values,
    canChange: isOwner(store),
    sentText: lastSentFor && `Terakhir terkirim: laporan ${longDayText(lastSentFor)}.`,
    /** Why no report comes, if anything stands in its way. */
    problem: isConnected
      ? enabled && lastError && `Laporan terakhir belum terkirim. ${lastError}`
      : 'HP ini belum tersambung ke akun pemilik, jadi laporan belum bisa dikirim.',
  }
}

/** A mistyped address could be a stranger's: only a confirmed one is offered. */
async function accountEmail(store: StoreService) {
  // Anyone but the owner gets no suggestion from the account.
  const account = isOwner(store) ? await ownerSessionOf(store).load() : undefined
  return account?.emailConfirmed ? account.email : undefined
}

/** The report shows all buildings, so nobody but the owner says where it goes. */
export function saveDailyEmail(store: StoreService, { enabled, to: typed }: DailyEmailForm) {
  store.requirePermission('settings.manage')
  if (!isOwner(store)) throw new AppError('FORBIDDEN', 'Hanya Pemilik yang bisa mengubah.')
  const to = typed.trim() || null
  // Switched off, an empty field is fine, but a filled one must still be valid. Switched on, an
  // address is required.
  const problem = (enabled || to) && emailProblem(typed)
  if (problem) throw new AppError('VALIDATION', problem).at('to')
  const { db } = store
  db.transaction(() => {
    const stored = readDailyEmailSetting(db)
    // An unchanged form keeps lastError and lastAttemptAt, so saving it again doesn't shorten the
    // wait for the next try, and it leaves no audit entry.
    if (stored.enabled === enabled && stored.to === to) return
    // To another address it is tried at once.
    patchDailyEmailSetting(db, { enabled, to, lastError: null, lastAttemptAt: null })
    const before = { enabled: stored.enabled, email: stored.to }
    writeAudit(
      store,
      'UPDATE',
      'settings',
      'reports.dailyEmail',
      { enabled, email: to },
      { before },
    )
  })
}
