import { isoUtc } from '../../db/clock'
import { businessToday, businessZone, startOfDayInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { addDays, type Day } from '../../values/days'
import { isKosManager } from '../gate/gate-rights'
import { effectiveGateSettings, gateConfig, gatePostLocationId } from '../settings/gate-config'

export const canSeeGateReport = isKosManager

export const canExportGateReport = (store: StoreService) => store.hasPermission('settings.manage')

const { managerHistoryDays, staffHistoryDays } = gateConfig.limits

/** How many days of the gate book somebody may look into. Owners: all that their building keeps. */
export function gateHistoryDays(store: StoreService, locationId = gatePostLocationId(store.db)) {
  if (store.hasPermission('settings.manage')) {
    return effectiveGateSettings(store.db, locationId).retentionDays
  }
  return store.hasPermission('services.manage') ? managerHistoryDays : staffHistoryDays
}

export const earliestGateHistoryDay = (store: StoreService): Day =>
  addDays(businessToday(store.db), 1 - gateHistoryDays(store))

export interface DaySpan {
  from: Day
  /** Included. */
  to: Day
}

/** In which moments the days begin and end, for whoever may look that far back. */
export function checkGateHistoryRange(store: StoreService, { from, to }: DaySpan) {
  if (from > to) throw new AppError('INVALID', 'Tanggal awal sesudah tanggal akhir')
  if (from < earliestGateHistoryDay(store)) {
    throw new AppError('FORBIDDEN', 'Riwayat sejauh itu hanya untuk Pemilik')
  }
  const zone = businessZone(store.db)
  return {
    start: isoUtc(startOfDayInZone(from, zone)),
    end: isoUtc(startOfDayInZone(addDays(to, 1), zone)),
  }
}
