/*
 * Lays out a title and lines as a PDF with pages of fixed-width rows. Lines are composed, wrapped
 * and cut into pages, each page becomes a content stream, and pdfFile gets the object bodies in
 * the order that their references to each other assume.
 */
import { pdfFile, pdfText } from './pdf-file'
import { composed } from './receipt-line'
import { wrapWords } from './receipt-text'

/**
 * Courier is 0.6 of its size wide, so 96 characters at 9 points take 518.4 points and end at 554.4
 * of 595.28.
 */
const charactersPerRow = 96
const rowsPerPage = 76

/** A plain document on A4: the title on every page, the lines below it in fixed-width type. */
export function writeTextPdf(title: string, lines: readonly string[]) {
  const rows = lines.map(composed).flatMap(fitToPage)
  // Without any rows there is still one page, which carries the title.
  const pageCount = Math.max(1, Math.ceil(rows.length / rowsPerPage))
  const pages = Array.from({ length: pageCount }, (_, i) => {
    const counter = pageCount > 1 ? ` (${i + 1}/${pageCount})` : ''
    return pageContent(
      pdfText(composed(title)) + counter,
      rows.slice(i * rowsPerPage, (i + 1) * rowsPerPage),
    )
  })
  // References go by position: 1 to 4 are catalog, page list and fonts, then page i has its
  // content at 5 + 2i and its page object at 6 + 2i. An object added in between shifts these
  // numbers.
  return pdfFile([
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${pages.map((_, i) => `${6 + 2 * i} 0 R`).join(' ')}] /Count ${pageCount} >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Courier /Encoding /WinAnsiEncoding >>',
    '<< /Type /Font /Subtype /Type1 /BaseFont /Courier-Bold /Encoding /WinAnsiEncoding >>',
    ...pages.flatMap((content, i) => [
      `<< /Length ${content.length} >>\nstream\n${content}endstream`,
      '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595.28 841.89]' +
        ` /Resources << /Font << /F1 3 0 R /F2 4 0 R >> >> /Contents ${5 + 2 * i} 0 R >>`,
    ]),
  ])
}

// A line that fits keeps its spaces, which may align columns.
const fitToPage = (line: string) =>
  line.length <= charactersPerRow && !line.includes('\n') ? line : wrapWords(line, charactersPerRow)

/**
 * The title arrives already escaped, while the rows are escaped here.
 */
const pageContent = (title: string, rows: string[]) =>
  [
    `BT /F2 11 Tf 36 801.89 Td (${title}) Tj ET\n`,
    ...rows.map(
      (row, i) => `BT /F1 9 Tf 36 ${(779.89 - 10.2 * i).toFixed(2)} Td (${pdfText(row)}) Tj ET\n`,
    ),
  ].join('')
