import type { LocalDb } from '../db/local-db'
import { SECOND } from '../store/periodic-work'

/** How long the cloud has for its answer. */
export const PATIENCE = 30 * SECOND

const MOST = 500

/** A call that failed sooner had no time to show whether fewer rows would have got through. */
const TOO_LONG = 3 * SECOND

type Way = 'push' | 'pull'

const keyOf = (way: Way) => `sync_${way}_rows` as const

/** Kept for the next start: an app that is only opened for a moment has no time to find it out anew. */
export const rowsAtOnce = (db: LocalDb, way: Way) =>
  Math.min(MOST, Number(db.readMeta(keyOf(way))) || MOST)

interface Load {
  way: Way
  /** Sent, or asked for. */
  rows: number
}

/**
 * On a slow line the same rows would run out of time again and again: after that half as many go or
 * come at once. They grow again while twice as many would get through as well. `rowsOf` counts those
 * that came.
 */
export async function atPace<T>(
  db: LocalDb,
  { way, rows }: Load,
  call: () => Promise<T>,
  rowsOf: (result: T) => number = () => rows,
): Promise<T> {
  const most = rowsAtOnce(db, way)
  const setMost = (next: number) => {
    if (next !== most) db.writeMeta(keyOf(way), String(next))
  }
  const before = performance.now()
  const elapsed = () => performance.now() - before
  try {
    const result = await call()
    if (rowsOf(result) >= most && elapsed() < PATIENCE / 4) setMost(Math.min(MOST, 2 * most))
    return result
  } catch (error) {
    if (elapsed() > TOO_LONG) setMost(Math.max(1, Math.ceil(Math.min(rows, most) / 2)))
    throw error
  }
}
