import type { PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm'

const PLACE_BYTES = 3072
/** A character takes up to three bytes. */
const LONGEST_TEXT = PLACE_BYTES / 3
// Up to here the browser's own encoder costs more to call than it saves.
const SHORT_TEXT = 64
/** Has SQLite keep a copy of its own. */
const TRANSIENT = -1

type BindText = (
  statement: number,
  index: number,
  start: number,
  bytes: number,
  destructor: number,
) => number

/**
 * Hands texts to SQLite through one place in its memory, several times faster than through the
 * library, which asks for new memory each time. Whoever saves thousands of rows waits mostly for that.
 */
export function textBinder({ wasm }: Sqlite3Static) {
  const bindText = wasm.exports.sqlite3_bind_text as BindText
  const encoder = new TextEncoder()
  const place = wasm.alloc(PLACE_BYTES)
  let heap = wasm.heap8u()

  /** false at the first letter that takes more than a byte. */
  function writeAscii(text: string) {
    for (let at = 0; at < text.length; at++) {
      const code = text.charCodeAt(at)
      if (code > 127) return false
      heap[place + at] = code
    }
    return true
  }

  function write(text: string) {
    // SQLite's memory moves when it grows, which any call may cause.
    if (heap.length === 0) heap = wasm.heap8u()
    if (text.length <= SHORT_TEXT && writeAscii(text)) return text.length
    return encoder.encodeInto(text, heap.subarray(place, place + PLACE_BYTES)).written
  }

  return (statement: PreparedStatement, index: number, text: string) => {
    if (text.length > LONGEST_TEXT) statement.bind(index, text)
    else {
      const code = bindText(statement.pointer as number, index, place, write(text), TRANSIENT)
      if (code !== 0) throw new Error(`SQLite refused a text with code ${code}`)
    }
  }
}
