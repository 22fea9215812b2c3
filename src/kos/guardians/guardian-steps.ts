/*
 * Carries a guardian from approval through consent or refusal to revocation, and replaces their
 * link. Each step checks the right of the person first, then loads the guardian inside a
 * transaction, so that the check of the status and the write see the same state. The audit entry
 * belongs to that transaction: if it cannot be written, the change is undone. Consents are added
 * as rows of their own, one for giving and another for withdrawing.
 */
import { nowIso } from '../../db/clock'
import { newId } from '../../db/ids'
import { changeRow, insertRow } from '../../db/rows'
import type { RowChanges } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { singleBlanks } from '../../values/texts'
import { isKosManager } from '../gate/gate-rights'
import { newTrackCode } from '../leases/lease-occupants'
import { gateConfig, kosGateText } from '../settings/gate-config'
import { guardianConsentText } from './consent-text'
import {
  type Guardian,
  loadGuardian,
  refuseMoreActiveGuardians,
  requireGuardianWork,
} from './guardian-records'
import type { GuardianRow } from './guardian-status'

function requireManager(store: StoreService, refusal: string) {
  if (!isKosManager(store)) throw new AppError('FORBIDDEN', refusal)
}

/**
 * Looks at `now`, so a guardian whom the tenant turned down on the web page is no longer waiting,
 * even if the row says so.
 */
function requireWaiting({ now }: Guardian, refusal: string) {
  if (now.status !== 'MENUNGGU') throw new AppError('INVALID', refusal)
}

const noLongerAsked = 'Wali ini sudah tidak menunggu persetujuan'

const change = ({ db }: StoreService, row: GuardianRow, changes: RowChanges<'kos_guardians'>) =>
  changeRow(db, 'kos_guardians', row, changes)

/** For somebody whom staff noted down; the tenant is still asked. */
export function approveGuardian(store: StoreService, id: string) {
  requireManager(store, 'Wali disetujui Pengelola atau Pemilik')
  store.db.transaction(() => {
    const guardian = loadGuardian(store.db, id)
    const { row } = guardian
    // Stands before the test of `approved_by`: approving again is quietly ignored while the
    // guardian waits, but refused once they are active, declined or stopped.
    requireWaiting(guardian, 'Wali ini sudah tidak menunggu')
    // A second tap, or another manager's: the first one has approved.
    if (row.approved_by) return
    // A code made earlier is kept, so a link already built from it goes on working.
    const track_code = row.track_code ?? newTrackCode()
    change(store, row, { approved_by: store.session.userId, track_code })
    writeAudit(store, 'KOS_GUARDIAN_APPROVE', 'kos_guardians', id)
  })
}

/** Who was asked on this phone said no. */
export function declineGuardian(store: StoreService, id: string) {
  requireGuardianWork(store)
  store.db.transaction(() => {
    const guardian = loadGuardian(store.db, id)
    requireWaiting(guardian, noLongerAsked)
    change(store, guardian.row, { status: 'DITOLAK' })
    writeAudit(store, 'KOS_GUARDIAN_DECLINE', 'kos_guardians', id)
  })
}

