/*
 * Turns a text into a QR symbol. Its UTF-8 bytes pick the version, are packed into data codewords,
 * split into blocks and interleaved with their error correction. The fixed patterns are drawn once
 * into a frame, and the cells still undefined there are the places for data, so everything fixed
 * must be drawn before the free cells are listed. That one frame then serves for all eight masks:
 * each candidate is drawn on a copy, and the one with the lowest penalty is returned.
 */
import { errorCorrection } from './reed-solomon'

/** Rows of modules, true = dark, without the quiet zone around them. */
export type QrMatrix = boolean[][]

const repeat = (count: number, length: number) => Array<number>(count).fill(length)

/** Versions 1 to 10 at error correction level M; a block is given by its number of data codewords. */
const versions = [
  { ecCodewords: 10, blocks: [16], alignment: [] },
  { ecCodewords: 16, blocks: [28], alignment: [6, 18] },
  { ecCodewords: 26, blocks: [44], alignment: [6, 22] },
  { ecCodewords: 18, blocks: repeat(2, 32), alignment: [6, 26] },
  { ecCodewords: 24, blocks: repeat(2, 43), alignment: [6, 30] },
  { ecCodewords: 16, blocks: repeat(4, 27), alignment: [6, 34] },
  { ecCodewords: 18, blocks: repeat(4, 31), alignment: [6, 22, 38] },
  { ecCodewords: 22, blocks: [...repeat(2, 38), ...repeat(2, 39)], alignment: [6, 24, 42] },
  { ecCodewords: 22, blocks: [...repeat(3, 36), ...repeat(2, 37)], alignment: [6, 26, 46] },
  { ecCodewords: 26, blocks: [...repeat(4, 43), 44], alignment: [6, 28, 50] },
].map((layout, index) => {
  // Up to version 9 the byte count is written in 8 bits, from version 10 on in 16.
  const lengthBytes = index < 9 ? 1 : 2
  const dataCodewords = layout.blocks.reduce((sum, length) => sum + length, 0)
  return {
    ...layout,
    version: index + 1,
    size: 4 * index + 21,
    lengthBytes,
    dataCodewords,
    capacity: dataCodewords - lengthBytes - 1, // mode and terminator share one codeword
  }
})
type Version = (typeof versions)[number]

export const qrMaxBytes = versions.at(-1)!.capacity

/**
 * The position in this list is the mask number that drawFormat writes into the symbol, so the
 * order is fixed.
 */
const masks: ((x: number, y: number) => boolean)[] = [
  (x, y) => (x + y) % 2 === 0,
  (_, y) => y % 2 === 0,
  (x) => x % 3 === 0,
  (x, y) => (x + y) % 3 === 0,
  (x, y) => (Math.floor(x / 3) + Math.floor(y / 2)) % 2 === 0,
  (x, y) => ((x * y) % 2) + ((x * y) % 3) === 0,
  (x, y) => (((x * y) % 2) + ((x * y) % 3)) % 2 === 0,
  (x, y) => (((x + y) % 2) + ((x * y) % 3)) % 2 === 0,
]

/** The smallest symbol that holds the text, in the mask that scanners read most easily. */
export function encodeQr(text: string): QrMatrix {
  const bytes = new TextEncoder().encode(text)
  // The versions go up in capacity, so the first that fits is the smallest. Bytes count here, not
  // characters: "é" takes two.
  const version = versions.find(({ capacity }) => bytes.length <= capacity)
  if (!version)
    throw new RangeError(`Data QR terlalu panjang (${bytes.length} byte, maks. ${qrMaxBytes})`)

  const codewords = interleavedCodewords(dataCodewords(bytes, version), version)
  const frame = drawFrame(version)
  const free = freeCells(frame)
  // On equal penalties the lower mask number wins, which keeps the result the same from run to
  // run.
  return masks
    .map((_, mask) => drawSymbol(frame, free, codewords, mask))
    .map((symbol) => ({ symbol, penalty: penaltyOf(symbol) }))
    .reduce((best, other) => (other.penalty < best.penalty ? other : best)).symbol
}

