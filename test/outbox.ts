import type { LocalDb } from '../src/db/local-db'

/** What other phones are told of the work: "kos_units UPSERT". */
export async function sentBy(db: LocalDb, work: () => unknown) {
  db.execute("INSERT OR REPLACE INTO sync_flags VALUES ('enabled', '1')")
  db.execute('DELETE FROM sync_outbox')
  await work()
  return db
    .select<{ entry: string }>(
      "SELECT table_name || ' ' || op AS entry FROM sync_outbox ORDER BY id",
    )
    .map(({ entry }) => entry)
}
