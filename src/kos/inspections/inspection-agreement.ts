import { appClock, nowIso } from '../../db/clock'
import { newRow } from '../../db/ids'
import { changeRow, insertRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { sha256Hex } from '../../values/hash'
import { insertKosPhoto, type PhotoFile, saveKosPhoto } from '../photos/kos-photos'
import {
  changedTemplate,
  type InspectionBundle,
  isDone,
  itemPhotoIds,
  loadInspection,
} from './inspection-records'

/**
 * Stands for all that a check says. The tenant's page and other phones compare it, so the text that
 * it is made of never changes.
 */
export function inspectionTextHash({ inspection, items }: InspectionBundle) {
  const rows = items.map((item) =>
    [
      item.code,
      item.label,
      item.condition,
      item.qty,
      item.meter_value_milli,
      item.note,
      itemPhotoIds(item).join(','),
      item.deduct_idr,
    ]
      .map((value) => value ?? '')
      .join('|'),
  )
  return sha256Hex([inspection.kind, ...rows].join('\n'))
}

/** The rows travel by themselves; from now on the tenant's page shows them and asks for an answer. */
export function sendInspectionToLink(store: StoreService, inspectionId: string) {
  store.requirePermission('services.operate')
  const { db } = store
  db.transaction(() => {
    const bundle = loadInspection(db, inspectionId)
    const { inspection } = bundle
    if (inspection.kind !== 'MASUK' || !isDone(bundle)) {
      throw new AppError('INVALID', 'Selesaikan cek masuk dulu')
    }
    const sent = { linkHash: inspectionTextHash(bundle), sentAt: nowIso() }
    changeRow(db, 'kos_inspections', inspection, {
      template_json: changedTemplate(inspection, sent),
    })
  })
}

/** The tenant agrees with the check at move-in, on this phone. Gives the id of the agreement. */
export async function agreeCheckInInStore(
  store: StoreService,
  inspectionId: string,
  signature: Uint8Array,
  signerName: string,
) {
  store.requirePermission('services.operate')
  const { db } = store
  return saveKosPhoto(store.phone.files, signature.length > 0 ? [signature] : [], ([picture]) =>
    db.transaction(() => {
      const bundle = loadInspection(db, inspectionId)
      const { kind, lease_id } = bundle.inspection
      if (kind !== 'MASUK' || !lease_id) {
        throw new AppError('INVALID', 'Persetujuan hanya untuk cek masuk')
      }
      if (!isDone(bundle)) throw new AppError('INVALID', 'Selesaikan cek dulu')
      const agreementId = insertSignedAgreement(store, picture, {
        leaseId: lease_id,
        subject: 'CEK_MASUK',
        subjectId: inspectionId,
        textHash: inspectionTextHash(bundle),
        signerName,
      })
      changeRow(db, 'kos_inspections', bundle.inspection, { status: 'DISETUJUI' })
      const after = { channel: 'IN_STORE' }
      writeAudit(store, 'KOS_INSPECTION_AGREE', 'kos_inspections', inspectionId, after)
      return agreementId
    }),
  )
}

interface SignedAgreement {
  leaseId: string
  subject: 'CEK_MASUK' | 'HITUNG_KELUAR'
  subjectId: string
  textHash: string
  signerName: string
}

/** Belongs in the transaction of what was agreed. Gives the id of the agreement. */
export function insertSignedAgreement(
  { db, session }: StoreService,
  signature: PhotoFile | undefined,
  { leaseId, subject, subjectId, textHash, signerName }: SignedAgreement,
): string {
  const signer_name = signerName.trim()
  if (!signer_name) throw new AppError('INVALID', 'Ketik nama penghuni yang menyetujui')
  if (!signature) throw new AppError('INVALID', 'Minta penghuni tanda tangan di layar')
  const row = newRow()
  insertRow(db, 'kos_lease_agreements', {
    ...row,
    lease_id: leaseId,
    subject,
    subject_id: subjectId,
    text_hash: textHash,
    signer_name,
    channel: 'IN_STORE',
    user_id: session.userId,
    device_code: syncDeviceCode(db),
    at: row.created_at,
  })
  insertKosPhoto(db, signature, { owner_type: 'SIGNATURE', owner_id: row.id, kind: subject })
  return row.id
}

const DAY_MS = 24 * 60 * 60 * 1000
const DAYS_TO_ANSWER = 3

/** How far the tenant is with a check; null: nobody has asked yet. */
export function inspectionApprovalState({ inspection, template }: InspectionBundle) {
  const { sentAt, remarks } = template
  if (inspection.status === 'DISETUJUI') return 'Disetujui penghuni'
  if (remarks.length > 0) return 'Ada catatan penghuni'
  if (!sentAt) return null
  const isNew = appClock().getTime() - Date.parse(sentAt) < DAYS_TO_ANSWER * DAY_MS
  return isNew ? 'Menunggu jawaban penghuni' : 'Dikirim, belum dijawab'
}
