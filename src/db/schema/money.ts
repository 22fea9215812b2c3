import {
  int,
  intOr,
  key,
  maybeInt,
  maybeIntOr,
  maybeOneOf,
  maybeText,
  maybeTime,
  oneOf,
  oneOfOr,
  stamps,
  syncedTable,
  text,
  time,
} from '../table'

export const moneyTables = {
  /** Cash drawers and bank accounts. */
  cash_accounts: syncedTable({
    id: key, // row id; drawer- and the location id for a drawer made on first use
    location_id: maybeText, // locations row whose drawer this is; null = not assigned
    user_id: maybeText, // users row; not filled by the phone
    name: text, // account name
    type: text, // CASH_DRAWER|BANK; other types may arrive by sync
    account_number: maybeText, // bank account number
    opening_balance: intOr(0), // opening balance in rupiah
    active: intOr(1), // 1 = usable
    is_default: intOr(0), // 1 = default account of its type
    ...stamps,
  }),

  /** Cash shifts and daily drawers. */
  shifts: syncedTable(
    {
      id: key, // row id of a cash shift
      user_id: text, // users row of the person whose shift it is
      location_id: text, // locations row the device worked in at the opening
      number: text, // shift number with prefix SFT
      status: oneOfOr<'OPEN|CLOSED'>('OPEN'),
      opened_at: time, // UTC time of the opening
      closed_at: maybeTime, // UTC time of the close; null while open
      opening_cash: intOr(0), // cash in the drawer at the opening, rupiah, never negative
      expected_cash: maybeInt, // drawer balance computed at the close, rupiah
      counted_cash: maybeInt, // cash counted at the close, rupiah
      cash_diff: maybeInt, // counted minus expected cash at the close, rupiah; below 0 = shortage
      note: maybeText, // note lines; starts with Dibuka otomatis for an automatic shift, Laci harian otomatis for a daily drawer
      created_at: time,
      updated_at: text,
    },
    {
      unique: { shifts_number_unique: ['number'] },
      indexes: { shifts_location_idx: ['location_id', 'closed_at'], shifts_status_idx: ['status'] },
    },
  ),

  /** Completed, open and voided sales. */
  sales: syncedTable(
    {
      id: key, // row id of a sale
      shift_id: maybeText, // shifts row open at the sale
      user_id: maybeText, // users row of the cashier
      customer_id: maybeText, // customers row; not followed along merges
      location_id: maybeText, // locations row; null counts as the default location
      number: text, // sale number
      idempotency_key: text, // key of the request; a second sale with the same key replays the first
      at: time, // UTC time of the sale
      status: oneOfOr<'COMPLETED|VOIDED'>('COMPLETED'), // VOIDED is final in sync merges
      payment_status: maybeOneOf<'PAID|PARTIAL|UNPAID'>(),
      subtotal: intOr(0), // sum of the lines before discounts, rupiah
      discount_total: intOr(0), // sum of all discounts, rupiah
      tax_total: intOr(0), // tax, rupiah
      tax_inclusive: intOr(1), // 1 = prices include the tax
      rounding_adjustment: intOr(0), // rupiah added or taken off by rounding the total
      grand_total: intOr(0), // total to pay, rupiah
      cart_discount_type: maybeText, // kind of a discount on the whole cart; null from the phone
      cart_discount_value: maybeInt, // value of a discount on the whole cart; null from the phone
      paid_total: intOr(0), // amount paid without the change, rupiah
      change_amount: intOr(0), // cash given back, rupiah
      due_amount: intOr(0), // unpaid rest, rupiah
      refunded_total: intOr(0), // sum of all refunds of the sale, rupiah
      cost_total: intOr(0), // cost of the goods sold, rupiah
      coupon_code: maybeText, // coupon used; null from the phone
      note: maybeText, // note; holds the receipt number for bill and guest sales
      voided_at: maybeTime, // UTC time of the void
      voided_by: maybeText, // users row of who approved the void
      void_reason: maybeText, // reason of the void
      created_at: time,
      updated_at: text,
    },
    {
      merge: { terminal: { column: 'status', values: ['VOIDED'] } },
      unique: { sales_number_idx: ['number'], sales_idempotency_key_idx: ['idempotency_key'] },
      indexes: {
        sales_at_idx: ['at'],
        sales_shift_id_idx: ['shift_id'],
        sales_customer_id_idx: ['customer_id'],
      },
    },
  ),

  /** The lines of a sale. */
  sale_items: syncedTable(
    {
      id: key, // row id of a sale line
      sale_id: text, // sales row
      variant_id: maybeText, // item_variants row sold
      promotion_id: maybeText, // promotions row applied, or tier: and the tier key for a member discount
      staff_user_id: maybeText, // users row of the serving staff member; null from the phone
      item_type: maybeText, // item type at the sale: STOCKED_GOOD|COMPOSITE|SERVICE|NON_STOCKED ...
      name_snapshot: text, // line name at the sale
      sku: maybeText, // article code at the sale; SYS-GIFTCARD marks a gift-card line
      qty_milli: intOr(0), // quantity in thousandths of the base unit
      refunded_qty_milli: intOr(0), // quantity already returned, thousandths of the base unit
      uom_code: maybeText, // code of the sale unit; null = sold in the base unit
      uom_factor_milli: maybeInt, // base units per sale unit, thousandths; null = sold in the base unit
      base_price: intOr(0), // catalogue price per sale unit, rupiah
      unit_price: intOr(0), // price charged per sale unit, rupiah
      line_discount: intOr(0), // discount on the line, rupiah
      cart_discount_share: intOr(0), // the line's share of a discount on the whole cart, rupiah
      net: intOr(0), // line amount after discounts, rupiah
      tax: intOr(0), // tax of the line, rupiah
      total: intOr(0), // line total, rupiah
      cost_snapshot: intOr(0), // cost of one base unit at the sale, rupiah
      components_json: maybeText, // for COMPOSITE items: JSON list of {variantId, qtyMilli, unitCost}; else null
      modifiers_json: maybeText, // JSON list of {optionId, groupName, name, priceDelta, componentVariantId, componentQtyMilli}; null = none
      serials_json: maybeText, // serial numbers; null from the phone
      note: maybeText, // line note
    },
    {
      indexes: { sale_items_sale_id_idx: ['sale_id'] },
    },
  ),

  /** How a sale was paid. */
  payments: syncedTable(
    {
      id: key, // row id of one payment of a sale
      sale_id: text, // sales row
      shift_id: maybeText, // shifts row open at the payment
      at: time, // UTC time of the payment
      method:
        oneOf<'CASH|TRANSFER|CARD|QRIS_STATIC|QRIS_DYNAMIC|EWALLET|STORE_CREDIT|GIFT_CARD|OTHER'>(),
      amount: intOr(0), // amount handed over in rupiah, for CASH before the change is taken off
      reference: maybeText, // payment reference; null from the phone
      verification_status: maybeOneOf<'PENDING|VERIFIED|MISMATCH'>(), // null for CASH, STORE_CREDIT and GIFT_CARD
      verified_by: maybeText, // users row of who verified the payment
      verified_at: maybeTime, // UTC time of the verification
      verify_note: maybeText, // note on the verification
      created_at: time,
    },
    {
      indexes: { payments_sale_id_idx: ['sale_id'] },
    },
  ),

  /** Cash put into or taken out of a drawer. */
  cash_movements: syncedTable(
    {
      id: key, // row id; rows are never changed or deleted
      shift_id: text, // shifts row whose drawer it changes
      user_id: maybeText, // users row of who recorded it
      at: time, // UTC time of the movement
      type: text, // IN|OUT; other types count in no sum
      amount: intOr(0), // rupiah, positive; the direction lies in type
      reason: maybeText, // what the money was for
      created_at: time,
    },
    {
      indexes: { cash_movements_shift_idx: ['shift_id'] },
    },
  ),

  /** Money in and out of cash accounts. */
  account_transactions: syncedTable(
    {
      id: key, // row id; rows are never changed or deleted
      account_id: text, // cash_accounts row that the money enters or leaves
      user_id: maybeText, // users row of who caused it
      at: time, // UTC time of the movement
      direction: oneOf<'IN|OUT'>(),
      amount: int, // rupiah, always above 0
      category: oneOf<'SALE|REFUND|EXPENSE|CASH_IN|CASH_OUT|OTHER_IN|OTHER_OUT'>(),
      ref_type: maybeText, // kind of the causing document, such as sale, refund, expense, cash_movement, shift_close, kos_deposit
      ref_id: maybeText, // id of the causing document
      transfer_group_id: maybeText, // joins the two rows of a transfer between accounts; null from the phone
      note: maybeText, // free text
      created_at: time,
    },
    {
      indexes: {
        account_transactions_account_id_at_idx: ['account_id', 'at'],
        account_transactions_ref_type_ref_id_idx: ['ref_type', 'ref_id'],
      },
    },
  ),

  /** Returns of sales. */
  refunds: syncedTable(
    {
      id: key, // row id of a refund; rows are never changed or deleted
      sale_id: text, // sales row
      shift_id: maybeText, // shifts row that paid it out; lowers that shift's expected cash
      user_id: maybeText, // users row of who made the refund
      approved_by: maybeText, // users row of the approver
      number: text, // refund number with prefix RFD
      idempotency_key: maybeText, // key of the request, 8 to 100 characters; a second refund with the same key replays the first
      at: time, // UTC time of the refund
      method: oneOf<'CASH|TRANSFER|STORE_CREDIT'>(),
      total: intOr(0), // value of the returned lines, rupiah
      receivable_credit: intOr(0), // part taken off the sale's open receivable instead of being paid out, rupiah
      reason: maybeText, // reason given, trimmed
      created_at: time,
    },
    {
      unique: { refunds_number_idx: ['number'], refunds_idempotency_key_idx: ['idempotency_key'] },
      indexes: { refunds_sale_id_idx: ['sale_id'], refunds_shift_id_idx: ['shift_id'] },
    },
  ),

  /** The lines of a return. */
  refund_items: syncedTable(
    {
      id: key, // row id of a returned line
      refund_id: text, // refunds row
      sale_item_id: text, // sale_items row
      variant_id: maybeText, // item_variants row of the sold line
      qty_milli: intOr(0), // returned quantity in thousandths of the base unit
      amount: intOr(0), // the line's part of the refund, rupiah
      restock: intOr(0), // 1 = the goods went back to stock
    },
    {
      indexes: {
        refund_items_refund_id_idx: ['refund_id'],
        refund_items_sale_item_id_idx: ['sale_item_id'],
      },
    },
  ),

  /** What customers still owe. */
  receivables: syncedTable(
    {
      id: key, // row id of money owed by a customer
      customer_id: maybeText, // customers row; moves to the survivor of a merge while OPEN
      sale_id: maybeText, // sales row; null for an opening balance
      number: maybeText, // document number with prefix AR
      at: time, // UTC time at which the debt arose
      due_date: maybeText, // yyyy-MM-dd
      amount: intOr(0), // amount owed, rupiah; lowered by refunds
      paid_amount: intOr(0), // amount paid so far, rupiah
      status: oneOfOr<'OPEN|PAID|CANCELLED'>('OPEN'),
      note: maybeText, // free text; Saldo awal impor marks an imported opening balance
      created_at: time,
      updated_at: text,
    },
    {
      indexes: {
        receivables_customer_id_idx: ['customer_id'],
        receivables_sale_id_idx: ['sale_id'],
      },
    },
  ),

  /** Payments on what is owed. */
  receivable_payments: syncedTable(
    {
      id: key, // row id of a payment on a receivable; written by other devices
      receivable_id: maybeText, // receivables row
      account_id: maybeText, // cash_accounts row that received the money; a CASH_DRAWER account counts into the shift
      user_id: maybeText, // users row of who took the money
      at: maybeTime, // UTC time of the payment
      amount: intOr(0), // rupiah
      created_at: maybeTime,
    },
    {
      indexes: { receivable_payments_user_id_at_idx: ['user_id', 'at'] },
    },
  ),

  /** What changed a receivable. */
  receivable_notes: syncedTable({
    id: key,
    receivable_id: text, // the receivable (receivables.id)
    user_id: maybeText, // user who caused the note (users.id)
    at: time, // UTC ISO time of the note
    note: text, // what changed the receivable, such as a refund number and its amount
  }),

  /** Money spent. */
  expenses: syncedTable(
    {
      id: key,
      location_id: maybeText, // building that bore the cost (locations.id)
      account_id: maybeText, // cash or bank account that paid it (cash_accounts.id)
      shift_id: maybeText, // shift whose drawer paid it (shifts.id); null = not taken from a shift drawer
      user_id: maybeText, // user who recorded it (users.id)
      number: text, // document number with prefix EXP
      at: time, // UTC ISO time of the expense
      category: text, // free text, such as Gas, Fasilitas, Perbaikan
      amount: int, // whole rupiah, above 0
      payee: maybeText, // who was paid; trimmed, null when empty
      note: maybeText, // free text; trimmed, null when empty
      prive: intOr(0), // 0 or 1; 1 = private withdrawal of the owner, left out of reports
      photo_url: maybeText, // receipt photo given by other devices; this app writes null
      voided_at: maybeTime, // UTC ISO time of cancellation; null = counts
      created_at: time,
      updated_at: text,
    },
    {
      unique: { expenses_number_idx: ['number'] },
      indexes: { expenses_at_idx: ['at'], expenses_location_id_at_idx: ['location_id', 'at'] },
    },
  ),

  /** Transfer and QRIS proofs that wait for a check. */
  payment_proofs: syncedTable(
    {
      id: key, // new id; the photo file is photos/<id>.jpg in the data folder
      payment_id: text, // payment that the photo proves (payments.id); at most one live row per payment, kept by the service
      sale_id: text, // sale of that payment (sales.id)
      user_id: maybeText, // user who took the photo (users.id)
      source: oneOf<'CAMERA|GALLERY'>(),
      taken_at: time, // UTC ISO time at which the photo was saved
      bytes: maybeInt, // size of the stored file in bytes, at most 8388608
      sha256: maybeText, // SHA-256 of the stored bytes, 64 lower-case hex digits
      cloud: intOr(0), // 0 or 1; 1 = the server is to keep a copy; new photos get 1
      uploaded_at: maybeTime, // UTC ISO time at which the server took the photo; null before that and after the server copy is deleted
      purge_at: time, // UTC ISO time, taken_at plus 90 days; from then on the photo is deleted
      created_at: time,
      updated_at: text,
      deleted_at: maybeText,
      version: maybeIntOr(1),
    },
    {
      indexes: {
        payment_proofs_payment_id_idx: ['payment_id'],
        payment_proofs_sale_id_idx: ['sale_id'],
      },
    },
  ),
}
