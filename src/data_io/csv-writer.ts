import type { CellValue } from './xlsx-writer'

/** Lines of a CSV file, every one ended; the caller adds a byte-order mark where one is wanted. */
export const csvText = (rows: readonly (readonly CellValue[])[], separator = ',') =>
  rows.map((row) => `${row.map((cell) => csvCell(cell, separator)).join(separator)}\r\n`).join('')

function csvCell(value: CellValue, separator: string) {
  const text = typeof value === 'string' ? inertText(value) : String(value)
  return text.includes(separator) || /["\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

/**
 * A spreadsheet program runs a text that begins like a formula, and anybody may have typed it.
 * Numbers and phone numbers (-2500, +62 812-3456) are harmless and stay as they are.
 */
const inertText = (text: string) =>
  /^[=+\-@]/.test(text) && !/^[+-]?[\d\s().,-]+$/.test(text) ? `'${text}` : text
