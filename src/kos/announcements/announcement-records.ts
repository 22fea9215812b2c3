import { moduleCatalog } from '../../catalog/module-catalog'
import { appClock, isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { HOUR } from '../../store/periodic-work'

export type Announcement = Row<'kos_announcements'>

const { announcementEndsHours } = moduleCatalog.kos

export type AnnouncementLevel = keyof typeof announcementEndsHours

/** How long each level stands unless somebody says otherwise. */
export const hoursOfLevel = (level: string): number =>
  Object.hasOwn(announcementEndsHours, level)
    ? announcementEndsHours[level as AnnouncementLevel]
    : 24

export const hoursLater = (moment: Date, hours: number) =>
  isoUtc(new Date(moment.getTime() + hours * HOUR))

type Times = Pick<Announcement, 'level' | 'starts_at' | 'ends_at' | 'closed_at' | 'created_at'>

export interface AnnouncementState {
  active: boolean
  /** Why it does not stand; null while it does. */
  reason: 'NOT_YET' | 'CLOSED' | 'ENDED' | null
  endsAt: string
}

/** Compared as moments: other devices write the same time in other ways. */
export function announcementState(announcement: Times, at = appClock()): AnnouncementState {
  const { level, starts_at, ends_at, closed_at, created_at } = announcement
  const start = momentOf(starts_at) ?? momentOf(created_at) ?? at
  const end = momentOf(ends_at)
  const endsAt = end && ends_at ? ends_at : hoursLater(start, hoursOfLevel(level))
  const closed = momentOf(closed_at)
  const reason =
    at < start
      ? 'NOT_YET'
      : closed && closed <= at
        ? 'CLOSED'
        : at >= new Date(endsAt)
          ? 'ENDED'
          : null
  return { active: reason === null, reason, endsAt }
}

function momentOf(text: string | null) {
  const moment = new Date(text ?? '')
  return Number.isNaN(moment.getTime()) ? undefined : moment
}

export const loadAnnouncement = (db: LocalDb, id: string) =>
  requireRow(db, 'kos_announcements', id, 'Pengumuman')

/** Those that stand now, newest first. */
export const activeAnnouncements = (db: LocalDb, now = appClock()) =>
  db
    .select<Announcement>(
      // The plus has them found by their end, and not by reading all in this order.
      `SELECT * FROM kos_announcements
       WHERE (ends_at > ? OR ends_at IS NULL) AND deleted_at IS NULL
       ORDER BY +created_at DESC, id`,
      [isoUtc(now)],
    )
    .filter((announcement) => announcementState(announcement, now).active)

export const isEmergency = ({ level }: Pick<Announcement, 'level'>) => level === 'DARURAT'
