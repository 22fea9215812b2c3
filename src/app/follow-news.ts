import type { AppContext } from '../store/app-context'
import { answerTaps } from '../store/periodic-work'
import type { PulledNews } from '../sync/pulled-news'
import { type Passes, refreshes, removals, runPasses } from './passes'

const BILLS_IN_A_STEP = 200

/**
 * Brings up to date what depends on rows that other phones changed. Each step writes only what differs:
 * otherwise two phones would answer each other for ever.
 */
export async function followNews(app: AppContext, news: PulledNews) {
  const tables = [...news.tables]
  if (tables.some((table) => /^(kos|bill)_/.test(table))) await runPasses(app, kosPasses(news))
  if (news.tables.has('payment_proofs')) await runPasses(app, pick(removals, ['payment proofs']))
}

function kosPasses({ tables, invoiceIds }: PulledNews): Passes {
  const changed = (...names: string[]) => names.some((name) => tables.has(name))
  return {
    ...pick(refreshes, ['rooms']),
    ...(changed('kos_leases') && pick(refreshes, ['guardians'])),
    ...(changed('kos_guard_tasks', 'kos_guardian_requests') && { 'guard tasks': expireTasks }),
    ...pick(refreshes, ['tickets']),
    ...(changed('kos_packages', 'kos_package_logs', 'kos_link_requests') &&
      pick(removals, ['parcel photos'])),
    'bill amounts': (app) => recomputeBills(app, invoiceIds),
    ...pick(refreshes, ['bills']),
  }
}

const pick = (passes: Passes, names: readonly string[]): Passes =>
  Object.fromEntries(Object.entries(passes).filter(([name]) => names.includes(name)))

async function expireTasks(app: AppContext) {
  if (!app.session) return
  const { expireGuardTasks } = await import('../kos/guardians/guard-tasks')
  expireGuardTasks(app.store())
}

/** Two phones may each have taken a payment: only together do they tell what is still open. */
async function recomputeBills({ db }: AppContext, ids: readonly string[]) {
  const { recomputeInvoiceStatuses } = await import('../billing/invoices/invoice-status')
  for (let at = 0; at < ids.length; at += BILLS_IN_A_STEP) {
    await answerTaps()
    db.transaction(() => recomputeInvoiceStatuses(db, ids.slice(at, at + BILLS_IN_A_STEP)))
  }
}
