import type { LocalDb } from '../src/db/local-db'
import type { Network } from '../src/platform/network'
import { joinStore } from '../src/sync/membership/join-store'
import { syncedTables } from '../src/sync/synced-tables'
import type { TestApp } from '../test/store'

const ROWS = 200_000
const PAGE = 500

type Change = Record<string, unknown>

/** All that a house shares, and its sold lines once more under other ids until there are enough. */
function* changesOf(db: LocalDb): Generator<Change> {
  for (const { name, key } of syncedTables().values()) yield* rowsOf(db, name, key)
  for (let copy = 1; ; copy++) yield* rowsOf(db, 'sale_items', ['id'], `copy-${copy}-`)
}

function* rowsOf(db: LocalDb, table: string, key: readonly string[], copy = ''): Generator<Change> {
  for (let last = 0; ; ) {
    const rows = db.select<Record<string, unknown>>(
      `SELECT rowid AS bench_place, * FROM "${table}" WHERE rowid > ? ORDER BY rowid LIMIT ${PAGE}`,
      [last],
    )
    for (const { bench_place, ...row } of rows) {
      last = Number(bench_place)
      const data = copy ? { ...row, id: copy + row.id } : row
      const id = key.map((column) => data[column as keyof typeof data]).join('|')
      const updatedAt = row.updated_at ?? '2026-01-01T00:00:00.000Z'
      yield { table, id, op: 'UPSERT', updatedAt, deviceId: 'dev-1', data }
    }
    if (rows.length < PAGE) return
  }
}

/** A cloud that holds the rows of a house, and hands them on page by page. */
export function cloudWithRowsOf(db: LocalDb): Network {
  const changes = changesOf(db)
  let sent = 0
  return async (url) => {
    if (!url.includes('/sync/pull')) return Response.json({ token: 'bench', deviceId: 'dev-2' })
    const page = Array.from({ length: Math.min(PAGE, ROWS - sent) }, () => changes.next().value)
    sent += page.length
    return Response.json({ changes: page, nextCursor: sent, hasMore: sent < ROWS })
  }
}

/** Until the new phone has the whole house; `stillMs` is the longest that its progress stood still. */
export async function timeJoin({ app, db }: Pick<TestApp, 'app' | 'db'>) {
  await app.cloud.requestApiToken('bench')
  const start = performance.now()
  let [shownAt, stillMs] = [start, 0]
  const stop = db.onChange(() => {
    const now = performance.now()
    stillMs = Math.max(stillMs, now - shownAt)
    shownAt = now
  })
  const { received } = await joinStore(app, 'H2')
  stop()
  const { count } = db.selectOne<{ count: number }>(
    'SELECT count(*) AS count FROM sync_unapplied_changes',
  )!
  if (received !== ROWS || count > 0)
    throw new Error(`${received} rows came, ${count} can't be used`)
  return { ms: performance.now() - start, stillMs }
}
