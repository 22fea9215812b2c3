import type { StoreService } from '../../store/store-service'
import { announcementAlerts } from '../announcements/emergencies'
import { facilityAlerts } from '../facilities/facility-alerts'
import { feedbackAlerts } from '../feedback/feedback-alerts'
import { packageAlerts } from '../parcels/parcel-alerts'
import { ticketAlerts } from '../tickets/open-tickets'

/** Something small that makes people move out when nobody looks after it. */
export interface HomeAlert {
  kind: string
  text: string
  urgent: boolean
}

/** What each topic has to say, in the order in which it stands on the home. */
const sources: readonly ((store: StoreService) => HomeAlert[])[] = [
  ticketAlerts,
  announcementAlerts,
  packageAlerts,
  facilityAlerts,
  feedbackAlerts,
]

/** Where the work waits; every other kind is about open tickets. */
const pages: Record<string, string> = {
  LATE: '/gangguan?pilih=LATE',
  UNOPENED: '/pengumuman',
  PACKAGES_OLD: '/paket?filter=OLD',
  PACKAGES_UNKNOWN: '/paket?filter=UNKNOWN',
  PACKAGE_CLAIMS: '/paket?filter=CLAIMS',
  FOOD_LATE: '/paket?filter=WAITING',
  PACKAGE_LOCKED: '/paket?filter=WAITING',
  FACILITY: '/fasilitas',
  FACILITY_MISSED: '/fasilitas',
  SATISFACTION: '/laporan',
  RISK: '/laporan',
}

export const kosHomeAlerts = (store: StoreService) =>
  sources
    .flatMap((alertsOf) => alertsOf(store))
    .map((alert) => ({ ...alert, path: pageOf(store, alert) }))

/** undefined: this person may not look into it. */
function pageOf(store: StoreService, { kind }: HomeAlert) {
  const path = pages[kind] ?? '/gangguan'
  return path !== '/laporan' || store.hasPermission('reports.view') ? path : undefined
}
