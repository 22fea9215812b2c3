/*
 * Checks a typed location and stores it as a new row or as a change to an existing one; a shorter
 * path saves opening hours alone. The input is first trimmed, range-checked and turned into column
 * values without touching the database. Rules that depend on stored rows, such as a free code or
 * an eligible manager, run inside the transaction, together with the write and its audit entry.
 * Errors can carry a field name, so that a form can place them.
 */
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { markPublicProfileDue } from '../../directory/push/push-state'
import { writeAudit } from '../../store/audit'
import { requireLocation } from '../../store/locations'
import { userLocationScope } from '../../store/session'
import { ownSystemRole, type StoreService } from '../../store/store-service'
import { plainPhone } from '../../values/account-rules'
import { AppError, notFound } from '../../values/app-error'
import {
  isValidOpeningHoursText,
  openingHoursToJson,
  type WeekHours,
} from '../../values/opening-hours'

export interface LocationInput {
  name: string
  /** STORE or WAREHOUSE */
  type: string
  /**
   * Two to four letters or digits, stored in upper case.
   */
  code: string
  address: string
  phone: string
  /** Degrees */
  latitude: number | null
  /**
   * Given together with the latitude, or null together with it.
   */
  longitude: number | null
  pickupEnabled: boolean
  /** null: no limit. */
  pickupRadiusKm: number | null
  /**
   * An empty string is stored as null.
   */
  managerUserId: string | null
  email: string
  receiptHeader: string
  receiptFooter: string
  /** null: the hours of the store. */
  openingHoursJson: string | null
  /** Only the owner decides on it. */
  priceOverride?: boolean | undefined
}

/** Adds a location, or changes the one with that id; gives its id. */
export function saveLocation(store: StoreService, input: LocationInput, id?: string): string {
  store.requirePermission('branches.manage')
  const { db } = store
  const columns = checkLocation(input)
  const { name, type, code, address, phone } = columns
  // The audit entry keeps the whole input, with the five cleaned values laid over what was typed.
  const after = { ...input, name, type, code, address, phone }
  return db.transaction(() => {
    const stored = id === undefined ? undefined : requireLocation(db, id)
    // A new row has its id from the start, because the code and manager checks below need one.
    const row = stored ?? newRow()
    if (stored?.is_default === 1 && stored.type !== type) {
      throw new AppError('INVALID', 'Jenis cabang utama tidak bisa diubah')
    }
    const { priceOverride } = input
    // Sending the present value back needs no owner; a change does. A new location counts as false
    // so far, so false passes for anyone with the permission and true needs the owner.
    if (
      priceOverride !== undefined &&
      priceOverride !== (stored?.price_override === 1) &&
      ownSystemRole(db, store.session.userId) !== 'OWNER'
    ) {
      throw new AppError('FORBIDDEN', 'Hanya Pemilik yang bisa mengizinkan harga khusus outlet')
    }
    requireFreeCode(db, code, row.id)
    if (input.managerUserId) requireManager(db, input.managerUserId, row.id)
    if (!stored) {
      insertRow(db, 'locations', { ...row, ...columns })
      writeAudit(store, 'CREATE', 'locations', row.id, after)
    } else if (changeRow(db, 'locations', stored, columns)) {
      // Taken from the row as it was, and limited to these five columns. When changeRow reports no
      // change, this branch is skipped and no entry is written.
      const { name, type, code, address, phone } = stored
      const before = { name, type, code, address, phone }
      writeAudit(store, 'UPDATE', 'locations', row.id, after, { before })
    }
    return row.id
  })
}

/** Only the hours, for a house whose owner never sees the form of a branch. */
export function saveOpeningHours(store: StoreService, id: string, week: WeekHours) {
  store.requirePermission('branches.manage')
  const { db } = store
  const openingHoursJson = openingHoursToJson(week)
  // Empty hours are refused here, while saveLocation accepts null and so falls back on the hours
  // of the store.
  if (!openingHoursJson || !isValidOpeningHoursText(openingHoursJson)) {
    throw new AppError('VALIDATION', 'Jam buka tidak valid')
  }
  db.transaction(() => {
    const stored = requireLocation(db, id)
    // Unchanged hours end here, without an audit entry and without marking the public profile as
    // due.
    if (!changeRow(db, 'locations', stored, { opening_hours_json: openingHoursJson })) return
    const before = { openingHoursJson: stored.opening_hours_json }
    writeAudit(store, 'UPDATE', 'locations', id, { openingHoursJson }, { before })
    markPublicProfileDue(db)
  })
}

