/*
 * Builds the consent wording for a guardian and its hash. guardianConsentText gathers names, scope
 * and gate settings from the database, and consentScopePhrases fills them into the adult or the
 * minor wording. consentHashSeenAt builds the same text for an earlier moment, but gives its hash
 * only if the rows behind it haven't changed since.
 */
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { businessProfile } from '../../store/business-profile'
import { notFound } from '../../values/app-error'
import { sha256Hex } from '../../values/hash'
import { fillPlaceholders } from '../../values/texts'
import { effectiveGateSettings, gateConfig } from '../settings/gate-config'
import { guardianScope, loadOccupant } from './guardian-records'
import { type GuardianRow, guardianRelationLabel } from './guardian-status'

const { consent } = gateConfig

/** What somebody agrees to, word by word, with what proves later that it was this text. */
export interface GuardianConsent {
  text: string
  textHash: string
  version: number
}

interface ConsentScope {
  tenantName: string
  guardianName: string
  relation: string
  houseName: string
  /** How long the gate book is kept. */
  historyDays: number
  /** The tenant is under 18: the guardian agrees. */
  minor: boolean
  away: boolean
  vehicle: boolean
  afterGate: boolean
}

/** The web pages fill the same text: two that differ by a letter are two consents. */
export function consentScopePhrases(scope: ConsentScope): GuardianConsent {
  const names = {
    nama_penghuni: scope.tenantName,
    nama_wali: scope.guardianName,
    hubungan: scope.relation,
    nama_kos: scope.houseName,
    hari: scope.historyDays,
  }
  const parts = scope.minor ? consent.partsMinor : consent.parts
  // A part that doesn't apply becomes an empty string, so its placeholder disappears from the text
  // instead of staying visible.
  const phrase = (part: keyof typeof parts, isSeen: boolean) =>
    isSeen ? fillPlaceholders(parts[part], names) : ''
  const text = fillPlaceholders(scope.minor ? consent.minor : consent.adult, {
    ...names,
    pulang: phrase('pulang', scope.away),
    kendaraan: phrase('kendaraan', scope.vehicle),
    gerbang: phrase('gerbang', scope.afterGate),
  })
  // The hash covers the filled text alone; the version travels beside it.
  return { text, textHash: sha256Hex(text), version: consent.version }
}

export function guardianConsentText(db: LocalDb, guardianId: string): GuardianConsent {
  const guardian = findRow(db, 'kos_guardians', guardianId)
  if (!guardian) throw notFound('Wali')
  const tenant = loadOccupant(db, guardian.occupant_id)
  const gate = effectiveGateSettings(db, buildingOf(db, tenant.leaseId))
  const { away, vehicle } = guardianScope(guardian)
  return consentScopePhrases({
    tenantName: tenant.name,
    guardianName: guardian.name,
    relation: guardianRelationLabel(guardian.relation, guardian.relation_note),
    houseName: guardianKosName(db),
    historyDays: gate.retentionDays,
    minor: guardian.minor === 1,
    away,
    vehicle,
    afterGate: gate.afterGateToWali,
  })
}

/** null: something in the text was changed since, so nobody knows which words stood on the web page. */
export function consentHashSeenAt(
  db: LocalDb,
  { id, customer_id }: GuardianRow,
  at: string,
): string | null {
  // These are the rows whose times are compared. A new source for the text has to be added here,
  // or a hash could be given for words that were not on the page. A null customer_id matches no
  // row.
  const filledFrom = db.select<{ changedAt: string }>(
    `SELECT updated_at AS changedAt FROM kos_guardians WHERE id = ?
     UNION ALL SELECT updated_at FROM customers WHERE id = ?
     UNION ALL SELECT updated_at FROM business_profile
     UNION ALL SELECT updated_at FROM settings WHERE key = 'kos'`,
    [id, customer_id],
  )
  // Only a later change counts: for a request at 10:00, a row changed at 10:01 gives null, one
  // changed at 10:00 still gives the hash.
  const isChanged = filledFrom.some(({ changedAt }) => Date.parse(changedAt) > Date.parse(at))
  return isChanged ? null : guardianConsentText(db, id).textHash
}

const buildingOf = (db: LocalDb, leaseId: string) =>
  findRow(db, 'kos_units', findRow(db, 'kos_leases', leaseId)?.unit_id)?.location_id

/**
 * The trim only tests for a blank name. A name that is kept goes into the text with its own
 * spaces, and so into the hash.
 */
export function guardianKosName(db: LocalDb) {
  const { name } = businessProfile(db)
  return name.trim() ? name : 'Kos ini'
}
