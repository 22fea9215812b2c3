/*
 * Closes, reopens, archives and restores a location, with an audit entry beside each change.
 * Closing and reopening run in one synchronous transaction; archiving and restoring also need the
 * owner's PIN, so their row is read and judged in a callback that runs after the PIN check. The
 * stages build on each other: a location must be inactive before it can be archived, and an
 * archived one must be restored before it can be activated.
 */
import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { openShifts } from '../../pos/cash/open-shifts'
import { writeAudit } from '../../store/audit'
import { requireLocation, resolveCurrentLocationId } from '../../store/locations'
import { changeAfterPin } from '../../store/pin'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'

/** Goods left behind ask for a second call with `force`. */
export function setLocationActive(store: StoreService, id: string, active: boolean, force = false) {
  store.requirePermission('branches.manage')
  const { db } = store
  // Checks, row change and audit entry share one transaction, so a throw at any step leaves no
  // half-made change.
  db.transaction(() => {
    const location = requireLocation(db, id)
    const { name } = location
    // Asking for the present state does nothing: no checks, no row change, no audit entry.
    if ((location.active === 1) === active) return
    if (active && location.archived_at) {
      throw new AppError('INVALID', `Outlet "${name}" diarsipkan. Pulihkan dari arsip dulu.`)
    }
    // These obstacles come before the question about goods, and force doesn't get past them.
    if (!active) requireUnused(db, location)
    // Reopening leaves this at 0, so neither the question nor the note applies to it.
    const goods = active ? 0 : countGoods(db, id)
    if (goods > 0 && !force) {
      throw new AppError(
        'CONFIRM_REQUIRED',
        `Lokasi "${name}" masih memiliki stok ${goods} barang. Transfer stok dulu, atau konfirmasi untuk tetap menonaktifkan.`,
      )
    }
    changeRow(db, 'locations', location, { active })
    const action = active ? 'ACTIVATE' : 'DEACTIVATE'
    // The early return above guarantees that the stored state was the opposite.
    const before = { active: !active }
    const note = goods > 0 ? 'Dinonaktifkan dengan stok tersisa' : null
    writeAudit(store, action, 'locations', id, { active }, { before, note })
  })
}

/**
 * Stops at the first obstacle, because refuse throws. The order decides which message is seen when
 * several apply, such as a default location where this device also works.
 */
function requireUnused(db: LocalDb, { id, is_default }: Row<'locations'>) {
  const refuse = (message: string) => {
    throw new AppError('INVALID', message)
  }
  if (id === resolveCurrentLocationId(db)) {
    refuse('Lokasi kerja perangkat ini tidak bisa dinonaktifkan. Pindahkan lokasi perangkat dulu.')
  }
  if (is_default === 1) refuse('Lokasi default tidak bisa dinonaktifkan')
  if (openShifts(db).some(({ location_id }) => location_id === id)) {
    refuse('Masih ada shift terbuka di lokasi ini')
  }
  const transfers = countOpenTransfers(db, id)
  if (transfers > 0) {
    refuse(
      `Masih ada ${transfers} transfer stok (draf/dikirim) untuk lokasi ini. Selesaikan atau batalkan dulu.`,
    )
  }
}

/** Not every edition's file holds stock transfers. */
function countOpenTransfers(db: LocalDb, locationId: string) {
  // Looking in sqlite_master first avoids the error that counting in an absent table would raise.
  const held = db.selectOne(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name = 'stock_transfers'",
  )
  if (!held) return 0
  // A location counts at either end of a transfer, so its id is passed twice. The parentheses keep
  // the OR from escaping the status condition.
  return count(
    db,
    `stock_transfers WHERE status IN ('DRAFT', 'SENT') AND (from_location_id = ? OR to_location_id = ?)`,
    [locationId, locationId],
  )
}

/**
 * Counts rows, not quantities: levels of 1000, -500 and 0 give 2.
 */
const countGoods = (db: LocalDb, locationId: string) =>
  count(db, 'stock_levels WHERE location_id = ? AND on_hand_milli <> 0', [locationId])

/**
 * The rows text goes into the SQL as it stands, so callers pass fixed text and send values through
 * parameters.
 */
const count = (db: LocalDb, rows: string, parameters: string[]) =>
  db.selectOne<{ n: number }>(`SELECT COUNT(*) AS n FROM ${rows}`, parameters)?.n ?? 0

/** Closes an location for good; everything that happened there stays. */
export async function archiveLocation(
  store: StoreService,
  id: string,
  typedName: string,
  pin: string,
) {
  store.requirePermission('branches.manage')
  // Comes before the PIN check, so a forgotten name doesn't use up an attempt.
  if (!typedName) throw new AppError('VALIDATION', 'Ketik nama outlet').at('typedName')
  await requireOwnerPin(store, pin, () => {
    // Read after the PIN check, so a reopening or a rename made in the meantime is seen.
    const location = requireLocation(store.db, id)
    // Keeps the first archiving time. The typed name isn't compared in this case.
    if (location.archived_at) return
    const plain = (name: string) => name.trim().toLowerCase()
    // A condition that isn't met yields false, so this ends up as the first message that applies,
    // or false.
    const problem =
      (location.is_default === 1 && 'Cabang utama tidak bisa diarsipkan') ||
      (location.active === 1 && 'Nonaktifkan outlet dulu sebelum diarsipkan')
    if (problem) throw new AppError('INVALID', problem)
    if (plain(typedName) !== plain(location.name)) {
      throw new AppError('INVALID', 'Nama outlet yang diketik tidak sama').at('typedName')
    }
    setArchivedAt(store, location, nowIso())
  })
}

/** The location comes back inactive. */
export async function restoreLocation(store: StoreService, id: string, pin: string) {
  store.requirePermission('branches.manage')
  await requireOwnerPin(store, pin, () => {
    const location = requireLocation(store.db, id)
    // A location that isn't archived is left alone, without an audit entry.
    if (location.archived_at) setArchivedAt(store, location, null)
  })
}

/**
 * A time archives and null restores. The active column isn't touched, which is why a restored
 * location is still closed.
 */
function setArchivedAt(store: StoreService, location: Row<'locations'>, archivedAt: string | null) {
  changeRow(store.db, 'locations', location, { archived_at: archivedAt })
  const action = archivedAt ? 'ARCHIVE' : 'RESTORE'
  const before = { archivedAt: location.archived_at }
  writeAudit(store, action, 'locations', location.id, { archivedAt }, { before })
}

/** Only the signed-in owner's own PIN counts. */
async function requireOwnerPin(store: StoreService, pin: string, change: () => void) {
  // An empty PIN is refused here and never reaches changeAfterPin.
  if (!pin) throw new AppError('VALIDATION', 'Isi PIN Pemilik').at('pin')
  const wrongPin = new AppError('PIN_INVALID', 'PIN Pemilik salah').at('pin')
  await changeAfterPin(store.db, { read: () => requireOwner(store), pin, wrongPin }, change)
}

/**
 * Looks up the session's own user together with the OWNER role, so the owner's PIN typed in
 * someone else's session doesn't help.
 */
function requireOwner({ db, session }: StoreService) {
  const user = db.selectOne<Row<'users'>>(
    `SELECT u.* FROM users u JOIN roles r ON r.id = u.role_id
     WHERE u.id = ? AND r.system_role = 'OWNER'`,
    [session.userId],
  )
  if (!user) throw new AppError('FORBIDDEN', 'Hanya Pemilik yang bisa mengarsipkan outlet')
  return user
}
