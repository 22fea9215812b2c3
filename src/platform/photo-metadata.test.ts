/*
 * Builds tiny JPEGs and PNGs byte by byte and compares what `stripPhotoMetadata` returns with a
 * picture put together from the wanted parts alone. The helpers nest: `bytes` turns text and
 * numbers into bytes, and `segment` and `chunk` add the framing that the parser steps by. The
 * pictures could not be displayed, as only their framing has to be right.
 */
import { expect, test } from 'vitest'
import { stripPhotoMetadata } from './photo-metadata'

const bytes = (...parts: (number[] | string)[]) =>
  Uint8Array.from(
    parts.flatMap((part) =>
      typeof part === 'string' ? [...part].map((sign) => sign.charCodeAt(0)) : part,
    ),
  )

/**
 * The length counts its own two bytes but not the marker, hence the 2. Its high byte is fixed at
 * 0, so a payload may have at most 253 bytes.
 */
const segment = (kind: number, ...content: (number[] | string)[]) => {
  const payload = bytes(...content)
  return [0xff, kind, 0, payload.length + 2, ...payload]
}

const start = [0xff, 0xd8]
const colours = segment(0xdb, [1, 2, 3])
const scan = [0xff, 0xda, 0, 3, 9, 0xff, 0, 7, 0xff, 0xd9]
const exif = (orientation: number) =>
  segment(
    0xe1,
    'Exif\0\0II',
    [42, 0, 8, 0, 0, 0, 2, 0],
    // The place stands before the orientation.
    [0x25, 0x88, 4, 0, 1, 0, 0, 0, 38, 0, 0, 0],
    [0x12, 0x01, 3, 0, 1, 0, 0, 0, orientation, 0, 0, 0],
    'GPS -6.2 106.8',
  )
const turned = segment(
  0xe1,
  'Exif\0\0MM',
  [0, 42, 0, 0, 0, 8, 0, 1],
  [0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0],
)
const comment = segment(0xfe, 'Galaxy A15')

test('a JPEG keeps its picture and how to turn it', () => {
  // The lone 0xff before the last segment is a fill byte, which the parser has to step over and
  // leave out.
  const photo = bytes(start, colours, exif(6), comment, [0xff], segment(0xed, 'Bogor'), scan)
  expect(stripPhotoMetadata(photo)).toEqual(bytes(start, colours, turned, scan))
  const upright = bytes(start, exif(1), segment(0xe1, 'http://ns.adobe.com/xap'), colours, scan)
  expect(stripPhotoMetadata(upright)).toEqual(bytes(start, colours, scan))
})

/**
 * The last four bytes stand where the checksum goes; the parser copies them without checking.
 */
const chunk = (type: string, content = '') =>
  bytes([0, 0, 0, content.length], type, content, [1, 2, 3, 4])
const pngStart = bytes([0x89], 'PNG\r\n', [0x1a], '\n')
const png = (...chunks: Uint8Array[]) => bytes([...pngStart], ...chunks.map((part) => [...part]))

test('a PNG keeps its picture', () => {
  const [header, data, end] = [chunk('IHDR', 'size'), chunk('IDAT', 'dots'), chunk('IEND')]
  expect(
    stripPhotoMetadata(png(header, chunk('tEXt', 'Bogor'), chunk('tIME', 'now'), data, end)),
  ).toEqual(png(header, data, end))
})

// Each case ends the walk differently: the cut segment, for one, claims 56 bytes when only 18
// follow its marker.
test.each([
  ['a JPEG cut short', bytes(start, exif(6).slice(0, 20))],
  ['a JPEG without a marker', bytes(start, colours, [0, 0, 0, 0], scan)],
  ['a JPEG without a picture', bytes(start, colours)],
  ['a PNG without an end', png(chunk('IHDR'))],
  ['a GIF', bytes('GIF89a…')],
  ['three bytes', bytes([0xff, 0xd8, 0xff])],
])('refuses %s', (_, photo) => {
  expect(stripPhotoMetadata(photo)).toBeUndefined()
})
