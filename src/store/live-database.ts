import { appClock, nowIso } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import type { Phone } from '../platform/phone'
import { DAY } from './periodic-work'

type Storage = Pick<Phone, 'databases' | 'files'>

export const DATABASE = '/dravio.db'

/** Where the store's database may lie: what takes its place is made whole beside it. */
const places = [DATABASE, '/dravio-2.db'] as const

// Databases can't be renamed, and this file is there whole or as it was before.
const NOTE = 'live-database'

export async function liveDatabase({ databases, files }: Storage): Promise<string> {
  const note = new TextDecoder().decode(await files.read(NOTE))
  return places.find((place) => place === note && databases.exists(place)) ?? DATABASE
}

/** The place that is free for the next; the one before may still lie there. */
export async function otherDatabase(storage: Storage) {
  const live = await liveDatabase(storage)
  return places.find((place) => place !== live)!
}

/** From the next start on. */
export const makeLive = ({ files }: Storage, place: string) =>
  files.write(NOTE, new TextEncoder().encode(place))

/** When something was last put beside the running database. */
export const REPLACED_AT = 'replaced_at'

const KEPT = 30 * DAY

/** A replaced database is there for who restored the wrong copy; then it only holds people's data. */
export async function removeReplacedDatabase({ db, phone }: { db: LocalDb; phone: Storage }) {
  const place = await otherDatabase(phone)
  if (!phone.databases.exists(place)) return
  const age = appClock().getTime() - Date.parse(db.readMeta(REPLACED_AT) ?? '')
  if (age >= KEPT) phone.databases.remove(place)
  // Not noted by an older version, or by a clock that was ahead.
  else if (!(age >= 0)) db.writeMeta(REPLACED_AT, nowIso())
}