/** Who was asked on this phone has read the text and typed their name. Gives the consent's id. */
export function recordGuardianConsent(store: StoreService, id: string, typedName: string) {
  const { db } = store
  requireGuardianWork(store)
  // Cleaned before it is measured: " Ade  Putra " is stored as "Ade Putra", and a single letter
  // between blanks is refused.
  const signerName = singleBlanks(typedName)
  if (signerName.length < 2) {
    throw new AppError('INVALID', kosGateText('waliTypeName')).at('signerName')
  }
  return db.transaction(() => {
    const guardian = loadGuardian(db, id)
    const { row } = guardian
    requireWaiting(guardian, noLongerAsked)
    if (!row.approved_by) {
      throw new AppError('INVALID', 'Wali ini belum disetujui Pengelola atau Pemilik')
    }
    // Checked inside the transaction and by present status, so consents given on web pages count
    // as well. With a limit of 3, a guardian is let in beside two active ones and refused beside
    // three.
    refuseMoreActiveGuardians(db, row.occupant_id, id)
    // The hash ties the consent to the exact wording, and the version is stored with a "w" in
    // front, such as "w1".
    const { textHash, version } = guardianConsentText(db, id)
    // Comes before the change of the guardian, whose row has to hold the id of the consent.
    const consentId = insertConsent(store, row, {
      granted: 1,
      text_version: `w${version}`,
      text_hash: textHash,
      signer_name: signerName,
    })
    const track_code = row.track_code ?? newTrackCode()
    change(store, row, { status: 'AKTIF', consent_id: consentId, track_code })
    const after = { channel: 'IN_STORE', textHash, minor: row.minor === 1 }
    writeAudit(store, 'KOS_GUARDIAN_CONSENT', 'kos_guardians', id, after)
    return consentId
  })
}

/** From now on the guardian's page shows nothing. */
export function revokeGuardian(store: StoreService, id: string, reason: string) {
  const { db, session } = store
  requireManager(store, 'Akses wali dihentikan Pengelola atau Pemilik')
  // The reason has to be a code from the settings, since it is stored as it comes.
  if (!gateConfig.guardianRevokeReasons.some(({ code }) => code === reason)) {
    throw new AppError('INVALID', kosGateText('waliStopWhy'))
  }
  db.transaction(() => {
    const { row, now } = loadGuardian(db, id)
    if (now.status !== 'AKTIF' && now.status !== 'MENUNGGU') {
      throw new AppError('INVALID', 'Wali ini sudah tidak aktif')
    }
    // One time for both rows, so that the withdrawn consent and the end of access agree to the
    // millisecond.
    const at = nowIso()
    // Somebody still waiting has no consent to withdraw, so only an active guardian gets a row
    // with `granted` 0.
    if (now.status === 'AKTIF') {
      insertConsent(store, row, { granted: 0, signer_name: session.name }, at)
    }
    change(store, row, {
      status: 'DICABUT',
      revoked_at: at,
      revoked_by: session.userId,
      revoke_reason: reason,
    })
    writeAudit(store, 'KOS_GUARDIAN_REVOKE', 'kos_guardians', id, { reason })
  })
}

/** The old link opens nothing any more. Gives the new secret. */
export function rotateGuardianLink(store: StoreService, id: string) {
  requireManager(store, 'Tautan wali diganti Pengelola atau Pemilik')
  const track_code = newTrackCode()
  store.db.transaction(() => {
    const { row } = loadGuardian(store.db, id)
    change(store, row, { track_code, link_rotated_at: nowIso() })
    writeAudit(store, 'KOS_GUARDIAN_ROTATE', 'kos_guardians', id)
  })
  // Reached only when the transaction went through, so a caller does not get a code that was not
  // stored.
  return track_code
}

/**
 * A withdrawal has no text, so its version and hash are left out and end up null.
 */
interface Consent {
  granted: 0 | 1
  text_version?: string
  text_hash?: string
  signer_name: string
}

/**
 * `consent` is spread before the fixed fields, so it cannot replace the customer, guardian or
 * witness. The guardian's name is copied as it is at this moment, and a later change of the row
 * leaves it alone.
 */
function insertConsent(
  { db, session }: StoreService,
  { id: item_id, customer_id, name }: GuardianRow,
  consent: Consent,
  at = nowIso(),
) {
  const id = newId()
  insertRow(db, 'customer_consents', {
    id,
    at,
    created_at: at,
    updated_at: at,
    ...consent,
    customer_id,
    item_id,
    kind: gateConfig.consentKind,
    guardian_name: name,
    witness_user_id: session.userId,
    channel: 'IN_STORE',
  })
  return id
}
