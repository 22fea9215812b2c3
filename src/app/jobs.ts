import { appClock } from '../db/clock'
import { readPushState } from '../directory/push/push-state'
import { readPaymentNotes } from '../kos/billing/payments/payment-notes'
import type { AppContext } from '../store/app-context'
import { businessToday } from '../store/business-zone'
import { hasBusinessProfile } from '../store/first-screen'
import { HOUR, hasPassed, type Job, MINUTE, SECOND } from '../store/periodic-work'
import { readSetting } from '../store/settings'
import { syncFlag } from '../store/sync-flag'
import { loadSyncSettings } from '../store/sync-settings'
import { telemetryDue } from '../sync/device-report/telemetry-state'
import { isClockTrusted } from './clock-leap'
import { refreshes, removals, runPasses } from './passes'

/** All that the app does by itself while it is open. */
export const jobs = (app: AppContext): Job[] => [
  { run: () => storeLeftPayments(app), firstAfter: 0, inBackground: true },
  { run: () => storeWaitingPayments(app), firstAfter: MINUTE, every: MINUTE, inBackground: true },
  {
    run: () => app.errorLog.save(),
    firstAfter: MINUTE,
    every: MINUTE,
    inBackground: true,
  },
  // The first screen is there by then.
  { run: () => recallUpdate(app), firstAfter: SECOND, inBackground: true },
  { run: () => checkForUpdate(app), firstAfter: 5 * SECOND, onReturn: true },
  // Soon, as many only look in. A copy made in the background is as good as any.
  {
    run: () => backUpDaily(app),
    firstAfter: 10 * SECOND,
    every: HOUR,
    onReturn: true,
    inBackground: true,
  },
  // Asked often, so that it comes at six; what is not due costs nothing.
  { run: () => sendDailyReport(app), firstAfter: 40 * SECOND, every: 10 * MINUTE, onReturn: true },
  { run: () => sendContacts(app), firstAfter: MINUTE, every: HOUR, onReturn: true },
  { run: () => sendDeviceReport(app), firstAfter: MINUTE, every: MINUTE },
  { run: () => refreshSupport(app, true), firstAfter: 8 * SECOND, onReturn: true },
  { run: () => refreshSupport(app), firstAfter: MINUTE, every: MINUTE },
  { run: () => checkClock(app), firstAfter: 10 * SECOND, every: MINUTE, onReturn: true },
  { run: () => publishNewProfile(app), firstAfter: MINUTE, every: MINUTE },
  { run: () => publishProfile(app), firstAfter: 2 * MINUTE, every: HOUR, onReturn: true },
  { run: () => sendWhatsApp(app), firstAfter: 15 * SECOND, every: 15 * SECOND },
  // Also follows who signs in and what becomes of sync.
  { run: () => registerForMessages(app), firstAfter: 10 * SECOND, every: 30 * SECOND },
  { run: () => connectPhone(app), firstAfter: 3 * SECOND, every: 5 * MINUTE, onReturn: true },
  { run: () => syncAtOnce(app), firstAfter: 3 * SECOND, onReturn: true },
  { run: () => syncWhenDue(app), firstAfter: 8 * SECOND, every: 5 * SECOND },
  // Asked often, as a new day doesn't wait for the hour.
  {
    run: hourly(
      () => businessToday(app.db),
      () => isClockTrusted(app.db) && runPasses(app, removals),
    ),
    firstAfter: 20 * SECOND,
    every: 20 * SECOND,
    onReturn: true,
  },
  {
    run: hourly(
      () => `${businessToday(app.db)} ${app.session?.userId}`,
      () => runPasses(app, refreshes),
    ),
    firstAfter: 5 * SECOND,
    every: 20 * SECOND,
    onReturn: true,
    onSignIn: true,
  },
]

const isSyncing = ({ db }: AppContext) => loadSyncSettings(db).enabled && !syncFlag(db, 'joining')

async function syncAtOnce(app: AppContext) {
  if (!isSyncing(app)) return
  const { runSync } = await import('../sync/sync-run')
  await runSync(app)
}

