import { appClock } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import type { Row } from '../db/schema/tables'
import { pinProblem } from '../values/account-rules'
import { AppError } from '../values/app-error'
import { isObject, readJsonObject } from '../values/json'

const LOCK_MS = 30_000
const FREE_ATTEMPTS = 5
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

type PinHolder = Pick<Row<'users'>, 'username' | 'pin_hash' | 'active' | 'deleted_at'>

interface PinCheck<Person> {
  read: () => Person | undefined
  pin: string
  wrongPin: AppError
}

/**
 * The one way to check a PIN: wrong guesses count together wherever they are made, and the fifth
 * and every later one lock the name for half a minute.
 *
 * It is slow, so it comes before a transaction. What it gives finds the person again in there, and
 * refuses when sync brought them another PIN or deactivated them meanwhile.
 */
export async function checkPin<Person extends PinHolder>(
  db: LocalDb,
  { read, pin, wrongPin }: PinCheck<Person>,
): Promise<() => Person> {
  const checked = read()
  if (!checked || !(await isOwnPin(db, checked, pin))) throw wrongPin
  return () => {
    const person = read()
    if (person?.pin_hash !== checked.pin_hash || person.active !== 1 || person.deleted_at) {
      throw wrongPin
    }
    return person
  }
}

/** For somebody who stands by and types their user name, such as a supervisor who approves. */
export const checkPinByName = (db: LocalDb, username: string, pin: string, wrongPin: AppError) =>
  checkPin(db, { read: () => findByUsername(db, username), pin, wrongPin })

/** Makes a change in one transaction, once the person's PIN was found right. */
export async function changeAfterPin<Person extends PinHolder, Result>(
  db: LocalDb,
  check: PinCheck<Person>,
  change: (person: Person) => Result extends PromiseLike<unknown> ? never : Result,
) {
  const person = await checkPin(db, check)
  return db.transaction(() => change(person()))
}

const plainName = (username: string) => username.trim().toLowerCase()

/** Rows of other devices may hold capitals; the plain name goes first. */
const findByUsername = (db: LocalDb, username: string) =>
  db.selectOne<Row<'users'>>(
    'SELECT * FROM users WHERE lower(username) = ?1 ORDER BY username = ?1 DESC, id',
    [plainName(username)],
  )

/** A guess counts before it is checked: neither many at once nor a restart of the app gives more. */
async function isOwnPin(db: LocalDb, { username, pin_hash }: PinHolder, pin: string) {
  const name = plainName(username)
  countAttempt(db, name)
  const matches = await matchesPin(pin, pin_hash)
  if (matches) forgetAttempts(db, name)
  return matches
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
  if (lockedUntil > now) {
    // The clock was set back: that neither opens the lock nor holds it for days.
    if (lockedUntil > now + LOCK_MS) {
      writeAttempts(db, all.set(name, { failed, lockedUntil: now + LOCK_MS }))
    }
    throw new AppError('LOGIN_LOCKED', 'Terlalu banyak percobaan. Coba lagi dalam 30 detik.')
  }
  const isLocked = failed + 1 >= FREE_ATTEMPTS
  writeAttempts(
    db,
    all.set(name, { failed: failed + 1, lockedUntil: isLocked ? now + LOCK_MS : 0 }),
  )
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
  db.writeMeta(META_KEY, JSON.stringify(Object.fromEntries(all)))
