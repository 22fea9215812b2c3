/*
 * Puts a parcel's kind, status and addressee into words, so that the parcel screens name them
 * alike.
 */
import { labelOf, moduleCatalog } from '../../catalog/module-catalog'
import type { PackageView } from './parcel-records'

const { packageKinds, packageStatuses } = moduleCatalog.kos

export const packageKindLabel = ({ row }: PackageView) => labelOf(packageKinds, row.kind)
export const packageStatusLabel = ({ row }: PackageView) => labelOf(packageStatuses, row.status)

/** "P-0001 · Makanan" */
export const packageTitleText = (parcel: PackageView) =>
  `${parcel.row.number} · ${packageKindLabel(parcel)}`

/**
 * Either a room or a customer is enough for the owner to count as known.
 */
export const packageOwnerUnknown = ({ row }: PackageView) => !row.unit_id && !row.customer_id

/** "Kamar A1 · Sari", or what is known instead. */
export function packageWhoText(parcel: PackageView) {
  // From least to most known: no owner, room only, then the tenant, whose missing name is replaced
  // by the one written on the parcel.
  const { row, unitCode, tenantName } = parcel
  const written = row.recipient_name ? ` (tertulis: ${row.recipient_name})` : ''
  if (packageOwnerUnknown(parcel)) return `Belum tahu pemiliknya${written}`
  const room = `Kamar ${unitCode ?? ''}`
  if (!row.customer_id) return `Untuk ${room.toLowerCase()}${written}`
  return [unitCode && room, tenantName ?? row.recipient_name].filter(Boolean).join(' · ')
}