/** The columns that follow from what was typed. */
function checkLocation(input: LocationInput) {
  // The first failing check throws, so several mistakes in one form are reported one at a time.
  const refuse = (message: string, field?: string, code = 'VALIDATION'): never => {
    throw new AppError(code, message).at(field)
  }
  const { type, latitude, longitude, pickupRadiusKm: radius, openingHoursJson } = input
  const name = input.name.trim()
  // Turns ' cmh ' into 'CMH' before the pattern and the search for a duplicate see it.
  const code = input.code.trim().toUpperCase()
  if (name.length < 2) refuse('Nama lokasi minimal 2 karakter', 'name')
  if (name.length > 100) refuse('Nama maksimal 100 karakter', 'name')
  if (type !== 'STORE' && type !== 'WAREHOUSE') refuse('Jenis lokasi tidak dikenal')
  if (!/^[A-Z0-9]{2,4}$/.test(code)) refuse('Kode cabang 2–4 huruf/angka', 'code')
  const address = optionalTrimmedText(input.address, 300, 'address')
  const phone = optionalTrimmedText(plainPhone(input.phone), 40, 'phone')
  // The negated comparison also refuses NaN, which a plain "greater than 90" would let through.
  if (latitude !== null && !(Math.abs(latitude) <= 90)) refuse('Garis lintang -90 s/d 90', 'point')
  if (longitude !== null && !(Math.abs(longitude) <= 180))
    refuse('Garis bujur -180 s/d 180', 'point')
  // A radius of 0 doesn't mean no limit, only null does; the smallest one is 0.1 km.
  if (radius !== null && !(radius >= 0.1 && radius <= 500))
    refuse('Jarak jemput 0,1–500 km', 'pickupRadius')
  if ((latitude === null) !== (longitude === null)) {
    refuse('Isi garis lintang dan garis bujur cabang, atau kosongkan keduanya', 'point', 'INVALID')
  }
  const email = input.email.trim()
  // An empty email passes. Otherwise the pattern wants exactly one @, no spaces, and a dot inside
  // the part after the @.
  if (email && (email.length > 120 || !/^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(email))) {
    refuse('Email tidak valid', 'email')
  }
  const receipt_header = optionalTrimmedText(input.receiptHeader, 300, 'receiptHeader')
  const receipt_footer = optionalTrimmedText(input.receiptFooter, 300, 'receiptFooter')
  if (openingHoursJson && !isValidOpeningHoursText(openingHoursJson)) {
    refuse('Jam buka tidak valid')
  }
  // Degrees and kilometres become whole numbers here: -6.914744 is stored as -6914744 in
  // latitude_e6, and 2.5 km as 2500 in pickup_radius_m.
  return {
    name,
    type,
    code,
    address,
    phone,
    latitude_e6: millionths(latitude),
    longitude_e6: millionths(longitude),
    pickup_enabled: input.pickupEnabled,
    pickup_radius_m: radius === null ? null : Math.round(radius * 1000),
    manager_user_id: input.managerUserId || null,
    price_override: input.priceOverride,
    opening_hours_json: openingHoursJson || null,
    email: email || null,
    receipt_header,
    receipt_footer,
  }
}

/**
 * Rounding drops the floating-point remainder of the multiplication. Null stays null, so a missing
 * point isn't confused with 0 degrees.
 */
const millionths = (degrees: number | null) =>
  degrees === null ? null : Math.round(degrees * 1_000_000)

/** Nothing for an empty field. */
export function optionalTrimmedText(typed: string, limit: number, field: string): string | null {
  // The limit applies after trimming, so outer spaces don't count, and a field of nothing but
  // spaces gives null.
  const text = typed.trim()
  if (text.length > limit) throw new AppError('VALIDATION', `Maksimal ${limit} karakter`).at(field)
  return text || null
}

/**
 * Expects the code in upper case, as checkLocation gives it, because upper() is applied to the
 * stored side alone. The location's own id is left out so that it can keep its code. Archived
 * locations still hold theirs, since the query skips deleted rows but not archived ones.
 */
function requireFreeCode(db: LocalDb, code: string, id: string) {
  const holder = db.selectOne<{ name: string }>(
    'SELECT name FROM locations WHERE upper(code) = ? AND deleted_at IS NULL AND id <> ? LIMIT 1',
    [code, id],
  )
  if (holder) {
    throw new AppError('CODE_TAKEN', `Kode ${code} sudah dipakai lokasi "${holder.name}"`).at(
      'code',
    )
  }
}

function requireManager(db: LocalDb, userId: string, locationId: string) {
  const user = db.selectOne<Pick<Row<'users'>, 'active'>>(
    'SELECT active FROM users WHERE id = ? AND deleted_at IS NULL',
    [userId],
  )
  if (!user) throw notFound('Pengguna')
  if (user.active !== 1) {
    throw new AppError('INVALID', 'Penanggung jawab harus pengguna yang aktif')
  }
  const scope = userLocationScope(db, userId)
  // Without a scope there is nothing to compare and the user passes. The id of a new location has
  // only just been made, so a user limited to a list of locations is refused there.
  if (scope && !scope.includes(locationId)) {
    throw new AppError('INVALID', 'Penanggung jawab harus punya akses ke outlet ini')
  }
}
