type Fields = Record<string, unknown>

export interface Change {
  table: string
  /** The values of the row's key, joined by "|". */
  id: string
  op: 'UPSERT' | 'DELETE'
  updatedAt: string
  data: Fields | null
}

export interface LoggedChange extends Change {
  deviceId: string
}

/** The newest version of each row of one store, in the order in which they came. */
export class StoreLog {
  /** A change's place is its number less one; where a newer one has taken over, nothing stands. */
  #entries: (LoggedChange | undefined)[] = []
  #places = new Map<string, number>()

  get cursor() {
    return this.#entries.length
  }

  row(table: string, id: string) {
    return this.#entries[this.#places.get(`${table} ${id}`) ?? -1]
  }

  /** All rows of a table that were not deleted. */
  rows(table: string) {
    return this.#entries.flatMap((entry) => (entry?.table === table && entry.data) || [])
  }

  /** False when the row that is there is newer; phones decide in the same way. */
  accept(change: Change, deviceId: string) {
    const { table, id, op, updatedAt, data } = change
    const stored = this.row(table, id)
    if (stored && !isNewer({ updatedAt, deviceId }, stored)) return false
    const key = `${table} ${id}`
    const replaced = this.#places.get(key)
    if (replaced !== undefined) this.#entries[replaced] = undefined
    this.#places.set(key, this.#entries.length)
    this.#entries.push({
      table,
      id,
      op,
      updatedAt,
      deviceId,
      // An older app does not send the columns that a newer one has.
      data: op === 'UPSERT' ? { ...stored?.data, ...data } : null,
    })
    return true
  }

  page({ cursor, limit, tables }: { cursor: number; limit: number; tables?: string[] }) {
    const changes: LoggedChange[] = []
    let next = cursor
    for (; next < this.#entries.length && changes.length < limit; next++) {
      const entry = this.#entries[next]
      if (entry && (tables?.includes(entry.table) ?? true)) changes.push(entry)
    }
    return { changes, nextCursor: next, hasMore: next < this.#entries.length }
  }
}

type Version = Pick<LoggedChange, 'updatedAt' | 'deviceId'>

function isNewer(change: Version, stored: Version) {
  const ahead = Date.parse(change.updatedAt) - Date.parse(stored.updatedAt)
  return ahead === 0 ? change.deviceId >= stored.deviceId : ahead > 0
}
