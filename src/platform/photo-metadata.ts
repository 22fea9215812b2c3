/*
 * Walks through a JPEG segment by segment or a PNG chunk by chunk and collects the stretches to
 * keep, which are joined into a new picture at the end. Both walks give undefined as soon as a
 * length runs past the end, or when the closing part never comes, so a cut file is refused rather
 * than half cleaned. For a JPEG the orientation is read before its Exif segment is dropped, and
 * written back in a minimal segment.
 */
import { joinBytes } from '../values/bytes'

/**
 * The same picture without what tells where, when and with what it was taken. Only how to turn it
 * stays. Nothing when this is no JPEG or PNG that can be read through.
 */
export function stripPhotoMetadata(photo: Uint8Array): Uint8Array | undefined {
  const kept = startsWith(photo, JPEG)
    ? keptOfJpeg(photo)
    : startsWith(photo, PNG)
      ? keptOfPng(photo)
      : undefined
  return kept && joinBytes(kept)
}

const JPEG = [0xff, 0xd8]
const PNG = [0x89, 0x50, 0x4e, 0x47]

const startsWith = (photo: Uint8Array, signature: number[]) =>
  signature.every((byte, index) => photo[index] === byte)

/**
 * A subarray shares the buffer of the whole photo, so without the offset the view would read from
 * the buffer's start.
 */
const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) =>
  new DataView(buffer, byteOffset, byteLength)

const marker = { fill: 0xff, scan: 0xda, end: 0xd9, exif: 0xe1, iptc: 0xed, comment: 0xfe }
const droppedSegments = [marker.exif, marker.iptc, marker.comment]

function keptOfJpeg(photo: Uint8Array): Uint8Array[] | undefined {
  const view = viewOf(photo)
  const kept = [photo.subarray(0, 2)]
  let orientation: number | undefined
  let exifAt: number | undefined
  let at = 2
  while (at + 4 <= photo.length) {
    if (photo[at] !== 0xff) return undefined
    const kind = view.getUint8(at + 1)
    if (kind === marker.fill) {
      at += 1
      continue
    }
    // Compressed picture data follows the scan header and has no lengths to step by, so the walk
    // ends here and the rest is taken as it is.
    if (kind === marker.scan || kind === marker.end) {
      // Upright is the default and needs no segment. Otherwise the new one goes where the first
      // Exif stood: after the start and one kept segment, `exifAt` is 2.
      if (orientation && orientation > 1)
        kept.splice(exifAt ?? 1, 0, orientationSegment(orientation))
      return [...kept, photo.subarray(at)]
    }
    const length = view.getUint16(at + 2)
    const end = at + 2 + length
    // The length includes its own two bytes, so less than 2 cannot be right.
    if (length < 2 || end > photo.length) return undefined
    if (kind === marker.exif) {
      exifAt ??= kept.length
      orientation ??= readOrientation(photo.subarray(at + 4, end))
    }
    if (!droppedSegments.includes(kind)) kept.push(photo.subarray(at, end))
    at = end
  }
  return undefined
}

const ORIENTATION = 0x0112

/** 1 is upright; a phone held sideways notes 3, 6 or 8. */
function readOrientation(exif: Uint8Array) {
  // Six bytes of Exif header and eight of TIFF header have to be there before anything is read.
  // Offsets inside count from the TIFF header.
  if (exif.length < 14 || !startsWith(exif, [0x45, 0x78, 0x69, 0x66])) return undefined
  const tiff = viewOf(exif.subarray(6))
  const littleEndian = tiff.getUint8(0) === 0x49
  const entries = tiff.getUint32(4, littleEndian)
  if (entries < 8 || entries + 2 > tiff.byteLength) return undefined
  const count = tiff.getUint16(entries, littleEndian)
  for (let index = 0; index < count; index++) {
    // Entries follow a two-byte count and take 12 bytes each: with the list at 8, they begin at
    // 10, 22, 34.
    const entry = entries + 2 + index * 12
    if (entry + 12 > tiff.byteLength) break
    if (tiff.getUint16(entry, littleEndian) !== ORIENTATION) continue
    const value = tiff.getUint16(entry + 8, littleEndian)
    return value >= 1 && value <= 8 ? value : undefined
  }
  return undefined
}

// An Exif segment with one entry.
// biome-ignore format: its parts, one in a line
const orientationSegment = (value: number) =>
  Uint8Array.from([
    0xff, 0xe1, 0, 34, 0x45, 0x78, 0x69, 0x66, 0, 0,
    0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1,
    0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, value, 0, 0, 0, 0, 0, 0,
  ])

const droppedChunks = ['eXIf', 'tEXt', 'zTXt', 'iTXt', 'tIME']

function keptOfPng(photo: Uint8Array): Uint8Array[] | undefined {
  const view = viewOf(photo)
  const kept = [photo.subarray(0, 8)]
  let at = 8
  while (at + 12 <= photo.length) {
    // Besides its content a chunk has 12 bytes: length, type and checksum, four each. Content of 4
    // bytes at 8 thus ends at 24. The checksum covers just its own chunk, so dropping others
    // leaves it valid.
    const end = at + 12 + view.getUint32(at)
    if (end > photo.length) return undefined
    const type = String.fromCharCode(...photo.subarray(at + 4, at + 8))
    if (!droppedChunks.includes(type)) kept.push(photo.subarray(at, end))
    if (type === 'IEND') return kept
    at = end
  }
  return undefined
}
