import { directoryCatalog } from '../../catalog/directory-catalog'
import type { LocalDb } from '../../db/local-db'
import { readSettingObject } from '../../store/settings'

const modes = ['NONE', 'DELIVERY', 'PICKUP', 'BOTH'] as const

/** Whether a laundry fetches and brings. */
export interface TripServiceSettings {
  mode: (typeof modes)[number]
  /** From this total in rupiah on it costs nothing; null: it always costs. */
  freeFeeMinTotal: number | null
}

export function readTripServiceSettings(db: LocalDb): TripServiceSettings {
  const { mode, freeFeeMinTotal } = readSettingObject(db, directoryCatalog.tripService.setting)
  const isTotal = Number.isInteger(freeFeeMinTotal) && (freeFeeMinTotal as number) >= 1
  return {
    mode: modes.find((known) => known === mode) ?? 'BOTH',
    freeFeeMinTotal: isTotal ? (freeFeeMinTotal as number) : null,
  }
}