/**
 * Each codeword joins the low half of one value with the high half of the next. The single byte
 * 0x4B gives 4, 1, 0x4B and so 0x40, 0x14, 0xB0; the zero half at the end is the terminator.
 */
function dataCodewords(bytes: Uint8Array, { lengthBytes, dataCodewords }: Version): number[] {
  const length = lengthBytes === 1 ? [bytes.length] : [bytes.length >> 8, bytes.length & 255]
  // The four mode bits (0100) in front shift everything by half a byte.
  const codewords = [0b0100, ...length, ...bytes].map(
    (byte, i, all) => ((byte & 15) << 4) | ((all[i + 1] ?? 0) >> 4),
  )
  // The padding alternates between 236 and 17, as the XOR with both turns one into the other.
  for (let pad = 236; codewords.length < dataCodewords; pad ^= 236 ^ 17) codewords.push(pad)
  return codewords
}

function interleavedCodewords(data: number[], { blocks, ecCodewords }: Version): number[] {
  let end = 0
  const dataBlocks = blocks.map((length) => {
    end += length
    return data.slice(end - length, end)
  })
  const ecBlocks = dataBlocks.map((block) => errorCorrection(block, ecCodewords))
  return [...interleave(dataBlocks), ...interleave(ecBlocks)]
}

/**
 * Takes the first codeword of each block, then the second, and so on: [1, 2] and [3, 4, 5] give 1,
 * 3, 2, 4, 5. The last block must be the longest, since its length sets the number of rounds.
 */
const interleave = (blocks: number[][]) =>
  blocks.at(-1)!.flatMap((_, i) => blocks.flatMap((block) => block[i] ?? []))

/** A symbol being drawn; data goes where nothing stands yet. */
type Frame = (boolean | undefined)[][]

const bitOf = (value: number, bit: number) => ((value >> bit) & 1) === 1

/**
 * The timing lines come first because the finders are drawn over their ends. Cells left undefined
 * are what freeCells later hands to the data.
 */
function drawFrame({ version, size, alignment }: Version): Frame {
  const frame: Frame = Array.from({ length: size }, () => Array(size).fill(undefined))
  for (let i = 0; i < size; i++) {
    frame[6]![i] = i % 2 === 0
    frame[i]![6] = i % 2 === 0
  }

  drawRings(frame, 3, 3, 4, [2, 4])
  drawRings(frame, size - 4, 3, 4, [2, 4])
  drawRings(frame, 3, size - 4, 4, [2, 4])
  const last = size - 7
  for (const x of alignment)
    for (const y of alignment) {
      // Three corners already hold a finder, and an alignment pattern there would destroy it. The
      // last alignment coordinate equals size - 7 in the versions that have any.
      const onFinder = (x === 6 && (y === 6 || y === last)) || (x === last && y === 6)
      if (!onFinder) drawRings(frame, x, y, 2, [1])
    }

  drawFormat(frame, 0) // keeps its place free of data
  if (version >= 7) {
    const bits = withCheckBits(version, 12, 0x1f25)
    // The 18 bits stand twice, above the lower left finder and left of the upper right one, each
    // copy the other with x and y swapped.
    for (let i = 0; i < 18; i++) {
      const near = Math.floor(i / 3)
      const far = size - 11 + (i % 3)
      frame[near]![far] = bitOf(bits, i)
      frame[far]![near] = bitOf(bits, i)
    }
  }
  return frame
}

function drawRings(
  frame: Frame,
  centreX: number,
  centreY: number,
  radius: number,
  light: number[],
) {
  for (let dy = -radius; dy <= radius; dy++)
    for (let dx = -radius; dx <= radius; dx++) {
      const row = frame[centreY + dy]
      const x = centreX + dx
      // Ring 4 of a finder is its light border and partly falls outside the symbol. Without the
      // check on x, writing past the end would lengthen the row.
      if (row && x >= 0 && x < row.length)
        row[x] = !light.includes(Math.max(Math.abs(dx), Math.abs(dy)))
    }
}

