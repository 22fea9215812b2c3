/*
 * Opens a zip archive in two steps. The first finds the directory through the record at the end
 * and notes where the packed bytes of each file lie; the second unpacks one file as a stream and
 * decodes it as UTF-8. Limits are checked against the bytes that really come out, not against
 * sizes the archive states. The allowance lives in the ZipEntries object, so all reads through it
 * share one, repeated reads of the same file too.
 */
import { maxTextBytes, refusal, tooBig } from './import-refusal'

interface ZipEntry {
  packed: Uint8Array
  deflated: boolean
}

export interface ZipEntries {
  byName: Map<string, ZipEntry>
  /** The most bytes of text that one file may hold. */
  largest: number
  /** What may still be unpacked: a few kilobytes can hold gigabytes. */
  unpackable: number
}

const endRecordSize = 22
const longestComment = 0xffff

/** Lists the files of an archive; each stays packed until its text is asked for. */
export function readZipEntries(bytes: Uint8Array, largest = maxTextBytes): ZipEntries {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  // The bounds come first, as getUint32 throws a RangeError past the end. Once this holds, the
  // fixed fields of the header can be read.
  const starts = (offset: number, headerSize: number, signature: number) =>
    offset + headerSize <= bytes.length && view.getUint32(offset, true) === signature

  // Searched backwards, as a comment of up to 65,535 bytes may follow the record. With fewer than
  // 22 bytes `end` starts below 0, the loop never runs and the archive is refused.
  let end = bytes.length - endRecordSize
  const firstEnd = Math.max(0, end - longestComment)
  while (end >= firstEnd && !starts(end, endRecordSize, 0x06054b50)) end--
  if (end < firstEnd) throw refusal('File .xlsx rusak (bukan zip yang utuh)')

  const byName = new Map<string, ZipEntry>()
  const names = new TextDecoder()
  let entry = view.getUint32(end + 16, true)
  for (let left = view.getUint16(end + 10, true); left > 0; left--) {
    if (!starts(entry, 46, 0x02014b50)) throw refusal('File .xlsx rusak (daftar isi zip)')
    const method = view.getUint16(entry + 10, true)
    const packedSize = view.getUint32(entry + 20, true)
    const nameLength = view.getUint16(entry + 28, true)
    const name = names.decode(bytes.subarray(entry + 46, entry + 46 + nameLength))

    const header = view.getUint32(entry + 42, true)
    if (!starts(header, 30, 0x04034b50)) throw refusal('File .xlsx rusak (isi zip)')
    // The header has its own lengths of name and extra field, which may differ from those in the
    // directory. With a header at 0, a name of 7 bytes and no extra field, the data starts at 37.
    const start =
      header + 30 + view.getUint16(header + 26, true) + view.getUint16(header + 28, true)
    if (start + packedSize > bytes.length) throw refusal('File .xlsx terpotong')
    if (method !== 0 && method !== 8) {
      throw refusal('File .xlsx memakai kompresi yang tidak dikenal')
    }

    byName.set(name, {
      packed: bytes.subarray(start, start + packedSize),
      deflated: method === 8,
    })
    entry += 46 + nameLength + view.getUint16(entry + 30, true) + view.getUint16(entry + 32, true)
  }
  return { byName, largest, unpackable: 2 * largest }
}

/** The text of one file, its name in any letter case; empty when the archive has no such file. */
export async function zipEntryText(entries: ZipEntries, name: string): Promise<string> {
  const sameName = (other: string) => other.toLowerCase() === name.toLowerCase()
  const entry =
    entries.byName.get(name) ?? entries.byName.get([...entries.byName.keys()].find(sameName) ?? '')
  if (!entry) return ''

  const packed = new Blob([entry.packed as Uint8Array<ArrayBuffer>]).stream()
  const reader = (
    entry.deflated ? packed.pipeThrough(new DecompressionStream('deflate-raw')) : packed
  ).getReader()
  const decoder = new TextDecoder()
  let text = ''
  let size = 0
  for (;;) {
    const { value, done } = await reader.read().catch(() => {
      throw refusal('File .xlsx rusak (isi zip)')
    })
    if (done) return text + decoder.decode()
    size += value.length
    entries.unpackable -= value.length
    if (size > entries.largest || entries.unpackable < 0) {
      await reader.cancel()
      throw tooBig()
    }
    // A character may be split between two chunks: `stream` keeps its first bytes for the next
    // call.
    text += decoder.decode(value, { stream: true })
  }
}
