import { nowIso } from '../../db/clock'
import { changeRow, requireRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { businessZone, localDateInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { shortDateText } from '../../values/days'
import { contractDocument, contractTextHash } from '../contracts/contract-document'
import type { LeaseBundle, LeaseOccupant } from '../leases/lease-bundle'
import { newTrackCode } from '../leases/lease-occupants'
import { seesTenantLinks, tenantLinkSyncNote, tenantLinkUrl } from '../messages/tenant-link'
import { type KosLease, loadKosLease } from '../tenancies/lease-records'
import { isRunning } from '../tenancies/lease-statuses'

export type LeaseLinks = NonNullable<ReturnType<typeof leaseLinks>>
export type OccupantLink = LeaseLinks['occupants'][number]

/** The web pages of those who live under a lease, and what was agreed there; null: not for this person. */
export function leaseLinks(store: StoreService, { lease, occupants }: LeaseBundle) {
  if (!seesTenantLinks(store)) return null
  return {
    /** null: the pages are there. */
    syncNote: tenantLinkSyncNote(store.db),
    occupants: occupants.map((occupant) => occupantLink(store, occupant)).sort(othersFirst),
    /** null: there is no agreement yet, or it is not this person's business. */
    agreement:
      lease.status !== 'DIPESAN' && store.hasPermission('services.manage')
        ? {
            text: agreementLine(store, lease),
            canPublish: isRunning(lease.status),
          }
        : null,
  }
}

function occupantLink(store: StoreService, { id, name, role, phone, track_code }: LeaseOccupant) {
  const url = tenantLinkUrl(store, track_code)
  const isHolder = role === 'PENANGGUNG'
  return {
    id,
    isHolder,
    name,
    title: isHolder ? `${name} (penanggung)` : name,
    /** Whoever was erased has lost the page for good. */
    details: url ?? (track_code ? 'Alamat tautan muncul setelah sinkron pertama' : 'Tanpa tautan'),
    /** null: there is no page to open. */
    link: url
      ? {
          url,
          phone,
          text: `Halo ${name}, ini tautan kamar Anda untuk melihat tagihan dan kuitansi: ${url}`,
          canRotate: store.hasPermission('settings.manage'),
        }
      : null,
  }
}

type Listed = Pick<ReturnType<typeof occupantLink>, 'isHolder' | 'name'>

const othersFirst = (a: Listed, b: Listed) =>
  Number(a.isHolder) - Number(b.isHolder) || a.name.localeCompare(b.name, 'id')

function agreementLine({ db }: StoreService, { agreed_at, agreed_channel }: KosLease) {
  if (!agreed_at) return 'Perjanjian belum disetujui.'
  const day = localDateInZone(new Date(agreed_at), businessZone(db))
  const way = agreed_channel === 'LINK' ? ' lewat tautan' : ''
  return `Perjanjian disetujui ${shortDateText(day)}${way}.`
}

/** The old link opens nothing any more. Gives the new secret. */
export function rotateOccupantLink(store: StoreService, occupantId: string): string {
  store.requirePermission('settings.manage')
  const { db } = store
  const track_code = newTrackCode()
  db.transaction(() => {
    const occupant = requireRow(db, 'kos_lease_occupants', occupantId, 'Penghuni')
    changeRow(db, 'kos_lease_occupants', occupant, { track_code, link_rotated_at: nowIso() })
    writeAudit(store, 'KOS_LINK_ROTATE', 'kos_lease_occupants', occupantId)
  })
  return track_code
}

/**
 * Puts the agreement as it reads today on the tenants' pages. An answer counts for the text whose
 * hash the lease carries, so that changes only once the text is there.
 */
export async function publishAgreementToLink(store: StoreService, leaseId: string) {
  store.requirePermission('services.manage')
  const { db } = store
  const note = tenantLinkSyncNote(db)
  if (note) throw new AppError('INVALID', note)
  const { title, lines } = contractDocument(store, leaseId)
  const textHash = contractTextHash(store, leaseId)
  await store.cloud.callJson('PUT', `/api/v1/kos/link-docs/${leaseId}`, {
    body: { title, lines, textHash },
    needsAnswer: 'any',
  })
  db.transaction(() =>
    changeRow(db, 'kos_leases', loadKosLease(db, leaseId), { terms_text_hash: textHash }),
  )
}
