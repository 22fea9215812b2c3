import type { PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { SqlValue } from './table'

type ColumnFunction = `sqlite3_column_${'type' | 'double' | 'text' | 'bytes'}`

// Up to here the browser's own decoder costs more to call than it saves.
const SHORT_TEXT = 24

/**
 * Reads columns straight from SQLite's memory, several times faster than through the library, and
 * texts whole: the library ends them at a NUL and drops a leading byte-order mark.
 */
export function columnReader({ capi, wasm }: Sqlite3Static) {
  const { sqlite3_column_type, sqlite3_column_double, sqlite3_column_text, sqlite3_column_bytes } =
    wasm.exports as Record<ColumnFunction, (statement: number, column: number) => number>
  const decoder = new TextDecoder('utf-8', { ignoreBOM: true })
  let heap = wasm.heap8u()

  function readText(pointer: number, column: number) {
    const start = sqlite3_column_text(pointer, column)
    const end = start + sqlite3_column_bytes(pointer, column)
    // SQLite's memory moves when it grows, which any call may cause.
    if (heap.length === 0) heap = wasm.heap8u()
    if (end - start > SHORT_TEXT) return decoder.decode(heap.subarray(start, end))
    let text = ''
    for (let at = start; at < end; at++) {
      const byte = heap[at] as number
      if (byte > 127) return decoder.decode(heap.subarray(start, end))
      text += String.fromCharCode(byte)
    }
    return text
  }

  return (statement: PreparedStatement, pointer: number, column: number): SqlValue => {
    switch (sqlite3_column_type(pointer, column)) {
      case capi.SQLITE_NULL:
        return null
      case capi.SQLITE_TEXT:
        return readText(pointer, column)
      // Beyond what a number holds exactly nothing was counted, and a BigInt would stop every sum.
      case capi.SQLITE_INTEGER:
        return sqlite3_column_double(pointer, column)
    }
    return statement.get(column) as SqlValue
  }
}
