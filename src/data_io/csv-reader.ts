import { type ImportRow, lastColumn, longestCell } from './import-sheet'

/** Reads UTF-8, or else what spreadsheet programs on Windows save. */
export function decodeCsvBytes(bytes: Uint8Array): string {
  // "Unicode text" of Excel
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1252').decode(bytes).replace(/^ï»¿/, '')
  }
}

/**
 * The sign that parts the first line. A title above the header tells nothing: a caller that looks for
 * the header further down has more lines asked, and the sign that most of them have wins.
 */
export function detectCsvSeparator(text: string, headerRows = 1): string {
  const lines = text.slice(0, 100_000).split(/\r\n|\r|\n/, headerRows)
  const linesWith = (sign: string) => lines.filter((line) => line.includes(sign)).length
  const mostIn = (sign: string) => Math.max(...lines.map((line) => line.split(sign).length))
  return [',', ';', '\t'].reduce((best, other) => {
    const more = linesWith(other) - linesWith(best) || mostIn(other) - mostIn(best)
    return more > 0 ? other : best
  })
}

const none: ReadonlySet<number> = new Set()

/** The rows one by one, blank ones too. A row's number is the line on which it starts. */
export function* parseCsvRows(text: string, headerRows?: number): Generator<ImportRow> {
  const separator = detectCsvSeparator(text, headerRows)
  let at = text.startsWith('\ufeff') ? 1 : 0
  let line = 1
  let rowStart = 1
  let cells: string[] = []
  let cell = ''
  while (at < text.length) {
    if (cell === '' && text[at] === '"') {
      const end = closingQuote(text, at + 1)
      cell = text.slice(at + 1, Math.min(end, at + 1 + longestCell)).replaceAll('""', '"')
      line += lineBreaks(text, at, end)
      at = end + 1
      continue
    }
    const start = at
    while (at < text.length && text[at] !== separator && text[at] !== '\r' && text[at] !== '\n')
      at++
    cell += text.slice(start, Math.min(at, start + longestCell))
    const mark = text[at++]
    if (mark === undefined) break
    if (cells.length <= lastColumn) cells.push(cell)
    cell = ''
    if (mark === separator) continue
    if (mark === '\r' && text[at] === '\n') at++
    yield { number: rowStart, cells, numericCells: none, dateCells: none }
    cells = []
    rowStart = ++line
  }
  if (cell !== '' || cells.length > 0) {
    if (cells.length <= lastColumn) cells.push(cell)
    yield { number: rowStart, cells, numericCells: none, dateCells: none }
  }
}

function lineBreaks(text: string, from: number, to: number) {
  let count = 0
  for (let at = text.indexOf('\n', from); at >= 0 && at < to; at = text.indexOf('\n', at + 1))
    count++
  return count
}

/** Two quotes in a row stand for one quote of the cell; an unclosed cell takes the rest. */
function closingQuote(text: string, from: number) {
  let quote = text.indexOf('"', from)
  while (quote >= 0 && text[quote + 1] === '"') quote = text.indexOf('"', quote + 2)
  return quote < 0 ? text.length : quote
}
