import { type BillingApp, registerBillingApp } from '../../billing/billing-apps'
import { moduleCatalog } from '../../catalog/module-catalog'
import { loadLeaseSources } from '../charges/lease-sources'
import { leaseWithRenewals } from '../tenancies/same-tenancy'
import { BILLED_TO } from './billed-to'
import { kosSaleLineLabel } from './payments/lease-payments'

/** Whoever has not given notice may renew the lease; whoever has gets bills until the last day. */
const customersToBill: BillingApp['customersToBill'] = (db, customerIds) =>
  new Set(
    db
      .select<{ id: string }>(
        `SELECT l.customer_id AS id FROM kos_leases l JOIN bill_schedules s ON s.id = l.schedule_id
         WHERE l.customer_id IN (SELECT value FROM json_each(?)) AND l.deleted_at IS NULL
           AND s.status = 'ACTIVE' AND s.deleted_at IS NULL
           AND coalesce(l.move_out_on, '9999') > coalesce(${BILLED_TO}, '')`,
        [JSON.stringify(customerIds)],
      )
      .map(({ id }) => id),
  )

const kosBillingApp: BillingApp = {
  code: 'KOS',
  permission: 'services.manage',
  heldCreditRefs: moduleCatalog.kos.heldCreditRefs,
  saleLineLabel: kosSaleLineLabel,
  depositRefIds: (db, { ref_id }) => leaseWithRenewals(db, ref_id),
  customersToBill,
  loadSources: loadLeaseSources,
}

// As soon as anything that bills a lease is loaded, and never with the start of the app.
registerBillingApp(kosBillingApp)

export const { code: KOS } = kosBillingApp
