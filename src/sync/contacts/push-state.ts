import type { LocalDb } from '../../db/local-db'
import { isObject, readJsonObject } from '../../values/json'

const KEY = 'contacts_push'

/** The last row that was dealt with, in the order of their last change. */
export interface ContactsCursor {
  at: string
  id: string
}

/** How far the people of the store have reached the owner's account. */
export interface ContactsPushState {
  customers: ContactsCursor | null
  staff: ContactsCursor | null
  lastRunAt: string | null
  lastOkAt: string | null
  /** The code of what ended the last run; null: nothing did. */
  lastError: string | null
  /** How often in a row the cloud refused the same page without saying why. */
  failures: number
  /** Never sent, as they are no customers or the cloud refused them. */
  skipped: number
}

const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null)
const wholeNumber = (value: unknown) => (Number.isInteger(value) ? (value as number) : 0)

const readCursor = (value: unknown): ContactsCursor | null =>
  isObject(value) && typeof value.at === 'string' && typeof value.id === 'string'
    ? { at: value.at, id: value.id }
    : null

export function readContactsPushState(db: LocalDb): ContactsPushState {
  const stored = readJsonObject(db.readMeta(KEY), KEY)
  return {
    customers: readCursor(stored.customers),
    staff: readCursor(stored.staff),
    lastRunAt: textOrNull(stored.lastRunAt),
    lastOkAt: textOrNull(stored.lastOkAt),
    lastError: textOrNull(stored.lastError),
    failures: wholeNumber(stored.failures),
    skipped: wholeNumber(stored.skipped),
  }
}

export const saveContactsPushState = (db: LocalDb, state: ContactsPushState) =>
  db.writeMeta(KEY, JSON.stringify(state))

/** For a change that counts as older than what was sent already. */
export function sendCustomersFrom(db: LocalDb, at: string) {
  const state = readContactsPushState(db)
  if (!state.customers || at > state.customers.at) return
  saveContactsPushState(db, { ...state, customers: { at, id: '' } })
}
