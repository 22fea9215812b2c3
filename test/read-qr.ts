/*
 * Paints dots into an RGBA picture and lets ZXing read it; the WASM file is loaded from disk once,
 * before any call.
 */
import { readFile } from 'node:fs/promises'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'

const WHITE = 255
/**
 * White dots on each side, so that the code stands clear of the edge.
 */
const MARGIN = 16

const { buffer } = await readFile('node_modules/zxing-wasm/dist/reader/zxing_reader.wasm')
prepareZXingModule({ overrides: { wasmBinary: buffer as ArrayBuffer } })

/** What the app's own scanner reads from rows of printed dots, 1 for a black one. */
export async function readQr(dots: readonly number[][]): Promise<string> {
  const width = dots[0]!.length + 2 * MARGIN
  const height = dots.length + 2 * MARGIN
  const data = new Uint8ClampedArray(width * height * 4).fill(WHITE)
  for (const [y, row] of dots.entries()) {
    for (const [x, dot] of row.entries()) {
      // Four bytes a dot: with 21 dots a row, width is 53 and the first dot starts at (16 * 53 +
      // 16) * 4 = 3456. Only three bytes turn black; alpha stays 255.
      const at = ((y + MARGIN) * width + x + MARGIN) * 4
      if (dot === 1) data.fill(0, at, at + 3)
    }
  }
  const picture = { data, width, height, colorSpace: 'srgb' } as ImageData
  const [code] = await readBarcodes(picture, { formats: ['QRCode'] })
  if (!code) throw new Error('No code is printed')
  return code.text
}
