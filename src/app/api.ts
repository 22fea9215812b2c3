/*
 * Ties the topic names that a screen uses to loaders of function lists, and computes the screens'
 * types from the same table. Core.call looks a topic up here by its key, awaits the loader, picks
 * the function by name from the list that comes back and puts the running AppContext before the
 * screen's arguments. The types follow the same path: loader, promise, list, function without its
 * context. No interface is written by hand, so a renamed function shows up as a type error in the
 * screens that use it.
 */
import type { AppContext } from '../store/app-context'
import type { CallList } from '../store/calls'

/** All that screens may ask of the core, by topic. A topic's code loads when it is first asked. */
export const topics = {
  // The import stands inside the function on purpose: a static one at the top would pull the
  // topic's code in at the start. The core runs the loader again for each call, which costs
  // little, since a module that is loaded once is answered from the module cache.
  app: async () => (await import('./app-api')).appApi,
  signIn: async () => (await import('../admin/sign-in/api')).signInApi,
  kosHome: async () => (await import('../kos/home/api')).kosHomeApi,
  kosSetup: async () => (await import('../kos/setup/api')).kosSetupApi,
  staff: async () => (await import('../admin/staff/api')).staffApi,
  staffJobs: async () => (await import('../kos/staff-jobs/api')).staffJobsApi,
  locations: async () => (await import('../admin/locations/api')).locationsApi,
  business: async () => (await import('../admin/business/api')).businessApi,
  sync: async () => (await import('../sync/status/api')).syncApi,
  joining: async () => (await import('../sync/membership/api')).joiningApi,
  ownerAccount: async () => (await import('../sync/owner-account/api')).ownerAccountApi,
  support: async () => (await import('../sync/support/api')).supportApi,
  printer: async () => (await import('../pos/printer-page/api')).printerApi,
  cash: async () => (await import('../pos/cash/api')).cashApi,
  handover: async () => (await import('../pos/handover/api')).handoverApi,
  paymentProofs: async () => (await import('../pos/payment-proofs/api')).paymentProofsApi,
  sales: async () => (await import('../pos/sales/api')).salesApi,
  returns: async () => (await import('../pos/returns/api')).returnsApi,
  voids: async () => (await import('../pos/voids/api')).voidsApi,
  dailyReport: async () => (await import('../backoffice/reports/api')).dailyReportApi,
  dataImport: async () => (await import('../backoffice/import/api')).dataImportApi,
  updates: async () => (await import('../backoffice/updates/api')).updatesApi,
  backups: async () => (await import('../backoffice/backup/api')).backupsApi,
  rooms: async () => (await import('../kos/room-pages/api')).roomsApi,
  tenants: async () => (await import('../kos/tenants/api')).tenantsApi,
  identity: async () => (await import('../kos/identity/api')).identityApi,
  prospects: async () => (await import('../kos/prospects/api')).prospectsApi,
  facilities: async () => (await import('../kos/facilities/api')).facilitiesApi,
  bills: async () => (await import('../kos/billing/bills-api')).billsApi,
  fees: async () => (await import('../kos/fee-pages/api')).feesApi,
  reports: async () => (await import('../kos/reports/api')).reportsApi,
  oldContracts: async () => (await import('../kos/old-contracts/api')).oldContractsApi,
  leases: async () => (await import('../kos/lease-pages/api')).leasesApi,
  leaseLinks: async () => (await import('../kos/link/lease-link-api')).leaseLinksApi,
  vacancy: async () => (await import('../kos/vacancy/api')).vacancyApi,
  contracts: async () => (await import('../kos/contracts/api')).contractsApi,
  guests: async () => (await import('../kos/guests/api')).guestsApi,
  inspections: async () => (await import('../kos/inspections/api')).inspectionsApi,
  meters: async () => (await import('../kos/meters/api')).metersApi,
  moveOuts: async () => (await import('../kos/move-out/api')).moveOutsApi,
  vendors: async () => (await import('../kos/vendors/api')).vendorsApi,
  announcements: async () => (await import('../kos/announcements/api')).announcementsApi,
  tickets: async () => (await import('../kos/tickets/api')).ticketsApi,
  gate: async () => (await import('../kos/gate-pages/api')).gateApi,
  gateStickers: async () => (await import('../kos/gate-stickers/api')).gateStickersApi,
  gateLog: async () => (await import('../kos/gate-log/api')).gateLogApi,
  // The key is the name that counts for callers, not the export: a screen says `links`, though the
  // list is called linkApi. Renaming a key changes the string that reaches Core.call.
  links: async () => (await import('../kos/link/api')).linkApi,
  guardians: async () => (await import('../kos/guardians/api')).guardiansApi,
  guardHome: async () => (await import('../kos/guard-home/api')).guardHomeApi,
  gatePost: async () => (await import('../kos/gate-post/api')).gatePostApi,
  roomTypes: async () => (await import('../kos/room-types/api')).roomTypesApi,
  kosImport: async () => (await import('../kos/import/api')).kosImportApi,
  settings: async () => (await import('../kos/settings-pages/api')).settingsApi,
  parcels: async () => (await import('../kos/parcels/api')).parcelsApi,
  payments: async () => (await import('../kos/billing/payments-api')).paymentsApi,
  regions: async () => (await import('../directory/regions/api')).regionsApi,
  mapPoint: async () => (await import('../directory/map-point/api')).mapPointApi,
  listing: async () => (await import('../directory/listing/api')).listingApi,
  publicPrices: async () => (await import('../directory/public-prices/api')).publicPricesApi,
} satisfies Record<string, () => Promise<CallList>>

/**
 * Works because the table is checked with `satisfies` and not annotated: an annotation as
 * Record<string, ...> would widen the keys to string, and a misspelt topic would compile.
 */
type Topics = typeof topics

/**
 * Drops the leading AppContext, which the core fills in. So `setForeground(app, inForeground:
 * boolean)` becomes `setForeground(inForeground: boolean)` for a screen. The result type stays as
 * declared; nothing here wraps it in a promise.
 */
type CallsOf<List> = {
  /**
   * An entry that does not fit this shape, such as a plain value, turns into `never`, so using it
   * does not compile.
   */
  [Name in keyof List]: List[Name] extends (app: AppContext, ...args: infer Args) => infer Result
    ? (...args: Args) => Result
    : never
}

/**
 * For `app`, ReturnType gives the promise of the list, Awaited the list itself, and CallsOf the
 * calls without their context. A topic added to the table appears here by itself.
 */
export type CoreApi = { [Area in keyof Topics]: CallsOf<Awaited<ReturnType<Topics[Area]>>> }
