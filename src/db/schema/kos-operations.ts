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
  time,
} from '../table'
import { erasedGuest, erasedTenant } from './erased'

export const operationTables = {
  /** Craftsmen and suppliers. */
  kos_vendors: syncedTable({
    id: key, // repair vendor; new id
    name: text, // shown name, 2 to 160 characters
    phone: maybeText, // WhatsApp number as typed, at most 40 characters
    skills_json: maybeText, // JSON list of skill texts; [] for a vendor made on the phone
    active: intOr(1), // 0 or 1; only active vendors are listed
    ...stamps,
  }),

  /** Repairs and complaints. */
  kos_tickets: syncedTable(
    {
      id: key, // new id; from the tenant link the stable id of "kos-ticket|<request id>"
      location_id: maybeText, // locations id of the building
      unit_id: maybeText, // kos_units id when the ticket concerns a room
      facility_id: maybeText, // kos_facilities id of the reported shared facility; set by tickets from the tenant link
      lease_id: maybeText, // kos_leases id of the room's current lease when the ticket was made
      reporter_occupant_id: maybeText, // kos_lease_occupants id of who reported it on the tenant link
      request_id: maybeText, // kos_link_requests id of the request that made the ticket
      assignee_user_id: maybeText, // users id of the assigned staff member; at most one of this and vendor_id is set
      vendor_id: maybeText, // kos_vendors id of the assigned repair vendor
      number: text, // ticket number G-0001, or G-<device code>-0001; from the link G- and a short code
      area: maybeOneOf<'KAMAR|LORONG|DAPUR|PARKIR|LAIN'>(), // KAMAR whenever unit_id is set
      category: oneOfOr<'LAMPU|AC|AIR|PINTU|WIFI|KEBERSIHAN|GAS|LAIN'>('LAIN'),
      urgency: oneOfOr<'BIASA|PENTING|DARURAT'>('BIASA'),
      status:
        oneOfOr<'DITERIMA|DIKERJAKAN|SELESAI|BERES|DIBUKA_LAGI|SELESAI_TANPA_KONFIRMASI|DITOLAK'>(
          'DITERIMA',
        ),
      source: oneOfOr<'PETUGAS|TAUTAN'>('PETUGAS'), // TAUTAN = from the tenant link
      due_at: maybeTime, // UTC ISO time by which a first response is due, as stored at the report or a change of urgency
      escalated_at: maybeText, // carried for other devices; not read or written by this app
      cost_idr: maybeInt, // repair cost, rupiah
      charge_to_tenant: intOr(0), // 0 or 1; 1 = billed to the tenant, 0 = the building pays
      tenant_note: maybeText, // latest note meant for the tenant
      internal_note: maybeText, // latest staff-only note
      rating: maybeInt, // tenant's rating of the repair, 1 to 5; null or 0 = none
      photo_ids_json: maybeText, // JSON list of report photo ids: kos_photos ids, or file ids of the link request
      after_photo_ids_json: maybeText, // JSON list of kos_photos ids taken after the repair
      ...stamps,
    },
    {
      indexes: { kos_tickets_location_status_idx: ['location_id', 'status'] },
    },
  ),

  /** What happened to a ticket. */
  kos_ticket_logs: syncedTable(
    {
      id: key, // new id, or a stable id for events that two phones may both record
      ticket_id: text, // the ticket (kos_tickets.id)
      from_status: maybeText, // ticket status before the event; null for the first event
      to_status: maybeText, // ticket status after the event; null or equal to from_status for a plain note
      tenant_note: maybeText, // note for the tenant
      internal_note: maybeText, // note for staff only
      photo_ids_json: maybeText, // JSON list of the photo ids added by the event
      user_id: maybeText, // staff user who recorded it (users.id); null for events from the tenant link
      device_code: maybeText, // sync device code of the recording phone; null when sync is off
      at: time, // UTC ISO time of the event; of a tenant charge it decides the billing period
      ...stamps,
    },
    {
      indexes: { kos_ticket_logs_ticket_idx: ['ticket_id'] },
    },
  ),

  /** Parcels held for tenants. */
  kos_packages: tenantTable(
    {
      id: key, // parcel; new id
      location_id: maybeText, // locations id of the building of the parcel's room
      unit_id: maybeText, // kos_units id of the room the parcel is for
      customer_id: maybeText, // customers id of the tenant the parcel is for
      received_by: maybeText, // users id of who took it from the courier
      logged_by: maybeText, // users id of who recorded it
      handed_by: maybeText, // users id of who handed it out or discarded it
      photo_id: personal(maybeText), // kos_photos id of the parcel and its label
      number: kept(text), // parcel number P-0001, or P-<device code>-0001
      kind: kept(oneOfOr<'MAKANAN|MINUMAN|BARANG|DOKUMEN'>('BARANG')),
      recipient_name: personal(maybeText, erasedTenant), // name as written on the parcel, at most 80 characters
      courier: kept(maybeText), // courier name, at most 40 characters
      awb: kept(maybeText), // waybill number, at most 60 characters
      shelf: kept(maybeText), // shelf or rack, at most 20 characters
      cod_idr: maybeInt, // cash-on-delivery amount, rupiah; null = none
      cod_mode: kept(maybeOneOf<'HUBUNGI|TAGIHAN|LANGSUNG'>()), // set only with cod_idr
      pickup_code: kept(maybeText), // four digits with leading zeros; null = no code needed
      code_fails: intOr(0), // wrong pickup codes since intake or unlock; locked at 5
      status: kept(oneOfOr<'MENUNGGU|TERKUNCI|DIAMBIL|DIBUANG|HILANG'>('MENUNGGU')),
      picked_by_name: personal(maybeText, erasedGuest), // name of another person who took it
      picked_proof: kept(maybeOneOf<'NO_CODE|CODE|PHOTO|SIGNATURE|TANPA_KODE'>()),
      picked_proof_photo_id: personal(maybeText), // kos_photos id of the hand-out photo or signature, or of the discard photo
      picked_at: maybeTime, // UTC ISO time of hand-out or discard
      photo_purge_at: maybeTime, // UTC ISO time after which the parcel's photo files may be deleted
      claim_note: personal(maybeText), // note on a claim, at most 300 characters
      ...stamps,
    },
    {
      tenant: { column: 'customer_id', in: 'people' },
      indexes: { kos_packages_location_status_idx: ['location_id', 'status'] },
    },
  ),

  /** What happened to a parcel. */
  kos_package_logs: tenantTable(
    {
      id: key, // new id; claims from the tenant link use a stable id of the request id
      package_id: text, // the parcel (kos_packages.id)
      event: kept(
        oneOf<'MASUK|UBAH_PENERIMA|KODE_SALAH|TERKUNCI|BUKA_KUNCI|DIAMBIL|DIBUANG|PENGINGAT|KLAIM|KLAIM_SELESAI'>(),
      ),
      detail_json: personal(maybeText), // JSON object with the details of the event, or null; a claim from the link: note, awb, by, request
      user_id: maybeText, // who did it (users.id); null when it came from the tenant link
      device_code: kept(maybeText), // sync device code of the recording phone; null when sync is off
      at: time, // UTC ISO time of the event
      ...stamps,
    },
    {
      tenant: { column: 'package_id', in: 'parcels' },
      indexes: { kos_package_logs_package_idx: ['package_id'] },
    },
  ),

  /** Shared facilities, gas bottles and extinguishers. */
  kos_facilities: syncedTable(
    {
      id: key, // stable id of "kos-facility|<location id>|<kind>"
      location_id: maybeText, // locations id of the building
      kind: text, // GAS|GALON|APAR|SAMPAH|LAMPU|MESIN_CUCI|POMPA|WIFI|CCTV|KULKAS|LAIN
      name: text, // display name
      status: oneOfOr<'NORMAL|HABIS|RUSAK|PERLU_CEK'>('NORMAL'),
      stock_json: maybeText, // whole counts {inUse, spare}; only GAS and GALON
      expires_on: maybeDay, // expiry day yyyy-MM-dd
      cost_rule: oneOfOr<'TERMASUK|PATUNGAN'>('TERMASUK'), // PATUNGAN = gas shared over the occupied rooms
      show_on_link: intOr(1), // 0 or 1; 1 = the tenant link may show it
      ...stamps,
    },
    {
      indexes: { kos_facilities_location_idx: ['location_id'] },
    },
  ),

  /** Checks that a facility needs regularly. */
  kos_facility_tasks: syncedTable(
    {
      id: key, // stable id of "kos-ftask|<facility id>|<index>", or a new id when added by hand
      facility_id: text, // kos_facilities id
      every: text, // DAILY|WEEKLY|MONTHLY|YEARLY
      weekday: maybeInt, // WEEKLY only: 1 = Monday to 7 = Sunday
      month_day: maybeInt, // MONTHLY: day 1 to 31; YEARLY: month × 100 + day (101 = 1 January)
      title: text, // what to check, at least 3 characters
      photo_required: intOr(0), // 0 or 1; 1 = a check needs a photo
      assignee_role: maybeText, // always written PETUGAS
      active: intOr(1), // 0 or 1; 1 = scheduled
      ...stamps,
    },
    {
      indexes: { kos_facility_tasks_facility_idx: ['facility_id'] },
    },
  ),

  /** Checks done. */
  kos_facility_checks: syncedTable(
    {
      id: key, // check: stable id of task and due day; event: new id
      facility_id: text, // the facility (kos_facilities.id)
      task_id: maybeText, // the scheduled task answered (kos_facility_tasks.id); null for an event
      photo_id: maybeText, // photo taken with the check (kos_photos.id)
      expense_id: maybeText, // expense of a paid purchase (expenses.id)
      due_on: maybeDay, // due day that a check answers, yyyy-MM-dd; null for an event
      status: maybeOneOf<'NORMAL|PERLU_CEK|HABIS|RUSAK|SWAP|BUY|EMPTY|BROKEN|FIXED'>(), // a check: the first four; an event: the others
      stock_json: maybeText, // event on gas or gallons: stock after it, JSON object with inUse and spare, and bought when it was a purchase
      note: maybeText, // trimmed free text; may be empty
      user_id: maybeText, // user who recorded it (users.id)
      device_code: maybeText, // sync device code of the recording phone; null when sync is off
      at: time, // UTC ISO time of the check or event
      ...stamps,
    },
    {
      indexes: { kos_facility_checks_facility_idx: ['facility_id', 'due_on'] },
    },
  ),

  /** Which repair or facility caused an expense. */
  kos_cost_links: syncedTable(
    {
      id: key,
      expense_id: text, // the expense caused (expenses.id)
      location_id: maybeText, // building of the ticket or facility (locations.id)
      unit_id: maybeText, // room of the ticket (kos_units.id)
      ticket_id: maybeText, // cause: a repair paid by the building (kos_tickets.id)
      facility_id: maybeText, // cause: a facility purchase (kos_facilities.id); gas purchases feed the shared gas cost
      user_id: maybeText, // user who recorded it (users.id)
      device_code: maybeText, // sync device code of the recording phone; null when sync is off
      at: time, // UTC ISO time of recording
      ...stamps,
    },
    {
      indexes: { kos_cost_links_expense_id_idx: ['expense_id'] },
    },
  ),
}
