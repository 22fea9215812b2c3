import type { LocalDb } from '../../db/local-db'
import { businessProfile } from '../../store/business-profile'
import { type Announcement, isEmergency } from './announcement-records'

type Written = Pick<Announcement, 'level' | 'title' | 'body'>

const levelWords: Record<string, string> = { DARURAT: 'DARURAT', PENTING: 'PENTING' }

/** For the group of the house and for single chats. */
export const announcementMessageText = (announcement: Written, houseName: string) =>
  [
    `${levelWords[announcement.level] ?? 'Info'} ${houseName}: ${announcement.title}`,
    announcement.body ?? '',
    ...(isEmergency(announcement) ? ['Tekan "Saya aman" di tautan masing-masing.'] : []),
  ].join('\n')

export const announcementShareText = (db: LocalDb, announcement: Written) =>
  announcementMessageText(announcement, businessProfile(db).name)
