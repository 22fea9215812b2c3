/*
 * Splits the announcements into those standing now and the latest others, each turned into a row
 * ready for display. One reading of the clock decides both the split and the wording of the rows,
 * so the two can't disagree.
 */
import { labelOf, moduleCatalog } from '../../catalog/module-catalog'
import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { dateTimeShortText } from '../../values/days'
import { type Announcement, activeAnnouncements, announcementState } from './announcement-records'

const FINISHED = 30

/**
 * Both types follow the returned object; `active` and `finished` share one row type because both
 * go through `rowOf`.
 */
export type AnnouncementList = ReturnType<typeof announcementList>
export type AnnouncementRow = AnnouncementList['active'][number]

export function announcementList(store: StoreService) {
  const now = appClock()
  const active = activeAnnouncements(store.db, now)
  return {
    canPost: store.hasPermission('services.operate'),
    active: active.map((announcement) => rowOf(announcement, now)),
    finished: otherAnnouncements(store.db, active).map((announcement) => rowOf(announcement, now)),
  }
}

/** The newest of those that do not stand now. */
function otherAnnouncements(db: LocalDb, active: readonly Announcement[]) {
  const ids = new Set(active.map(({ id }) => id))
  // Standing announcements may be among the newest, so that many extra rows are read: with 2
  // active, 32 are fetched and at least 30 are left if the table holds them.
  return db
    .select<Announcement>(
      `SELECT * FROM kos_announcements WHERE deleted_at IS NULL
       ORDER BY created_at DESC, id LIMIT ?`,
      [FINISHED + active.length],
    )
    .filter(({ id }) => !ids.has(id))
    .slice(0, FINISHED)
}

function rowOf(announcement: Announcement, now: Date) {
  const { id, level, title, created_at } = announcement
  const { active, endsAt } = announcementState(announcement, now)
  return {
    id,
    level,
    active,
    title: `${labelOf(moduleCatalog.kos.announcementLevels, level)}: ${title}`,
    details: active
      ? `Berlaku sampai ${dateTimeShortText(endsAt)}`
      : `Selesai · ${dateTimeShortText(created_at)}`,
  }
}
