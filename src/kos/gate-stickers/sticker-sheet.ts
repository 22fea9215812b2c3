/*
 * Draws stickers as PDF pages to print and cut out. Each grid holds the measures of one shape and
 * a function that draws a sticker around its centre; pagesOf fills pages from it and drawAt finds
 * each centre. The drawing helpers return pieces of PDF page content, which are joined to one text
 * per page and wrapped in numbered objects at the end. Positions are in points, with y growing
 * upwards.
 */
import { helveticaWidth } from '../../printing/helvetica'
import { pdfFile, pdfText } from '../../printing/pdf-file'
import { encodeQr } from '../../printing/qr-code'
import { composed } from '../../printing/receipt-line'
import { AppError } from '../../values/app-error'
import type { StickerPrintEntry } from './sticker-lines'

type Sticker = Omit<StickerPrintEntry, 'cardId'>

/**
 * Points in a millimetre, at 72 points to the inch: 50 mm are 141.73 points.
 */
const mm = 72 / 25.4
const pageWidth = 595.28
const pageHeight = 841.89

/** Pages of A4 to cut out: round stickers first, then the square ones for cars. */
export function buildStickerSheetPdf(stickers: readonly Sticker[]) {
  if (stickers.length === 0) throw new AppError('INVALID', 'Belum ada stiker untuk dicetak')
  const isCar = ({ kind }: Sticker) => kind === 'MOBIL'
  const pages = [
    ...pagesOf(
      stickers.filter((sticker) => !isCar(sticker)),
      roundGrid,
    ),
    ...pagesOf(stickers.filter(isCar), squareGrid),
  ]
  // References go by position in this list: catalog 1, page tree 2, fonts 3 and 4, then a page and
  // its content in turn, so the second page is 7 and its content 8. Another object ahead of the
  // pages would shift 5 + 2i and 6 + 2i.
  return pdfFile([
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${pages.map((_, i) => `${5 + 2 * i} 0 R`).join(' ')}] /Count ${pages.length} >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >>',
    ...pages.flatMap((content, i) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${pageWidth} ${pageHeight}]` +
        ` /Resources << /Font << /F1 3 0 R /F2 4 0 R >> >> /Contents ${6 + 2 * i} 0 R >>`,
      `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    ]),
  ])
}

interface Grid {
  columns: number
  rows: number
  /** Of one sticker, and from one to the next. */
  size: number
  /**
   * From one sticker's edge to the same edge of the next, so the gap is step minus size, 8 mm for
   * round ones.
   */
  step: number
  /** With the sticker's centre, from the lower left corner of the page. */
  draw: (sticker: Sticker, cx: number, cy: number) => string
}

/**
 * The last page may be partly filled: 16 round stickers at 15 a page give two pages, the second
 * with one. No stickers give no page.
 */
function pagesOf(stickers: readonly Sticker[], grid: Grid): string[] {
  const perPage = grid.columns * grid.rows
  return Array.from({ length: Math.ceil(stickers.length / perPage) }, (_, page) =>
    stickers
      .slice(page * perPage, (page + 1) * perPage)
      .map((sticker, place) => drawAt(sticker, place, grid))
      .join(''),
  )
}

function drawAt(sticker: Sticker, place: number, { columns, rows, size, step, draw }: Grid) {
  // The last sticker has no gap after it: three round columns take 2 × 58 + 50 = 166 mm.
  const lengthOf = (count: number) => (count - 1) * step + size
  // Centres the grid on the page. For round stickers this gives a left edge of 62.36 and a first
  // centre at 133.23.
  const left = (pageWidth - lengthOf(columns)) / 2
  const top = (pageHeight + lengthOf(rows)) / 2
  // Fills row by row: place 4 in three columns is column 1 of row 1, both counted from 0.
  const [column, row] = [place % columns, Math.floor(place / columns)]
  return draw(sticker, left + column * step + size / 2, top - row * step - size / 2)
}

