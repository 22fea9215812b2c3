/*
 * Gathers what the page of one ticket shows: its texts, photos, history and the things that can be
 * done with it. The ticket and its log are read once and handed to small helpers that turn them
 * into display text. The same log gives both the tenant's own words and the history.
 */
import { asOptions, labelOf, moduleCatalog } from '../../catalog/module-catalog'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { dateTimeShortText } from '../../values/days'
import { buildingNames } from '../settings/kos-settings'
import { assigneeText } from './assign-ticket'
import { gasAlarm } from './gas-alarm'
import { responseTargets, type TicketSla, ticketSla } from './response-target'
import { ticketCosts } from './ticket-costs'
import { type TicketLogRow, ticketLogRows } from './ticket-logs'
import { ticketMoves } from './ticket-moves'
import {
  afterPhotoIds,
  reportPhotoIds,
  ticketAfterPhotos,
  ticketLinkFileIds,
} from './ticket-photos'
import { loadTicket, type TicketView } from './ticket-records'
import { categoryLabel, statusLabel, ticketPlaceText, urgencyLabel } from './ticket-words'

export type TicketPage = ReturnType<typeof ticketPage>

/** A ticket with all that happened to it and what can be done now. */
export function ticketPage(store: StoreService, ticketId: string) {
  const { db } = store
  const ticket = loadTicket(db, ticketId)
  const sla = ticketSla(ticket, responseTargets(db))
  // Without this permission the page can still be read, but gasAlarm and actions are null and
  // moves is empty.
  const canChange = store.hasPermission('services.operate')
  const logs = ticketLogRows(db, ticketId)
  return {
    id: ticketId,
    number: ticket.number,
    category: ticket.category,
    isEmergency: ticket.urgency === 'DARURAT',
    lateText: sla.late ? lateText(store, ticket) : null,
    title: `${categoryLabel(ticket.category)} · ${ticketPlaceText(ticket)}`,
    details: [buildingNames(db)(ticket.location_id), detailsOf(ticket, sla)]
      .filter(Boolean)
      .join('\n'),
    /** What the tenant wrote on the web page, the oldest first. */
    tenantWords: logs.flatMap((log) => (isFromTenant(log) && log.tenant_note) || []).join('\n'),
    tenantNote: ticket.tenant_note,
    internalNote: noteText(ticket.internal_note),
    gasAlarm: canChange ? gasAlarm(db, ticket) : null,
    photos: photosOf(ticket),
    linkFileIds: ticketLinkFileIds(db, ticket),
    afterPhotos: ticketAfterPhotos(db, ticketId),
    canChange,
    moves: canChange ? ticketMoves(ticket.status) : [],
    actions: canChange ? actionsOf(store, ticket) : null,
    history: logs.map(historyEntry),
  }
}

/** Which button the tenant pressed is stored as a code. */
const noteText = (note: string | null) =>
  note?.replace(
    /^(Tombol tautan: )(\w+)$/,
    (_, start: string, tap: string) => start + labelOf(moduleCatalog.kos.facilityTaps, tap),
  )

/** Only the cloud tells the owner. */
function lateText({ db }: StoreService, { urgency }: TicketView) {
  // The label is put in lower case because it stands in the middle of the sentence.
  const late = `Lewat target respons ${urgencyLabel(urgency).toLowerCase()}.`
  return loadSyncSettings(db).enabled ? `${late} Pemilik sudah diberi tahu.` : late
}

/**
 * The first line is always there; the target and the rating get a line only when they have a
 * value, so no empty lines are left.
 */
const detailsOf = ({ status, urgency, source, rating }: TicketView, { dueAt }: TicketSla) =>
  [
    [
      statusLabel(status),
      urgencyLabel(urgency),
      source === 'TAUTAN' ? 'dari tautan penghuni' : 'dari petugas',
    ].join(' · '),
    dueAt && `Target respons ${dateTimeShortText(dueAt)}`,
    rating && `Nilai penghuni ${rating}/5`,
  ]
    .filter(Boolean)
    .join('\n')

/**
 * The report's photos come before those of the repair, in ids as in the label: two and one give
 * three ids and '2 foto laporan · 1 foto sesudah'. A report from the tenant's link counts 0 here,
 * since its files are listed in linkFileIds.
 */
function photosOf(ticket: TicketView) {
  const [before, after] = [reportPhotoIds(ticket), afterPhotoIds(ticket)]
  return {
    ids: [...before, ...after],
    label: `${before.length} foto laporan · ${after.length} foto sesudah`,
  }
}

/** What the tiles under the ticket say. */
const actionsOf = (store: StoreService, ticket: TicketView) => ({
  assignee: assigneeText(ticket),
  vendor: ticket.vendor_name === null ? undefined : { phone: ticket.vendor_phone },
  costs: ticketCosts(store, ticket),
  urgency: urgencyLabel(ticket.urgency),
  urgencies: asOptions(moduleCatalog.kos.ticketUrgencies),
})

/**
 * Staff entries carry the id of the signed-in user. This decides whether a tenant note reads as
 * coming from the tenant or as meant for them.
 */
const isFromTenant = ({ user_id }: TicketLogRow) => user_id === null

const historyEntry = (log: TicketLogRow) => {
  // An entry that leaves the status as it was is titled as a note. The report itself has no
  // from_status, so it differs from its to_status and shows the status it began with.
  const isNote = !log.to_status || log.to_status === log.from_status
  return {
    id: log.id,
    title: `${dateTimeShortText(log.at)} · ${isNote ? 'Catatan' : statusLabel(log.to_status)}`,
    details: [
      log.tenant_note && `${isFromTenant(log) ? 'Dari' : 'Untuk'} penghuni: ${log.tenant_note}`,
      log.internal_note && `Internal: ${log.internal_note}`,
      log.user_name ?? 'Penghuni (tautan)',
    ]
      .filter(Boolean)
      .join('\n'),
  }
}
