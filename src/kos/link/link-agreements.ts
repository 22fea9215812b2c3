import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { isText, readJsonObject, textOrNull } from '../../values/json'
import { changedTemplate } from '../inspections/inspection-records'
import { type LinkRequest, publicTextOf } from '../link-requests/link-requests'
import { readMoveOutLines } from '../move-out/move-out-lines'
import type { LinkPlan } from './link-plan'

const MAX_REMARK = 600

/** A contract, a check at move-in or a settlement, as the tenant's page shows it. */
interface LinkText {
  id: string
  leaseId: string | null
  /** Stands for the text as it is now; null: it was not sent. */
  hash: string | null
  /** Nobody needs the tenant's word any more. */
  isSettled: boolean
  agree: () => void
  /** Notes a remark where people look for it; null: there is no such place. */
  addRemark: ((remark: Remark) => void) | null
}

interface Remark {
  at: string
  by: string | null
  note: string
  channel: 'LINK'
  request: string
}

/** A tenant agrees to a text, or has something to say about it. */
export function planAgreement(db: LocalDb, request: LinkRequest): LinkPlan {
  const { subject, answer, textHash, revision } = request.payload
  const text = findText(db, request)
  if (answer !== 'SETUJU') return planRemark(text, request)
  if (!text) return { waits: true }
  const hash = textOrNull(subject === 'KONTRAK' ? textHash : revision)
  const agreementId = sharedIds.linkAgreement(String(subject), text.id, hash ?? '')
  const isStored = findRow(db, 'kos_lease_agreements', agreementId) !== undefined
  if (!hash || hash !== text.hash) {
    // It may have been the newest text when the tenant agreed, or somebody asked again since.
    return isStored || text.isSettled ? { skipped: 'ALREADY' } : { item: 'OLD_TEXT' }
  }
  return {
    write() {
      if (!isStored) insertAgreement(db, agreementId, request, text)
      // Another phone may have changed the row meanwhile and so undone what it says.
      text.agree()
    },
  }
}

function insertAgreement(
  db: LocalDb,
  id: string,
  { leaseId, payload, typedName, at }: LinkRequest,
  text: LinkText,
) {
  const lease_id = leaseId ?? text.leaseId
  if (!lease_id) throw new Error('An agreement without a lease')
  insertRow(db, 'kos_lease_agreements', {
    id,
    lease_id,
    subject: String(payload.subject),
    subject_id: text.id,
    text_hash: text.hash,
    signer_name: publicTextOf(typedName, 120),
    channel: 'LINK',
    at,
    created_at: at,
    updated_at: at,
  })
}

function planRemark(
  text: LinkText | undefined,
  { id, at, typedName, payload }: LinkRequest,
): LinkPlan {
  const add = text?.addRemark
  if (!add) return { item: 'NOTE' }
  const note = publicTextOf(payload.note, MAX_REMARK) ?? ''
  const by = publicTextOf(typedName, 120)
  return { item: 'NOTE', write: () => add({ at, by, note, channel: 'LINK', request: id }) }
}

/** undefined: it has not arrived, or is gone. */
function findText(db: LocalDb, { leaseId, payload, at }: LinkRequest): LinkText | undefined {
  const subjectId = textOrNull(payload.subjectId)
  switch (payload.subject) {
    case 'KONTRAK':
      return contractText(db, leaseId, at)
    case 'CEK_MASUK':
      return checkText(db, subjectId, at)
    case 'HITUNG_KELUAR':
      return settlementText(db, subjectId, textOrNull(payload.revision), at)
  }
  return undefined
}

function contractText(db: LocalDb, leaseId: string | null, at: string): LinkText | undefined {
  const lease = findRow(db, 'kos_leases', leaseId)
  if (!lease || lease.deleted_at) return undefined
  return {
    id: lease.id,
    leaseId,
    hash: lease.terms_text_hash,
    isSettled: lease.agreed_at !== null && lease.agreed_at >= at,
    agree() {
      if (lease.agreed_at) return
      changeRow(db, 'kos_leases', lease, { agreed_at: at, agreed_channel: 'LINK' }, at)
    },
    addRemark: null,
  }
}

function checkText(db: LocalDb, id: string | null, at: string): LinkText | undefined {
  const check = findRow(db, 'kos_inspections', id)
  if (check?.kind !== 'MASUK' || check.deleted_at) return undefined
  const { linkHash, remarks } = readJsonObject(check.template_json, 'kos_inspections.template_json')
  return {
    id: check.id,
    leaseId: check.lease_id,
    hash: check.status !== 'DRAFT' && isText(linkHash) ? linkHash : null,
    isSettled: check.status === 'DISETUJUI',
    agree: () => changeRow(db, 'kos_inspections', check, { status: 'DISETUJUI' }, at),
    addRemark(remark) {
      const all = withRemark(remarks, remark)
      if (!all) return
      const template_json = changedTemplate(check, { remarks: all })
      changeRow(db, 'kos_inspections', check, { template_json }, at)
    },
  }
}

function settlementText(
  db: LocalDb,
  id: string | null,
  revision: string | null,
  at: string,
): LinkText | undefined {
  const moveOut = findRow(db, 'kos_moveouts', id)
  if (!moveOut || moveOut.deleted_at) return undefined
  const { status } = moveOut
  const { hash, questions } = readMoveOutLines(moveOut)
  // A later settlement is the answer to what was asked about an earlier one.
  const isAbout = revision === null || revision === hash
  return {
    id: moveOut.id,
    leaseId: moveOut.lease_id,
    hash: ['DIKIRIM', 'DISETUJUI'].includes(status) ? hash || null : null,
    isSettled: ['DISETUJUI', 'SELESAI'].includes(status),
    agree: () => changeRow(db, 'kos_moveouts', moveOut, { status: 'DISETUJUI' }, at),
    addRemark: (question) => {
      const all = isAbout && withRemark(questions, question)
      if (!all) return
      const stored = readJsonObject(moveOut.lines_json, 'kos_moveouts.lines_json')
      const lines_json = JSON.stringify({ ...stored, questions: all })
      changeRow(db, 'kos_moveouts', moveOut, { lines_json }, at)
    },
  }
}

/** null: it is there. */
function withRemark(remarks: unknown, remark: Remark): unknown[] | null {
  const before = Array.isArray(remarks) ? remarks : []
  return before.some((other) => other?.request === remark.request) ? null : [...before, remark]
}
