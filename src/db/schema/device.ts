import { autoKey, intOr, key, localTable, maybeText, text, textOr } from '../table'

export const deviceTables = {
  /** Switches that the sync triggers look at. */
  sync_flags: localTable({
    key: key, // enabled|applying|joining
    value: text, // text 1 = on, 0 = off; a missing row counts as 0
  }),

  /** Changed rows that wait to be sent. */
  sync_outbox: localTable(
    {
      id: autoKey, // queue order; INTEGER PRIMARY KEY AUTOINCREMENT
      table_name: text, // synced table of the changed row
      row_id: text, // key of the changed row: its sync key values joined by a vertical bar
      op: text, // UPSERT|DELETE
      at: text, // UTC ISO time of queueing
    },
    {
      indexes: { sync_outbox_row_idx: ['table_name', 'row_id'] },
    },
  ),

  /** Last document number handed out, by day and head. */
  counters: localTable({
    key: key, // counter key: document head and day, or kos: and a document head
    value: intOr(0), // last number handed out
  }),

  /** WhatsApp messages that wait to be sent. */
  outgoing_messages: localTable({
    id: key, // message id, sent to the relay without characters other than letters, digits, _ and -
    ref_type: maybeText, // kind of the document the message is about
    ref_id: maybeText, // id of that document
    channel: text, // way of sending: WHATSAPP_CLOUD
    to: text, // recipient number (a reserved word in SQL: quote it)
    body: text, // message text
    status: textOr('PENDING'), // PENDING|SENT|FAILED
    error: maybeText, // #, number of failed attempts, blank, reason; at most 500 characters; null after a send
    attempts: intOr(0), // unused: failed attempts are counted in error
    next_attempt_at: maybeText, // unused: the waiting time counts from updated_at
    sent_at: maybeText, // UTC ISO time of the send
    created_at: text, // UTC ISO time of queueing; order of sending
    updated_at: text,
  }),
}

/** This app's own tables: outside the contract, never sent. */
export const ownTables = {
  /** Plain text values of this phone, such as what the schema check last applied. */
  mobile_meta: localTable({ key, value: text }),

  /** Columns that another device sent and this version lacks: they travel back unchanged. */
  sync_row_extras: localTable(
    { table_name: text, row_id: text, data_json: text },
    { primaryKey: ['table_name', 'row_id'] },
  ),

  /** Rows that the cloud refused: they wait until somebody sends them again or changes them. */
  sync_refused_rows: localTable(
    { table_name: text, row_id: text, reason: text, at: text },
    { primaryKey: ['table_name', 'row_id'] },
  ),

  /** Changes from other phones that break a rule here, such as a name that is taken; tried again. */
  sync_unapplied_changes: localTable(
    { table_name: text, row_id: text, change_json: text, at: text },
    { primaryKey: ['table_name', 'row_id'] },
  ),

  /** What belongs to another version of what two phones did than the one that stands, should it stand again. */
  sync_other_versions: localTable(
    { table_name: text, row_id: text, deed: text, data_json: text },
    { primaryKey: ['table_name', 'row_id'] },
  ),

  /**
   * Versions of rows that were changed here: the one before, and what the cloud had since. The oldest was
   * noted first. They tell what somebody else changed, and what they just had not heard of.
   */
  sync_before: localTable(
    {
      table_name: text,
      row_id: text,
      updated_at: text, // of that version; empty: there was no row
      known_since: maybeText, // who changed the row after that knew this version; null = nobody knows whether the cloud has it
      noted_at: text, // UTC ISO time; empty for the version before the first change
      row_json: text,
    },
    { primaryKey: ['table_name', 'row_id', 'updated_at'] },
  ),

  /** What came from other phones and has not been followed up yet: tables, and single bills. */
  sync_news: localTable(
    { table_name: text, row_id: text }, // row_id: empty for the table itself
    { primaryKey: ['table_name', 'row_id'] },
  ),

  /** Requests of tenants of which nothing more comes here, so that nobody looks at them again. */
  kos_settled_requests: localTable({ request_id: key }),

  /** Identity cards, encrypted; they never leave the phone as plain data. */
  kos_identity_docs: localTable(
    {
      id: key,
      customer_id: text,
      nik_enc: maybeText,
      nik_masked: maybeText,
      photo_file_enc: maybeText, // name of the encrypted picture file
      captured_at: text,
      purge_at: maybeText, // day from which the document is deleted
      created_at: text,
      updated_at: text,
    },
    { unique: { kos_identity_docs_customer: ['customer_id'] } },
  ),
}

