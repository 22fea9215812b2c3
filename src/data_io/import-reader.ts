import { decodeCsvBytes, parseCsvRows } from './csv-reader'
import { maxTextBytes, refusal, tooBig } from './import-refusal'
import { buildImportSheet, type ImportSheet } from './import-sheet'
import { readXlsxRows } from './xlsx-reader'

/**
 * Reads a picked spreadsheet. `headerRows` is among how many of its first rows the caller looks
 * for the header.
 */
export async function readImportSheet(
  bytes: Uint8Array,
  fileName: string,
  headerRows = 1,
): Promise<ImportSheet> {
  const extension = fileName.split('.').at(-1)!.toLowerCase()
  const startsWith = (first: number, second: number) => bytes[0] === first && bytes[1] === second

  if (bytes.length === 0) throw refusal('File kosong')
  if (extension === 'xls' || (bytes.length >= 9 && startsWith(0xd0, 0xcf))) {
    throw refusal(
      'File .xls (Excel lama) belum bisa dibaca. Buka di Excel / Google Sheets lalu simpan sebagai .xlsx atau .csv',
    )
  }
  if (bytes.length >= 5 && startsWith(0x50, 0x4b)) {
    return buildImportSheet(await readXlsxRows(bytes), 'xlsx', headerRows)
  }
  if (extension === 'xlsx') throw refusal('File .xlsx rusak atau bukan file Excel')
  if (extension !== 'csv' && extension !== 'txt') throw refusal('Pilih file .xlsx atau .csv')
  if (bytes.length > maxTextBytes) throw tooBig()
  return buildImportSheet(parseCsvRows(decodeCsvBytes(bytes)), 'csv', headerRows)
}
