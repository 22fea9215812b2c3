/*
 * Supplies the choices for writing an announcement and turns what was typed into a call that posts
 * it. The choices are read from the catalog and the local database when the form is built. On
 * sending, the loose fields are narrowed to one target, and the duration becomes an end time.
 */
import { asOptions, moduleCatalog } from '../../catalog/module-catalog'
import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { compareFloorThenCode, unitFloor } from '../rooms/rooms'
import { fillEmergencyTemplate } from '../settings/emergency-info'
import { listActiveLocations } from '../settings/kos-settings'
import { hoursLater, hoursOfLevel } from './announcement-records'
import { postAnnouncement } from './post-announcement'
import { type AnnouncementTarget, everybody } from './targets'

const { announcementLevels, announcementTargets, announcementTemplates, emergencyDisclaimer } =
  moduleCatalog.kos

/** As chosen and typed. */
export interface AnnouncementInput {
  /**
   * A code from the catalog; it also decides the duration when no hours are given.
   */
  level: string
  template: string | null
  targetKind: string
  /** null: the house has no building yet. */
  locationId: string | null
  floors: number[]
  unitIds: string[]
  title: string
  body: string
  /** null: as long as its level stands. */
  hours: number | null
}

export type AnnouncementForm = ReturnType<typeof announcementForm>

export function announcementForm(store: StoreService) {
  const { db } = store
  // Used twice below: as the list to choose from, and to offer the building target only when there
  // is more than one.
  const buildings = listActiveLocations(db)
  return {
    canPost: store.hasPermission('services.operate'),
    levels: announcementLevels.map(({ code, label }) => ({
      value: code,
      label,
      hours: hoursOfLevel(code),
    })),
    templates: announcementTemplates.map(({ code }) => ({
      code,
      ...fillEmergencyTemplate(db, code),
    })),
    targets: asOptions(announcementTargets).filter(
      ({ value }) => value !== 'BUILDING' || buildings.length > 1,
    ),
    buildings: buildings.map(({ id, name }) => ({ value: id, label: name })),
    rooms: roomChoices(db),
    disclaimer: emergencyDisclaimer,
  }
}

/** Nobody can live in a room that is out of use. */
const roomChoices = (db: LocalDb) =>
  db
    .select<Pick<Row<'kos_units'>, 'id' | 'code' | 'floor' | 'location_id'>>(
      `SELECT id, code, floor, location_id FROM kos_units
       WHERE deleted_at IS NULL AND status <> 'NONAKTIF'`,
    )
    .sort(compareFloorThenCode)
    .map((unit) => ({
      id: unit.id,
      code: unit.code,
      floor: unitFloor(unit),
      locationId: unit.location_id,
    }))

/**
 * The id comes from the caller, not from here. The end is counted from the moment of sending, not
 * from when the form was opened.
 */
export const sendAnnouncement = (store: StoreService, typed: AnnouncementInput, id: string) =>
  postAnnouncement(store, {
    id,
    level: typed.level,
    title: typed.title,
    body: typed.body,
    template: typed.template,
    target: targetOf(typed),
    endsAt: hoursLater(appClock(), typed.hours ?? hoursOfLevel(typed.level)),
  })

/**
 * Fields of the kinds not chosen are ignored, so rooms ticked earlier do not matter once a floor
 * target is picked. A kind that is none of the three addresses everybody.
 */
function targetOf(typed: AnnouncementInput): AnnouncementTarget {
  const { targetKind, locationId, floors, unitIds } = typed
  if (targetKind === 'BUILDING') {
    return { kind: 'BUILDING', locationIds: locationId ? [locationId] : [] }
  }
  if (targetKind === 'FLOOR') {
    // Sorts a copy, leaving the form's own array alone. The comparison is numeric because the
    // default one compares as text and would put 10 before 2.
    const ascending = [...floors].sort((a, b) => a - b)
    return { kind: 'FLOOR', locationId: locationId ?? '', floors: ascending }
  }
  return targetKind === 'UNITS' ? { kind: 'UNITS', unitIds } : everybody
}
