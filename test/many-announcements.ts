import { appClock, isoUtc } from '../src/db/clock'
import { newRow } from '../src/db/ids'
import type { LocalDb } from '../src/db/local-db'
import { insertRow } from '../src/db/rows'

const DAY = 24 * 60 * 60 * 1000

/** For a house that has tenants: an emergency and a notice of today, and before them one a fortnight that is over. */
export function fillWithAnnouncements(db: LocalDb, years: number) {
  const occupants = db.select<{ id: string }>(
    `SELECT o.id FROM kos_lease_occupants o JOIN kos_leases l ON l.id = o.lease_id
     WHERE l.status = 'AKTIF'`,
  )
  const now = appClock().getTime()
  db.transaction(() => {
    add('DARURAT', now, 2)
    add('PENTING', now, 3)
    for (let index = 1; index <= 26 * years; index++) add('INFO', now - index * 14 * DAY, 2)
  })

  /** All but each so many-th have answered. */
  function add(level: string, time: number, silent: number) {
    const at = isoUtc(new Date(time))
    const stamps = { created_at: at, updated_at: at }
    const { id } = newRow()
    insertRow(db, 'kos_announcements', {
      ...stamps,
      id,
      level,
      title: 'Air mati',
      body: 'Mohon simpan air. '.repeat(20),
      ends_at: isoUtc(new Date(time + DAY)),
    })
    for (const [index, { id: occupant_id }] of occupants.entries()) {
      if (index % silent === 0) continue
      const answer = { announcement_id: id, occupant_id, kind: 'AMAN', at }
      insertRow(db, 'kos_announcement_acks', { ...stamps, id: newRow().id, ...answer })
    }
  }
}
