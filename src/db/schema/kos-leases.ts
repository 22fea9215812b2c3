import {
  intOr,
  kept,
  key,
  maybeAny,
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
import { erasedTenant } from './erased'

export const leaseTables = {
  /** People who asked for a room. */
  kos_prospects: tenantTable(
    {
      id: key, // prospective tenant; new id
      wanted_type_id: maybeText, // kos_unit_types id of the wanted room type
      wanted_unit_id: maybeText, // kos_units id of the wanted room
      lease_id: maybeText, // kos_leases id of the booking or lease it became
      name: personal(text, erasedTenant), // name, at most 120 characters
      phone: personal(maybeText), // phone as typed, at most 30 characters
      source: kept(maybeOneOf<'SPANDUK|FB|APLIKASI_KOS|TEMAN|DIREKTORI|LAIN'>()), // rows of other devices may lack it
      move_in_plan: kept(maybeDay), // planned move-in day yyyy-MM-dd
      status: kept(oneOfOr<'BARU|SURVEI|DIPESAN|MASUK|BATAL'>('BARU')),
      note: personal(maybeText), // free text, then one log line per status change, at most 2000 characters
      ...stamps,
    },
    { tenant: { column: 'lease_id', in: 'heldLeases' } },
  ),

  /** Bookings and leases. */
  kos_leases: syncedTable(
    {
      id: key, // booking or lease; new id
      number: text, // lease number: KS0001, or KS-<device code>-0001; kept when a booking becomes a lease
      unit_id: text, // kos_units id of the room
      customer_id: text, // customers id of the contract holder
      schedule_id: maybeText, // bill_schedules id; null for a booking
      status: oneOfOr<'DIPESAN|AKTIF|AKAN_KELUAR|SELESAI|BATAL'>('DIPESAN'), // DIPESAN = booking
      booked_until: maybeDay, // yyyy-MM-dd until which a booking holds the room
      start_on: maybeDay, // first day yyyy-MM-dd; for a booking the same as booked_until
      end_on: maybeDay, // last day yyyy-MM-dd; null = month by month, or a booking
      period_months: intOr(1), // 0|1|3|6|12; 0 = month by month
      deposit_idr: intOr(0), // agreed deposit, rupiah
      booking_rule: oneOfOr<'JADI_DEPOSIT|POTONG_SEWA'>('POTONG_SEWA'), // what booking money becomes when the lease starts
      notice_days: intOr(30), // days of notice before moving out
      terms_text_hash: maybeText, // SHA-256 hex of the agreed contract text; never exported
      terms_version: maybeAny, // version of the agreed contract text; the app stores the text k1 here
      agreed_at: maybeTime, // UTC ISO time of the agreement; null = not yet agreed
      agreed_channel: maybeOneOf<'PAPER|IN_STORE|LINK'>(),
      prev_lease_id: maybeText, // kos_leases id of the lease that this one renews
      move_out_on: maybeDay, // day of leaving yyyy-MM-dd; wins over end_on
      move_out_reason: maybeText, // reason of the move-out or of a cancelled booking
      source: maybeText, // who made the row; PETUGAS for rows made on the phone
      show_bill_to_all: intOr(0), // 0 or 1; copy of the building setting, not read on the phone
      rules_version: maybeText, // SHA-256 hex of the house-rule sentences in force when the lease was made
      ...stamps,
    },
    {
      indexes: {
        kos_leases_customer_idx: ['customer_id'],
        kos_leases_unit_status_idx: ['unit_id', 'status'],
      },
    },
  ),

  /** Who lives in the room of a lease. */
  kos_lease_occupants: tenantTable(
    {
      id: key, // person living in the room under a lease; new id
      lease_id: text, // kos_leases id
      customer_id: text, // customers id of the person
      role: kept(oneOfOr<'PENANGGUNG|TAMBAHAN'>('PENANGGUNG')), // PENANGGUNG = contract holder, one per lease
      from_on: kept(maybeDay), // day of moving in yyyy-MM-dd; null = start of the lease
      to_on: kept(maybeDay), // last day yyyy-MM-dd; null = still living there
      track_code: personal(maybeText), // secret token of the tenant web link, 16 characters
      link_rotated_at: maybeTime, // UTC ISO time at which the token was last replaced or dropped
      ...stamps,
    },
    {
      tenant: { column: 'id', in: 'occupants' },
      indexes: {
        kos_lease_occupants_lease_idx: ['lease_id'],
        kos_lease_occupants_track_idx: ['track_code'],
      },
    },
  ),

  /** Vehicles of a lease. */
  kos_lease_vehicles: tenantTable(
    {
      id: key, // vehicle kept under a lease; new id
      lease_id: text, // kos_leases id
      fee_code: kept(maybeText), // code of the kos_fee_catalog row of the building that bills it
      kind: kept(oneOfOr<'MOTOR|MOBIL|SEPEDA|LAIN'>('MOTOR')),
      plate: personal(maybeText, '-'), // plate in upper case, at most 30 characters; - after a data erase
      note: personal(maybeText), // note, at most 100 characters
      from_on: kept(maybeDay), // first parked day yyyy-MM-dd
      to_on: kept(maybeDay), // last parked day yyyy-MM-dd; null while it stays
      ...stamps,
    },
    {
      tenant: { column: 'lease_id', in: 'heldLeases' },
      indexes: {
        kos_lease_vehicles_lease_idx: ['lease_id'],
        kos_lease_vehicles_plate_idx: ['plate'],
      },
    },
  ),

  /** Signed contract texts. */
  kos_lease_agreements: tenantTable(
    {
      id: key, // new id; agreements from the tenant link use a stable id of subject, subject id and revision
      lease_id: text, // the lease (kos_leases.id)
      subject: kept(oneOf<'KONTRAK|CEK_MASUK|HITUNG_KELUAR'>()), // what was agreed
      subject_id: maybeText, // id of the agreed lease, inspection or move-out settlement
      text_hash: kept(maybeText), // lower-case hex SHA-256 of the text agreed to
      signer_name: personal(maybeText, erasedTenant), // name typed as the signer
      channel: kept(oneOf<'PAPER|IN_STORE|LINK'>()),
      ip_hash: personal(maybeText), // hash of the web client's address; LINK only
      user_agent: personal(maybeText), // browser of the web client; LINK only
      user_id: maybeText, // staff user who recorded it (users.id); null for LINK
      device_code: kept(maybeText), // sync device code of the recording phone; null when sync is off
      at: time, // UTC ISO time of the agreement
      ...stamps,
    },
    {
      tenant: { column: 'lease_id', in: 'heldLeases' },
      indexes: { kos_lease_agreements_lease_idx: ['lease_id'] },
    },
  ),

  /** Monthly fees of a building. */
  kos_fee_catalog: syncedTable(
    {
      id: key, // stable id of "kos-fee|<location id>|<code>"
      location_id: maybeText, // locations id of the building
      code: text, // fee code of a-z, 0-9 and _; unique in the building, deleted rows included; never changes
      label: text, // name shown, also on invoices
      amount_idr: intOr(0), // monthly price per counted unit, rupiah; 0 = not priced yet
      per: oneOfOr<'UNIT|PERSON|ITEM'>('UNIT'), // per room, per occupant, per item
      unit_label: maybeText, // name of one counted item, such as motor
      quota: maybeInt, // places in the building; null = no limit
      needs_plate: intOr(0), // 0 or 1; 1 = counted by vehicle plates, only with ITEM
      prorate: oneOfOr<'PRORATA|NEXT_PERIOD'>('NEXT_PERIOD'), // how a vehicle change within a period is billed
      sort: intOr(0), // list order, then label
      active: intOr(1), // 0 or 1; 1 = offered for new leases
      ...stamps,
    },
    {
      indexes: { kos_fee_catalog_location_code_idx: ['location_id', 'code'] },
    },
  ),

  /** Room checks. */
  kos_inspections: syncedTable(
    {
      id: key, // MASUK, KELUAR: stable id of "kos-insp|<lease id>|<kind>"; RUTIN: new id
      lease_id: maybeText, // kos_leases id
      unit_id: text, // kos_units id of the room
      done_by: maybeText, // users id of who finished the check
      kind: oneOf<'MASUK|KELUAR|RUTIN'>(),
      status: oneOfOr<'DRAFT|SELESAI|DISETUJUI'>('DRAFT'),
      template_json: maybeText, // {rows, electricity, water, readings, linkHash, sentAt, remarks, locked}; remarks [{at, by, note, channel, request}]
      done_at: maybeTime, // UTC ISO time of the finish
      ...stamps,
    },
    {
      indexes: { kos_inspections_lease_idx: ['lease_id'] },
    },
  ),

  /** The lines of a room check. */
  kos_inspection_items: tenantTable(
    {
      id: key, // stable id of "kos-insp-item|<inspection id>|<code>"
      inspection_id: text, // kos_inspections id
      code: kept(text), // row code, unique in the check; meter rows: meter_listrik, token_kwh, meter_air
      label: kept(text), // text shown for the row
      condition: kept(maybeText), // MASUK, RUTIN: BAIK|RUSAK_RINGAN|RUSAK|HILANG; KELUAR: SAMA|RUSAK_BARU|HILANG; null = not set
      note: personal(maybeText), // note, at most 300 characters
      qty: maybeInt, // quantity 0 to 99; null reads as 1
      meter_value_milli: maybeInt, // meter value in thousandths; meter rows only
      photo_ids_json: personal(maybeText), // JSON list of kos_photos ids, at most 3
      deduct_idr: maybeInt, // proposed deduction, rupiah; KELUAR checks only
      ...stamps,
    },
    {
      tenant: { column: 'inspection_id', in: 'roomChecks' },
      indexes: { kos_inspection_items_inspection_idx: ['inspection_id'] },
    },
  ),

  /** Move-out settlements. */
  kos_moveouts: syncedTable({
    id: key, // stable id of "kos-moveout|<lease id>"; one settlement per lease
    lease_id: text, // kos_leases id
    inspection_id: maybeText, // kos_inspections id of the KELUAR check at the last save
    deposit_held_idr: intOr(0), // deposit held, rupiah
    lines_json: maybeText, // {choices{manual, forfeit}, lines[{kind, code, label, amount}], sentence, hash, left, questions[{at, by, note, channel, request}]}
    refund_idr: intOr(0), // amount paid back to the tenant, rupiah
    forfeit_idr: intOr(0), // forfeited part of the deposit, rupiah
    refund_method: maybeOneOf<'CASH|TRANSFER|QRIS_STATIC'>(), // null reads as CASH
    status: oneOfOr<'DRAFT|DIKIRIM|DISETUJUI|SELESAI'>('DRAFT'),
    sent_at: maybeTime, // UTC ISO time of sending to the tenant; cleared when the settlement changes
    done_at: maybeTime, // UTC ISO time of the finish
    ...stamps,
  }),

  /** House rules a tenant broke. */
  kos_rule_notes: syncedTable({
    id: key,
    lease_id: maybeText, // the lease noted (kos_leases.id)
    rule_code: maybeText, // the house rule concerned: a code of the kos catalogue's ruleCodes
    level: maybeText, // how serious it is: a code of the kos catalogue's ruleNoteLevels
    note: maybeText, // free text
    user_id: maybeText, // user who recorded it (users.id)
    device_code: maybeText, // sync device code of the recording phone; null when sync is off
    at: maybeTime, // UTC ISO time of the note
    ...stamps,
  }),
}
