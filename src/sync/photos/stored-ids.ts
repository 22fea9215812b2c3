import type { LocalDb } from '../../db/local-db'
import type { PhoneNote } from '../../db/schema/phone-notes'

/** Ids that this phone notes for itself, under a key of their own. */
export const storedIds = (db: LocalDb, key: PhoneNote) =>
  new Set((db.readMeta(key) ?? '').split(',').filter(Boolean))

const store = (db: LocalDb, key: PhoneNote, ids: Set<string>) =>
  db.writeMeta(key, [...ids].join(','))

export const addId = (db: LocalDb, key: PhoneNote, id: string) =>
  store(db, key, storedIds(db, key).add(id))

export function dropId(db: LocalDb, key: PhoneNote, id: string) {
  const ids = storedIds(db, key)
  if (ids.delete(id)) store(db, key, ids)
}
