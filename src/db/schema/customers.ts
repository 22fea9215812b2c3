import {
  int,
  intOr,
  kept,
  key,
  maybeDay,
  maybeInt,
  maybeIntOr,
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
import { erasedGuardian, erasedTenant } from './erased'

export const customerTables = {
  /** Customers; tenants are customers too. */
  customers: tenantTable(
    {
      id: key, // row id of a customer, tenant or guest; customer-walk-in is the built-in walk-in customer
      merged_into: kept(maybeText), // customers row that this one was merged into; null = live record
      code: kept(maybeText), // customer code; not written by the phone
      name: personal(text, erasedTenant), // display name, at most 120 characters
      phone: personal(maybeText), // phone as typed or in +62 form; compared by its normalised digits
      email: personal(maybeText), // e-mail address, at most 120 characters
      address: personal(maybeText), // address, at most 500 characters; blank is stored as null
      notes: personal(maybeText), // free text, at most 2000 characters; blank is stored as null
      birth_date: personal(maybeText), // yyyy-MM-dd
      minor: maybeIntOr(0), // 1 = under 18
      customer_group: kept(maybeText), // price group label, at most 40 characters
      credit_limit: maybeIntOr(0), // largest receivable in rupiah; null counts as 0
      points: maybeIntOr(0), // cached loyalty point balance of the merge chain, kept on its head
      tier: kept(maybeText), // loyalty tier key
      member_no: kept(maybeText), // membership number
      member_since: kept(maybeText), // date the membership began
      marketing_consent: maybeIntOr(0), // 1 = agrees to marketing messages
      flags_json: kept(maybeText), // JSON object; key staffKasbon marks a staff account
      ...stamps,
    },
    {
      tenant: { column: 'id', in: 'people' },
      indexes: {
        customers_merged_into_idx: ['merged_into'],
        customers_updated_at_idx: ['updated_at'],
      },
    },
  ),

  /** Money held for a customer: deposits, overpayments, booking money. */
  customer_credits: syncedTable(
    {
      id: key, // row id of one credit movement; rows are never changed or deleted
      customer_id: text, // customers row, the head of the merge chain at the time of writing
      user_id: maybeText, // users row of who recorded it
      at: time, // UTC time of the movement; the ledger is ordered by at, rowid
      amount: int, // rupiah, plus adds and minus uses credit, never 0; the balance is the sum
      kind: oneOf<'TOPUP|DEPOSIT|ADJUST|PAYMENT|REFUND'>(),
      ref_type: maybeText, // kos_deposit, kos_booking, bill_invoice, kos_guest_stay, sale, refund, sale_void or import_opening; null = free credit
      ref_id: maybeText, // id of what the movement belongs to; the lease for deposit and booking money
      note: maybeText, // text for the customer history; its beginning tells the kind of a deposit movement
      created_at: time,
    },
    {
      indexes: {
        customer_credits_customer_id_at_idx: ['customer_id', 'at'],
        customer_credits_ref_type_ref_id_idx: ['ref_type', 'ref_id'],
      },
    },
  ),

  /** Repairs of merged-customer chains. */
  customer_chain_fixes: syncedTable(
    {
      id: key, // stable id made from the customer and both targets, so a repeated repair adds no row
      customer_id: text, // customers row whose merged_into changed
      old_merged_into: maybeText, // customers row it pointed to before
      new_merged_into: maybeText, // customers row it points to now
      location_id: maybeText, // locations row the device worked in
      device_code: maybeText, // sync code of the device; null without sync
      reason: maybeOneOf<'CHAIN_FIX|MERGE_REPOINT'>(),
      at: time, // UTC time of the repair; rows older than 90 days are deleted on the device
    },
    {
      indexes: { customer_chain_fixes_at_idx: ['at'] },
    },
  ),

  /** Reminders sent, so that none goes out twice. */
  customer_reminders: tenantTable(
    {
      id: key, // stable id of bill-rem|<invoice>|<step>, kos-lease-end|<lease> or kos-token|<lease>|<day>, so each is sent once
      customer_id: maybeText, // tenant reminded (customers.id)
      ref_type: kept(maybeText), // bill_invoice|kos_lease
      ref_id: maybeText, // id of the invoice or lease
      user_id: maybeText, // user who sent it (users.id)
      kind: kept(oneOf<'KOS_BILL|KOS_LEASE_END|KOS_TOKEN'>()),
      due_at: maybeDay, // yyyy-MM-dd: day of the reminder step, end of the lease, or day of the token reminder
      message: personal(maybeText), // text that was sent
      status: kept(oneOfOr<'PENDING|SENT'>('PENDING')),
      sent_at: maybeTime, // UTC ISO time of sending
      channel: kept(maybeText), // WHATSAPP
      created_at: time,
      updated_at: text,
    },
    { tenant: { column: 'customer_id', in: 'people' } },
  ),

  /** What a customer agreed to, and when. */
  customer_consents: tenantTable(
    {
      id: key, // new id; a stable id of the request for consents from a web link
      customer_id: maybeText, // tenant (customers.id); empty text when a guardian has no tenant record
      witness_user_id: maybeText, // user present at the consent (users.id); null for LINK
      appointment_id: maybeText, // carried for other devices; null here
      item_id: maybeText, // guardian (kos_guardians.id) for KOS_WALI; else null
      stay_id: maybeText, // carried for other devices; null here
      kind: kept(text), // KOS_DATA = personal data, KOS_WALI = guardian
      granted: int, // 1 = given, 0 = withdrawn
      text_version: kept(maybeText), // version of the consent text: k1 for KOS_DATA, w1 for KOS_WALI; null on withdrawal
      text_hash: kept(maybeText), // SHA-256 of the consent text, 64 lower-case hex digits; null on withdrawal; never exported
      signer_name: personal(maybeText, erasedTenant), // name of the person who signed
      guardian_name: personal(maybeText, erasedGuardian), // name of the guardian, KOS_WALI only
      channel: kept(maybeOneOf<'IN_STORE|LINK'>()),
      at: time, // UTC ISO time of the consent
      ...stamps,
    },
    {
      tenant: { column: 'customer_id', in: 'people' },
      indexes: { customer_consents_customer_id_idx: ['customer_id'] },
    },
  ),

  /** Points earned and spent. */
  loyalty_ledger: syncedTable(
    {
      id: key, // new id, or a stable id for birthday points
      customer_id: text, // member (customers.id), head of the merge chain when written
      ref_type: maybeText, // sale|sale_refund|sale_void|reward_redemption|reward_redemption_refund|reward_redemption_void|birthday_bonus|loyalty_expiry|import_opening|customer_merge
      ref_id: maybeText, // id of that record; the year for birthday points
      user_id: maybeText, // user who caused it (users.id)
      at: time, // UTC ISO time of the movement
      kind: oneOf<'EARN|REDEEM|EXPIRE|REVERSAL|ADJUST'>(),
      points: int, // signed number of points, never 0
      note: maybeText, // text for the member's history
      created_at: time,
    },
    {
      indexes: { loyalty_ledger_customer_id_at_idx: ['customer_id', 'at'] },
    },
  ),

  /** What points can buy. */
  loyalty_rewards: syncedTable({
    id: key,
    variant_id: maybeText, // free product (item_variants.id), FREE_PRODUCT only
    name: text, // name of the reward
    type: text, // FREE_PRODUCT and other reward types
    points_cost: int, // points for one reward
    qty_milli: intOr(1000), // quantity of the product in one reward, in thousandths
    stock: maybeInt, // rewards available in all, those redeemed included; null = unlimited
    starts_at: maybeTime, // first local day or UTC ISO time of the offer; null = at once
    ends_at: maybeTime, // last local day or UTC ISO time of the offer; null = open
    per_member_limit: maybeInt, // most redemptions by one member; null = no limit
    tier_keys_json: maybeText, // JSON list of tier keys that may redeem it; null or empty list = every tier
    active: intOr(1), // 0 or 1; 1 = offered
    updated_at: maybeText,
    deleted_at: maybeText,
  }),

  /** Rewards handed out. */
  reward_redemptions: syncedTable({
    id: key,
    reward_id: text, // the reward (loyalty_rewards.id)
    customer_id: text, // member who redeemed it (customers.id)
    sale_id: maybeText, // sale in which it was redeemed (sales.id)
    voucher_id: maybeText, // voucher made from it (loyalty_vouchers.id)
    variant_id: maybeText, // product given (item_variants.id)
    location_id: maybeText, // outlet that gave the product (locations.id), FREE_PRODUCT only
    user_id: maybeText, // user who recorded it (users.id)
    number: text, // document number with prefix RDM
    reward_name: text, // name of the reward at that time
    type: text, // type of the reward at that time
    points: int, // points spent: qty times the cost of one
    qty: intOr(1), // number of rewards
    qty_milli: maybeInt, // quantity of the product given, in thousandths; null unless FREE_PRODUCT
    status: oneOfOr<'COMPLETED|RETURNED|VOIDED'>('COMPLETED'),
    channel: maybeText, // where it was redeemed: POS
    at: time, // UTC ISO time of the redemption
    note: maybeText, // number of the sale
    voided_at: maybeTime, // UTC ISO time of the void
    voided_by: maybeText, // user who voided it (users.id)
    void_reason: maybeText, // reason of the void
    created_at: time,
    updated_at: text,
  }),

  /** Vouchers of single customers. */
  loyalty_vouchers: syncedTable({
    id: key, // row id; a stable id for birthday vouchers
    customer_id: maybeText, // member who owns it (customers.id); follows the member when customers are merged
    redemption_id: maybeText, // redemption it was made from (reward_redemptions.id); null for birthday vouchers
    used_sale_id: maybeText, // sale that used it (sales.id); null while unused
    code: text, // voucher code, compared in upper case
    source: maybeText, // BIRTHDAY and other origins
    kind: oneOf<'AMOUNT|PERCENT'>(),
    value: int, // whole rupiah for AMOUNT, percent for PERCENT
    max_discount: maybeInt, // highest discount in whole rupiah; null = no cap
    min_spend: maybeIntOr(0), // least purchase in whole rupiah
    valid_from: maybeTime, // UTC ISO time from which it may be used
    expires_at: maybeTime, // UTC ISO time at which it ends
    status: textOr('ACTIVE'), // ACTIVE|USED and other end states
    used_at: maybeTime, // UTC ISO time of use; null while unused
    note: maybeText, // free text
    created_at: time,
    updated_at: text,
  }),
}
