import { appClock } from '../db/clock'
import { readPaymentNotes } from '../kos/billing/payments/payment-notes'
import type { AppContext } from '../store/app-context'
import { businessToday } from '../store/business-zone'
import { HOUR, type Job, MINUTE, SECOND } from '../store/periodic-work'

/** All that the app does by itself while it is open. */
export const jobs = (app: AppContext): Job[] => [
  { run: () => storeLeftPayments(app), firstAfter: 0, inBackground: true },
  {
    run: () => app.errorLog.save(),
    firstAfter: MINUTE,
    every: MINUTE,
    inBackground: true,
  },
  { run: () => removeOldProofs(app), firstAfter: 10 * SECOND },
  { run: () => removeOldPhotos(app), firstAfter: 10 * SECOND },
  {
    run: () => purgeIdentityDocs(app),
    firstAfter: 10 * SECOND,
    every: HOUR,
    onReturn: true,
  },
  {
    // Asked often, as a new day or somebody who signs in doesn't wait for the hour.
    run: hourly(app, () => refreshKos(app)),
    firstAfter: 5 * SECOND,
    every: 20 * SECOND,
    onReturn: true,
  },
]

/** Money was taken, and the app closed before it was stored. */
async function storeLeftPayments(app: AppContext) {
  if (readPaymentNotes(app.db).length === 0) return
  const { storeLeftPayments } = await import('../kos/billing/payments/noted-payments')
  storeLeftPayments(app, (error) => app.errorLog.record(error, 'payments'))
}

async function removeOldProofs(app: AppContext) {
  const { purgePaymentProofs } = await import('../pos/payment-proofs/purge-proofs')
  await purgePaymentProofs(app)
}

async function removeOldPhotos(app: AppContext) {
  const { refreshPackagePhotoRetention } = await import('../kos/parcels/photo-retention')
  refreshPackagePhotoRetention(app.db)
  const { purgeExpiredKosPhotos } = await import('../kos/photos/purge-photos')
  await purgeExpiredKosPhotos(app)
}

async function purgeIdentityDocs(app: AppContext) {
  const { purgeExpiredIdentityDocs } = await import('../kos/identity/delete-identity-docs')
  await purgeExpiredIdentityDocs(app)
}

/** Once an hour, on a new day, and for everybody who signs in. */
function hourly(app: AppContext, work: () => unknown) {
  let last: { at: number; day: string; userId: string | undefined } | undefined
  return async () => {
    const now = {
      at: appClock().getTime(),
      day: businessToday(app.db),
      userId: app.session?.userId,
    }
    const isDone =
      last && last.day === now.day && last.userId === now.userId && now.at - last.at < HOUR
    if (isDone) return
    last = now
    await work()
  }
}

/** The code of leases and bills stays out of the start. */
async function refreshKos(app: AppContext) {
  const { refreshUnitStatuses } = await import('../kos/rooms/room-status')
  refreshUnitStatuses(app.db)
  if (!app.session) return
  const { refreshKosInvoicesInSteps } = await import('../kos/billing/refresh-invoices')
  await refreshKosInvoicesInSteps(app.store(), (error) => app.errorLog.record(error, 'bills'))
}
