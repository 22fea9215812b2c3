/*
 * Turns tickets and the send queue into the texts and flags that the help page, the report list
 * and a single report show. Tickets are looked up for the session, so a user sees what findTicket
 * and myTickets grant. The queue adds what the tickets don't tell: which parts were refused and
 * which pictures still wait. Nothing is written here.
 */
import type { LocalDb } from '../../db/local-db'
import { businessZone, dateTimeInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { appIdentity, supportWhatsApp } from '../../values/identity'
import { categoryLabel, statusLabel } from './report-choices'
import { type QueueItem, readQueue, refusedPictures } from './support-queue'
import {
  findTicket,
  hasUnread,
  myTickets,
  type SupportMessage,
  type SupportTicket,
} from './tickets'

/** The page "Bantuan". */
export function helpPage({ db, session }: StoreService) {
  // The count is of reports with something unread, not of messages: with 5 reports of which 2 are
  // unread, the page says "2 balasan baru dari tim"; with none unread, "5 laporan".
  const tickets = myTickets(db, session)
  const unread = tickets.filter((ticket) => hasUnread(db, ticket)).length
  return {
    reports: unread > 0 ? `${unread} balasan baru dari tim` : countText(tickets.length),
    chat: { phone: localPhoneText(supportWhatsApp), text: chatText(null) },
  }
}

const countText = (count: number) => (count > 0 ? `${count} laporan` : 'Belum ada laporan.')

/** "6280012345678" → "0800 1234 5678" */
const localPhoneText = (phone: string) => phone.replace(/^62/, '0').replace(/\d{4}/g, '$& ').trim()

/**
 * With a number the chat opens about that ticket; without one it names the app and its version
 * instead.
 */
const chatText = (number: string | null) =>
  number
    ? `Halo tim Dravio, saya mau menanyakan tiket ${number}.`
    : `Halo tim Dravio, saya ada kendala di aplikasi ${appIdentity.productName} versi ${appIdentity.version}.`

/**
 * The key is the client id until the report has a number, so a waiting one can be opened too. A
 * send error takes the place of the status, and filter(Boolean) drops the reply part when nobody
 * has replied: "Printer atau struk · Dikerjakan".
 */
export const reportList = ({ db, session }: StoreService) =>
  myTickets(db, session).map((ticket) => ({
    key: ticket.number ?? ticket.clientId,
    title: titleOf(ticket),
    details: [
      categoryLabel(ticket.category),
      ticket.sendError === null ? statusLabel(ticket.status) : REFUSED,
      ticket.lastReplyAt && `dibalas ${timeText(db, ticket.lastReplyAt)}`,
    ]
      .filter(Boolean)
      .join(' · '),
    isWaiting: ticket.number === null,
    isUnread: hasUnread(db, ticket),
  }))

const WAITING = 'Menunggu dikirim'
const REFUSED = 'Gagal dikirim'

/**
 * The number wins even if there is a send error; without one, the title tells whether the report
 * waits or was refused.
 */
const titleOf = ({ number, sendError }: SupportTicket) =>
  number ?? (sendError === null ? WAITING : REFUSED)

/** null: this phone knows of none, or it is somebody else's. */
export function reportPage({ db, session }: StoreService, key: string) {
  const ticket = findTicket(db, session, key)
  if (!ticket) return null
  // Read once, so that the refused parts and the picture texts rest on the same state of the
  // queue.
  const queue = readQueue(db)
  // A reply is sent by number, so canReply needs one, and a report that is done takes none until
  // it is reopened.
  const { number, status, canReopen } = ticket
  return {
    number,
    title: titleOf(ticket),
    category: categoryLabel(ticket.category),
    status: { code: status, label: ticket.sendError === null ? statusLabel(status) : REFUSED },
    refused: queue.filter((item) => belongsTo(item, ticket)).flatMap(refusedParts),
    messages: ticket.messages.map((message) => messageView(db, message, queue)),
    canReply: number !== null && status !== 'DONE',
    isDone: status === 'DONE',
    canReopen,
    chatText: chatText(number),
  }
}

/**
 * Derived from reportPage, so the message bubble's props follow a change there.
 */
export type ReportPage = NonNullable<ReturnType<typeof reportPage>>

/** What the makers' cloud did not take: its user sends it again or removes it. */
export interface RefusedPart {
  /**
   * Names the item in the queue; sendRefusedAgain and removeRefused take it.
   */
  clientId: string
  text: string
  /**
   * The label of the button that removes this part.
   */
  remove: string
  /** Nothing is left of the report when it goes. */
  isWhole: boolean
}

/**
 * An item belongs to a report by client id or by the report's number. The null test keeps two that
 * both lack a number from matching.
 */
const belongsTo = (item: QueueItem, { clientId, number }: SupportTicket) =>
  item.clientId === clientId || (number !== null && item.number === number)

/**
 * Gives at most one part for an item, in the same order as removeRefused decides: an error of the
 * item itself comes before refused pictures. The button's label therefore says what will really be
 * removed.
 */
function refusedParts(item: QueueItem): RefusedPart[] {
  const { clientId, kind, error } = item
  const isWhole = kind === 'ticket'
  const [what, remove] = isWhole
    ? ['Laporan ini', 'Hapus laporan ini']
    : ['Balasan ini', 'Hapus balasan']
  if (error) {
    return [{ clientId, remove, isWhole, text: `${what} tidak bisa dikirim: ${error.message}` }]
  }
  const pictures = refusedPictures(item)
  const [first] = pictures
  if (!first) return []
  // Tells the reason of the first picture for all: three refused ones read "3 gambar tidak bisa
  // dikirim: " and that reason.
  const text = `${pictures.length} gambar tidak bisa dikirim: ${item.fileErrors?.[first]?.message}`
  // isWhole is false even for a report, since it stays when its pictures go.
  return [{ clientId, remove: 'Hapus gambar', isWhole: false, text }]
}

/**
 * Refused is tested before pending, so a refused message doesn't read as waiting.
 */
const messageView = (db: LocalDb, message: SupportMessage, queue: QueueItem[]) => ({
  fromTeam: message.fromTeam,
  text: message.text,
  pictures: picturesText(message, queue),
  time: message.refused ? REFUSED : message.pending ? WAITING : timeText(db, message.at ?? ''),
})

/** Those that were refused stand by themselves, and what was removed here is not told. */
function picturesText({ pictures }: SupportMessage, queue: QueueItem[]) {
  // Example: of three pictures, one is uploaded, one waits and one was refused. The refused one is
  // left out of waiting and so of told, which leaves two. As one of them isn't uploaded, the text
  // is "2 gambar menunggu dikirim".
  const refused = new Set(queue.flatMap(refusedPictures))
  const waiting = new Set(queue.flatMap(({ files }) => files).filter((id) => !refused.has(id)))
  const told = pictures.filter(
    ({ id, uploaded, removed }) => uploaded || removed || waiting.has(id),
  )
  if (told.length === 0) return null
  // One removed picture is enough for this wording, and the number covers all that are told.
  if (told.some(({ removed }) => removed)) return `${told.length} gambar (sudah dihapus)`
  return told.some(({ uploaded }) => !uploaded)
    ? `${told.length} gambar menunggu dikirim`
    : `${told.length} gambar terkirim`
}

/** "05/03/2026 14.07" */
function timeText(db: LocalDb, at: string) {
  // What can't be read as a date is shown as it came, so a message without a time gets an empty
  // text.
  const moment = new Date(at)
  if (Number.isNaN(moment.getTime())) return at
  return dateTimeInZone(moment, businessZone(db)).replace(':', '.')
}

/**
 * For calls that act on a report: they stop with an error where reportPage gives null.
 */
export function requireTicket({ db, session }: StoreService, key: string) {
  const ticket = findTicket(db, session, key)
  if (!ticket) throw notFound('Laporan')
  return ticket
}
