import {
  day,
  intOr,
  kept,
  key,
  maybeInt,
  maybeOneOf,
  maybeText,
  maybeTime,
  oneOf,
  oneOfOr,
  personal,
  stamps,
  syncedTable,
  tenantTable,
  text,
  time,
} from '../table'
import { erasedGuest } from './erased'

export const communityTables = {
  /** Notices to tenants, emergencies among them. */
  kos_announcements: syncedTable(
    {
      id: key, // announcement; new id
      location_id: maybeText, // locations id of the target building; null for every building
      author_user_id: maybeText, // users id of who posted it
      level: oneOfOr<'INFO|PENTING|DARURAT'>('INFO'),
      target_json: maybeText, // {kind, locationIds, locationId, floors, unitIds}, kind ALL|BUILDING|FLOOR|UNITS; null = ALL
      title: text, // title, 3 to 80 characters
      body: maybeText, // text, at most 600 characters
      template: maybeOneOf<'KEBAKARAN|BANJIR|GAS_BOCOR|ORANG_MENCURIGAKAN|AIR_MATI|LISTRIK_MATI'>(), // null = own text
      starts_at: maybeTime, // UTC ISO start; null = created_at
      ends_at: maybeTime, // UTC ISO end fixed at posting; null = start plus the hours of the level
      closed_at: maybeTime, // UTC ISO time at which it was closed by hand
      push_sent_at: maybeText, // carried for other devices; the phone writes null
      ...stamps,
    },
    {
      indexes: { kos_announcements_location_idx: ['location_id', 'level'] },
    },
  ),

  /** Who has read a notice and is safe. */
  kos_announcement_acks: syncedTable(
    {
      id: key, // row id; rows are written by the tenant link's server
      announcement_id: text, // the announcement answered (kos_announcements.id)
      occupant_id: maybeText, // the answering occupant (kos_lease_occupants.id)
      unit_id: maybeText, // the occupant's room (kos_units.id)
      kind: text, // AMAN|BUTUH_BANTUAN; any other kind only records that the announcement was opened
      user_id: maybeText, // written by the server; not read by the phone
      device_code: maybeText, // written by the server; not read by the phone
      at: time, // UTC ISO time of the answer
      ...stamps,
    },
    {
      indexes: { kos_announcement_acks_announcement_idx: ['announcement_id'] },
    },
  ),

  /** Survey answers and suggestions. */
  kos_feedback: syncedTable(
    {
      id: key, // row id; rows are written by the tenant link's server
      ticket_id: maybeText, // the ticket concerned (kos_tickets.id), or null
      lease_id: maybeText, // the tenant's lease (kos_leases.id), or null
      unit_id: maybeText, // the tenant's room (kos_units.id); null when given without a name
      kind: oneOf<'SURVEI|SARAN|LEWAT'>(),
      score: maybeInt, // score given, or null
      answers_json: maybeText, // JSON object: comfort (1 to 5), stay (YA|MUNGKIN|TIDAK), note, locationId (building of a SARAN)
      anonymous: intOr(0), // 1 = given without a name
      user_id: maybeText, // written by the server; not read by the phone
      device_code: maybeText, // written by the server; not read by the phone
      at: time, // UTC ISO time of the answer
      ...stamps,
    },
    {
      indexes: { kos_feedback_lease_id_idx: ['lease_id'] },
    },
  ),

  /** Overnight guests. */
  kos_guest_stays: tenantTable(
    {
      id: key, // new id; from the tenant link the stable id of "kos-guest|<request id>"
      location_id: maybeText, // locations id of the building
      unit_id: text, // kos_units id of the room
      lease_id: maybeText, // kos_leases id of the hosting tenant
      host_customer_id: maybeText, // customers id of the hosting tenant
      sale_id: maybeText, // sales id of the first sale that paid the stay
      invoice_line_id: maybeText, // carried for other devices; not written by this app
      id_photo_id: maybeText, // carried for other devices; not written by this app
      decided_by: maybeText, // users id of who recorded or decided the stay
      number: kept(text), // stay number T-0001, or T-<device code>-0001; from the link T- and a short code
      guest_name: personal(text, erasedGuest), // guest name, trimmed
      relation: kept(maybeOneOf<'TEMAN|SAUDARA|ORANG_TUA|PASANGAN|LAIN'>()),
      guest_gender: kept(maybeOneOf<'L|P'>()), // null = not told
      guest_count: intOr(1), // number of guests, 1 to 10
      from_on: kept(day), // first night yyyy-MM-dd
      to_on: kept(day), // leaving day yyyy-MM-dd, not counted as a night
      nights: intOr(1), // number of nights
      free_nights: intOr(0), // nights of them that are free
      price_per_night_idr: intOr(0), // room's price per night when recorded, rupiah
      amount_idr: intOr(0), // amount owed, rupiah; 0 once cancelled or rejected
      pay_mode: kept(oneOfOr<'TAGIHAN|LANGSUNG|GRATIS'>('TAGIHAN')), // TAGIHAN = on the next bill, LANGSUNG = at the desk
      reported_via: kept(oneOfOr<'PETUGAS|TAUTAN'>('PETUGAS')), // TAUTAN = tenant link
      status: kept(oneOfOr<'MENUNGGU|DILAPOR|MENGINAP|SELESAI|DITOLAK|BATAL'>('DILAPOR')),
      note: personal(maybeText), // staff note, at most 300 characters; for DITOLAK the reason
      id_purge_at: maybeText, // carried for other devices; not written by this app
      ...stamps,
    },
    {
      tenant: { column: 'lease_id', in: 'heldLeases' },
      indexes: {
        kos_guest_stays_lease_idx: ['lease_id'],
        kos_guest_stays_unit_idx: ['unit_id', 'from_on'],
      },
    },
  ),

  /** What tenants sent through their web link. */
  kos_link_requests: tenantTable(
    {
      id: key, // request id, made by the tenant link's server; the phone never inserts rows
      occupant_id: maybeText, // occupant whose link sent the request (kos_lease_occupants.id)
      lease_id: maybeText, // lease of that occupant (kos_leases.id)
      kind: kept(
        oneOf<'BUKTI|SETUJU|PERPANJANG|KELUAR|TOKEN_HABIS|GANGGUAN|BERES|BUKA_LAGI|KLAIM_PAKET|TAMU'>(),
      ),
      payload_json: kept(maybeText), // JSON object: the fields of the kind; staff add decision, decided_at, decided_by, amount, reason
      file_ids_json: kept(maybeText), // JSON list of the ids of the files sent with the request
      typed_name: personal(maybeText), // name that the tenant typed
      ip_hash: personal(maybeText), // hash of the web client's address; not read by the phone
      user_agent: personal(maybeText), // browser of the web client; not read by the phone
      user_id: maybeText, // written by the server; not read by the phone
      device_code: kept(maybeText), // written by the server; not read by the phone
      at: time, // UTC ISO time at which the tenant sent it
      ...stamps,
    },
    {
      tenant: { column: 'occupant_id', in: 'occupants' },
      indexes: { kos_link_requests_lease_idx: ['lease_id', 'at'] },
    },
  ),
}
