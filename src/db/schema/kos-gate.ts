import {
  intOr,
  kept,
  key,
  maybeDay,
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
  textOr,
  time,
} from '../table'
import { erasedGuardian } from './erased'

export const gateTables = {
  /** Gate cards and vehicle stickers. */
  kos_gate_cards: syncedTable(
    {
      id: key,
      location_id: maybeText, // building of the vehicle's room when the card was issued (locations.id)
      vehicle_id: maybeText, // the vehicle (kos_lease_vehicles.id)
      kind: textOr('KENDARAAN'), // always KENDARAAN
      code: text, // card code carried by the QR: DK1. and 16 base64url characters; unique
      number: maybeText, // readable number printed under the QR; not unique
      generation: intOr(1), // 1 for a first card, one more for each replacement
      printed_at: maybeTime, // UTC ISO time of the last print
      revoked_at: maybeTime, // UTC ISO time from which the card is no longer valid
      revoke_reason: maybeOneOf<'HILANG|RUSAK|KELUAR_KOS|KENDARAAN_BERHENTI|GANDA|LAIN'>(),
      ...stamps,
    },
    {
      unique: { kos_gate_cards_code_idx: ['code'] },
      indexes: { kos_gate_cards_vehicle_idx: ['vehicle_id'] },
    },
  ),

  /** Who went in and out. */
  kos_gate_events: syncedTable(
    {
      id: key, // time-ordered id; rows are never edited, only deleted by an erase or by retention
      location_id: maybeText, // building of the gate (locations.id)
      occupant_id: maybeText, // tenant who passed (kos_lease_occupants.id)
      customer_id: maybeText, // that tenant's customer (customers.id)
      lease_id: maybeText, // lease of the tenant, the vehicle or the visited room (kos_leases.id)
      unit_id: maybeText, // room of that lease, or the room visited (kos_units.id)
      vehicle_id: maybeText, // vehicle that passed (kos_lease_vehicles.id)
      card_id: maybeText, // sticker card scanned (kos_gate_cards.id)
      guest_of_event_id: maybeText, // on a visitors' exit: their entry row (kos_gate_events.id)
      fix_of: maybeText, // on a correction: the corrected row (kos_gate_events.id); null on a movement
      fix_kind: maybeOneOf<'BATAL|UBAH_ARAH|PULANG_KAMPUNG'>(), // on a correction
      direction: oneOf<'KELUAR|MASUK'>(), // on UBAH_ARAH the new direction
      subject: oneOf<'PENGHUNI|KENDARAAN|TAMU'>(),
      plate: maybeText, // plate of the vehicle as it was at the time
      guest_count: maybeInt, // number of visitors in the group, 1 to 20
      guest_name: maybeText, // visitor name, at most 60 characters
      via: maybeOneOf<'DAFTAR|STIKER|KAMAR|SCANNER'>(), // how it was recorded
      happened_at: time, // UTC ISO time of the movement; on a correction the time of the correction
      late_entry: intOr(0), // 1 = recorded afterwards
      late_reason: maybeOneOf<'LUPA|HP_MATI|RAMAI'>(), // reason of a late entry
      after_gate: intOr(0), // 1 = a tenant came in after the gate had closed
      away_until: maybeDay, // on PULANG_KAMPUNG: last day away, yyyy-MM-dd; null when no day was chosen
      user_id: maybeText, // user who recorded it (users.id)
      device_code: maybeText, // sync device code of the recording phone; null when sync is off
      at: time, // UTC ISO time at which the row was written
      ...stamps,
    },
    {
      indexes: {
        kos_gate_events_location_idx: ['location_id', 'happened_at'],
        kos_gate_events_occupant_idx: ['occupant_id', 'happened_at'],
        kos_gate_events_vehicle_idx: ['vehicle_id', 'happened_at'],
        kos_gate_events_fix_of_idx: ['fix_of'],
      },
    },
  ),

  /** Parents and guardians of tenants. */
  kos_guardians: tenantTable(
    {
      id: key,
      occupant_id: text, // the tenant watched over (kos_lease_occupants.id)
      customer_id: maybeText, // that occupant's customer (customers.id), copied at creation
      lease_id: maybeText, // that occupant's lease (kos_leases.id), copied at creation
      consent_id: maybeText, // the granted consent (customer_consents.id)
      name: personal(text, erasedGuardian), // at most 80 characters; Wali dihapus after anonymisation
      phone: personal(maybeText), // as typed, trimmed; compared only after normalising; null after anonymisation
      relation: kept(oneOf<'AYAH|IBU|WALI|PASANGAN|SAUDARA|LAIN'>()),
      relation_note: personal(maybeText), // free text of relation LAIN; null after anonymisation
      minor: intOr(0), // 1 = the tenant is under 18 and the guardian signs the consent
      status: kept(oneOfOr<'MENUNGGU|AKTIF|DITOLAK|DICABUT|SELESAI'>('MENUNGGU')),
      scope_json: kept(maybeText), // what the guardian may see, JSON object of truth values: times, away, vehicle
      requests_on: intOr(1), // 1 = the guardian may send wake and call requests
      paused_until: personal(maybeTime), // UTC ISO time until which the guardian's requests are paused
      track_code: personal(maybeText), // secret token of the guardian's web link; unique; null after anonymisation
      link_rotated_at: maybeTime, // UTC ISO time of the last replacement of the link token
      added_by: maybeText, // user who recorded the guardian (users.id)
      approved_by: maybeText, // owner or manager who approved (users.id); null while approval is pending
      revoked_at: maybeTime, // UTC ISO time at which access was stopped
      revoked_by: maybeText, // user id of who stopped it, PENGHUNI (the tenant) or HAPUS_DATA (data erase)
      revoke_reason: kept(
        maybeOneOf<'DIMINTA_PENGHUNI|SALAH_ORANG|DISALAHGUNAKAN|LAIN|HAPUS_DATA'>(),
      ),
      ...stamps,
    },
    {
      tenant: { column: 'occupant_id', in: 'occupants' },
      unique: { kos_guardians_track_idx: ['track_code'] },
      indexes: { kos_guardians_occupant_idx: ['occupant_id'] },
    },
  ),

  /** What guardians ask through their link. */
  kos_guardian_requests: tenantTable(
    {
      id: key, // request id, made by the link's server; the phone never inserts rows
      guardian_id: text, // the guardian concerned (kos_guardians.id)
      occupant_id: maybeText, // the tenant (kos_lease_occupants.id)
      location_id: maybeText, // building the request is for (locations.id)
      kind: kept(
        oneOf<'BANGUNKAN|HUBUNGI|SETUJU_WALI|TOLAK_WALI|CABUT_WALI|MATIKAN_PERMINTAAN|NYALAKAN_PERMINTAAN|DIBACA_PENGHUNI'>(),
      ),
      due_at: maybeTime, // UTC ISO time the request is for
      urgent: intOr(0), // 1 = urgent family news
      note: personal(maybeText), // free note; SETUJU_WALI: name typed by the signer; DIBACA_PENGHUNI: id of the request that was read
      ip_hash: personal(maybeText), // hash of the web client's address; not read by the phone
      user_agent: personal(maybeText), // browser of the web client; not read by the phone
      user_id: maybeText, // written by the server; not read by the phone
      device_code: kept(maybeText), // written by the server; not read by the phone
      at: time, // UTC ISO time at which the request was made
      ...stamps,
    },
    {
      tenant: { column: 'occupant_id', in: 'occupants' },
      indexes: { kos_guardian_requests_guardian_idx: ['guardian_id', 'at'] },
    },
  ),

  /** What the guard is asked to do. */
  kos_guard_tasks: tenantTable(
    {
      id: key, // stable id made from the request id, equal on every phone
      request_id: text, // the request answered (kos_guardian_requests.id); may be purged earlier
      location_id: maybeText, // building whose guard post has the task (locations.id)
      unit_id: maybeText, // the tenant's room (kos_units.id)
      occupant_id: maybeText, // the tenant (kos_lease_occupants.id)
      guardian_id: maybeText, // the asking guardian (kos_guardians.id)
      kind: kept(oneOf<'BANGUNKAN|HUBUNGI'>()),
      due_at: maybeTime, // UTC ISO time the task is for; created_at counts when null
      urgent: intOr(0), // 1 = urgent family news
      note: personal(maybeText), // the guardian's note to the guard
      status: kept(oneOfOr<'BARU|DIKERJAKAN|SELESAI|TIDAK_TERJAWAB|DIBATALKAN'>('BARU')),
      result: kept(maybeOneOf<'DIBANGUNKAN|DISAMPAIKAN|TIDAK_ADA|TIDAK_MENJAWAB|TIDAK_BISA'>()),
      taken_by: maybeText, // who took the task (users.id)
      taken_at: maybeTime, // UTC ISO time of taking
      done_by: maybeText, // who finished it: a user id, or PENGHUNI when the tenant answered on the link
      done_at: maybeTime, // UTC ISO time of finishing, expiry or cancelling
      escalated_at: maybeTime, // UTC ISO time of the escalation of an overdue task
      ...stamps,
    },
    {
      tenant: { column: 'occupant_id', in: 'occupants' },
      indexes: { kos_guard_tasks_location_idx: ['location_id', 'status'] },
    },
  ),
}
