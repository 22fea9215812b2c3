/*
 * Decides who may sign in on this phone and signs a person in by PIN. Both the list and the
 * sign-in look at the location the phone works at: the list leaves out people who don't reach it,
 * and signIn asks locationBarFor again. A session that loads is handed to the app first, and the
 * customer job then runs on its own in the background.
 */
import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { findRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { AppContext } from '../../store/app-context'
import { writeAudit } from '../../store/audit'
import { currentLocationId, currentLocationSummary } from '../../store/locations'
import { answerTaps } from '../../store/periodic-work'
import { changeAfterPin } from '../../store/pin'
import { loadSession, locationScopeOf, userLocationScope } from '../../store/session'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { withinReach } from '../staff/staff-grants'

export interface LoginUser {
  id: string
  name: string
  username: string
}

/** Who may sign in where this phone works. */
export function listLoginUsers(db: LocalDb): LoginUser[] {
  // Without a current location nobody is filtered out. The LEFT JOIN below keeps people whose role
  // can't be found, with a null system_role.
  const here = currentLocationId(db)
  return db
    .select<Row<'users'> & { system_role: string | null }>(
      `SELECT u.*, r.system_role FROM users u LEFT JOIN roles r ON r.id = u.role_id
       WHERE u.active = 1 AND u.deleted_at IS NULL ORDER BY u.name COLLATE NOCASE, u.id`,
    )
    .filter((user) => here === undefined || withinReach(locationScopeOf(user), [here]))
    .map(({ id, name, username }) => ({ id, name, username }))
}

/** The refusal for a person who works at other locations only. */
export function locationBarFor(db: LocalDb, userId: string): AppError | undefined {
  // A missing scope makes `here` falsy as well, so it bars nobody, and neither does a phone
  // without a current location. An empty list is truthy and bars the person from whatever location
  // is current.
  const allowed = userLocationScope(db, userId)
  const here = allowed && currentLocationSummary(db)
  if (!here || allowed.includes(here.id)) return undefined
  return new AppError(
    'LOCATION_NOT_ALLOWED',
    `Anda tidak ditugaskan di cabang "${here.name}". Hubungi pemilik untuk mengatur cabang penempatan.`,
  )
}

export async function signIn(app: AppContext, userId: string, pin: string) {
  const { db } = app
  const wrongPin = new AppError('LOGIN_FAILED', 'Username atau PIN salah')
  const check = { read: () => findRow(db, 'users', userId), pin, wrongPin }
  const session = await changeAfterPin(db, check, () => {
    // Thrown ahead of the update and the audit entry, so a barred person gets neither a new
    // last_login_at nor a LOGIN entry.
    const bar = locationBarFor(db, userId)
    if (bar) throw bar
    updateRow(db, 'users', { last_login_at: nowIso() }, 'id = ?', [userId])
    // Nobody is signed in yet, so the entry gets a session made of the user id alone.
    writeAudit({ db, session: { userId } }, 'LOGIN', 'users', userId)
    return loadSession(db, userId)
  })
  app.setUser(session)
  // Not awaited, so runCustomerJob has to catch its own errors, those of the import included.
  void runCustomerJob(app, app.store())
}

/** Nobody who signs in waits for it. */
async function runCustomerJob({ errorLog }: AppContext, store: StoreService) {
  try {
    await answerTaps()
    const job = await import('../../backoffice/loyalty/daily-customer-job')
    job.runDailyCustomerJobIfDue(store)
  } catch (error) {
    errorLog.record(error, 'loyalty')
  }
}
