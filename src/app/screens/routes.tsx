/*
 * Builds the router of the app out of the route lists that the feature folders export. Everything
 * in `pages` becomes a child of '/', so FirstScreenGate renders around each of those pages and an
 * error that none of them handles ends in PageErrorScreen. React Router ranks matches by how
 * specific a path is, so the order of the spreads matters only between equally specific paths. The
 * router is created once, when this module is first imported, and starts on the current address
 * right then.
 */
import { createBrowserRouter, type RouteObject } from 'react-router'
import { profileRoutes } from '../../admin/business/screens/routes'
import { locationRoutes } from '../../admin/locations/screens/routes'
import { staffRoutes } from '../../admin/staff/screens/routes'
import { backupRoutes } from '../../backoffice/backup/screens/routes'
import { dataImportRoutes } from '../../backoffice/import/screens/routes'
import { dailyReportRoutes } from '../../backoffice/reports/screens/routes'
import { updateRoutes } from '../../backoffice/updates/screens/routes'
import { directoryRoutes } from '../../directory/listing/screens/routes'
import { announcementRoutes } from '../../kos/announcements/screens/routes'
import { billRoutes } from '../../kos/billing/screens/routes'
import { facilityRoutes } from '../../kos/facilities/screens/routes'
import { feeRoutes } from '../../kos/fee-pages/screens/routes'
import { gateLogRoutes } from '../../kos/gate-log/screens/routes'
import { gateRoutes } from '../../kos/gate-pages/screens/routes'
import { guardPostRoutes } from '../../kos/gate-post/screens/routes'
import { stickerRoutes } from '../../kos/gate-stickers/screens/routes'
import { guardHomeRoutes } from '../../kos/guard-home/screens/routes'
import { guardianRoutes } from '../../kos/guardians/screens/routes'
import { guestRoutes } from '../../kos/guests/screens/routes'
import { homeRoutes, loadHome } from '../../kos/home/screens/routes'
import { importRoutes } from '../../kos/import/screens/routes'
import { inspectionRoutes } from '../../kos/inspections/screens/routes'
import { leaseRoutes } from '../../kos/lease-pages/screens/routes'
import { linkRoutes } from '../../kos/link/screens/routes'
import { meterRoutes } from '../../kos/meters/screens/routes'
import { moveOutRoutes } from '../../kos/move-out/screens/routes'
import { parcelRoutes } from '../../kos/parcels/screens/routes'
import { prospectRoutes } from '../../kos/prospects/screens/routes'
import { reportRoutes } from '../../kos/reports/screens/routes'
import { roomRoutes } from '../../kos/room-pages/screens/routes'
import { typeRoutes } from '../../kos/room-types/screens/routes'
import { settingsRoutes } from '../../kos/settings-pages/screens/routes'
import { setupRoutes } from '../../kos/setup/screens/routes'
import { staffJobRoutes } from '../../kos/staff-jobs/screens/routes'
import { tenantRoutes } from '../../kos/tenants/screens/routes'
import { ticketRoutes } from '../../kos/tickets/screens/routes'
import { vacancyRoutes } from '../../kos/vacancy/screens/routes'
import { vendorRoutes } from '../../kos/vendors/screens/routes'
import { paymentProofRoutes } from '../../pos/payment-proofs/screens/routes'
import { printerRoutes } from '../../pos/printer-page/screens/routes'
import { saleRoutes } from '../../pos/sales/screens/routes'
import { ownerAccountRoutes } from '../../sync/owner-account/screens/routes'
import { supportRoutes } from '../../sync/support/screens/routes'
import { FirstScreenGate, type PageHandle } from './FirstScreenGate'
import { PageErrorScreen } from './PageErrorScreen'

/** Every page loads when it is opened; after the first visit all of them are on the phone. */
const pages: RouteObject[] = [
  ...homeRoutes,
  {
    path: 'toko-baru',
    handle: { at: 'welcome' } satisfies PageHandle,
    // The router calls this when the route is first opened and merges the exports of the returned
    // module into the route. That is why the whole module is returned and not just its component.
    async lazy() {
      const screen = await import('../../admin/business/screens/StoreSetupScreen')
      // Runs only once the import above has succeeded; if that fails, `lazy` rejects before this
      // line. The result is dropped, so opening the setup screen doesn't wait for it.
      loadHome()
      return screen
    },
  },
  {
    path: 'gabung-toko',
    handle: { at: 'welcome' } satisfies PageHandle,
    // JoinStoreScreen has to export under names that the router knows, such as `Component`; a
    // default export alone would leave the route with nothing to show.
    lazy: () => import('../../sync/membership/screens/JoinStoreScreen'),
  },
  ...staffRoutes,
  ...locationRoutes,
  ...directoryRoutes,
  ...profileRoutes,
  ...paymentProofRoutes,
  ...saleRoutes,
  ...printerRoutes,
  ...dailyReportRoutes,
  ...backupRoutes,
  ...updateRoutes,
  ...setupRoutes,
  ...roomRoutes,
  ...typeRoutes,
  ...tenantRoutes,
  ...prospectRoutes,
  ...leaseRoutes,
  ...guestRoutes,
  ...inspectionRoutes,
  ...moveOutRoutes,
  ...ticketRoutes,
  ...facilityRoutes,
  ...vendorRoutes,
  ...vacancyRoutes,
  ...parcelRoutes,
  ...announcementRoutes,
  ...reportRoutes,
  ...feeRoutes,
  ...billRoutes,
  ...meterRoutes,
  ...stickerRoutes,
  ...settingsRoutes,
  ...importRoutes,
  ...dataImportRoutes,
  ...staffJobRoutes,
  ...gateRoutes,
  ...gateLogRoutes,
  ...linkRoutes,
  ...guardianRoutes,
  ...guardHomeRoutes,
  ...guardPostRoutes,
  ...ownerAccountRoutes,
  ...supportRoutes,
  { path: 'sinkronisasi', lazy: () => import('../../sync/status/screens/SyncScreen') },
]

/** Opens without a store, too. */
const gallery: RouteObject = {
  path: 'galeri',
  // Shown while the lazy import below runs on a first load at this address. Null keeps the page
  // blank for that moment, and without a fallback React Router logs a warning.
  HydrateFallback: () => null,
  lazy: () => import('../../ui/gallery/Gallery'),
}

/**
 * The gallery stands beside '/' and not among its children, so the gate doesn't wrap it. Vite puts
 * a constant in place of `import.meta.env.DEV`: a production build spreads an empty list here and
 * 'galeri' is not registered.
 */
export const router = createBrowserRouter([
  {
    path: '/',
    Component: FirstScreenGate,
    ErrorBoundary: PageErrorScreen,
    // Who signs in doesn't wait for the page behind it.
    HydrateFallback: FirstScreenGate,
    children: pages,
  },
  ...(import.meta.env.DEV ? [gallery] : []),
])
