import {
  day,
  int,
  intOr,
  key,
  maybeDay,
  maybeIntOr,
  maybeText,
  maybeTime,
  oneOf,
  oneOfOr,
  stamps,
  syncedTable,
  text,
  time,
} from '../table'

export const billingTables = {
  /** What is billed regularly, one row a lease. */
  bill_schedules: syncedTable({
    id: key,
    ref_id: text, // the lease billed (kos_leases.id)
    customer_id: text, // paying tenant (customers.id); copied to the invoices
    location_id: maybeText, // building (locations.id); copied to the invoices
    app: text, // billing app code: KOS
    ref_type: text, // what is billed: kos_lease
    number_base: maybeText, // lease number; base of the invoice numbers when the room has no code
    start_on: day, // yyyy-MM-dd, first day billed
    end_on: maybeDay, // yyyy-MM-dd, last day; null = open-ended
    status: oneOfOr<'ACTIVE|ENDED'>('ACTIVE'), // only ACTIVE schedules get invoices
    track_code: maybeText, // carried for other devices; null here
    ...stamps,
  }),

  /** The terms of a schedule from a day on. */
  bill_schedule_terms: syncedTable(
    {
      id: key, // dated terms of a bill schedule; new id; rows are only added
      schedule_id: text, // bill_schedules id
      user_id: maybeText, // users id of who wrote the terms
      effective_on: day, // first day yyyy-MM-dd on which the terms apply
      terms_json: text, // {rent, due, grace_days, late, fees, addons, relief, electricity, water, occupants}
      reason: maybeText, // why the terms changed; null for the first row
      device_code: maybeText, // sync device code of the writing phone
      at: time, // UTC ISO time of writing; the history is ordered by at, then rowid
      ...stamps,
    },
    {
      indexes: { bill_schedule_terms_schedule_effective_idx: ['schedule_id', 'effective_on'] },
    },
  ),

  /** One bill of one period. */
  bill_invoices: syncedTable(
    {
      id: key, // stable id of bill-inv|<schedule id>|<period>, so every device makes the same invoice
      schedule_id: text, // the schedule (bill_schedules.id)
      customer_id: text, // paying tenant (customers.id)
      location_id: maybeText, // building (locations.id)
      app: text, // billing app code: KOS
      number: text, // room code and yymm, with the lease number when leases overlap; not unique
      period: text, // yyyy-MM of the first day billed
      period_from: day, // yyyy-MM-dd, first day billed
      period_to: day, // yyyy-MM-dd, last day billed, inclusive
      due_on: day, // yyyy-MM-dd, day by which to pay
      grace_days: maybeIntOr(0), // days after due_on without late fee; null reads as 0
      late_rule_json: maybeText, // JSON object {mode, amount_idr, bps, cap_idr}, mode OFF|PER_DAY|ONCE|PERCENT; null = OFF
      status: oneOfOr<'DRAFT|WAITING_METER|READY|ISSUED|PART|PAID|VOID'>('DRAFT'), // the first three are not yet issued
      subtotal_idr: intOr(0), // whole rupiah, sum of the live lines, late fee included
      paid_idr: intOr(0), // whole rupiah that the lines took of the payments; excess not counted
      late_fee_idr: maybeIntOr(0), // whole rupiah, sum of the live LATE_FEE lines; null reads as 0
      late_fee_waived_json: maybeText, // JSON list of {amount, reason, by, at}, only appended to
      issued_at: maybeTime, // UTC ISO time of issue; null before
      issued_by: maybeText, // user who issued it (users.id)
      sent_at: maybeTime, // UTC ISO time of the last hand-over to WhatsApp
      sent_by_device: maybeText, // sync device code of the phone that sent it; empty text without one
      rev: maybeIntOr(0), // line changes made since issue; null reads as 0
      edited_devices_json: maybeText, // JSON list of device codes that changed lines since the last check, sorted; null = none
      note: maybeText, // free text
      ...stamps,
    },
    {
      indexes: {
        bill_invoices_schedule_id_idx: ['schedule_id'],
        bill_invoices_period_idx: ['period'],
        bill_invoices_status_idx: ['status'],
      },
    },
  ),

  /** The lines of a bill. */
  bill_invoice_lines: syncedTable(
    {
      id: key, // new id for MANUAL lines; for AUTO lines a stable id of bill-line|<invoice id>|<code>|<n>
      invoice_id: text, // the invoice (bill_invoices.id)
      ref_type: maybeText, // source of the line: kos_meter_reading|kos_guest_stay|kos_ticket|kos_package|kos_facility|kos_lease
      ref_id: maybeText, // id of the record that ref_type names
      kind: oneOf<'OPENING|RENT|ELECTRICITY|WATER|FEE|ADDON|GAS_SHARE|DONATION|COD|REPAIR|LATE_FEE|DISCOUNT|CORRECTION'>(),
      code: maybeText, // code within the invoice: FEE:<fee code>, ADDON:<code>, RELIEF:<fee code>, FEE:tamu_menginap, FEE:manual, else the kind
      label: text, // text on bill and receipt; 1 to 120 characters when typed by hand
      qty_milli: intOr(1000), // quantity in thousandths; 0 while a meter reading is awaited
      unit_price_idr: intOr(0), // whole rupiah per unit; below 0 on credit lines
      fixed_idr: intOr(0), // fixed part in whole rupiah; metered lines only
      amount_idr: int, // signed whole rupiah: fixed part plus quantity times unit price
      source: oneOf<'AUTO|MANUAL'>(), // AUTO lines follow the plan, only MANUAL lines are removed by hand
      detail_json: maybeText, // JSON object; keys such as waiting, reason, spikeX10, meter, fromMilli, toMilli, readingId, closing, days, relief
      sort: intOr(0), // order in the invoice; 900 for the late fee
      ...stamps,
    },
    {
      indexes: { bill_invoice_lines_invoice_id_sort_idx: ['invoice_id', 'sort'] },
    },
  ),

  /** Payments of bills with their receipts. */
  bill_payments: syncedTable(
    {
      id: key, // new id; for a transfer proof the stable id of "kos-proof|<request id>"
      invoice_id: text, // bill_invoices id
      sale_id: maybeText, // sales id of the applied part; null when nothing was applied and on corrections
      proof_id: maybeText, // kos_link_requests id of the accepted transfer proof
      confirmed_by: maybeText, // users id of who confirmed the payment
      user_id: maybeText, // users id of who recorded it
      number: text, // receipt number with the prefix KWT; corrections get one too
      amount_idr: int, // whole amount received, excess included, rupiah; negative on a correction
      method: oneOf<'CASH|TRANSFER|QRIS|SALDO|DEPOSIT'>(),
      alloc_json: maybeText, // {parts[{line, kind, amount}], excess, voids, sentOn, keptTwice, excessFix}; voids = id of the cancelled payment, excessFix KAS|SETOR
      reason: maybeText, // note of the payment, or reason of a correction
      device_code: maybeText, // sync device code of the writing phone
      at: time, // UTC ISO time of recording; payments are ordered by at, then rowid
      ...stamps,
    },
    {
      indexes: { bill_payments_invoice_idx: ['invoice_id'] },
    },
  ),
}
