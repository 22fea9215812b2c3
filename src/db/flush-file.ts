import type { SqliteConnection } from './local-db'

/**
 * Has the phone put on its disk what was written so far. Left to the end of a large file, everybody
 * would wait for all of it at once.
 */
export function flushFile({ sqlite: { capi, wasm }, db }: SqliteConnection) {
  const stack = wasm.pstack.pointer
  try {
    const found = wasm.pstack.allocPtr()
    capi.sqlite3_file_control(db, 'main', capi.SQLITE_FCNTL_FILE_POINTER, found)
    const pointer = wasm.peekPtr(found)
    const file = new capi.sqlite3_file(pointer)
    if (!file.$pMethods) return // in memory
    // The published type has it under another name.
    const { $xSync } = new capi.sqlite3_io_methods(file.$pMethods) as unknown as { $xSync: number }
    db.checkRc(wasm.functionEntry($xSync)?.(pointer, capi.SQLITE_SYNC_NORMAL))
  } finally {
    wasm.pstack.restore(stack)
  }
}
