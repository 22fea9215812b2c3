import type { LocalDb } from '../db/local-db'
import type { AppContext } from '../store/app-context'
import { businessToday } from '../store/business-zone'
import { removeReplacedDatabase } from '../store/live-database'
import { answerTaps } from '../store/periodic-work'
import type { StoreService } from '../store/store-service'
import { syncFlag } from '../store/sync-flag'

/** By the name under which a failure is logged; they run in this order. Their code loads when they do. */
export type Passes = Record<string, (app: AppContext) => unknown>

const signedIn = (work: (store: StoreService, app: AppContext) => unknown) => (app: AppContext) =>
  app.session && work(app.store(), app)

/** What follows from the day and from what other phones did. */
export const refreshes: Passes = {
  async 'link requests'({ db, errorLog }) {
    const { applyLinkRequests } = await import('../kos/link/apply-link-requests')
    await applyLinkRequests(db, (error) => errorLog.record(error, 'link requests'))
  },
  // Before anything that counts in days.
  'house zone': signedIn(async (store) => {
    const { takeZoneOfBuildings } = await import('../kos/settings/house-zone')
    if (store.hasPermission('settings.manage')) takeZoneOfBuildings(store)
  }),
  async rooms({ db }) {
    const { refreshUnitStatuses } = await import('../kos/rooms/room-status')
    refreshUnitStatuses(db)
  },
  bills: signedIn(async (store, { errorLog }) => {
    const { refreshKosInvoicesInSteps } = await import('../kos/billing/refresh-invoices')
    const { takeBackBillsAfterLeaving } = await import('../kos/billing/bills-after-leaving')
    await refreshKosInvoicesInSteps(store, (error) => errorLog.record(error, 'bills'))
    takeBackBillsAfterLeaving(store.db, businessToday(store.db))
  }),
  'counted drawers': signedIn(async (store) => {
    const { settleCountedDrawers } = await import('../billing/payments/counted-drawers')
    settleCountedDrawers(store)
  }),
  async guardians({ db }) {
    const { endGuardiansOfEndedLeases } = await import('../kos/guardians/end-guardians')
    endGuardiansOfEndedLeases(db)
  },
  tickets: signedIn(async (store) => {
    const { autoCloseFinishedTickets } = await import('../kos/tickets/close-finished-tickets')
    await autoCloseFinishedTickets(store)
  }),
  'house rules': signedIn(async (store) => {
    const { refreshLinkRules } = await import('../kos/settings/link-rules')
    if (store.hasPermission('settings.manage')) refreshLinkRules(store)
  }),
  customers: ({ db }) => mergeCustomers(db, { full: true }),
  // Last, as any of these may bring a bill or somebody's credit.
  async credit(app) {
    const { followCreditEverywhere } = await import('../kos/billing/payments/credit-rule')
    followCreditEverywhere(app)
  },
}

/** Who was entered twice, here and elsewhere, is one person. */
export async function mergeCustomers(db: LocalDb, scope: { full: boolean }) {
  const { autoMergeCustomersByPhone } = await import('../backoffice/customers/merge-customers')
  autoMergeCustomersByPhone(db, scope)
}

/** What is kept only as long as it is needed. */
export const removals: Passes = {
  async 'identity cards'(app) {
    const { followRestoredPeople } = await import('../kos/identity/card-end-dates')
    const { purgeExpiredIdentityDocs } = await import('../kos/identity/delete-identity-docs')
    followRestoredPeople(app.db)
    await purgeExpiredIdentityDocs(app)
  },
  async 'replaced data'(app) {
    // The sample store lies beside the real one.
    if (!app.own) await removeReplacedDatabase(app)
  },
  async 'gate book'({ db }) {
    const { purgeOldGateEvents } = await import('../kos/gate/purge-gate-events')
    await purgeOldGateEvents(db)
  },
  async 'guard tasks'({ db }) {
    const { purgeOldGuardTasks } = await import('../kos/guardians/purge-guardians')
    purgeOldGuardTasks(db)
  },
  async 'old guardians'({ db }) {
    const { anonymiseOldGuardians } = await import('../kos/guardians/purge-guardians')
    anonymiseOldGuardians(db)
  },
  async stickers({ db }) {
    const { purgeOldStickers } = await import('../kos/gate-stickers/purge-stickers')
    purgeOldStickers(db)
  },
  // Says which pictures the next pass leaves alone.
  async 'parcel photos'({ db }) {
    const { refreshPackagePhotoRetention } = await import('../kos/parcels/photo-retention')
    refreshPackagePhotoRetention(db)
  },
  async photos(app) {
    const { purgeExpiredKosPhotos } = await import('../kos/photos/purge-photos')
    await purgeExpiredKosPhotos(app)
  },
  async 'payment proofs'(app) {
    const { purgePaymentProofs } = await import('../pos/payment-proofs/purge-proofs')
    await purgePaymentProofs(app)
  },
}

/** One that fails is logged and holds up no other. */
export async function runPasses(app: AppContext, passes: Passes) {
  // What they would conclude from half a store would be newer than what is still to come.
  if (syncFlag(app.db, 'joining')) return
  for (const [name, pass] of Object.entries(passes)) {
    try {
      await pass(app)
    } catch (error) {
      app.errorLog.record(error, name)
    }
    await answerTaps()
  }
}
