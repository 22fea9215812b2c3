import { clockText, localDay } from '../../values/days'
import { appIdentity } from '../../values/identity'

export interface WrittenSheet {
  name: string
  title: string
  rows: number
}

interface Exported {
  storeName: string | null
  now: Date
  sheets: readonly WrittenSheet[]
  tables: number
}

/** Lies on top in the archive, for who opens it years later. */
export function exportReadMe({ storeName, now, sheets, tables }: Exported) {
  const { productName, version } = appIdentity
  const day = localDay(now).split('-').reverse().join('/')
  const lines = [
    `EKSPOR SEMUA DATA — ${productName.toUpperCase()}`,
    '',
    `Usaha        : ${storeName || '-'}`,
    `Dibuat       : ${day} ${clockText(now, '.')}`,
    `Versi aplikasi: ${version}`,
    '',
    'Data ini milik Anda. File utama berformat Excel (.xlsx); folder lengkap/ berformat CSV (pemisah koma, UTF-8).',
    'Semuanya bisa dibuka dengan Excel, Google Sheets, atau LibreOffice. Uang dalam rupiah (15000 = Rp15.000).',
    'Di file CSV, jumlah barang memakai titik desimal (1.5 = 1,5 kg).',
    'Waktu memakai format ISO (2026-10-21T09:30:00.000Z = jam UTC; tambahkan 7 jam untuk WIB).',
    '',
    'FILE UTAMA (Excel, mudah dibaca)',
    ...sheets.map(({ name, title, rows }) => `- ${name.padEnd(24)} ${title} (${rows} baris)`),
    '',
    `FOLDER lengkap/ (${tables} tabel)`,
    'Salinan setiap tabel database apa adanya, dengan nama kolom asli. Pakai folder ini bila Anda pindah aplikasi',
    'atau butuh data yang tidak ada di file utama.',
    '',
    'TIDAK DIIKUTKAN demi keamanan: PIN pengguna, kunci perangkat, kode tautan, paket, dan gerbang, kata sandi/kunci integrasi,',
    'serta foto (nota pengeluaran, gambar produk).',
    '',
    'Untuk memindahkan data ke HP lain, pakai menu Backup (file .sqlite), bukan file ini.',
    '',
  ]
  return lines.map((line) => `${line}\r\n`).join('')
}
