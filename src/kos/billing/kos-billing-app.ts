import { type BillingApp, registerBillingApp } from '../../billing/billing-apps'
import { loadLeaseSources } from './lease-sources'

const kosBillingApp: BillingApp = {
  code: 'KOS',
  permission: 'services.manage',
  loadSources: loadLeaseSources,
}

// As soon as anything that bills a lease is loaded, and never with the start of the app.
registerBillingApp(kosBillingApp)

export const { code: KOS } = kosBillingApp
