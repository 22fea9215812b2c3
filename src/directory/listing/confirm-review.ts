import { changeRow, requireRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import type { LocationRow } from './directory-listing'
import { requireProfileEdit } from './edit-rights'
import { auditProfile, CONSENT_VERSION } from './save-listing'

/** It was listed under an older text, which told less of what everybody can see. */
export const needsConsentRenewal = (row: LocationRow) =>
  row.public_listed === 1 && (row.public_consent_version ?? 1) < CONSENT_VERSION

/** "Sudah sesuai"; says whether there was anything to confirm. */
export function confirmPublicReview(store: StoreService, locationId: string): boolean {
  requireProfileEdit(store, locationId)
  return store.db.transaction(() => {
    const row = requireRow(store.db, 'locations', locationId, 'Outlet')
    if (!needsConsentRenewal(row)) return false
    changeRow(store.db, 'locations', row, { public_consent_version: CONSENT_VERSION })
    auditProfile(
      store,
      locationId,
      { consentVersion: CONSENT_VERSION },
      {
        before: { consentVersion: row.public_consent_version },
        note: 'Data yang tampil di peta sudah diperiksa',
      },
    )
    return true
  })
}
