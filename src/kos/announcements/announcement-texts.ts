import type { LocalDb } from '../../db/local-db'
import { businessProfile } from '../../store/business-profile'
import { type Announcement, isEmergency } from './announcement-records'

type Written = Pick<Announcement, 'level' | 'title' | 'body'>

const levelWords: Record<string, string> = { DARURAT: 'DARURAT', PENTING: 'PENTING' }

const ASKS_ON_LINK = 'Tekan "Saya aman" di tautan masing-masing.'
const ASKS_HERE = 'Balas pesan ini: sudah aman atau butuh bantuan?'

/** For the group of the house and for single chats. `onLinks`: tenants also find it on their pages. */
const announcementMessageText = (
  announcement: Written,
  { houseName, onLinks }: { houseName: string; onLinks: boolean },
) =>
  [
    `${levelWords[announcement.level] ?? 'Info'} ${houseName}: ${announcement.title}`,
    onLinks ? (announcement.body ?? '') : withoutLinkAnswers(announcement.body ?? ''),
    ...(isEmergency(announcement) ? [onLinks ? ASKS_ON_LINK : ASKS_HERE] : []),
  ].join('\n')

/** Nobody finds that button where no page tells of the announcement. */
export const withoutLinkAnswers = (text: string) =>
  text.replace(/[^.!?\n]*"Saya aman"[^.!?\n]*[.!?]?/g, '').trim()

export const announcementShareText = (db: LocalDb, announcement: Written, onLinks: boolean) =>
  announcementMessageText(announcement, { houseName: businessProfile(db).name, onLinks })
