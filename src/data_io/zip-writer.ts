import { joinBytes } from '../values/bytes'

export interface ZipFile {
  name: string
  data: Uint8Array
  /** What `data` was before it was packed. */
  unpacked?: { checkSum: number; size: number }
}

/** For long files that people send each other. */
export async function packed({ name, data }: ZipFile): Promise<ZipFile> {
  const stream = new Blob([data as Uint8Array<ArrayBuffer>]).stream()
  const content = new Response(stream.pipeThrough(new CompressionStream('deflate-raw')))
  return {
    name,
    data: new Uint8Array(await content.arrayBuffer()),
    unpacked: { checkSum: crc32(data), size: data.length },
  }
}

/** The same for a file that comes bit by bit: it never lies in memory as a whole. */
export async function packedParts(
  name: string,
  parts: AsyncIterable<Uint8Array>,
): Promise<ZipFile> {
  const packing = new CompressionStream('deflate-raw')
  const content = new Response(packing.readable).arrayBuffer()
  content.catch(() => {}) // whoever writes hears of it first
  const writer = packing.writable.getWriter()
  let checkSum = 0
  let size = 0
  for await (const part of parts) {
    checkSum = crc32(part, checkSum)
    size += part.length
    await writer.write(part as Uint8Array<ArrayBuffer>)
  }
  await writer.close()
  return { name, data: new Uint8Array(await content), unpacked: { checkSum, size } }
}

const crc32Table = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1
  return value
})

/** `before` is the sum of what stands before the data. */
export function crc32(data: Uint8Array, before = 0): number {
  let value = ~before >>> 0
  for (const byte of data) value = (value >>> 8) ^ crc32Table[(value ^ byte) & 0xff]!
  return ~value >>> 0
}

const STORED = 0
const DEFLATED = 8

/** An archive of the files in their order, stored as they are: packing would mostly cost time. */
export function writeZip(files: readonly ZipFile[]): Uint8Array<ArrayBuffer> {
  const contents: Uint8Array[] = []
  const directory: Uint8Array[] = []
  let offset = 0
  for (const { name, data, unpacked } of files) {
    const nameBytes = new TextEncoder().encode(name)
    const common = [
      uint16(20, 0, unpacked ? DEFLATED : STORED, 0, 0x21), // version 2.0, no flags, 1 January 1980
      uint32(unpacked?.checkSum ?? crc32(data), data.length, unpacked?.size ?? data.length),
      uint16(nameBytes.length, 0),
    ]
    contents.push(uint32(0x04034b50), ...common, nameBytes, data)
    directory.push(uint32(0x02014b50), uint16(20), ...common)
    directory.push(uint16(0, 0, 0), uint32(0, offset), nameBytes)
    offset += 30 + nameBytes.length + data.length
  }
  const entries = joinBytes(directory)
  return joinBytes([
    ...contents,
    entries,
    uint32(0x06054b50),
    uint16(0, 0, files.length, files.length),
    uint32(entries.length, offset),
    uint16(0),
  ])
}

function uint16(...values: number[]) {
  const view = new DataView(new ArrayBuffer(2 * values.length))
  values.forEach((value, index) => {
    view.setUint16(2 * index, value, true)
  })
  return new Uint8Array(view.buffer)
}

function uint32(...values: number[]) {
  const view = new DataView(new ArrayBuffer(4 * values.length))
  values.forEach((value, index) => {
    view.setUint32(4 * index, value, true)
  })
  return new Uint8Array(view.buffer)
}
