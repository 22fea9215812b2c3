import {
  day,
  int,
  intOr,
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

export const roomTables = {
  /** Kinds of room with prices, size and rules. */
  kos_unit_types: syncedTable(
    {
      id: key, // room type; new id
      location_id: maybeText, // locations id of the building; null = a type for every building
      name: text, // type name, 1 to 60 characters
      prices_json: maybeText, // rupiah per period of months, keys 1, 3, 6, 12 (text); only amounts above 0; key 1 = monthly price
      electricity_json: maybeText, // electricity rule {mode, price_per_kwh_idr, fixed_idr, meter_no}, mode TERMASUK|TOKEN|SUBMETER; null = follow the building
      water_json: maybeText, // water rule {mode, amount_idr, per, price_per_m3_idr, fixed_idr}, mode TERMASUK|TETAP|METERAN; null = follow the building
      size_m2_x10: maybeInt, // floor area in square metres times ten
      size_label: maybeText, // size as text, such as 3 × 3,5 m
      bed: maybeOneOf<'TANPA|SINGLE|SUPER_SINGLE|DOUBLE|QUEEN|KING|TINGKAT'>(),
      bed_count: maybeInt, // number of beds, 1 or more
      window: maybeOneOf<'ADA|KE_LUAR|KE_LORONG|TANPA'>(),
      bathroom: maybeOneOf<'DALAM|LUAR'>(), // DALAM = inside the room, LUAR = shared
      ac: maybeOneOf<'AC|KIPAS|TANPA'>(), // cooling
      facilities_json: maybeText, // JSON list of texts: facility codes in catalogue order, then free texts
      photo_ids_json: maybeText, // JSON list of kos_photos ids, at most 6
      inspection_template_json: maybeText, // JSON list of check-list texts; empty = default list of the rent kind
      rules_json: maybeText, // house rules as a JSON object (gender, couples, pets, overnight, gate ...); its non-null values override the building
      sort: intOr(0), // list order; a new type takes the highest plus 1
      active: intOr(1), // 0 or 1; 0 = no longer offered
      ...stamps,
    },
    {
      indexes: { kos_unit_types_location_idx: ['location_id'] },
    },
  ),

  /** Rooms, and whole units rented as one. */
  kos_units: syncedTable(
    {
      id: key, // room; new id
      location_id: maybeText, // locations id of the building
      type_id: maybeText, // kos_unit_types id; null = room without type
      owner_party_id: maybeText, // carried for other devices; not read or written by this app
      code: text, // room code shown everywhere, at most 20 characters; unique per building without case by a service check
      floor: maybeInt, // floor number; null reads as 1
      features_json: maybeText, // overrides of the type: sizeM2x10, sizeLabel, bed, bedCount, window, bathroom, ac, other, priceDeltaIdr, facilitiesAdd, facilitiesRemove
      gender_rule: maybeOneOf<'PUTRA|PUTRI|CAMPUR|PASUTRI'>(), // null = follow the building
      status: oneOfOr<'KOSONG|DIPESAN|TERISI|AKAN_KOSONG|PERBAIKAN|NONAKTIF'>('KOSONG'),
      rent_kind: oneOfOr<'KOS|UNIT_UTUH'>('KOS'), // UNIT_UTUH = whole house or apartment
      electricity_json: maybeText, // electricity rule {mode, price_per_kwh_idr, fixed_idr, meter_no}, mode TERMASUK|TOKEN|SUBMETER; null = follow the type
      water_json: maybeText, // water rule {mode, amount_idr, per, price_per_m3_idr, fixed_idr}, mode TERMASUK|TETAP|METERAN; null = follow the type
      meter_json: maybeText, // meter numbers {submeter_no, water_no, token_no}
      sort: intOr(0), // insertion order; a new room takes the highest plus its position
      ...stamps,
    },
    {
      indexes: {
        kos_units_location_code_idx: ['location_id', 'code'],
        kos_units_type_idx: ['type_id'],
      },
    },
  ),

  /** What is known of a tenant beyond the customer row. */
  kos_tenant_profiles: tenantTable(
    {
      id: key, // stable id of "kos-profile|<customer id>"
      customer_id: text, // customers id; one profile per customer, deleted ones included
      nickname: personal(maybeText), // name shown on the room board and to guards
      gender: personal(maybeText), // L|P; L = male, P = female
      origin_city: personal(maybeText), // city of origin
      campus_or_work: personal(maybeText), // campus or workplace
      emergency_name: personal(maybeText), // name of the emergency contact
      emergency_phone: personal(maybeText), // phone of the emergency contact as typed, trimmed
      rt_reported_at: maybeText, // business date yyyy-MM-dd on which the tenant was reported to the neighbourhood head
      note: personal(maybeText), // free note
      ...stamps,
    },
    {
      tenant: { column: 'customer_id', in: 'people' },
      unique: { kos_tenant_profiles_customer_idx: ['customer_id'] },
    },
  ),

  /** Identity data that other devices keep in the cloud. */
  kos_identity_cloud: tenantTable(
    {
      id: key, // row id; rows come from other devices
      customer_id: maybeText, // customers id of the tenant
      photo_id: personal(maybeText), // id of the identity-card photo; cleared by the data erase
      nik_enc: personal(maybeText), // encrypted identity number; never exported; cleared by the data erase
      created_at: maybeTime,
      updated_at: maybeText,
      deleted_at: maybeText,
      version: intOr(1),
    },
    { tenant: { column: 'customer_id', in: 'people' } },
  ),

  /** Photos of rooms, meters, parcels and tickets; the pictures are files. */
  kos_photos: syncedTable(
    {
      id: key, // new id; the picture file is kos_photos/<id>.jpg beside the database
      owner_type:
        oneOf<'UNIT_TYPE|METER|TICKET|PACKAGE|FACILITY|EMERGENCY_INFO|LEASE_DOC|INSPECTION_ITEM|SIGNATURE|HITUNG_KELUAR'>(),
      owner_id: text, // id of the owning row; for EMERGENCY_INFO the photo slot key
      kind: maybeText, // the owner's sort of photo, such as LISTRIK|AIR|TOKEN_KWH, SEBELUM|SESUDAH, LABEL|PENGAMBIL|TTD|DIBUANG, MASUK|KELUAR|RUTIN
      cloud: intOr(0), // 0 or 1; 1 = a cloud copy is wanted
      show_on_link: intOr(0), // 0 or 1; 1 = the tenant link may show it
      taken_at: maybeTime, // UTC ISO time of storing
      bytes: maybeInt, // file size in bytes
      sha256: maybeText, // SHA-256 of the file, lower-case hex
      uploaded_at: maybeTime, // UTC ISO time of the upload; null = no copy in the cloud
      purge_at: maybeTime, // UTC ISO time after which the local file may be deleted; null = no date
      keep: intOr(0), // 0 or 1; 1 = the file is never purged by date
      ...stamps,
    },
    {
      indexes: { kos_photos_owner_idx: ['owner_type', 'owner_id'] },
    },
  ),

  /** Electricity and water meter readings. */
  kos_meter_readings: syncedTable(
    {
      id: key,
      unit_id: text, // the room (kos_units.id)
      lease_id: maybeText, // open lease of the room at that time (kos_leases.id); null when vacant or only booked
      photo_id: maybeText, // photo of the meter (kos_photos.id)
      meter: oneOf<'LISTRIK|AIR|TOKEN_KWH'>(),
      meter_no: maybeText, // number of the meter as recorded on the room then; empty text when it has none
      context:
        oneOfOr<'BULANAN|MASUK|KELUAR|GANTI_METER_TUTUP|GANTI_METER_BUKA|GANTI_CARA'>('BULANAN'),
      period: maybeText, // billing period yyyy-MM of a BULANAN reading; else null
      value_milli: int, // meter value in thousandths of kWh or m3, 0 to 999999999999
      rollover: intOr(0), // 1 = the meter passed its highest value and restarted from zero since the previous reading
      taken_on: day, // business date of the reading, yyyy-MM-dd
      user_id: maybeText, // user who recorded it (users.id)
      device_code: maybeText, // sync device code of the recording phone; null when sync is off
      at: time, // UTC ISO time of recording; orders readings of one day
      ...stamps,
    },
    {
      indexes: { kos_meter_readings_unit_idx: ['unit_id', 'meter', 'taken_on'] },
    },
  ),
}