const roundGrid: Grid = {
  columns: 3,
  rows: 5,
  size: 50 * mm,
  step: 58 * mm,
  // A circle narrows towards top and bottom, so each text has its own limit. At 15.5 mm above the
  // centre the circle is about 39 mm wide, and the heading may take 30.
  draw: ({ heading, code, plate, number }, cx, cy) =>
    circle(cx, cy, 25 * mm) +
    fittedText(heading, cx, cy + 15.5 * mm, { size: 7.5, within: 30 * mm, bold: true }) +
    qrCode(code, cx, cy + 1.5 * mm, 24 * mm) +
    fittedText(plate, cx, cy - 15 * mm, { size: 11, within: 34 * mm, bold: true }) +
    fittedText(number, cx, cy - 19.5 * mm, { size: 6.5, within: 24 * mm }),
}

const squareGrid: Grid = {
  columns: 2,
  rows: 3,
  size: 80 * mm,
  step: 90 * mm,
  draw: ({ heading, code, plate, number }, cx, cy) =>
    `${cutLine}${numbers(cx - 40 * mm, cy - 40 * mm, 80 * mm, 80 * mm)} re S Q\n` +
    fittedText(heading, cx, cy + 31 * mm, { size: 12, within: 70 * mm, bold: true }) +
    qrCode(code, cx, cy + 2 * mm, 50 * mm) +
    fittedText(plate, cx, cy - 30 * mm, { size: 18, within: 70 * mm, bold: true }) +
    fittedText(number, cx, cy - 35.5 * mm, { size: 8, within: 70 * mm }),
}

/**
 * Opens with q, so whoever uses it must close with Q; otherwise the grey and the dashes would
 * carry over into what is drawn next.
 */
const cutLine = 'q 0.6 0.6 0.6 RG 0.8 w [3 2] 0 d '

const numbers = (...values: number[]) => values.map((value) => Number(value.toFixed(2))).join(' ')

/** Four curves that look like a circle. */
function circle(cx: number, cy: number, r: number) {
  // The usual distance of the control points, as a share of the radius, for a curve that follows a
  // quarter of a circle.
  const k = 0.5523 * r
  const curves = [
    numbers(cx + r, cy + k, cx + k, cy + r, cx, cy + r),
    numbers(cx - k, cy + r, cx - r, cy + k, cx - r, cy),
    numbers(cx - r, cy - k, cx - k, cy - r, cx, cy - r),
    numbers(cx + k, cy - r, cx + r, cy - k, cx + r, cy),
  ]
  return `${cutLine}${numbers(cx + r, cy)} m ${curves.join(' c ')} c S Q\n`
}

const SMALLEST_TYPE = 5

interface TextStyle {
  size: number
  within: number
  bold?: boolean
}

/** Smaller type first; what is still too long loses its end. */
function fittedText(full: string, cx: number, baseline: number, style: TextStyle) {
  const { within, bold = false } = style
  let text = composed(full)
  let { size } = style
  const width = () => helveticaWidth(text, size, bold)
  // width() measures the current text and size anew each time, so both loops and the centring
  // below see the latest values.
  while (size > SMALLEST_TYPE && width() > within) size -= 0.5
  // At least one character stays, even if it is too wide.
  while (text.length > 1 && width() > within) text = text.slice(0, -1)
  const place = numbers(cx - width() / 2, baseline)
  return `BT /${bold ? 'F2' : 'F1'} ${size} Tf 0 g ${place} Td (${pdfText(text)}) Tj ET\n`
}

const QUIET_MODULES = 2

function qrCode(text: string, cx: number, cy: number, side: number) {
  const matrix = encodeQr(text)
  // The empty margin is part of the side: a matrix of 25 modules in 24 mm is divided by 29.
  const module = side / (matrix.length + 2 * QUIET_MODULES)
  const [left, top] = [cx - side / 2, cy + side / 2]
  const size = numbers(module, module)
  const columns = matrix.map((_, x) => numbers(left + (x + QUIET_MODULES) * module))
  const squares = matrix.flatMap((row, y) => {
    // A PDF rectangle starts at its lower left corner while matrix rows run downwards, hence the
    // extra 1.
    const bottom = numbers(top - (y + QUIET_MODULES + 1) * module)
    return columns.filter((_, x) => row[x]).map((x) => `${x} ${bottom} ${size} re `)
  })
  // White goes under the whole square, margin included; the dark modules then follow as one path
  // with a single fill.
  const paper = `q 1 g ${numbers(left, cy - side / 2, side, side)} re f Q\n`
  return `${paper}q 0 g ${squares.join('')}f Q\n`
}
