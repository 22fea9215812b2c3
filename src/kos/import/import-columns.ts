/*
 * Defines the columns that an import knows and finds where each stands in a file. withoutTitle
 * first drops what stands above the row of headers; mapImportHeaders then turns the headers that
 * are left into places by key, by which the cells of a row are read. The same list fills the
 * template and its guide, so a column added here shows up there as well.
 */
import { type ImportColumn, normalizeHeaderKey } from '../../data_io/import-columns'
import type { ImportSheet } from '../../data_io/import-sheet'
import { AppError } from '../../values/app-error'

/**
 * The guide of the template prints hint and note beside the key; a missing note becomes an empty
 * cell.
 */
export interface ExplainedColumn extends ImportColumn {
  /** What a cell looks like. */
  hint: string
  note?: string
}

/** In the order of the template, which explains them as well. */
export const importColumns = [
  {
    key: 'kamar',
    aliases: ['kode_kamar', 'no_kamar', 'nomor_kamar', 'unit'],
    hint: 'Teks, maks. 20 huruf',
    note: 'Kode kamar. Ketik sebagai teks supaya 001 tidak jadi 1.',
  },
  { key: 'lantai', aliases: [], hint: 'Angka', note: 'Kosong = 1' },
  {
    key: 'jenis_kamar',
    aliases: ['jenis', 'tipe_kamar'],
    hint: 'Teks',
    note: 'Jenis baru dibuat otomatis',
  },
  {
    key: 'harga_bulanan',
    aliases: ['harga', 'sewa_bulanan', 'sewa'],
    hint: 'Angka tanpa Rp',
    note: 'Wajib untuk jenis kamar baru',
  },
  {
    key: 'cara_listrik',
    aliases: ['listrik'],
    hint: 'Termasuk / Token / Submeter',
    note: 'Kosong = ikut jenis kamar',
  },
  { key: 'nomor_meter_token', aliases: ['id_pelanggan_pln', 'nomor_meter'], hint: 'Teks' },
  {
    key: 'nama_penghuni',
    aliases: ['nama', 'penghuni'],
    hint: 'Teks, maks. 120 huruf',
    note: 'Kosong = kamar kosong',
  },
  {
    key: 'hp',
    aliases: ['no_hp', 'telepon', 'nomor_hp', 'whatsapp'],
    hint: 'Nomor HP',
    note: 'Wajib bila ada penghuni',
  },
  {
    key: 'tanggal_masuk',
    aliases: ['masuk', 'mulai'],
    hint: 'dd/mm/yyyy',
    note: 'Wajib bila ada penghuni',
  },
  {
    key: 'lama_sewa',
    aliases: ['periode', 'lama'],
    hint: '0, 1, 3, 6, 12 (bulan)',
    note: '0 atau kosong = bulanan terus',
  },
  {
    key: 'deposit',
    aliases: ['uang_jaminan'],
    hint: 'Angka tanpa Rp',
    note: 'Uang jaminan yang Anda pegang sekarang',
  },
  {
    key: 'sudah_bayar_sampai',
    aliases: ['lunas_sampai', 'bayar_sampai'],
    hint: 'mm/yyyy',
    note: 'Kosong = bulan berjalan belum dibayar',
  },
  {
    key: 'tunggakan_awal',
    aliases: ['tunggakan', 'utang'],
    hint: 'Angka tanpa Rp',
    note: 'Masuk ke tagihan pertama',
  },
  {
    key: 'meteran_listrik',
    aliases: ['angka_meteran', 'kwh_terakhir'],
    hint: 'Angka',
    note: 'Angka meteran kamar submeter terakhir',
  },
  {
    key: 'nama_wali',
    aliases: ['wali', 'nama_orang_tua'],
    hint: 'Teks, maks. 80 huruf',
    note: 'Tidak wajib. Wali menunggu persetujuan penghuni',
  },
  {
    key: 'hp_wali',
    aliases: ['no_hp_wali', 'telepon_wali'],
    hint: 'Nomor HP',
    note: 'Wajib bila ada nama wali',
  },
  {
    key: 'hubungan_wali',
    aliases: ['hubungan'],
    hint: 'Ayah / Ibu / Wali / Suami/Istri / Saudara / lainnya',
    note: 'Kosong = Wali',
  },
] as const satisfies readonly ExplainedColumn[]

