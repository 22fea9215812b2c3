/*
 * Builds the detail view of one announcement and, room by room, the next chat message to send.
 * Both start from the stored row, work out its audience and the answers, and then decide whether
 * tenants can see it on their own pages. That decision runs through everything: body, counts and
 * message texts ask for a tap on the link, or for a reply in the chat. Permissions decide
 * separately who may see phone numbers, who may write and who may close.
 */
import { labelOf, moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { tenantLinkUrl } from '../messages/tenant-link'
import { billingWaTemplate, fillWaTemplate } from '../messages/wa-templates'
import { buildingNames } from '../settings/kos-settings'
import {
  type Announcement,
  announcementState,
  isEmergency,
  loadAnnouncement,
} from './announcement-records'
import { announcementShareText, withoutLinkAnswers } from './announcement-texts'
import { answersTo, type RoomAnswers, summarizeAnswers } from './answers'
import { type AudienceRoom, announcementAudience, guestsTonight } from './audience'
import { contactFor, type RoomContact, roomContacts } from './room-contacts'
import { readTarget } from './targets'

/** How far its tenants have answered, room by room. */
export function announcementAckStatus(db: LocalDb, announcement: Announcement) {
  // The audience is worked out from the stored target at each call, so rooms follow the present
  // occupants and not those at the time of posting. `answersTo` makes a map for each id it is
  // given, even without answers, which is why the result of `get` can be asserted.
  const { id, level, target_json } = announcement
  const audience = announcementAudience(db, readTarget(target_json))
  return summarizeAnswers(level, audience, answersTo(db, [id]).get(id)!)
}

export type AnnouncementPage = ReturnType<typeof announcementPage>
export type AnsweringRoom = AnnouncementPage['rooms'][number]

/** An announcement with who has answered, and how to reach the others. */
export function announcementPage(store: StoreService, id: string) {
  const { db } = store
  const announcement = loadAnnouncement(db, id)
  const { active } = announcementState(announcement)
  const isOver = isPastEmergency(announcement)
  const status = announcementAckStatus(db, announcement)
  // With sync off this still holds once a room counts as anything but NONE: one answered room of
  // one gives 0 < 1. With no rooms it is 0 < 0, so false.
  const onLinks = reachesLinks(db, status)
  const asksForAnswers = announcement.level !== 'INFO'
  const mayContact = store.hasPermission('customers.contact')
  // In an emergency whoever is on duty may call, also without a right to the tenants' numbers.
  const canCall = mayContact || store.hasPermission('services.operate')
  // Left undefined for INFO or without the right to call. The rows below then give `phone: null`,
  // which differs from the empty string for a room without a known number.
  const contacts =
    asksForAnswers && canCall
      ? roomContacts(
          db,
          status.rooms.map(({ room }) => room.unitId),
        )
      : undefined
  const guests = guestsTonight(db)
  const buildingOf = buildingNames(db)
  return {
    id,
    levelLabel: labelOf(moduleCatalog.kos.announcementLevels, announcement.level),
    isEmergency: isEmergency(announcement),
    active,
    isOver,
    title: announcement.title,
    body: onLinks ? (announcement.body ?? '') : withoutLinkAnswers(announcement.body ?? ''),
    offlineNote: waitsForNetwork(db, id) ? moduleCatalog.kos.announceOfflineNote : null,
    /** Why this phone's word is all that tenants hear; null: their pages tell them. */
    toldNobody: onLinks ? null : TOLD_NOBODY,
    shareText: announcementShareText(db, announcement, onLinks),
    countText: onLinks
      ? countText(announcement.level, status)
      : `${status.rooms.length} kamar perlu dikabari`,
    canWrite: mayContact && !isOver,
    unanswered: status.notAnswered.length,
    canClose: active && store.hasPermission('services.operate'),
    rooms: status.rooms.map((answers) => ({
      unitId: answers.room.unitId,
      label: audienceRoomLabel(answers.room, guests.get(answers.room.unitId)),
      state: asksForAnswers ? answers.state : null,
      details:
        [
          buildingOf(answers.room.locationId),
          asksForAnswers && onLinks && labelOf(moduleCatalog.kos.ackStates, answers.state),
        ]
          .filter(Boolean)
          .join(' · ') || null,
      /** null: nobody may call from here; "": no number is known. */
      phone: contacts ? phoneOf(contacts, answers) : null,
    })),
  }
}

const TOLD_NOBODY =
  'Aplikasi tidak memberi tahu siapa pun, karena sinkron mati. Kabari penghuni lewat grup WA kos.'

/** Without sync nothing leaves this phone; what was answered had reached them while it was on. */
const reachesLinks = (db: LocalDb, { rooms, count }: ReturnType<typeof announcementAckStatus>) =>
  loadSyncSettings(db).enabled || count.NONE < rooms.length

/** Whoever were told of it now would run for nothing. */
function isPastEmergency(announcement: Announcement) {
  // Judged by the app clock at the moment of the call. An emergency that is NOT_YET standing
  // doesn't count as past, and neither does a notice of another level, however old.
  const { reason } = announcementState(announcement)
  return isEmergency(announcement) && (reason === 'CLOSED' || reason === 'ENDED')
}

const phoneOf = (
  contacts: Map<string, RoomContact[]>,
  { room, waiting }: RoomAnswers<AudienceRoom>,
) => contactFor(contacts.get(room.unitId), waiting)?.phone ?? ''

/** "Kamar A1: 2 penghuni + 1 tamu" */
export const audienceRoomLabel = ({ code, occupants }: AudienceRoom, guests = 0) =>
  `Kamar ${code}: ${occupants.length} penghuni${guests > 0 ? ` + ${guests} tamu` : ''}`

/**
 * In an emergency the silent rooms include those where just some have answered: with 2 rooms in
 * NONE and 1 in PARTIAL, the middle number is 3. HELP rooms count separately, even if others there
 * are silent.
 */
function countText(level: string, status: ReturnType<typeof announcementAckStatus>) {
  const { count, rooms, notAnswered } = status
  if (level === 'DARURAT') {
    return `${count.HELP} butuh bantuan · ${notAnswered.length} belum menjawab · ${count.SAFE} aman`
  }
  // A level other than DARURAT and INFO, also an unknown one, is counted by opening.
  return level === 'INFO'
    ? `${rooms.length} kamar menerima`
    : `${notAnswered.length} belum dibuka · ${count.OPENED} sudah dibuka`
}

/**
 * A row still in the outbox has not been sent; the page shows the offline note as long as one is
 * there.
 */
const waitsForNetwork = (db: LocalDb, id: string) =>
  db.selectOne(
    "SELECT 1 FROM sync_outbox WHERE table_name = 'kos_announcements' AND row_id = ? LIMIT 1",
    [id],
  ) !== undefined

/** For the first room that is still silent and has not been written to; null: there is none. */
export function nextUnansweredRoomMessage(
  store: StoreService,
  id: string,
  messaged: readonly string[],
) {
  // Checked before anything is read, because the result carries a tenant's number and perhaps a
  // personal link.
  store.requirePermission('customers.contact')
  const { db } = store
  const announcement = loadAnnouncement(db, id)
  if (isPastEmergency(announcement)) {
    throw new AppError('INVALID', 'Keadaan darurat ini sudah selesai')
  }
  const status = announcementAckStatus(db, announcement)
  const onLinks = reachesLinks(db, status)
  // The list is already sorted by urgency, so wholly silent rooms come before partly silent ones.
  // Progress is kept by the caller: unless the room just written to is added to `messaged`, the
  // same room comes back.
  const next = status.notAnswered.find(({ room }) => !messaged.includes(room.unitId))
  if (!next) return null
  const { unitId, code } = next.room
  // The people still waiting are passed along, so that the choice of contact can take account of
  // who has not answered.
  const contact = contactFor(roomContacts(db, [unitId]).get(unitId), next.waiting)
  return {
    unitId,
    code,
    phone: contact?.phone ?? null,
    text: isEmergency(announcement)
      ? emergencyText(store, announcement, { contact, onLinks })
      : fillWaTemplate(billingWaTemplate(db, 'announcement'), {
          rincian: announcementShareText(db, announcement, onLinks),
        }),
  }
}

function emergencyText(
  store: StoreService,
  { title, body }: Announcement,
  { contact, onLinks }: { contact: RoomContact | undefined; onLinks: boolean },
) {
  // "Rina Amelia" is greeted as "Rina", and an unknown contact leaves the name empty. Title and
  // body become "Kebakaran. Segera keluar", with one closing full stop removed. Without links, or
  // without a link for this contact, general words take the place of the address.
  const text = fillWaTemplate(billingWaTemplate(store.db, 'emergencyNext'), {
    nama: contact?.name.trim().split(' ')[0] ?? '',
    // The template goes on with a full stop of its own.
    rincian: `${title}. ${body ?? ''}`.trim().replace(/\.$/, ''),
    tautan: (onLinks && tenantLinkUrl(store, contact?.trackCode)) || 'tautan kos Anda',
  })
  // The template itself mentions the button, so its sentence is cut from the finished text and a
  // request to reply takes its place.
  return onLinks ? text : `${withoutLinkAnswers(text)} Mohon balas WA ini.`
}
