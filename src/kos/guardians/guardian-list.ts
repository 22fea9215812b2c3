/*
 * Builds what staff see about a tenant's guardians: a card for each, the chat message with the
 * link, and the consent page. Two things decide a card: the guardian's present status, which
 * includes what was done on web pages, and the rights of whoever is signed in. What a person may
 * not see or do comes out as null or false, so the page need not check rights again. The consent
 * page, in contrast, refuses outright.
 */
import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { businessZone, clockTextInZone, localDateInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { dayMonthShortText } from '../../values/days'
import { fillPlaceholders } from '../../values/texts'
import { isKosManager } from '../gate/gate-rights'
import { personalPageUrl } from '../messages/tenant-link'
import { gateConfig, kosGateText, kosGateTextFilled } from '../settings/gate-config'
import { guardianConsentText, guardianKosName } from './consent-text'
import {
  canWorkGuardians,
  type Guardian,
  listOccupantGuardians,
  loadGuardian,
  loadOccupant,
  requireGuardianWork,
  type WatchedTenant,
} from './guardian-records'
import { guardianRelationLabel } from './guardian-status'

export type GuardianList = ReturnType<typeof guardianList>
export type GuardianCard = GuardianList['guardians'][number]

/** All that the page about a tenant's guardians shows. */
export function guardianList(store: StoreService, occupantId: string) {
  const { db } = store
  // Throws when the occupant is missing, before any guardian is read.
  const tenant = loadOccupant(db, occupantId)
  return {
    title: `${kosGateText('waliTitle')} ${tenant.firstName}`,
    canWork: canWorkGuardians(store),
    revokeReasons: gateConfig.guardianRevokeReasons,
    guardians: listOccupantGuardians(db, occupantId).map((guardian) =>
      guardianCard(store, guardian, tenant),
    ),
  }
}

function guardianCard(store: StoreService, guardian: Guardian, tenant: WatchedTenant) {
  const { row, now } = guardian
  const [canWork, isManager] = [canWorkGuardians(store), isKosManager(store)]
  // Judged by `now`, not by `row.status`: a consent given on the web page may not have reached the
  // row.
  const isWaiting = now.status === 'MENUNGGU'
  const isActive = now.status === 'AKTIF'
  return {
    id: row.id,
    title: `${row.name} (${guardianRelationLabel(row.relation, row.relation_note)})`,
    /** null: there is none, or it is not for this person to see. */
    phone: canWork ? row.phone : null,
    isMinor: row.minor === 1,
    status: guardianStatusLine(store.db, guardian, tenant),
    canApprove: isWaiting && !row.approved_by && isManager,
    /** null: there is nobody to ask now. */
    askLabel: isWaiting && row.approved_by && canWork ? askLabel(row.minor, tenant) : null,
    chat: canWork ? linkChat(store.db, guardian, tenant) : null,
    canRotate: isActive && isManager,
    canStop: (isActive || isWaiting) && isManager,
  }
}

/**
 * For a minor it is the guardian who agrees, so the tenant's name is left out of the label.
 */
const askLabel = (minor: number, { firstName }: WatchedTenant) =>
  minor === 1 ? kosGateText('waliAskMinor') : kosGateTextFilled('waliAsk', { nama: firstName })

function guardianStatusLine(db: LocalDb, { row, now }: Guardian, { firstName }: WatchedTenant) {
  const zone = businessZone(db)
  // The day is that of the business zone: 18:00 UTC on 5 January is already the 6th in a zone
  // seven hours ahead.
  const dayText = (at: string | null | undefined) =>
    at ? dayMonthShortText(localDateInZone(new Date(at), zone)) : '-'
  switch (now.status) {
    case 'AKTIF': {
      // A consent given in the store is found through the row. One given on the web page has no
      // `consent_id` there yet, so its time comes from the request.
      const since = findRow(db, 'customer_consents', row.consent_id)?.at ?? now.consentAt
      // A pause that has run out is simply not mentioned; `paused_until` may stay in the row.
      const until = row.paused_until ? new Date(row.paused_until) : null
      return [
        kosGateTextFilled('waliActive', { tanggal: dayText(since) }),
        !now.requestsOn && kosGateText('waliRequestsOff'),
        until &&
          until > appClock() &&
          kosGateTextFilled('waliPaused', {
            jam: `${dayText(row.paused_until)} ${clockTextInZone(until, zone)}`,
          }),
      ]
        .filter(Boolean)
        .join(' ')
    }
    case 'MENUNGGU':
      // Approval comes first: until a manager has approved, nobody is asked, so the line names who
      // noted the guardian down.
      if (!row.approved_by) {
        const petugas = findRow(db, 'users', row.added_by)?.name || 'petugas'
        return kosGateTextFilled('waliNeedsApproval', { petugas })
      }
      return row.minor === 1
        ? kosGateTextFilled('waliWaitingMinor', { wali: row.name })
        : kosGateTextFilled('waliWaiting', { nama: firstName })
    case 'DITOLAK':
      return kosGateTextFilled('waliDeclined', { nama: firstName })
    case 'DICABUT':
      return kosGateTextFilled('waliStopped', { tanggal: dayText(now.revokedAt) })
    default:
      // Takes SELESAI and any status not named above.
      return kosGateText('waliEnded')
  }
}

/** The message that brings a guardian their page; null while there is none to open. */
function linkChat(db: LocalDb, guardian: Guardian, { firstName, nickname }: WatchedTenant) {
  const { row } = guardian
  const tautan = guardianLinkUrl(db, guardian)
  if (!tautan) return null
  // `loadOccupant` turns a blank nickname into null, so `??` is enough here.
  const nama = nickname ?? firstName
  const values = { wali: row.name, nama, kos: guardianKosName(db), tautan }
  return { phone: row.phone, text: fillPlaceholders(linkText(guardian), values) }
}

/**
 * Has to match the template letter for letter, with the blank at its end. If the wording there
 * changes and this does not, `replace` finds nothing and a minor's message says that the tenant
 * agreed. It is cut out before the placeholders are filled, hence `{nama}`.
 */
const AGREED = '{nama} sudah setuju. '

/** Whoever is under 18 is not asked, and their guardian agrees on the page itself. */
const linkText = ({ row }: Guardian) =>
  row.minor === 1 ? gateConfig.waTexts.waliLink.replace(AGREED, '') : gateConfig.waTexts.waliLink

function guardianLinkUrl(db: LocalDb, { row, now }: Guardian) {
  // An adult's guardian gets no link while waiting, since the tenant has yet to agree. A minor's
  // guardian needs it earlier, to sign on that very page, but not before the approval.
  const signsOnPage = now.status === 'MENUNGGU' && row.minor === 1 && row.approved_by
  return now.status === 'AKTIF' || signsOnPage ? personalPageUrl(db, row.track_code) : null
}

/** What the tenant, or the guardian of a minor, reads and agrees to on this phone. */
export function consentPage(store: StoreService, guardianId: string) {
  requireGuardianWork(store)
  const { db } = store
  const { row } = loadGuardian(db, guardianId)
  const tenant = loadOccupant(db, row.occupant_id)
  // `recordGuardianConsent` hashes the text of the same `guardianConsentText`, so what is shown
  // here must come from there unaltered.
  return {
    title: askLabel(row.minor, tenant),
    text: guardianConsentText(db, guardianId).text,
    hint:
      row.minor === 1
        ? kosGateText('waliMinorHint')
        : `${kosGateText('waliAskLink')}: penghuni juga bisa setuju dari tautan penghuni.`,
  }
}
