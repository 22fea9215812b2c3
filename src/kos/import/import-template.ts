import { type CellValue, writeXlsxWorkbook } from '../../data_io/xlsx-writer'
import type { Delivery } from '../../printing/delivery'
import type { StoreService } from '../../store/store-service'
import { type ExplainedColumn, type ImportColumnKey, importColumns } from './import-columns'
import { importInstructions } from './import-instructions'

/** Cells that a spreadsheet program would change: 001, 0812…, or 05/08 taken for a day of May. */
const textColumns: readonly ImportColumnKey[] = [
  'kamar',
  'nomor_meter_token',
  'hp',
  'tanggal_masuk',
  'sudah_bayar_sampai',
  'hp_wali',
]

const room = {
  lantai: 1,
  jenis_kamar: 'Standar',
  harga_bulanan: 1_500_000,
  cara_listrik: 'Token',
}

/** A room with a tenant and an empty one. Nobody has these numbers. */
const samples: readonly Partial<Record<ImportColumnKey, CellValue>>[] = [
  {
    ...room,
    kamar: '001',
    nomor_meter_token: '14012345678',
    nama_penghuni: 'Dewi Anggraini',
    hp: '081200000001',
    tanggal_masuk: '15/08/2026',
    lama_sewa: 0,
    deposit: 1_500_000,
    sudah_bayar_sampai: '10/2026',
    tunggakan_awal: 0,
    nama_wali: 'Ratna Anggraini',
    hp_wali: '081200000002',
    hubungan_wali: 'Ibu',
  },
  { ...room, kamar: '002' },
]

export function buildKosImportTemplate(): Uint8Array {
  const keys = importColumns.map(({ key }) => key)
  return writeXlsxWorkbook([
    {
      name: 'Data',
      rows: [keys, ...samples.map((sample) => keys.map((key) => sample[key] ?? ''))],
      textColumns: new Set(textColumns.map((key) => keys.indexOf(key))),
    },
    { name: 'Petunjuk', rows: guide(), widths: [24, 50, 60] },
  ])
}

/** Whoever fills the file in at a computer has the page of the import on their phone. */
function guide(): CellValue[][] {
  const columns: readonly ExplainedColumn[] = importColumns
  return [
    ['Kolom', 'Isi', 'Catatan'],
    ...columns.map(({ key, hint, note = '' }) => [key, hint, note]),
    [],
    ...importInstructions.map((line) => [line]),
  ]
}

export function kosImportTemplate(store: StoreService): Delivery {
  store.requirePermission('settings.manage')
  return {
    subject: 'Templat impor kamar & penghuni',
    file: {
      name: 'templat-impor-kamar-penghuni.xlsx',
      type: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
      content: buildKosImportTemplate(),
    },
  }
}
