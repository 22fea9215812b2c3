/*
 * Prepares the form for a tenant's guardian and stores what was typed. `addGuardian` checks the
 * input, then in one transaction looks for a duplicate phone, applies the limit on active
 * guardians, inserts the row and writes the audit. A new guardian starts as MENUNGGU whoever adds
 * it; a manager's entry counts as approved at once.
 */
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { normalizePhone, plainPhone } from '../../values/account-rules'
import { AppError } from '../../values/app-error'
import { cleanPublicText, singleBlanks } from '../../values/texts'
import { isKosManager } from '../gate/gate-rights'
import { newTrackCode } from '../leases/lease-occupants'
import { gateConfig } from '../settings/gate-config'
import {
  canWorkGuardians,
  guardianPhoneTaken,
  loadOccupant,
  refuseMoreActiveGuardians,
  requireGuardianWork,
} from './guardian-records'

export interface NewGuardian {
  name: string
  phone: string
  relation: string
  /** Why somebody who is no relative watches over the tenant. */
  relationNote: string
  /** The tenant is under 18. */
  minor: boolean
  /**
   * This and `vehicle` are stored in the guardian's scope, beside `times`, which is on for
   * everyone.
   */
  away: boolean
  vehicle: boolean
}

/** What the form for a guardian starts from. */
export function guardianForm(store: StoreService, occupantId: string) {
  const { db } = store
  const { name, firstName, customerId } = loadOccupant(db, occupantId)
  // Decides whether the emergency contact is looked up at all; the form itself opens either way.
  const canAdd = canWorkGuardians(store)
  const values: NewGuardian = {
    name: '',
    phone: '',
    relation: 'IBU',
    relationNote: '',
    minor: false,
    away: true,
    vehicle: false,
  }
  // The relation LAIN is offered to managers alone. `checkGuardian` enforces the same on saving,
  // since a hidden choice doesn't stop a direct call.
  return {
    tenantName: name,
    firstName,
    customerId,
    canAdd,
    /** Whom the tenant named for an emergency. */
    emergency: (canAdd && emergencyContact(store, customerId)) || null,
    relations: gateConfig.guardianRelations
      .filter(({ code }) => code !== 'LAIN' || isKosManager(store))
      .map(({ code, label }) => ({ value: code, label })),
    values,
  }
}

export type GuardianForm = ReturnType<typeof guardianForm>

/**
 * A name that is null or blank finds no row, and the form gets null. A missing phone becomes an
 * empty text, so the name can still be used.
 */
const emergencyContact = ({ db }: StoreService, customerId: string) =>
  db.selectOne<{ name: string; phone: string }>(
    `SELECT emergency_name AS name, coalesce(emergency_phone, '') AS phone
     FROM kos_tenant_profiles
     WHERE customer_id = ? AND trim(emergency_name) <> '' AND deleted_at IS NULL`,
    [customerId],
  )

/** `canAsk`: nobody else has to approve, and the tenant can be asked on this phone at once. */
export function addGuardian(store: StoreService, occupantId: string, typed: NewGuardian) {
  const { db, session } = store
  const { relation, minor, away, vehicle } = typed
  // Runs before the transaction, as it needs nothing from the tenant's rows.
  const columns = checkGuardian(store, typed)
  const isApproved = isKosManager(store)
  // The duplicate check, the limit and the insert belong together: apart, another entry could slip
  // in between them.
  return db.transaction(() => {
    const tenant = loadOccupant(db, occupantId)
    if (guardianPhoneTaken(db, occupantId, typed.phone)) {
      const refusal = 'Nomor HP ini sudah tercatat sebagai wali penghuni ini'
      throw new AppError('INVALID', refusal).at('phone')
    }
    refuseMoreActiveGuardians(db, occupantId)
    const row = newRow()
    // `columns` carries the cleaned name, phone and note. The relation comes from the input,
    // already checked against the settings.
    insertRow(db, 'kos_guardians', {
      ...row,
      ...columns,
      occupant_id: occupantId,
      customer_id: tenant.customerId,
      lease_id: tenant.leaseId,
      relation,
      minor: minor ? 1 : 0,
      status: 'MENUNGGU',
      scope_json: JSON.stringify({ times: true, away, vehicle }),
      track_code: newTrackCode(),
      added_by: session.userId,
      approved_by: isApproved ? session.userId : null,
    })
    // The audit entry leaves out the guardian's name, phone and note.
    const after = { occupantId, relation, minor, away, vehicle, approved: isApproved }
    writeAudit(store, 'KOS_GUARDIAN_ADD', 'kos_guardians', row.id, after)
    // A manager's entry for an adult gives true; for a minor, or when approval is pending, it is
    // false.
    return { id: row.id, canAsk: isApproved && !minor }
  })
}

/**
 * Also the limit for the note on LAIN.
 */
const LONGEST_NAME = 80
const FEWEST_DIGITS = 9

/**
 * The keys it returns are column names, because they are spread into the new row.
 */
function checkGuardian(store: StoreService, { relation, relationNote, ...typed }: NewGuardian) {
  requireGuardianWork(store)
  if (!gateConfig.guardianRelations.some(({ code }) => code === relation)) {
    throw new AppError('INVALID', 'Pilih hubungan')
  }
  const isOther = relation === 'LAIN'
  // For any other relation a typed note is dropped rather than stored.
  const relation_note = isOther ? cleanPublicText(relationNote, LONGEST_NAME) : null
  if (isOther && !isKosManager(store)) {
    throw new AppError('FORBIDDEN', 'Wali "Lainnya" dicatat Pemilik atau Pengelola')
  }
  // Cleaning can leave null, which counts as length 0 and is refused like a note of two letters.
  if (isOther && (relation_note ?? '').length < 3) {
    throw new AppError('INVALID', 'Tulis alasan wali "Lainnya"').at('relationNote')
  }
  const name = cleanPublicText(singleBlanks(typed.name), LONGEST_NAME)
  if (!name || name.length < 2) throw new AppError('INVALID', 'Isi nama wali').at('name')
  // Counted on the normalized number, so the way it was typed doesn't matter, though `plainPhone`
  // makes the stored form.
  if (normalizePhone(typed.phone).length < FEWEST_DIGITS) {
    throw new AppError('INVALID', 'Isi nomor HP wali').at('phone')
  }
  return { name, phone: plainPhone(typed.phone), relation_note }
}
