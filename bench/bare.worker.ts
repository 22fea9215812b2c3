/*
 * Opens an SQLite database in the browser's own file storage, makes sure that it holds one row,
 * and hands out its names over comlink once the opening is done.
 */
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { expose } from 'comlink'

const open = async () => {
  const sqlite = await sqlite3InitModule()
  const pool = await sqlite.installOpfsSAHPoolVfs({})
  const db = new pool.OpfsSAHPoolDb('/bare.db')
  db.exec('CREATE TABLE IF NOT EXISTS people (name TEXT PRIMARY KEY)')
  db.exec("INSERT OR IGNORE INTO people VALUES ('Sari Dewi')")
  return db
}
const opened = open()

const worker = {
  names: async () => (await opened).selectValues('SELECT name FROM people') as string[],
}

export type BareWorker = typeof worker

expose(worker)
