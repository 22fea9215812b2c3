import { payFromCredit } from '../../../billing/payments/pay-from-credit'
import { cancelMissingCredit } from '../../../billing/payments/void-payment'
import type { AppContext } from '../../../store/app-context'
import { changeRules } from '../../../store/change-rules'
import { KOS } from '../kos-billing-app'

/** What people did stands, also where credit can't pay for it. */
const logTo = (app: AppContext) => (error: unknown) => app.errorLog.record(error, 'credit')

/** Free credit never lies beside an open bill, but for the next rent, which waits beside a mere fine. */
export function followCredit(app: AppContext) {
  if (app.session) payFromCredit(app.store(), KOS, logTo(app))
}

/** Also credit that another phone took back, or spent as well. */
export function followCreditEverywhere(app: AppContext) {
  if (!app.session) return
  cancelMissingCredit(app.store(), KOS, logTo(app))
  followCredit(app)
}

const isAboutCredit = (tables: ReadonlySet<string>) =>
  tables.has('customer_credits') || tables.has('bill_invoices')

changeRules.add((app, tables) => isAboutCredit(tables) && followCredit(app))
