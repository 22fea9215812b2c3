import { type BillingApp, registerBillingApp } from '../../billing/billing-apps'
import { moduleCatalog } from '../../catalog/module-catalog'
import { loadLeaseSources } from '../charges/lease-sources'
import { leaseWithRenewals } from '../tenancies/same-tenancy'
import { kosSaleLineLabel } from './payments/lease-payments'

const kosBillingApp: BillingApp = {
  code: 'KOS',
  permission: 'services.manage',
  heldCreditRefs: moduleCatalog.kos.heldCreditRefs,
  saleLineLabel: kosSaleLineLabel,
  depositRefIds: (db, { ref_id }) => leaseWithRenewals(db, ref_id),
  loadSources: loadLeaseSources,
}

// As soon as anything that bills a lease is loaded, and never with the start of the app.
registerBillingApp(kosBillingApp)

export const { code: KOS } = kosBillingApp
