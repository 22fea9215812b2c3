/*
 * Translates between a stored location and the text people type in its form. Opening the form
 * turns the row into strings, with the people who may be in charge and what may be done with the
 * location. Saving goes the other way: the point, radius and hours are parsed, then the result
 * goes to `saveLocation`. Text that can't be read is refused here with the field it belongs to,
 * before the database is touched.
 */
import { findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { currentLocationId, requireLocation } from '../../store/locations'
import { ownSystemRole, type StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { openingHoursToJson, parseOpeningHours, type WeekHours } from '../../values/opening-hours'
import { listStaffUsers } from '../staff/staff'
import { type LocationInput, saveLocation } from './save-location'

/** What the form shows and sends back, as people type it. */
export interface TypedLocation
  extends Omit<
    LocationInput,
    'latitude' | 'longitude' | 'pickupRadiusKm' | 'managerUserId' | 'openingHoursJson'
  > {
  /** "-6.914744, 107.609810" */
  point: string
  /**
   * Kilometres, with a decimal comma or point; empty for no radius.
   */
  pickupRadius: string
  /**
   * Empty when nobody is in charge.
   */
  managerUserId: string
  openingHours: WeekHours | null
}

/** What the form of a location starts from; without an id, that of a new one. */
export function locationForm(store: StoreService, id?: string) {
  store.requirePermission('branches.manage')
  const { db } = store
  // Only a missing id opens a blank form; an id that isn't found throws instead of looking like a
  // new location.
  const row = id === undefined ? undefined : requireLocation(db, id)
  const isOwner = ownSystemRole(db, store.session.userId) === 'OWNER'
  const isMain = row?.is_default === 1
  const active = row?.active === 1
  return {
    title: row ? `Ubah ${row.name}` : 'Tambah cabang',
    location: typedLocation(row),
    managers: managerChoices(store, row),
    isOwner,
    isMain,
    /** What may be done with the whole location. */
    state:
      row && !isMain
        ? {
            name: row.name,
            active,
            archived: Boolean(row.archived_at),
            canSwitch: !row.archived_at && row.id !== currentLocationId(db),
            canArchive: isOwner && !active,
          }
        : undefined,
  }
}

export type LocationForm = ReturnType<typeof locationForm>

/**
 * Without a row these are the defaults of a new location: a store, with pickup on because
 * undefined is not 0, and no prices of its own. A stored radius of 2500 m shows as "2.5".
 */
const typedLocation = (row: Row<'locations'> | undefined): TypedLocation => ({
  name: row?.name ?? '',
  type: row?.type ?? 'STORE',
  code: row?.code ?? '',
  managerUserId: row?.manager_user_id ?? '',
  address: row?.address ?? '',
  phone: row?.phone ?? '',
  pickupEnabled: row?.pickup_enabled !== 0,
  point: pointText(row),
  pickupRadius: row?.pickup_radius_m ? String(row.pickup_radius_m / 1000) : '',
  email: row?.email ?? '',
  receiptHeader: row?.receipt_header ?? '',
  receiptFooter: row?.receipt_footer ?? '',
  openingHours: parseOpeningHours(row?.opening_hours_json) ?? null,
  priceOverride: row?.price_override === 1,
})

/**
 * Needs both coordinates; with one missing the field is empty. -6914744 and 107609810 give
 * "-6.914744, 107.609810", which `parseLatLngText` reads back to the same values.
 */
function pointText(row: Row<'locations'> | undefined) {
  const { latitude_e6 = null, longitude_e6 = null } = row ?? {}
  if (latitude_e6 === null || longitude_e6 === null) return ''
  return [latitude_e6, longitude_e6].map((e6) => (e6 / 1_000_000).toFixed(6)).join(', ')
}

/** Who works at the location, and always the one who is in charge now. */
function managerChoices(store: StoreService, row: Row<'locations'> | undefined) {
  // Without the right to manage users the list holds at most the person now in charge.
  const staff = store.hasPermission('users.manage') ? listStaffUsers(store) : []
  const choices = staff
    .filter(
      ({ active, locationIds }) =>
        active && (!locationIds || (row !== undefined && locationIds.includes(row.id))),
    )
    .map(({ id, name, roleName }) => ({ value: id, label: `${name} · ${roleName ?? '-'}` }))
  // Keeps the current person selectable even when inactive or limited to other locations, so
  // opening the form doesn't lose the stored choice.
  const present = row?.manager_user_id
  if (!present || choices.some(({ value }) => value === present)) return choices
  const user = store.db.selectOne<{ name: string }>('SELECT name FROM users WHERE id = ?', [
    present,
  ])
  return [...choices, { value: present, label: user?.name ?? '-' }]
}

export function saveTypedLocation(store: StoreService, typed: TypedLocation, id?: string) {
  const input = readTypedLocation(typed)
  const stored = id && findRow(store.db, 'locations', id)?.opening_hours_json
  // The stored text is parsed and written again, so that both sides of the comparison have the
  // same format and only a real change of hours counts.
  const hours = stored && parseOpeningHours(stored)
  // Hours that nobody touched stay as another device wrote them.
  if (hours && openingHoursToJson(hours) === input.openingHoursJson) input.openingHoursJson = stored
  return saveLocation(store, input, id)
}

export function readTypedLocation(typed: TypedLocation): LocationInput {
  const { point, pickupRadius, managerUserId, openingHours, ...input } = typed
  // An empty point gives two nulls, which clears the position; undefined is left to mean
  // unreadable text.
  const position = point.trim() ? parseLatLngText(point) : { latitude: null, longitude: null }
  if (!position) {
    throw new AppError(
      'VALIDATION',
      'Titik lokasi: garis lintang, garis bujur (mis. -6.914744, 107.609810)',
    ).at('point')
  }
  // An empty field passes the number check because Number('') is 0, and the test on the text below
  // turns it into null. A typed "0" stays 0. "1,2,3" becomes "1.2,3" and is refused.
  const radius = pickupRadius.trim().replace(',', '.')
  if (!Number.isFinite(Number(radius))) {
    throw new AppError('VALIDATION', 'Jarak jemput dalam km, mis. 10').at('pickupRadius')
  }
  return {
    ...input,
    ...position,
    pickupRadiusKm: radius ? Number(radius) : null,
    managerUserId: managerUserId || null,
    openingHoursJson: openingHoursToJson(openingHours),
  }
}

/** Reads a point as map apps copy it, also with decimal commas. */
export function parseLatLngText(text: string) {
  // The decimals are tried first and given up if no second number follows: "-6,9;107,6" reads as
  // -6.9 and 107.6, but "-6,107" as -6 and 107.
  const parts =
    /^(-?\d{1,2}(?:[.,]\d+)?)\s*[,;\s]\s*(-?\d{1,3}(?:[.,]\d+)?)$/.exec(text.trim())?.slice(1) ?? []
  // Rounded to the six decimals that are stored. Without a match both values are NaN, which fails
  // the range check below and gives undefined.
  const [latitude = Number.NaN, longitude = Number.NaN] = parts.map(
    (part) => Math.round(Number(part.replace(',', '.')) * 1_000_000) / 1_000_000,
  )
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180
    ? { latitude, longitude }
    : undefined
}
