import type { ContractTableName } from '../db/schema/tables'
import type { AppContext } from '../store/app-context'
import { answerTaps } from '../store/periodic-work'
import type { PulledNews } from '../sync/pulled-news'
import { mergeCustomers, type Passes, refreshes, removals, runPasses } from './passes'

const ROWS_IN_A_STEP = 200

/**
 * Brings up to date what depends on rows that other phones changed. Each step writes only what differs:
 * otherwise two phones would answer each other for ever.
 */
export const followNews = (app: AppContext, news: PulledNews) => runPasses(app, passesAfter(news))

function passesAfter({ tables, idsOf }: PulledNews): Passes {
  const changed = (...names: ContractTableName[]) => names.some((name) => tables.has(name))
  const isAboutKos = [...tables].some((table) => /^(kos|bill)_/.test(table))
  // A lease can tell that a merged record is a tenant's after all.
  const full = changed('customers', 'kos_tenant_profiles', 'kos_lease_occupants')
  const guardianIds = idsOf('kos_guardians')
  return {
    // First: nobody must be found by the number that came back.
    'erased tenants': (app) => eraseTenants(app, idsOf('customers')),
    ...historyPasses(idsOf),
    // Early, as the others go by what comes of them. One may have waited for any of these rows.
    ...(isAboutKos && pick(refreshes, 'link requests')),
    ...(changed('sales', 'refunds') && { refunds }),
    ...(changed('shifts', 'refunds', 'cash_movements') && pick(refreshes, 'counted drawers')),
    ...(changed('receivable_payments') && { debts }),
    ...(changed('kos_tickets', 'kos_cost_links', 'expenses') && { repairs }),
    customers: ({ db }) => mergeCustomers(db, { full }),
    ...(changed('payment_proofs') && pick(removals, 'payment proofs')),
    ...(guardianIds.length > 0 && {
      'guardian requests': (app) => followGuardianRequests(app, guardianIds),
    }),
    ...(changed('kos_leases') && pick(refreshes, 'guardians')),
    ...(changed('kos_guard_tasks', 'kos_guardian_requests') && { 'guard tasks': expireTasks }),
    ...(changed('kos_packages', 'kos_package_logs', 'kos_link_requests') &&
      pick(removals, 'parcel photos')),
    ...(changed('kos_link_requests', 'bill_payments') && { 'transfer proofs': acceptedProofs }),
    ...(changed('kos_link_requests', 'kos_guest_stays') && { 'reported guests': guestDecisions }),
    ...(isAboutKos && {
      'bill amounts': (app) => recomputeBills(app, idsOf('bill_invoices')),
      ...pick(refreshes, 'rooms', 'tickets', 'bills'),
    }),
    ...((isAboutKos || changed('customer_credits', 'customers')) && pick(refreshes, 'credit')),
  }
}

const pick = (passes: Passes, ...names: string[]): Passes =>
  Object.fromEntries(Object.entries(passes).filter(([name]) => names.includes(name)))

/** What happened to a row says how it stands, whichever phone changed it last. */
const histories = {
  kos_tickets: async () => (await import('../kos/tickets/ticket-history')).followTicketHistory,
  kos_packages: async () => (await import('../kos/parcels/parcel-history')).followParcelHistory,
  kos_facilities: async () =>
    (await import('../kos/facilities/facility-history')).followFacilityHistory,
  kos_guest_stays: async () => (await import('../kos/guests/guest-payments')).followGuestPayments,
} as const

const historyPasses = (idsOf: PulledNews['idsOf']): Passes =>
  Object.fromEntries(
    Object.entries(histories).map(([table, load]) => [
      table,
      async ({ db }: AppContext) => {
        const ids = idsOf(table as keyof typeof histories)
        if (ids.length === 0) return
        const follow = await load()
        await inSteps(ids, (some) => db.transaction(() => follow(db, some)))
      },
    ]),
  )

async function eraseTenants(app: AppContext, ids: readonly string[]) {
  if (ids.length === 0) return
  const { eraseAgain } = await import('../kos/tenants/erase-again')
  await eraseAgain(app, ids)
}

async function refunds({ db }: AppContext) {
  const { recountRefunds } = await import('../pos/returns/recount-refunds')
  recountRefunds(db)
}

async function debts({ db }: AppContext) {
  const { recountReceivables } = await import('../pos/cash/receivable-payments')
  recountReceivables(db)
}

async function repairs({ db }: AppContext) {
  const { recountRepairs } = await import('../kos/tickets/ticket-costs')
  recountRepairs(db)
}

async function followGuardianRequests({ db, errorLog }: AppContext, ids: readonly string[]) {
  const { applyGuardianRequests } = await import('../kos/guardians/apply-guardian-requests')
  const log = (error: unknown) => errorLog.record(error, 'guardian requests')
  await inSteps(ids, (some) => applyGuardianRequests(db, some, log))
}

async function expireTasks(app: AppContext) {
  if (!app.session) return
  const { expireGuardTasks } = await import('../kos/guardians/guard-tasks')
  expireGuardTasks(app.store())
}

async function acceptedProofs({ db }: AppContext) {
  const { followAcceptedProofs } = await import('../kos/link/transfer-proofs')
  followAcceptedProofs(db)
}

async function guestDecisions({ db }: AppContext) {
  const { followGuestDecisions } = await import('../kos/guests/decide-link-guest')
  followGuestDecisions(db)
}

/**
 * Two phones may each have taken a payment: only together do they tell what is still open, and for how long
 * the bill was late.
 */
async function recomputeBills({ db }: AppContext, ids: readonly string[]) {
  const { recomputeInvoiceStatuses } = await import('../billing/invoices/invoice-status')
  const { lowerLateFeeLines } = await import('../billing/payments/late-fee-line')
  await inSteps(ids, (some) =>
    db.transaction(() => {
      lowerLateFeeLines(db, some)
      recomputeInvoiceStatuses(db, some)
    }),
  )
}

async function inSteps(ids: readonly string[], work: (some: readonly string[]) => void) {
  for (let at = 0; at < ids.length; at += ROWS_IN_A_STEP) {
    await answerTaps()
    work(ids.slice(at, at + ROWS_IN_A_STEP))
  }
}
