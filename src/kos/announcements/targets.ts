/*
 * Turns the stored JSON of an announcement's receivers into a tagged union, matches rooms against
 * it, refuses one that is for nobody, and names one building for it. Reading is lenient and
 * checking is strict: what readTarget can't make sense of becomes a target with empty parts, which
 * matches no room and which checkTarget turns down.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { AppError } from '../../values/app-error'
import { isText, readJsonObject } from '../../values/json'
import { unitFloor } from '../rooms/rooms'

/** Whom an announcement is for, as its row and the tenants' pages have it. */
export type AnnouncementTarget =
  | { kind: 'ALL' }
  | { kind: 'BUILDING'; locationIds: string[] }
  | { kind: 'FLOOR'; locationId: string; floors: number[] }
  | { kind: 'UNITS'; unitIds: string[] }

export const everybody: AnnouncementTarget = { kind: 'ALL' }

/** Other devices may leave out the kind for everybody, or a list for nobody. */
export function readTarget(json: string | null): AnnouncementTarget {
  // The default covers only an absent kind. A kind of null or an unknown word falls through to the
  // last return.
  const { kind = 'ALL', ...rest } = readJsonObject(json, 'kos_announcements.target_json')
  const list = (value: unknown) => (Array.isArray(value) ? value : [])
  if (kind === 'ALL') return everybody
  if (kind === 'BUILDING') return { kind, locationIds: list(rest.locationIds) }
  if (kind === 'FLOOR') {
    const locationId = isText(rest.locationId) ? rest.locationId : ''
    return { kind, locationId, floors: list(rest.floors) }
  }
  // An unknown kind must reach nobody: taken for ALL, a message meant for a few would go to the
  // whole house.
  return { kind: 'UNITS', unitIds: kind === 'UNITS' ? list(rest.unitIds) : [] }
}

interface Place {
  unitId: string
  locationId: string | null
  floor: number | null
}

export function isInTarget(target: AnnouncementTarget, { unitId, locationId, floor }: Place) {
  switch (target.kind) {
    case 'ALL':
      return true
    case 'BUILDING':
      return locationId !== null && target.locationIds.includes(locationId)
    case 'FLOOR':
      // The list holds numbers while a room's floor may be null, so it goes through unitFloor
      // first.
      return target.locationId === locationId && target.floors.includes(unitFloor({ floor }))
    case 'UNITS':
      return target.unitIds.includes(unitId)
  }
}

/** An announcement that is for nobody would look sent. */
export function checkTarget(target: AnnouncementTarget) {
  const refuse = (text: string) => {
    throw new AppError('INVALID', text)
  }
  if (!moduleCatalog.kos.announcementTargets.some(({ code }) => code === target.kind)) {
    refuse('Pilih penerima')
  }
  if (target.kind === 'UNITS' && !target.unitIds?.length) refuse('Pilih minimal satu kamar')
  if (target.kind === 'FLOOR' && !target.floors?.length) refuse('Pilih minimal satu lantai')
  if (target.kind === 'FLOOR' && !target.locationId) refuse('Pilih gedung')
  // A list such as [''] has a length but names no building, hence some(Boolean).
  if (target.kind === 'BUILDING' && !target.locationIds?.some(Boolean)) refuse('Pilih gedung')
}

/** null: of every building. */
export function locationOfTarget(db: LocalDb, target: AnnouncementTarget): string | null {
  switch (target.kind) {
    case 'ALL':
      return null
    case 'BUILDING':
      // The first building stands for the list: ['a', 'b'] gives 'a'.
      return target.locationIds[0] ?? null
    case 'FLOOR':
      return target.locationId
    case 'UNITS':
      return (
        db.selectOne<{ location_id: string | null }>(
          'SELECT location_id FROM kos_units WHERE id = ?',
          [target.unitIds[0] ?? null],
        )?.location_id ?? null
      )
  }
}
