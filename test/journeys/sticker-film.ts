import { buildStickerSheetPdf } from '../../src/kos/gate-stickers/sticker-sheet'

export const filmedCode = 'DK1.aB3_-xYzQw9LmNoP'

const [width, height] = [640, 480]
/** A sticker on a motorbike, from as near as one holds a phone. */
const dotsPerPoint = 3

/** Filmed by a camera that looks at the first sticker of a printed sheet, as Chromium plays it. */
function stickerFilm() {
  const sticker = { kind: 'MOTOR', plate: 'D 4821 KQ', number: 'KM-M-001', heading: 'Kos Melati' }
  const pdf = buildStickerSheetPdf([{ ...sticker, code: filmedCode }])
  const printed = new TextDecoder('latin1').decode(pdf)
  const black = printed.split('\n').find((line) => line.startsWith('q 0 g '))!
  const squares = [...black.matchAll(/([\d.]+) ([\d.]+) ([\d.]+) [\d.]+ re/g)].map((square) =>
    square.slice(1).map(Number),
  )
  const left = Math.min(...squares.map(([x]) => x!)) - 30
  const top = Math.max(...squares.map(([, y]) => y!)) + 30

  const light = Buffer.alloc(width * height, 200)
  for (const [x, y, size] of squares as [number, number, number][]) {
    const column = Math.round((x - left) * dotsPerPoint)
    const side = Math.ceil(size * dotsPerPoint)
    for (let row = 0; row < side; row++) {
      const start = (Math.round((top - y - size) * dotsPerPoint) + row) * width + column
      light.fill(40, start, start + side)
    }
  }
  const frame = Buffer.concat([Buffer.from('FRAME\n'), light, Buffer.alloc(light.length / 2, 128)])
  const header = Buffer.from(`YUV4MPEG2 W${width} H${height} F10:1 Ip A1:1 C420jpeg\n`)
  return Buffer.concat([header, frame, frame])
}

/** In base64. */
export const film = stickerFilm().toString('base64')
