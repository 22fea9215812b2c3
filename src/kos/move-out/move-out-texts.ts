/*
 * Words what a tenant is told about moving out, and the one line that shows how the tenant
 * answered. Both messages take their amounts from the settlement row of the lease and end in
 * messageOf, which adds the holder's name and the room to a template and picks the phone. The
 * answer line is built apart from them, straight from the database, and copes with a lease that
 * has no settlement.
 */
import type { LocalDb } from '../../db/local-db'
import { businessZone, localDateInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { shortDateText } from '../../values/days'
import { rupiahText } from '../../values/money'
import type { TenantMessage } from '../billing/payments/payment-texts'
import { holderName, loadLeaseBundle } from '../leases/lease-bundle'
import { leaseTenantLink } from '../messages/tenant-link'
import { billingWaTemplate, fillWaTemplate } from '../messages/wa-templates'
import { readMoveOutLines } from './move-out-lines'
import { loadMoveOutOfLease } from './move-out-notice'
import { savedMoveOut } from './save-move-out'
import type { MoveOutLine } from './settlement'

/** "- Rp50.000", or without the sign what the tenant gets back. */
export const moveOutAmountText = ({ kind, amount }: Pick<MoveOutLine, 'kind' | 'amount'>) =>
  `${kind === 'CREDIT' ? '' : '-'}${rupiahText(amount)}`

/** The saved settlement for the tenant to read. */
export function moveOutSummaryText(store: StoreService, leaseId: string): TenantMessage {
  store.requirePermission('services.manage')
  const moveOut = savedMoveOut(store, leaseId)
  const { lines, leftIdr } = readMoveOutLines(moveOut)
  // Lines keep the order of the settlement. The shortfall is added only above 0, so a covered
  // settlement doesn't mention one.
  const details = [
    `Deposit dipegang: ${rupiahText(moveOut.deposit_held_idr)}`,
    ...lines.map((line) => `${line.label}: ${moveOutAmountText(line)}`),
    ...(leftIdr > 0 ? [`Masih kurang: ${rupiahText(leftIdr)}`] : []),
  ]
  return messageOf(store, leaseId, 'moveOutSum', {
    rincian: details.join('\n'),
    total: rupiahText(moveOut.refund_idr),
    tautan: leaseTenantLink(store, leaseId),
  })
}

export function depositReturnedWaText(store: StoreService, leaseId: string): TenantMessage {
  store.requirePermission('services.operate')
  // Without a settlement row the total is 0 and a message still comes out.
  const refundIdr = loadMoveOutOfLease(store.db, leaseId)?.refund_idr ?? 0
  return messageOf(store, leaseId, 'depositReturned', { total: rupiahText(refundIdr) })
}

function messageOf(
  store: StoreService,
  leaseId: string,
  template: 'moveOutSum' | 'depositReturned',
  values: Record<string, string | null>,
): TenantMessage {
  const bundle = loadLeaseBundle(store, leaseId)
  const text = fillWaTemplate(billingWaTemplate(store.db, template), {
    nama: holderName(bundle),
    kamar: bundle.unit.code,
    ...values,
  })
  // The number is that of the first occupant, not of the holder as such; callers have to handle
  // null.
  return { phone: bundle.occupants[0]?.phone ?? null, text }
}

/** How the tenant answered; null: there is nothing to say. */
export function moveOutAgreementText(db: LocalDb, leaseId: string): string | null {
  const moveOut = loadMoveOutOfLease(db, leaseId)
  if (!moveOut) return null
  // The status decides first: once a settlement is a draft again, an agreement found under the
  // same id must not show.
  const agreement =
    moveOut.status === 'DISETUJUI' &&
    db.selectOne<{ signer_name: string | null; at: string }>(
      `SELECT signer_name, at FROM kos_lease_agreements
       WHERE lease_id = ? AND subject = 'HITUNG_KELUAR' AND subject_id = ? AND deleted_at IS NULL
       ORDER BY at DESC, id DESC LIMIT 1`,
      [leaseId, moveOut.id],
    )
  if (agreement) {
    // The day is that of the house: 17:30 UTC is already tomorrow seven hours ahead.
    const day = localDateInZone(new Date(agreement.at), businessZone(db))
    return `${agreement.signer_name ?? 'Penghuni'}: setuju ${shortDateText(day)}`
  }
  // Only the latest question shows, and it outranks "sent, not answered".
  const question = readMoveOutLines(moveOut).questions.at(-1)
  if (question) return `${question.by ?? 'Penghuni'} bertanya: ${question.note}`
  return moveOut.status === 'DIKIRIM' ? 'Dikirim, belum dijawab' : null
}