/** What this app looks up in the contract's tables beyond the contract's own indexes. */
export const ownIndexes = [
  'CREATE INDEX own_cash_movements_at_idx ON cash_movements (at)',
  'CREATE INDEX own_refunds_at_idx ON refunds (at)',
  'CREATE INDEX own_shifts_closed_at_idx ON shifts (closed_at)',
  'CREATE INDEX own_bill_payments_number_idx ON bill_payments (number)',
  'CREATE INDEX own_receivables_number_idx ON receivables (number)',
  'CREATE INDEX own_reward_redemptions_number_idx ON reward_redemptions (number)',
  'CREATE INDEX own_loyalty_ledger_ref_idx ON loyalty_ledger (ref_id)',
  // Answers by itself for which periods a schedule has been billed.
  'CREATE INDEX own_bill_invoices_billed_idx ON bill_invoices (schedule_id, deleted_at, status, period)',
  'CREATE INDEX own_bill_invoices_from_idx ON bill_invoices (period_from)',
  'CREATE INDEX own_bill_payments_at_idx ON bill_payments (at)',
  'CREATE INDEX own_bill_payments_sale_idx ON bill_payments (sale_id)',
  // Few payments were too much: they are found without reading all others.
  "CREATE INDEX own_bill_payments_excess_idx ON bill_payments (at) WHERE iif(json_valid(alloc_json), alloc_json ->> 'excess', 0) > 0",
  'CREATE INDEX own_bill_invoice_lines_ref_idx ON bill_invoice_lines (ref_id)',
  'CREATE INDEX own_kos_leases_prev_lease_idx ON kos_leases (prev_lease_id)',
  'CREATE INDEX own_kos_lease_occupants_customer_idx ON kos_lease_occupants (customer_id)',
  'CREATE INDEX own_kos_guest_stays_to_on_idx ON kos_guest_stays (to_on)',
  // Answers by itself which guests of the tenants' links wait for an answer.
  "CREATE INDEX own_kos_guest_stays_link_idx ON kos_guest_stays (status, to_on) WHERE reported_via = 'TAUTAN' AND deleted_at IS NULL",
  // Few transfers were refused: they are found without reading all that tenants ever sent.
  "CREATE INDEX own_kos_link_requests_refused_idx ON kos_link_requests (id) WHERE kind = 'BUKTI' AND iif(json_valid(payload_json), payload_json ->> 'decision', '') = 'REJECTED'",
  'CREATE INDEX own_kos_tickets_lease_idx ON kos_tickets (lease_id)',
  'CREATE INDEX own_kos_packages_unit_idx ON kos_packages (unit_id)',
  'CREATE INDEX own_kos_tickets_status_idx ON kos_tickets (status)',
  'CREATE INDEX own_kos_tickets_created_idx ON kos_tickets (created_at)',
  'CREATE INDEX own_kos_tickets_rated_idx ON kos_tickets (updated_at) WHERE rating > 0',
  'CREATE INDEX own_kos_feedback_at_idx ON kos_feedback (at)',
  'CREATE INDEX own_kos_tickets_number_idx ON kos_tickets (number)',
  'CREATE INDEX own_kos_packages_number_idx ON kos_packages (number)',
  'CREATE INDEX own_kos_facility_checks_at_idx ON kos_facility_checks (facility_id, at)',
  // Few people were ever erased; asked after each exchange with the cloud.
  "CREATE INDEX own_audit_logs_erased_idx ON audit_logs (entity_id) WHERE action = 'ERASE'",
  // Few entries say what was bought or used up, many that all was well.
  "CREATE INDEX own_kos_facility_checks_stock_idx ON kos_facility_checks (facility_id, at) WHERE status IN ('SWAP', 'BUY')",
  // Answers by itself which visitors have not left, however long ago they came.
  "CREATE INDEX own_kos_gate_events_guests_idx ON kos_gate_events (guest_of_event_id, location_id, fix_of, id) WHERE subject = 'TAMU' AND deleted_at IS NULL",
  'CREATE INDEX own_kos_packages_created_idx ON kos_packages (created_at, id)',
  // Few of all parcels still wait, and few were ever missed.
  "CREATE INDEX own_kos_packages_waiting_idx ON kos_packages (created_at, id) WHERE deleted_at IS NULL AND status IN ('MENUNGGU', 'TERKUNCI')",
  "CREATE INDEX own_kos_package_logs_claims_idx ON kos_package_logs (package_id) WHERE event IN ('KLAIM', 'KLAIM_SELESAI')",
  'CREATE INDEX own_kos_guard_tasks_status_idx ON kos_guard_tasks (status, updated_at)',
  'CREATE INDEX own_kos_guard_tasks_request_idx ON kos_guard_tasks (request_id)',
  // Answers by itself that no guardian waits for a manager.
  "CREATE INDEX own_kos_guardians_approval_idx ON kos_guardians (created_at) WHERE status = 'MENUNGGU' AND approved_by IS NULL",
  // Few photos are on their way to the cloud or out of it; asked after each exchange with the cloud.
  ...['kos_photos', 'payment_proofs'].flatMap((table) => [
    `CREATE INDEX own_${table}_waiting_idx ON ${table} (created_at, id) WHERE cloud = 1 AND uploaded_at IS NULL AND deleted_at IS NULL`,
    `CREATE INDEX own_${table}_leaving_idx ON ${table} (updated_at, id) WHERE deleted_at IS NOT NULL AND uploaded_at IS NOT NULL`,
  ]),
  "CREATE INDEX own_kos_photos_unmarked_idx ON kos_photos (cloud, deleted_at) WHERE cloud = 0 AND deleted_at IS NULL AND (owner_type IN ('INSPECTION_ITEM', 'SIGNATURE') OR (owner_type = 'PACKAGE' AND kind = 'LABEL'))",
  'CREATE INDEX own_kos_announcements_ends_idx ON kos_announcements (ends_at)',
  'CREATE INDEX own_kos_announcements_created_idx ON kos_announcements (created_at)',
  // Few of all requests wait for people, and the phone looks only once at what it makes itself.
  "CREATE INDEX own_kos_link_requests_undecided_idx ON kos_link_requests (kind, at, id) WHERE deleted_at IS NULL AND iif(json_valid(payload_json), payload_json ->> 'decision', NULL) IS NULL",
  "CREATE INDEX own_kos_link_requests_rows_idx ON kos_link_requests (id) WHERE deleted_at IS NULL AND kind NOT IN ('BUKTI', 'PERPANJANG', 'KELUAR', 'TOKEN_HABIS')",
]