async function syncWhenDue(app: AppContext) {
  if (!isSyncing(app)) return
  const { runSync, isSyncDue } = await import('../sync/sync-run')
  const { kosHomeAlertLevel } = await import('../kos/home/alert-level')
  if (isSyncDue(app.db, kosHomeAlertLevel(app.db) === 'alert')) await runSync(app)
}

/** Money was taken, and the app closed before it was stored. */
async function storeLeftPayments(app: AppContext) {
  if (readPaymentNotes(app.db).length === 0) return
  const { storeLeftPayments } = await import('../kos/billing/payments/noted-payments')
  storeLeftPayments(app, (error) => app.errorLog.record(error, 'payments'))
}

/** Money was taken, and the phone was full. */
async function storeWaitingPayments(app: AppContext) {
  if (readPaymentNotes(app.db).length === 0) return
  const { storeWaitingPayments } = await import('../kos/billing/payments/noted-payments')
  storeWaitingPayments(app)
}

async function backUpDaily(app: AppContext) {
  const { autoBackup } = await import('../backoffice/backup/make-backup')
  await autoBackup(app)
}

/** A version that may not be used any more is stopped without a network, too. */
async function recallUpdate(app: AppContext) {
  if (app.own || readSetting(app.db, 'update.mobile') === undefined) return
  const { reevaluateUpdate } = await import('../backoffice/updates/check-update')
  await reevaluateUpdate(app)
}

async function checkForUpdate(app: AppContext) {
  if (app.own) return
  const { checkWhenDue } = await import('../backoffice/updates/check-update')
  await checkWhenDue(app)
}

async function sendDailyReport(app: AppContext) {
  const { runDailyEmailReport } = await import('../backoffice/reports/daily-email')
  await runDailyEmailReport(app)
}

async function sendContacts(app: AppContext) {
  const { pushContacts } = await import('../sync/contacts/push-contacts')
  await pushContacts(app)
}

async function sendDeviceReport(app: AppContext) {
  if (!telemetryDue(app.db)) return
  const { sendDeviceReport } = await import('../sync/device-report/send-report')
  await sendDeviceReport(app)
}

/** Reports that were written without a network, and what the makers answer. */
async function refreshSupport(app: AppContext, force = false) {
  const { refreshSupport } = await import('../sync/support/refresh-support')
  await refreshSupport(app, force)
}

async function checkClock(app: AppContext) {
  const { checkGateClock } = await import('../kos/gate-post/gate-clock')
  await checkGateClock(app)
}

/** What was saved for the public map leaves soon. */
async function publishNewProfile(app: AppContext) {
  if (!readPushState(app.db).due) return
  const { pushDirectoryProfileIfDue } = await import('../directory/push/push-public-profile')
  await pushDirectoryProfileIfDue(app)
}

async function publishProfile(app: AppContext) {
  if (!hasBusinessProfile(app.db)) return
  const { pushPublicProfile } = await import('../directory/push/push-public-profile')
  await pushPublicProfile(app)
}

async function sendWhatsApp(app: AppContext) {
  const { sendWhatsAppQueueTick } = await import('../sync/whatsapp/send-queue')
  await sendWhatsAppQueueTick(app)
}

async function registerForMessages(app: AppContext) {
  if (!app.session) return
  const { registerPushToken } = await import('../sync/push-token/register-push-token')
  await registerPushToken(app)
}

/** The owner is signed in to their account, and this phone waits for its token. */
async function connectPhone(app: AppContext) {
  if (!app.db.readMeta('owner_session') || !(await app.cloud.needsToken())) return
  const { connectPhoneLater } = await import('../sync/owner-account/owner-account')
  await connectPhoneLater(app)
}

/** Once an hour, and as soon as what it depends on is another. */
function hourly(state: () => string, work: () => unknown) {
  let last: { at: number; state: string } | undefined
  return async () => {
    const now = { at: appClock().getTime(), state: state() }
    if (last?.state === now.state && !hasPassed(HOUR, last.at)) return
    last = now
    await work()
  }
}
