import { type NewExpense, recordExpense } from '../../backoffice/accounts/expenses'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { kosEnsureCashShift } from '../../pos/cash/kos-cash'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'

type CostCause = Pick<
  NewRow<'kos_cost_links'>,
  'location_id' | 'unit_id' | 'ticket_id' | 'facility_id'
>

/** Whose purchases and repairs the house pays. */
export const maySpend = (store: StoreService) =>
  store.roleAllows('finance.manage') || store.roleAllows('shift.manage')

/** An expense of the house with what caused it; belongs in the transaction of the cause. */
export function recordKosCost(store: StoreService, expense: NewExpense, cause: CostCause) {
  return store.db.transaction(() => {
    kosEnsureCashShift(store)
    const recorded = recordExpense(store, expense)
    const row = newRow()
    insertRow(store.db, 'kos_cost_links', {
      ...row,
      at: row.created_at,
      expense_id: recorded.id,
      user_id: store.session.userId,
      device_code: syncDeviceCode(store.db),
      ...cause,
    })
    return recorded
  })
}
