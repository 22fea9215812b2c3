/*
 * Fills a store with sample announcements by running the ordinary functions under a clock set back
 * with hoursAgo. The order matters: the emergency is posted first because its answers and its
 * closing need its id.
 */
import { hoursAgo, nowIso } from '../../db/clock'
import { insertRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import type { StoreService } from '../../store/store-service'
import { fillEmergencyTemplate } from '../settings/emergency-info'
import { closeAnnouncement, postAnnouncement } from './post-announcement'

/** One that stands, and an emergency that is over, with the answers that some gave. */
export function seedSampleAnnouncements(store: StoreService, leaseIds: readonly string[]) {
  const { db } = store
  const emergency = hoursAgo(LONG_AGO, () =>
    postAnnouncement(store, {
      level: 'DARURAT',
      title: 'Kebakaran di dapur lantai 1',
      body: fillEmergencyTemplate(db, 'KEBAKARAN').body,
      template: 'KEBAKARAN',
    }),
  )
  // 219.9 hours ago, which is six minutes after the emergency went out.
  const at = hoursAgo(LONG_AGO - 0.1, nowIso)
  // The places used reach up to 5, so leaseIds needs at least six entries, and the leases at 0, 2
  // and 5 each need an occupant. The exclamation marks check nothing at run time.
  for (const [index, { lease, kind }] of answers.entries()) {
    const occupant = db.selectOne<{ id: string }>(
      'SELECT id FROM kos_lease_occupants WHERE lease_id = ? ORDER BY id LIMIT 1',
      [leaseIds[lease]!],
    )
    insertRow(db, 'kos_announcement_acks', {
      id: sharedIds.sampleAnswer(emergency, index),
      announcement_id: emergency,
      occupant_id: occupant!.id,
      kind,
      at,
      created_at: at,
      updated_at: at,
    })
  }
  // 219.5 hours ago: half an hour after sending, and later than the answers.
  hoursAgo(LONG_AGO - 0.5, () => closeAnnouncement(store, emergency))
  hoursAgo(3, () =>
    postAnnouncement(store, {
      level: 'PENTING',
      title: 'Air mati Sabtu pagi',
      body: 'Air mati Sabtu jam 08.00 sampai 11.00 karena tandon dibersihkan.',
    }),
  )
}

/** In hours. */
const LONG_AGO = 220

/**
 * Here lease is a position in leaseIds, not an id.
 */
const answers = [
  { lease: 0, kind: 'AMAN' },
  { lease: 2, kind: 'AMAN' },
  { lease: 5, kind: 'BUTUH_BANTUAN' },
]
