/*
 * Tells how far a lease's contract has been agreed to, and notes a signature given on paper. A
 * signature adds a row to kos_lease_agreements and is copied onto the lease; what is shown
 * afterwards is read from the lease alone. Both get the same hash of the text and the same time.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { nowIso } from '../../db/clock'
import { newRow } from '../../db/ids'
import { changeRow, insertRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { holderName, loadLeaseBundle } from '../leases/lease-bundle'
import { type KosLease, loadKosLease } from '../tenancies/lease-records'
import { contractTextHash } from './contract-document'

export type LeaseContract = ReturnType<typeof leaseContract>

/** null: a booking, which has no contract yet. */
export function leaseContract(store: StoreService, leaseId: string) {
  const bundle = loadLeaseBundle(store, leaseId)
  const { lease } = bundle
  if (lease.status === 'DIPESAN') return null
  // canRecord only decides whether the page offers the button. recordContractAgreement checks the
  // permission itself and accepts a further signature.
  return {
    agreement: agreementText(lease),
    canRecord: lease.agreed_at === null && store.hasPermission('services.manage'),
    holderName: holderName(bundle),
    disclaimer: moduleCatalog.kos.templateDisclaimer,
  }
}

/**
 * A channel that isn't listed here, such as IN_STORE or null, reads "di tempat".
 */
const channelTexts: Record<string, string> = {
  PAPER: 'tanda tangan kertas',
  LINK: 'lewat tautan',
}

export const agreementText = ({
  agreed_at,
  agreed_channel,
}: Pick<KosLease, 'agreed_at' | 'agreed_channel'>) =>
  agreed_at
    ? `Sudah disetujui (${channelTexts[agreed_channel ?? ''] ?? 'di tempat'})`
    : 'Belum ditandatangani'

/** Notes that the tenant has signed on paper. A later signature counts in place of an earlier one. */
export function recordContractAgreement(store: StoreService, leaseId: string, signerName: string) {
  store.requirePermission('services.manage')
  const signer_name = signerName.trim()
  if (!signer_name) throw new AppError('INVALID', 'Ketik nama yang menyetujui').at('text')
  // The agreement row, the lease and the audit entry belong together, so they are written in one
  // transaction. The name is checked before it, so an empty one writes nothing.
  store.db.transaction(() => {
    const lease = loadKosLease(store.db, leaseId)
    const hash = contractTextHash(store, leaseId)
    const at = nowIso()
    insertRow(store.db, 'kos_lease_agreements', {
      ...newRow(),
      lease_id: leaseId,
      subject: 'KONTRAK',
      subject_id: leaseId,
      text_hash: hash,
      signer_name,
      channel: 'PAPER',
      user_id: store.session.userId,
      device_code: syncDeviceCode(store.db),
      at,
    })
    changeRow(store.db, 'kos_leases', lease, {
      terms_text_hash: hash,
      // All phones store this text in a column that is declared a number.
      terms_version: 'k1' as unknown as number,
      agreed_at: at,
      agreed_channel: 'PAPER',
    })
    const after = { channel: 'PAPER', ref: 'kos_lease' }
    writeAudit(store, 'KOS_AGREEMENT', 'kos_leases', leaseId, after)
  })
}
