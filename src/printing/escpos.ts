import { asciiText, foldToAscii } from './ascii'
import { encodeQr, type QrMatrix, qrMaxBytes } from './qr-code'
import { isBarcodeLine, isQrLine, type ReceiptLine } from './receipt-line'

/** Who draws a QR code: the printer itself, or this app as a picture, which every printer can print. */
export type QrMode = 'native' | 'image'

const ESC = 27
const GS = 29
const LF = 10
const alignments: ReceiptLine['align'][] = ['left', 'center', 'right']

/** The whole document as one print job, with feed and cut at its end. */
export const encodeEscPos = (lines: readonly ReceiptLine[], qrMode: QrMode, paperWidthMm: number) =>
  Uint8Array.from(printJob(lines, qrMode, paperWidthMm))

function* printJob(lines: readonly ReceiptLine[], qrMode: QrMode, paperWidthMm: number) {
  yield* [ESC, 64]
  let align: ReceiptLine['align'] | undefined
  let bold = false
  let big = false

  for (const line of lines) {
    if (line.align !== align) {
      align = line.align
      yield* [ESC, 97, alignmentCode(align)]
    }
    if (isBarcodeLine(line)) {
      yield* code128Commands(line.data, paperWidthMm)
    } else if (isQrLine(line)) {
      const matrix = qrMatrixForLine(line.qr)
      if (!matrix) continue // the rest of the receipt still counts
      const dots = line.qrDots ?? (paperWidthMm < 80 ? 5 : 6)
      yield* qrMode === 'native' ? qrNativeCommands(line.qr, dots) : qrRasterCommands(matrix, dots)
      yield LF
    } else {
      if (line.bold !== bold) {
        bold = line.bold
        yield* [ESC, 69, Number(bold)]
      }
      if (line.big !== big) {
        big = line.big
        yield* [GS, 33, Number(big)]
      }
      yield* foldToAscii(line.text)
      yield LF
    }
  }

  if (bold) yield* [ESC, 69, 0]
  if (big) yield* [GS, 33, 0]
  yield* [ESC, 97, 0]
  yield* [ESC, 100, 4]
  yield* [GS, 86, 66, 0]
}

function alignmentCode(align: ReceiptLine['align']) {
  const code = alignments.indexOf(align)
  if (code < 0) throw new RangeError(`Unknown alignment: ${align}`)
  return code
}

/** Nothing when the text is too long for a QR code. */
export function qrMatrixForLine(text: string): QrMatrix | undefined {
  const ascii = asciiText(text)
  return ascii.length <= qrMaxBytes ? encodeQr(ascii) : undefined
}

export function qrNativeCommands(text: string, moduleDots: number) {
  const command = (...data: number[]) => [GS, 40, 107, data.length & 255, data.length >> 8, ...data]
  return Uint8Array.from([
    ...command(49, 65, 50, 0), // model 2
    ...command(49, 67, moduleDots),
    ...command(49, 69, 49), // error correction level M
    ...command(49, 80, 48, ...foldToAscii(text)),
    ...command(49, 81, 48), // print
  ])
}

export function qrRasterCommands(matrix: QrMatrix, moduleDots: number) {
  const quietZone = 4
  const dots = moduleDots * (matrix.length + 2 * quietZone)
  const bytesPerRow = Math.ceil(dots / 8)
  const header = [GS, 118, 48, 0, bytesPerRow & 255, bytesPerRow >> 8, dots & 255, dots >> 8]
  const commands = new Uint8Array(header.length + bytesPerRow * dots)
  commands.set(header)
  for (let y = 0; y < dots; y++) {
    const row = matrix[Math.floor(y / moduleDots) - quietZone]
    for (let x = 0; x < dots; x++)
      if (row?.[Math.floor(x / moduleDots) - quietZone])
        commands[header.length + y * bytesPerRow + (x >> 3)]! |= 128 >> (x & 7)
  }
  return commands
}

export function code128Commands(data: string, paperWidthMm: number) {
  const moduleDots = 2
  const dots = moduleDots * (11 * (data.length + 2) + 13) // with start, check sign and stop
  const fits = dots <= (paperWidthMm < 80 ? 384 : 576)
  const signs = `{B${data.replaceAll('{', '{{')}` // "{" starts a command of the barcode
  const content = fits ? signs : withDigitPairs(signs)
  if (!/^[ -~]*$/.test(data) || content.length > 255)
    throw new RangeError(`Data barcode tidak bisa dicetak: ${data}`)
  // biome-ignore format: a command in a line
  return Uint8Array.from([
    GS, 104, 60, // height
    GS, 119, moduleDots,
    GS, 72, 2, // the text below the bars
    GS, 107, 73, content.length, ...Array.from(content, (sign) => sign.charCodeAt(0)),
    LF,
  ])
}

/** Two digits in one sign: a printer leaves out a barcode that is wider than its paper. */
const withDigitPairs = (signs: string) =>
  signs.replace(/(\d\d){2,}/g, (digits, _, at: number) => {
    const pairs = digits.match(/../g)!.map((pair) => String.fromCharCode(Number(pair)))
    return `{C${pairs.join('')}${at + digits.length < signs.length ? '{B' : ''}`
  })
