import { recordExpense } from '../../backoffice/accounts/expenses'
import type { StoreService } from '../../store/store-service'
import { addLeaseDeposit } from '../leases/lease-money'
import { listResidents } from '../tenants/residents'
import { markRtReported } from './rt-residents'

const DEPOSIT = 500_000
const NEWCOMERS = 2

/** What a month has beside its bills: deposits of the first tenants, costs, and two who are new. */
export function seedSampleReport(store: StoreService, leaseIds: readonly string[]) {
  for (const leaseId of leaseIds) addLeaseDeposit(store, leaseId, DEPOSIT, { opening: true })
  recordExpense(store, { category: 'Kebersihan', amount: 150_000, payee: 'Bu Tini' })
  const byMoveIn = listResidents(store).sort((a, b) =>
    (a.movedInOn ?? '') < (b.movedInOn ?? '') ? -1 : 1,
  )
  markRtReported(
    store,
    byMoveIn.slice(0, -NEWCOMERS).map(({ customerId }) => customerId),
  )
}
