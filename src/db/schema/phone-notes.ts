interface NoteRule {
  /**
   * PHONE: of the phone, whatever store is on it. A copy that takes the place of its store leaves it be.
   * MEMBER: what the phone is in its store. It only outlasts a copy of the same store.
   * STORE: comes with the copy.
   */
  of: 'PHONE' | 'MEMBER' | 'STORE'
  /**
   * Opens the cloud, the support's answers or identity cards, or lets this phone ring: copies go
   * without it, as they may go anywhere.
   */
  secret?: true
  /** No screen shows it. */
  unseen?: true
  /** Goes with the rows of the store when the phone leaves it. */
  wiped?: true
}

/** All that the phone notes for itself in `mobile_meta`; it is never exported. */
export const phoneNotes = {
  app: { of: 'STORE' },
  contract: { of: 'STORE' },
  contract_tables: { of: 'STORE' },
  contract_synced: { of: 'STORE' },
  contract_digest: { of: 'STORE' },
  upgrade_contact_permission: { of: 'STORE' },
  upgrade_supervisor_commissions: { of: 'STORE' },
  upgrade_care_sensitive: { of: 'STORE' },
  upgrade_kos_pengelola: { of: 'STORE' },

  lastBackupAt: { of: 'PHONE' },
  replaced_at: { of: 'PHONE' },
  copied_at: { of: 'MEMBER' },
  pending_errors: { of: 'PHONE', unseen: true },
  recent_errors: { of: 'PHONE', unseen: true },
  clock_day: { of: 'PHONE' },
  clock_leap: { of: 'PHONE' },

  owner_session: { of: 'MEMBER', secret: true },
  api_token: { of: 'MEMBER', secret: true },
  push_token_sent: { of: 'MEMBER', secret: true, unseen: true },
  pin_attempts: { of: 'MEMBER', unseen: true },
  owner_prompt_until: { of: 'MEMBER' },
  notification_prompt_until: { of: 'MEMBER' },

  registered_app_version: { of: 'MEMBER', unseen: true },
  contacts_push: { of: 'MEMBER' },
  public_profile_push: { of: 'MEMBER' },
  repull_tables: { of: 'STORE', unseen: true, wiped: true },
  repull_cursor: { of: 'STORE', unseen: true, wiped: true },
  sync_catching_up: { of: 'STORE' },
  sync_push_rows: { of: 'STORE' },
  sync_pull_rows: { of: 'STORE' },
  kos_photo_upload_skip: { of: 'STORE', unseen: true },
  payment_proof_upload_skip: { of: 'STORE', unseen: true },
  'unanswered_uploads.kos_photos': { of: 'STORE', unseen: true },
  'unanswered_uploads.payment_proofs': { of: 'STORE', unseen: true },

  support_install_key: { of: 'PHONE', secret: true, unseen: true },
  support_cache: { of: 'PHONE' },
  support_queue: { of: 'PHONE' },
  support_seen: { of: 'PHONE' },

  customer_auto_merge_cursor: { of: 'STORE', unseen: true },
  import_migration: { of: 'STORE' },
  import_mappings: { of: 'STORE' },
  paymentNotes: { of: 'STORE' },

  kos_ktp_key: { of: 'MEMBER', secret: true },
  kos_guard_rung: { of: 'MEMBER' },
  kos_gate_device: { of: 'MEMBER' },
  kos_gate_duty: { of: 'MEMBER' },
  kos_gate_clock: { of: 'MEMBER' },
} as const satisfies Record<string, NoteRule>

type Notes = typeof phoneNotes
export type PhoneNote = keyof Notes
type NotesThat<Rule> = { [K in PhoneNote]: Notes[K] extends Rule ? K : never }[PhoneNote]
export type SecretNote = NotesThat<{ secret: true }>
export type UnseenNote = NotesThat<{ unseen: true }>

export const phoneNotesThat = (matches: (rule: NoteRule) => unknown) =>
  Object.entries<NoteRule>(phoneNotes).flatMap(([key, rule]) => (matches(rule) ? key : []))
