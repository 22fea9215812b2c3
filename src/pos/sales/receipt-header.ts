import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { countActiveStores } from '../../store/locations'
import { loadSyncSettings } from '../../store/sync-settings'

/** What stands at the top and at the end of a receipt. */
export interface ReceiptHeader {
  name: string
  address: string | null
  phone: string | null
  receiptHeader: string | null
  receiptFooter: string | null
}

/** With several stores each has its own texts, and the business lends those it lacks. */
export function receiptHeaderFor(
  db: LocalDb,
  profile: Row<'business_profile'>,
  locationId: string | null,
): ReceiptHeader {
  const location = countActiveStores(db) > 1 ? findRow(db, 'locations', locationId) : undefined
  return {
    name: location ? `${profile.name} · ${location.name}` : profile.name,
    address: location?.address ?? profile.address,
    phone: location?.phone ?? profile.phone,
    receiptHeader: location?.receipt_header ?? profile.receipt_header,
    receiptFooter: location?.receipt_footer ?? profile.receipt_footer,
  }
}

/** "H2 · Cimahi": which phone of the business printed it; nothing without sync. */
export function deviceReceiptLabel(db: LocalDb): string | undefined {
  const { enabled, deviceCode, locationId } = loadSyncSettings(db)
  if (!enabled || !deviceCode) return undefined
  const place = findRow(db, 'locations', locationId)?.name
  return place ? `${deviceCode} · ${place}` : deviceCode
}
