/*
 * Posts announcements and closes them. raiseEmergency only fills a template and picks a target,
 * then hands over to postAnnouncement, so the checks of permission, level, target and title hold
 * for both ways. Each change to a row and its audit entry are made in one transaction.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { appClock, isoUtc, nowIso } from '../../db/clock'
import { newId } from '../../db/ids'
import { changeRow, findRow, insertRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { cleanPublicText } from '../../values/texts'
import { fillEmergencyTemplate } from '../settings/emergency-info'
import { hoursLater, hoursOfLevel, loadAnnouncement } from './announcement-records'
import { type AnnouncementTarget, checkTarget, everybody, locationOfTarget } from './targets'

export interface NewAnnouncement {
  /** Made by the page, so that a second tap finds what the first one sent. */
  id?: string
  /**
   * A code from the announcementLevels of the catalog; any other is refused.
   */
  level: string
  title: string
  body: string
  /** The template from which the text came. */
  template?: string | null
  /** In place of the hours of its level. */
  endsAt?: string
  /**
   * Left out, it means everybody.
   */
  target?: AnnouncementTarget
}

/** Gives the id of the announcement. */
export function postAnnouncement(store: StoreService, announcement: NewAnnouncement): string {
  store.requirePermission('services.operate')
  const { id = newId(), level, template = null, endsAt, target = everybody } = announcement
  const { db } = store
  if (!moduleCatalog.kos.announcementLevels.some(({ code }) => code === level)) {
    throw new AppError('INVALID', 'Pilih tingkat pengumuman')
  }
  checkTarget(target)
  // Measured after cleaning, because the cleaned title is the one stored; it needs at least 3
  // characters. The error is tied to the title field.
  const title = cleanPublicText(announcement.title, 80)
  if (!title || title.length < 3) throw new AppError('INVALID', 'Judul wajib diisi').at('title')
  // One reading of the clock serves created_at, updated_at and the start of the running time.
  const now = appClock()
  const at = isoUtc(now)
  db.transaction(() => {
    // An id already present ends the work without a second row or audit entry, and the caller
    // still gets that id. What was sent first stays, even if the text differs this time.
    if (findRow(db, 'kos_announcements', id)) return
    insertRow(db, 'kos_announcements', {
      id,
      location_id: locationOfTarget(db, target),
      level,
      target_json: JSON.stringify(target),
      title,
      body: cleanPublicText(announcement.body, 600),
      template,
      ends_at: endsAt ?? hoursLater(now, hoursOfLevel(level)),
      author_user_id: store.session.userId,
      created_at: at,
      updated_at: at,
    })
    writeAudit(store, 'KOS_ANNOUNCE', 'kos_announcements', id, { level, title, target })
  })
  return id
}

/** From a template; without a building it goes to everybody. */
export function raiseEmergency(
  store: StoreService,
  { id, template, locationId }: { id: string; template: string; locationId?: string | null },
): string {
  const { title, body } = fillEmergencyTemplate(store.db, template)
  // For locationId 'b1' the target is BUILDING with ['b1']; null or undefined gives everybody.
  const target = locationId ? { kind: 'BUILDING' as const, locationIds: [locationId] } : everybody
  return postAnnouncement(store, { id, level: 'DARURAT', title, body, template, target })
}

/**
 * The row stays and only gets closed_at. It is loaded inside the transaction that changes it.
 */
export function closeAnnouncement(store: StoreService, id: string) {
  store.requirePermission('services.operate')
  const { db } = store
  db.transaction(() => {
    changeRow(db, 'kos_announcements', loadAnnouncement(db, id), { closed_at: nowIso() })
    writeAudit(store, 'KOS_ANNOUNCE_CLOSE', 'kos_announcements', id)
  })
}