/**
 * Taken from the list itself, which needs its "as const": a misspelt key in otherNames or in the
 * template's samples then fails to compile.
 */
export type ImportColumnKey = (typeof importColumns)[number]['key']

/** Where each column of the file stands. */
export type ImportHeaders = ReadonlyMap<ImportColumnKey, number>

/** What houses call them as well, where no column has one of the names above. */
const otherNames: Readonly<Record<string, ImportColumnKey>> = {
  harga_sewa: 'harga_bulanan',
  harga_kamar: 'harga_bulanan',
  sewa_per_bulan: 'harga_bulanan',
  tarif: 'harga_bulanan',
  wa: 'hp',
  no_wa: 'hp',
  telp: 'hp',
  no_telp: 'hp',
  tgl_masuk: 'tanggal_masuk',
  lunas_s_d: 'sudah_bayar_sampai',
  bayar_s_d: 'sudah_bayar_sampai',
  hutang: 'tunggakan_awal',
}

/**
 * Knows only the key and its aliases. The names in otherNames are kept apart because they may take
 * a column only after these had their turn.
 */
const columnOf = (header: string): ImportColumnKey | undefined => {
  const wanted = normalizeHeaderKey(header)
  return importColumns.find(
    ({ key, aliases }) => key === wanted || (aliases as readonly string[]).includes(wanted),
  )?.key
}

const otherColumnOf = (header: string) => otherNames[normalizeHeaderKey(header)]

/**
 * Counted from the top of the sheet. A row of headers further down is not looked for.
 */
const MOST_TITLE_ROWS = 10

/** A single word may as well belong to a tenant's row. */
function namesColumns(cells: readonly string[]) {
  // A set, so two names of one column count once: "kamar" beside "unit" gives one key and is not
  // enough, "kamar" beside "nama" gives two. Unknown cells all come out as undefined, which is
  // removed lest it count as a second column.
  const keys = new Set(cells.map((cell) => columnOf(cell) ?? otherColumnOf(cell)))
  keys.delete(undefined)
  return keys.has('kamar') && keys.size > 1
}

/** Above its columns a house's own list often has a title. */
export function withoutTitle({ headers, rows, allRows }: ImportSheet) {
  // Both -1 (no such row) and 0 (the first row) keep the headers as the sheet gave them. With a
  // title in row 0 and the columns in row 2, the tenants start at index 3.
  const at = allRows.slice(0, MOST_TITLE_ROWS).findIndex(({ cells }) => namesColumns(cells))
  if (at < 1) return { headers, rows }
  return { headers: allRows[at]!.cells.map((cell) => cell.trim()), rows: allRows.slice(at + 1) }
}

/** Tells in `messages` which columns mean nothing here. */
export function mapImportHeaders(headers: readonly string[], messages: string[]): ImportHeaders {
  // The caller's messages are added to, not replaced. Of two columns with the same key the one
  // further left keeps the place.
  const places = new Map<ImportColumnKey, number>()
  const others: [index: number, header: string][] = []
  for (const [index, header] of headers.entries()) {
    const key = columnOf(header)
    if (!key) others.push([index, header])
    else if (!places.has(key)) places.set(key, index)
  }
  // Only now, when every header with a proper name has its place. For "tarif" followed by "harga",
  // the second takes harga_bulanan in the first pass, and "tarif" is reported as passed over. Done
  // in one pass, "tarif" would win by standing first. Empty headers are skipped silently.
  for (const [index, header] of others) {
    const key = otherColumnOf(header)
    if (key && !places.has(key)) places.set(key, index)
    else if (header.trim()) messages.push(`Kolom "${header}" tidak dikenal, dilewati`)
  }
  // Without the room no row can be planned, so this ends the whole check instead of adding a
  // message. Other columns may be absent; what a row lacks is told row by row.
  if (!places.has('kamar')) {
    throw new AppError('VALIDATION', 'Kolom "kamar" wajib ada di baris judul')
  }
  return places
}
