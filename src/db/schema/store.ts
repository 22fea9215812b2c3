import {
  intOr,
  key,
  maybeInt,
  maybeOneOf,
  maybeText,
  maybeTime,
  oneOfOr,
  stamps,
  syncedTable,
  text,
  textOr,
  time,
} from '../table'
import { sharedSettingKeys } from './shared-settings'

export const storeTables = {
  /** The business itself: one row. Its presence means that this phone is set up. */
  business_profile: syncedTable({
    id: key, // row id; one row per store, the oldest row is the store's profile
    name: text, // business name shown on receipts and messages
    logo_path: maybeText, // path of the logo picture; not written by the phone
    address: maybeText, // business address; fallback of an outlet without its own
    phone: maybeText, // business phone or WhatsApp number; fallback of an outlet without its own
    business_type: textOr('RETAIL'), // kind of business, KOS in this edition; other editions: RETAIL|FNB|LAUNDRY|SALON ...
    timezone: textOr('Asia/Jakarta'), // IANA zone name sent with the directory profile; business dates use the setting for the zone instead
    currency: textOr('IDR'), // currency code
    tax_rate_bps: intOr(0), // tax rate in basis points, 0 to 10000
    tax_inclusive: intOr(1), // 1 = prices already include the tax
    tax_label: textOr('PPN'), // name of the tax on receipts
    rounding_unit: intOr(0), // step in rupiah to which a sale total is rounded, 0 to 1000; 0 = no rounding
    receipt_header: maybeText, // text above every receipt
    receipt_footer: maybeText, // text under every receipt; may be empty text
    receipt_width: intOr(58), // receipt paper width in millimetres, 58 or 80
    invoice_prefix: textOr('INV'), // prefix of sale numbers
    max_cashier_discount_bps: intOr(1000), // largest manual discount of a cashier without a supervisor, basis points
    allow_negative_stock: intOr(1), // 1 = goods may be sold although stock runs out
    opening_hours_json: maybeText, // store-wide hours: {mon..sun: {open HH:mm, close HH:mm, closed true/false}}
    ...stamps,
  }),

  /** Outlets and warehouses; for boarding houses, one row a building. */
  locations: syncedTable({
    id: key, // row id of an outlet; for boarding houses one building
    manager_user_id: maybeText, // users row of the person in charge
    name: text, // outlet or building name, 2 to 100 characters
    type: oneOfOr<'STORE|WAREHOUSE'>('STORE'),
    code: maybeText, // outlet code, 2 to 4 capitals or digits; unique among live rows by check in code; head of document numbers
    is_default: intOr(0), // 1 = main outlet; written once by the first set-up
    active: intOr(1), // 1 = in use
    archived_at: maybeTime, // UTC time at which the outlet was closed for good; an archived outlet is always inactive
    address: maybeText, // street address, at most 300 characters
    phone: maybeText, // phone or WhatsApp number, at most 40 characters
    email: maybeText, // e-mail address, at most 120 characters
    opening_hours_json: maybeText, // {mon..sun: {open HH:mm, close HH:mm, closed true/false}}; null = the store's hours
    receipt_header: maybeText, // receipt header of the outlet, at most 300 characters; null = the store's
    receipt_footer: maybeText, // receipt footer of the outlet, at most 300 characters; null = the store's
    price_override: intOr(0), // 1 = the outlet's manager may set its own service prices
    pickup_enabled: intOr(1), // 1 = accepts pickup requests from the web page
    pickup_radius_m: maybeInt, // largest pickup distance in metres, 100 to 500000; null = no limit
    latitude_e6: maybeInt, // map point, degrees times 1000000
    longitude_e6: maybeInt, // map point, degrees times 1000000
    location_source: maybeText, // how the map point was taken: GPS|LINK|MANUAL
    location_accuracy_m: maybeInt, // accuracy of a GPS point in metres, 0 to 100000
    country_code: maybeText, // two capital letters; null or empty = ID
    region_id: maybeText, // province: id in the regions service, 24 lower-case hex digits
    region_code: maybeText, // province: official code such as 32
    region_name: maybeText, // province: official name
    city_id: maybeText, // regency or city: id in the regions service
    city_code: maybeText, // regency or city: official code such as 32.73
    city_name: maybeText, // regency or city: official name; printed in contracts
    area_id: maybeText, // district: id in the regions service
    area_code: maybeText, // district: official code such as 32.73.01
    area_name: maybeText, // district: official name
    subarea_id: maybeText, // village: id in the regions service
    subarea_code: maybeText, // village: official code such as 32.73.01.1001
    subarea_name: maybeText, // village: official name
    postal_code: maybeText, // 5 digits in Indonesia; elsewhere 2 to 10 letters, digits, blanks or hyphens
    address_landmark: maybeText, // landmark near the outlet, at most 120 characters
    timezone: maybeText, // IANA zone name of the outlet such as Asia/Jakarta
    public_listed: intOr(0), // 1 = shown in the public store directory
    public_listed_at: maybeTime, // UTC time at which the listing was switched on; null = not listed
    public_listed_by: maybeText, // users row of who switched the listing on
    public_consent_version: maybeInt, // version of the directory consent accepted; null counts as 1
    public_group: maybeText, // directory category group code such as inap
    public_types_json: maybeText, // JSON list of type codes of the group, the main type first; null = none
    public_extra_types_json: maybeText, // JSON list of at most 2 type codes of other groups; null = none
    public_category_suggestion: maybeText, // owner's own wording of a missing category, at most 60 characters
    public_name: maybeText, // name shown to customers, at most 80 characters; null = default title
    public_description: maybeText, // public description, at most 160 characters
    public_hide_exact: intOr(0), // 1 = customers see only an approximate point and the region
    service_modes_json: maybeText, // JSON list of IN_STORE|DELIVERY|PICKUP|ON_SITE|ONLINE; null = none
    class_formats_json: maybeText, // JSON list of PRIVATE|GROUP, for education types; null = none
    service_radius_m: maybeInt, // largest service distance in metres, 1 to 200000; null = no limit
    service_areas_json: maybeText, // JSON list of at most 30 region codes (Indonesia) or region ids; null = none
    whatsapp: maybeText, // public WhatsApp number in + form when it differs from phone
    social_json: maybeText, // JSON object with the keys instagram, tiktok, website that are set; null = none
    amenities_json: maybeText, // JSON list: PARKING_MOTOR|PARKING_CAR|AC|WIFI|PRAYER_ROOM|TOILET|KID_FRIENDLY|ACCESSIBLE|DINE_IN
    temp_closed_until: maybeText, // yyyy-MM-dd, closed up to and including this day
    temp_closed_note: maybeText, // note on the temporary closing, at most 120 characters
    pending_point_lat_e6: maybeInt, // point proposed by staff, degrees times 1000000; all five pending columns null = none waits
    pending_point_lng_e6: maybeInt, // point proposed by staff, degrees times 1000000
    pending_point_accuracy_m: maybeInt, // accuracy of the proposed point in metres; null counts as 0
    pending_point_by: maybeText, // users row of who proposed the point
    pending_point_at: maybeTime, // UTC time of the proposal
    ...stamps,
  }),

  /** Named sets of permission keys. */
  roles: syncedTable({
    id: key, // row id; role-manager and role-petugas are fixed ids
    name: text, // display name
    system_role: maybeOneOf<'OWNER|ADMIN|SUPERVISOR|MANAGER|CASHIER|GUDANG|PELAYAN|PETUGAS'>(), // null = made in the role editor
    position:
      maybeOneOf<'OWNER|ADMIN|MANAGER|SUPERVISOR|CASHIER|GUDANG|PELAYAN|PETUGAS|COURIER|STAFF'>(), // job position
    permissions_json: text, // JSON list of permission keys
    ...stamps,
  }),

  /** The people who sign in with a PIN. */
  users: syncedTable(
    {
      id: key, // row id of a staff member
      role_id: text, // roles row of the user's own role
      name: text, // display name, trimmed
      username: text, // sign-in name, lower case, 3 to 32 of a-z 0-9 . _ -; never reused, also not after deletion
      pin_hash: text, // bcrypt hash of the PIN, 60 characters; never exported
      phone: maybeText, // phone as typed; unique among active staff by check in code
      active: intOr(1), // 1 = may sign in
      courier: intOr(0), // 1 = also a courier
      location_ids_json: maybeText, // JSON list of location ids the user may work in; null or empty = all; ignored for an owner
      location_roles_json: maybeText, // JSON object: location id to the role id that applies there instead of role_id
      last_login_at: maybeText, // UTC time of the last PIN sign-in; written without touching updated_at
      ...stamps,
    },
    {
      unique: { users_username_unique: ['username'] },
      indexes: { users_role_idx: ['role_id'] },
    },
  ),

  /** JSON values by key; only the shared keys travel to other phones. */
  settings: syncedTable(
    {
      key: key, // setting key; only the shared keys sync between devices
      value_json: text, // JSON value
      updated_at: text,
    },
    {
      syncKey: ['key'],
      syncFilter: { column: 'key', values: sharedSettingKeys },
    },
  ),

  /** Which modules of the app are switched on. */
  module_flags: syncedTable(
    {
      key: key, // module key such as loyalty; no row = module on
      enabled: intOr(1), // 1 = module on
      config_json: maybeText, // JSON configuration; not written by the phone
      updated_at: text,
    },
    {
      syncKey: ['key'],
    },
  ),

  /** Who did what and when. Rows are only ever added. */
  audit_logs: syncedTable(
    {
      id: key, // new id, or a stable id so that a repeated action makes one row; rows never change
      at: time, // UTC ISO time of the action
      user_id: maybeText, // user who acted (users.id); null = the system
      action: text, // upper-case code, such as CREATE, UPDATE, KOS_LEASE_CREATE, BILL_PAY
      entity: text, // table of the changed row, or a concern such as sync or system
      entity_id: maybeText, // id or settings key of that row
      before_json: maybeText, // JSON values before the change; phone and email masked for customers and users
      after_json: maybeText, // JSON values after the change, masked in the same way
      note: maybeText, // reason or summary for people
      location_id: maybeText, // outlet in which the writing device works (locations.id)
      device_code: maybeText, // sync device code of the writing device; null when sync is off
    },
    {
      indexes: { audit_at_idx: ['at'], audit_entity_idx: ['entity', 'entity_id'] },
    },
  ),

  /** Questions that staff put to the owner, such as voiding a sale. */
  approval_requests: syncedTable(
    {
      id: key,
      ref_type: maybeText, // kind of document asked about: sale
      ref_id: maybeText, // id of that document
      requested_by: maybeText, // user who asks (users.id)
      decided_by: maybeText, // user who decided (users.id); null while pending
      kind: text, // what is asked: VOID
      amount: intOr(0), // whole rupiah at stake; the grand total of the sale
      summary: maybeText, // one sentence for the owner, at most 500 characters
      level: textOr('0'), // approval level as text; 0 here
      status: textOr('PENDING'), // PENDING until decided; other codes are written by the deciding device
      decided_at: maybeTime, // UTC ISO time of the decision
      note: maybeText, // JSON object {requestNote, decisions}
      payload_json: maybeText, // JSON object {id, reason}: the sale and the reason for the void
      created_at: time,
      updated_at: text,
    },
    {
      indexes: { approval_requests_status_idx: ['status'] },
    },
  ),
}