function drawFormat(frame: Frame, mask: number) {
  const size = frame.length
  // Level M has the level bits 00, so the mask number alone is the data. The XOR keeps mask 0 from
  // giving fifteen light modules.
  const bits = withCheckBits(mask, 10, 0x537) ^ 0x5412
  for (let i = 0; i < 15; i++) {
    const dark = bitOf(bits, i)
    // Both copies step around the timing lines: row 6 is skipped here, column 6 in the other
    // branch.
    if (i < 8) {
      frame[i < 6 ? i : i + 1]![8] = dark
      frame[8]![size - 1 - i] = dark
    } else {
      frame[8]![i === 8 ? 7 : 14 - i] = dark
      frame[size - 15 + i]![8] = dark
    }
  }
  frame[size - 8]![8] = true
}

/** The data followed by its check bits, the remainder of a division by the polynomial. */
function withCheckBits(data: number, checkBits: number, polynomial: number) {
  // The polynomial's highest bit must be bit number checkBits, so that each step clears the bit it
  // looks at. Mask 1 with 10 check bits starts as 0x400, leaves the rest 0x137 and returns 0x537.
  let rest = data << checkBits
  for (let bit = 31; bit >= checkBits; bit--)
    if (bitOf(rest, bit)) rest ^= polynomial << (bit - checkBits)
  return (data << checkBits) | rest
}

interface Cell {
  x: number
  y: number
}

function drawSymbol(
  frame: Frame,
  free: readonly Cell[],
  codewords: number[],
  mask: number,
): QrMatrix {
  // A copy, because the frame is used again for the next mask.
  const symbol = frame.map((row) => row.map(Boolean))
  free.forEach(({ x, y }, i) => {
    // Codewords go in with the highest bit first: cell 10 takes bit 5 of codeword 1. Cells left
    // over after the last codeword count as 0 but are masked all the same.
    symbol[y]![x] = bitOf(codewords[i >> 3] ?? 0, 7 - (i & 7)) !== masks[mask]!(x, y)
  })
  drawFormat(symbol, mask)
  return symbol
}

/** Two columns at a time from the right, up and down in turn. */
function freeCells(frame: Frame): Cell[] {
  const free: Cell[] = []
  const last = frame.length - 1
  let upwards = true
  for (let right = last; right > 0; right -= 2) {
    // Moving on by one makes the remaining pairs 5 and 4, 3 and 2, 1 and 0; otherwise column 0
    // would never be visited.
    if (right === 6) right-- // the timing pattern
    for (let i = 0; i <= last; i++) {
      const y = upwards ? last - i : i
      for (const x of [right, right - 1]) if (frame[y]![x] === undefined) free.push({ x, y })
    }
    upwards = !upwards
  }
  return free
}

/** How hard the symbol is to scan: long runs, false finders, blots, too much of one colour. */
function penaltyOf(symbol: QrMatrix): number {
  const size = symbol.length
  const rows = symbol.map((row) => row.map(Number).join(''))
  const columns = symbol.map((_, x) => symbol.map((row) => Number(row[x])).join(''))

  let penalty = 0
  for (const line of [...rows, ...columns]) {
    for (const [run] of line.matchAll(/0{5,}|1{5,}/g)) penalty += run.length - 2
    // The lookahead consumes nothing, so patterns that overlap are each counted.
    penalty += 40 * [...line.matchAll(/(?=10111010000|00001011101)/g)].length
  }
  for (let y = 1; y < size; y++) {
    const [above, row] = [symbol[y - 1]!, symbol[y]!]
    for (let x = 1; x < size; x++) {
      const isBlot = row[x] === row[x - 1] && row[x] === above[x] && row[x] === above[x - 1]
      if (isBlot) penalty += 3
    }
  }
  const dark = rows.join('').replaceAll('0', '').length
  // Counts the begun steps of 5 percent away from half dark, the first one free. With 250 dark of
  // 441 modules this is 590 / 441, rounded up to 2, which costs 10.
  const offBalance = Math.ceil(Math.abs(20 * dark - 10 * size ** 2) / size ** 2)
  return penalty + 10 * Math.max(0, offBalance - 1)
}
