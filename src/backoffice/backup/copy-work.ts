import type { SqliteConnection } from '../../db/local-db'
import { phoneNotesThat } from '../../db/schema/phone-notes'
import type { Databases } from '../../platform/databases'
import type { Files } from '../../platform/files'
import { type BackupCheck, checkBackup, checkForeign } from './check-backup'

/**
 * What takes seconds with a large store: in the app it runs on a thread of its own, so that no tap
 * waits for it.
 */
export interface CopyPlace {
  databases: Databases
  files: Files
}

/** Filled by the core, and secret until it has been cleaned. */
export const DRAFT = '/draft.db'
const CANDIDATE = '/candidate.db'

// A whole number of pages, whatever their size.
const PIECE_BYTES = 1024 * 1024

/** Cleans and checks the draft. Only a sound copy gets its name. */
export async function finishCopy({ databases, files }: CopyPlace, path: string) {
  const draft = databases.open(DRAFT)
  try {
    clean(draft)
    const check = checkBackup(draft)
    if (check.ok) await files.writeInPieces(path, readInPieces(draft))
    return check
  } finally {
    draft.db.close()
    databases.remove(DRAFT)
  }
}

function clean({ db }: SqliteConnection) {
  // Who loses power here begins anew, so nothing has to be undone.
  db.exec('PRAGMA journal_mode = DELETE; PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF')
  // In memory a large store would find no room.
  db.exec('PRAGMA temp_store = FILE')
  db.exec('DELETE FROM kos_identity_docs')
  db.exec({
    sql: 'DELETE FROM mobile_meta WHERE key IN (SELECT value FROM json_each(?))',
    bind: [JSON.stringify(phoneNotesThat(({ secret }) => secret))],
  })
  // What was deleted, now or long ago, can still be read until the file is written anew.
  db.exec('VACUUM')
}

/** The file as SQLite sees it. Each piece is good until the next one is asked for. */
function* readInPieces({ sqlite: { capi, wasm }, db }: SqliteConnection) {
  const piece = new Uint8Array(PIECE_BYTES)
  let length = 0
  // Otherwise the file is looked at anew for each page.
  db.exec('BEGIN; SELECT count(*) FROM sqlite_master')
  const pages = db.prepare('SELECT data FROM sqlite_dbpage WHERE pgno = ?')
  try {
    const count = Number(db.selectValue('PRAGMA page_count'))
    for (let number = 1; number <= count; number++) {
      pages.bind(1, number).step()
      // The library's own way makes an array of each page, which takes ten times as long as the rest.
      const from = capi.sqlite3_column_blob(pages, 0)
      const page = wasm.heap8u().subarray(from, from + capi.sqlite3_column_bytes(pages, 0))
      piece.set(page, length)
      length += page.length
      pages.reset()
      if (length < PIECE_BYTES && number < count) continue
      yield piece.subarray(0, length)
      length = 0
    }
  } finally {
    pages.finalize()
    db.exec('COMMIT')
  }
}

/** Looks at a copy of a file of any origin. */
export async function checkFile({ databases }: CopyPlace, file: Blob): Promise<BackupCheck> {
  // Somebody may have picked a film of gigabytes.
  if (!(await isDatabase(file))) return { ok: false, reason: 'file is not a database' }
  await databases.write(CANDIDATE, file)
  const candidate = databases.open(CANDIDATE)
  try {
    return checkForeign(candidate)
  } finally {
    candidate.db.close()
    databases.remove(CANDIDATE)
  }
}

const isDatabase = async (file: Blob) =>
  file.size >= 512 &&
  file.size % 512 === 0 &&
  (await file.slice(0, 15).text()) === 'SQLite format 3'
