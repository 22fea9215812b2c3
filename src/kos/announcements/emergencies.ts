/*
 * Turns the emergency templates of the catalog into finished texts, and picks from the running
 * announcements what a home shows: the emergencies, and a count of rooms that have not opened the
 * more serious ones. Each call reads the database afresh, and nothing is written.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { fillEmergencyTemplate } from '../settings/emergency-info'
import { activeAnnouncements, isEmergency } from './announcement-records'
import { answersOfRoom, answersTo } from './answers'
import { inhabitedRooms, roomsOfTarget } from './audience'
import { readTarget } from './targets'

const { announcementTemplates, emergencyDisclaimer } = moduleCatalog.kos

export type EmergencyTemplate = ReturnType<typeof emergencyTemplates>[number]

/** As they would be sent now. */
export const emergencyTemplates = ({ db }: StoreService) =>
  announcementTemplates.filter(isEmergency).map(({ code }) => {
    // Filled for showing; raiseEmergency fills the template again from its code when it is sent.
    const { title, body } = fillEmergencyTemplate(db, code)
    return { code, title, text: `${body}\n\n${emergencyDisclaimer}` }
  })

/** Those that stand now, for the top of a home. */
export const activeEmergencies = ({ db }: StoreService) =>
  activeAnnouncements(db)
    .filter(isEmergency)
    .map(({ id, title }) => ({ id, title: `DARURAT: ${title}` }))

/** What the home says of tenants who have not seen what matters. */
export function announcementAlerts({ db }: StoreService) {
  // Without sync nobody could have seen them.
  if (!loadSyncSettings(db).enabled) return []
  // Every level but INFO counts as important here.
  const announcements = activeAnnouncements(db).filter(({ level }) => level !== 'INFO')
  // Spares the queries for rooms and answers when nothing important is running.
  if (announcements.length === 0) return []
  const rooms = inhabitedRooms(db)
  const answers = answersTo(
    db,
    announcements.map(({ id }) => id),
  )
  // Targets are matched against the rooms lived in today, so a room that has become empty drops
  // out. The lookup by id relies on answersTo holding an entry for each id it was given, even one
  // without answers.
  const unopened = announcements.flatMap(({ id, level, target_json }) =>
    roomsOfTarget(rooms, readTarget(target_json)).filter(
      (room) => answersOfRoom(level, room, answers.get(id)!).state === 'NONE',
    ),
  ).length
  return unopened > 0
    ? [
        {
          kind: 'UNOPENED',
          text: `${unopened} kamar belum membuka pengumuman penting`,
          urgent: true,
        },
      ]
    : []
}
