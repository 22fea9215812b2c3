import { type ImportColumn, normalizeHeaderKey } from '../../data_io/import-columns'
import type { ImportSheet } from '../../data_io/import-sheet'
import { AppError } from '../../values/app-error'

/** In the order of the template. */
export const importColumns = [
  { key: 'kamar', aliases: ['kode_kamar', 'no_kamar', 'nomor_kamar', 'unit'] },
  { key: 'lantai', aliases: [] },
  { key: 'jenis_kamar', aliases: ['jenis', 'tipe_kamar'] },
  { key: 'harga_bulanan', aliases: ['harga', 'sewa_bulanan', 'sewa'] },
  { key: 'cara_listrik', aliases: ['listrik'] },
  { key: 'nomor_meter_token', aliases: ['id_pelanggan_pln', 'nomor_meter'] },
  { key: 'nama_penghuni', aliases: ['nama', 'penghuni'] },
  { key: 'hp', aliases: ['no_hp', 'telepon', 'nomor_hp', 'whatsapp'] },
  { key: 'tanggal_masuk', aliases: ['masuk', 'mulai'] },
  { key: 'lama_sewa', aliases: ['periode', 'lama'] },
  { key: 'deposit', aliases: ['uang_jaminan'] },
  { key: 'sudah_bayar_sampai', aliases: ['lunas_sampai', 'bayar_sampai'] },
  { key: 'tunggakan_awal', aliases: ['tunggakan', 'utang'] },
  { key: 'meteran_listrik', aliases: ['angka_meteran', 'kwh_terakhir'] },
  { key: 'nama_wali', aliases: ['wali', 'nama_orang_tua'] },
  { key: 'hp_wali', aliases: ['no_hp_wali', 'telepon_wali'] },
  { key: 'hubungan_wali', aliases: ['hubungan'] },
] as const satisfies readonly ImportColumn[]

export type ImportColumnKey = (typeof importColumns)[number]['key']

/** Where each column of the file stands. */
export type ImportHeaders = ReadonlyMap<ImportColumnKey, number>

const columnOf = (header: string) => {
  const wanted = normalizeHeaderKey(header)
  return importColumns.find(
    ({ key, aliases }) => key === wanted || (aliases as readonly string[]).includes(wanted),
  )
}

const MOST_TITLE_ROWS = 10

/** A single word may as well belong to a tenant's row. */
function namesColumns(cells: readonly string[]) {
  const keys = new Set(cells.map((cell) => columnOf(cell)?.key))
  keys.delete(undefined)
  return keys.has('kamar') && keys.size > 1
}

/** Above its columns a house's own list often has a title. */
export function withoutTitle({ headers, rows, allRows }: ImportSheet) {
  const at = allRows.slice(0, MOST_TITLE_ROWS).findIndex(({ cells }) => namesColumns(cells))
  if (at < 1) return { headers, rows }
  return { headers: allRows[at]!.cells.map((cell) => cell.trim()), rows: allRows.slice(at + 1) }
}

/** Tells in `messages` which columns mean nothing here. */
export function mapImportHeaders(headers: readonly string[], messages: string[]): ImportHeaders {
  const places = new Map<ImportColumnKey, number>()
  for (const [index, header] of headers.entries()) {
    const column = columnOf(header)
    if (!column) {
      if (header.trim()) messages.push(`Kolom "${header}" tidak dikenal, dilewati`)
    } else if (!places.has(column.key)) places.set(column.key, index)
  }
  if (!places.has('kamar')) {
    throw new AppError('VALIDATION', 'Kolom "kamar" wajib ada di baris judul')
  }
  return places
}
