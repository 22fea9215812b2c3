import { appClock } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import type { Row } from '../db/schema/tables'
import { pinProblem } from '../values/account-rules'
import { AppError } from '../values/app-error'
import { isObject, readJsonObject } from '../values/json'

const LOCK_MS = 30_000
const FREE_ATTEMPTS = 5
const REMEMBERED_NAMES = 100
const META_KEY = 'pin_attempts'

export function requirePinFormat(pin: string) {
  const problem = pinProblem(pin)
  if (problem) throw new AppError('VALIDATION', problem)
}

const loadBcrypt = async () => (await import('hash-wasm/dist/bcrypt.umd.min.js')).default

/** Slow on purpose: run it before a transaction. */
export async function hashPin(pin: string) {
  const salt = crypto.getRandomValues(new Uint8Array(16))
  const { bcrypt } = await loadBcrypt()
  const hash = await bcrypt({ password: pin, salt, costFactor: 10 })
  return hash.replace(/^\$2[ay]\$/, '$2b$')
}

/**
 * The one way to check a PIN: wrong guesses count together wherever they are made, and the fifth
 * and every later one lock the name for half a minute. A guess counts before it is checked, so that
 * neither many at once nor a restart of the app gives more.
 */
export async function checkPin(db: LocalDb, username: string, pin: string, hash?: string | null) {
  const name = username.trim().toLowerCase()
  countAttempt(db, name)
  const matches = hash ? await matchesPin(pin, hash) : false
  if (matches) forgetAttempts(db, name)
  return matches
}

type PinHolder = Pick<Row<'users'>, 'username' | 'pin_hash'>

/**
 * Makes a change in one transaction, once the person's PIN was found right. The person is read
 * again there: sync may have changed them while the PIN was being checked.
 */
export async function changeAfterPin<Person extends PinHolder, Result>(
  db: LocalDb,
  { read, pin, wrongPin }: { read: () => Person | undefined; pin: string; wrongPin: AppError },
  change: (person: Person) => Result extends PromiseLike<unknown> ? never : Result,
) {
  const checked = read()
  if (!checked || !(await checkPin(db, checked.username, pin, checked.pin_hash))) throw wrongPin
  return db.transaction(() => {
    const person = read()
    if (person?.pin_hash !== checked.pin_hash) throw wrongPin
    return change(person)
  })
}

/** A hash that can't be read matches no PIN. */
async function matchesPin(password: string, hash: string) {
  const { bcryptVerify } = await loadBcrypt()
  return bcryptVerify({ password, hash }).catch(() => false)
}

interface Attempts {
  failed: number
  lockedUntil: number
}

function countAttempt(db: LocalDb, name: string) {
  const now = appClock().getTime()
  const all = readAttempts(db)
  const { failed, lockedUntil } = all.get(name) ?? { failed: 0, lockedUntil: 0 }
  // A phone whose clock was set back stays locked no longer than one that was not.
  if (lockedUntil > now && lockedUntil <= now + LOCK_MS) {
    throw new AppError('LOGIN_LOCKED', 'Terlalu banyak percobaan. Coba lagi dalam 30 detik.')
  }
  all.delete(name)
  all.set(name, {
    failed: failed + 1,
    lockedUntil: failed + 1 >= FREE_ATTEMPTS ? now + LOCK_MS : 0,
  })
  writeAttempts(db, all)
}

function forgetAttempts(db: LocalDb, name: string) {
  const all = readAttempts(db)
  all.delete(name)
  writeAttempts(db, all)
}

const readAttempts = (db: LocalDb) =>
  new Map(
    Object.entries(readJsonObject(db.readMeta(META_KEY), META_KEY)).filter(
      (entry): entry is [string, Attempts & Record<string, unknown>] => isObject(entry[1]),
    ),
  ) as Map<string, Attempts>

const writeAttempts = (db: LocalDb, all: Map<string, Attempts>) =>
  db.writeMeta(META_KEY, JSON.stringify(Object.fromEntries([...all].slice(-REMEMBERED_NAMES))))
