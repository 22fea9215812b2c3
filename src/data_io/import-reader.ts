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
  const format = importFormat(bytes, fileName, bytes.length)
  if (format === 'xls') throw isLocked(bytes) ? lockedWorkbook() : oldWorkbook()
  const rows =
    format === 'xlsx' ? await readXlsxRows(bytes) : parseCsvRows(decodeCsvBytes(bytes), headerRows)
  return buildImportSheet(rows, format, headerRows)
}

/** The same for a file of which nothing has been read yet: a film is refused by its beginning. */
export async function readSheetFile(file: File, headerRows?: number): Promise<ImportSheet> {
  importFormat(await bytesOf(file.slice(0, 16)), file.name, file.size)
  return readImportSheet(await bytesOf(file), file.name, headerRows)
}

const bytesOf = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer())

/** What a file is, by its first bytes and its name; anything but a spreadsheet is refused. */
function importFormat(start: Uint8Array, fileName: string, size: number) {
  if (size === 0) throw refusal('File kosong')
  const extension = fileName.split('.').at(-1)!.toLowerCase()
  const startsWith = (first: number, second: number) => start[0] === first && start[1] === second
  const format =
    extension === 'xls' || (size >= 9 && startsWith(0xd0, 0xcf))
      ? 'xls'
      : size >= 5 && startsWith(0x50, 0x4b)
        ? 'xlsx'
        : 'csv'
  if (format === 'csv') {
    if (extension === 'xlsx') throw refusal('File .xlsx rusak atau bukan file Excel')
    if (extension !== 'csv' && extension !== 'txt') throw refusal('Pilih file .xlsx atau .csv')
  }
  if (size > maxTextBytes) throw tooBig()
  return format
}

/** A workbook with a password is packed like an old .xls, its content under this name. */
const isLocked = (bytes: Uint8Array) =>
  new TextDecoder('latin1').decode(bytes).includes([...'EncryptedPackage'].join('\0'))

const lockedWorkbook = () =>
  refusal(
    'File ini dikunci dengan kata sandi. Buka di Excel, hapus kata sandinya, lalu simpan lagi',
  )

const oldWorkbook = () =>
  refusal(
    'File .xls (Excel lama) belum bisa dibaca. Buka di Excel / Google Sheets lalu simpan sebagai .xlsx atau .csv',
  )
