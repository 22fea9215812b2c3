/*
 * This decides which tenants can be told of a parcel and writes the message for one of them. The
 * reminder picks its tenant from the same list that packageTenants gives, so the same rights and
 * the same matching hold for both. Sending is left to the caller, who gets the phone and the text.
 */
import { businessZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import { billingWaTemplate, fillWaTemplate } from '../messages/wa-templates'
import { jobRights, staffJob, staffJobLabel } from '../staff-jobs/staff-jobs'
import { isFood, packageAgeState, packageSettings } from './parcel-age'
import { addPackageLog, loadPackage, type PackageView } from './parcel-records'
import { packageOwnerUnknown } from './parcel-texts'
import { currentOccupants, matchPackageRecipient } from './recipients'

interface PackageTenant {
  /** As somebody who lives in the room. */
  id: string
  /** The first one. */
  name: string
  /**
   * Null if there is no number, or if the user lacks the right to see it.
   */
  phone: string | null
}

/**
 * Only an explicit false forbids it; no job rights at all counts as allowed.
 */
const tellsTenants = (store: StoreService) => jobRights(store)?.parcelNotices !== false

/** Who can be told that a parcel waits. Guards leave that to the tenants' own pages. */
export function packageTenants(store: StoreService, parcel: PackageView): PackageTenant[] {
  if (!tellsTenants(store) || !store.hasPermission('customers.view')) return []
  if (packageOwnerUnknown(parcel)) return []
  const { db } = store
  const { customer_id: customerId, unit_id: unitId, recipient_name: recipientName } = parcel.row
  const known = { customerId, unitId, recipientName }
  const { occupantIds } = matchPackageRecipient(known, currentOccupants(db))
  const seesPhones = store.hasPermission('customers.contact')
  // The ids travel as one JSON parameter, so any number of them fits the same statement, and an
  // empty list gives no rows.
  return db
    .select<PackageTenant>(
      `SELECT o.id, c.name, c.phone FROM json_each(?) wanted
       JOIN kos_lease_occupants o ON o.id = wanted.value
       JOIN customers c ON c.id = o.customer_id`,
      [JSON.stringify(occupantIds)],
    )
    .map(({ id, name, phone }) => ({
      id,
      name: name.trim().split(' ')[0]!,
      phone: seesPhones ? phone : null,
    }))
}

/** The chat that tells a tenant of a parcel, with the code for it: from then on it is asked for. */
export function remindOfPackage(store: StoreService, packageId: string, occupantId: string) {
  store.requirePermission('services.operate')
  const { db } = store
  if (!tellsTenants(store)) {
    const job = staffJobLabel(staffJob(store))
    throw new AppError('FORBIDDEN', `${job} memberi kabar paket lewat tautan penghuni`)
  }
  const parcel = loadPackage(store, packageId)
  // An occupant who doesn't belong to this parcel is refused as not found, even if the id exists.
  const tenant = packageTenants(store, parcel).find(({ id }) => id === occupantId)
  if (!tenant) throw notFound('Penghuni')
  const { row, unitCode } = parcel
  const { old } = packageAgeState(row, packageSettings(db), businessZone(db))
  // Food without a code comes first, even when old. Food with a code is treated like other
  // parcels: old or just in.
  const key =
    isFood(row.kind) && !row.pickup_code ? 'packageFood' : old ? 'packageOld' : 'packageIn'
  const text = fillWaTemplate(billingWaTemplate(db, key), {
    nama: tenant.name,
    kamar: unitCode || '-',
    kode: row.pickup_code || '-',
  })
  // The trail records the reminder when the text is made, before the chat opens.
  db.transaction(() => addPackageLog(store, packageId, 'PENGINGAT', { name: tenant.name }))
  return { phone: tenant.phone, text }
}
