/*
 * Builds the Indonesian text that goes first into the archive, out of counts the bundle has
 * already gathered. It can therefore be called only after the sheets and tables are packed.
 */
import { appIdentity } from '../../values/identity'

interface Contents {
  now: Date
  storeName: string | null
  /**
   * rows counts the data rows, without the header.
   */
  sheets: readonly { file: string; title: string; rows: number }[]
  tables: number
}

/** Tells whoever opens the archive, perhaps years later, what is in it. */
export function readMeText({ now, storeName, sheets, tables }: Contents) {
  const two = (value: number) => String(value).padStart(2, '0')
  // Day first and in the phone's local time, unlike the UTC times in the data: 15 March 2026 gives
  // 15/03/2026.
  const day = `${two(now.getDate())}/${two(now.getMonth() + 1)}/${now.getFullYear()}`
  // Titles line up because file names are padded to 24 characters. Tests match several of these
  // lines to the letter, spaces included.
  const lines = [
    `EKSPOR SEMUA DATA — ${appIdentity.productName.toUpperCase()}`,
    '',
    `Usaha        : ${storeName ?? '-'}`,
    `Dibuat       : ${day} ${two(now.getHours())}.${two(now.getMinutes())}`,
    `Versi aplikasi: ${appIdentity.version}`,
    '',
    'Data ini milik Anda. File utama berformat Excel (.xlsx); folder lengkap/ berformat CSV (pemisah koma, UTF-8).',
    'Semuanya bisa dibuka dengan Excel, Google Sheets, atau LibreOffice. Uang dalam rupiah (15000 = Rp15.000).',
    'Di file CSV, jumlah barang memakai titik desimal (1.5 = 1,5 kg).',
    'Waktu memakai format ISO (2026-10-21T09:30:00.000Z = jam UTC; tambahkan 7 jam untuk WIB).',
    '',
    'FILE UTAMA (Excel, mudah dibaca)',
    ...sheets.map(({ file, title, rows }) => `- ${file.padEnd(24)} ${title} (${rows} baris)`),
    '',
    `FOLDER lengkap/ (${tables} tabel)`,
    'Salinan setiap tabel database apa adanya, dengan nama kolom asli. Pakai folder ini bila Anda pindah aplikasi',
    'atau butuh data yang tidak ada di file utama.',
    '',
    'TIDAK DIIKUTKAN demi keamanan: PIN pengguna, kunci HP ini, tautan penghuni, kode ambil paket dan kartu gerbang, kata sandi/kunci integrasi,',
    'serta foto (nota pengeluaran, gambar produk).',
    '',
    'Untuk memindahkan data ke HP lain, pakai menu Backup (file .sqlite), bukan file ini.',
  ]
  // Ends each line, the last included, with CRLF, which older Windows editors need to show line
  // breaks.
  return lines.map((line) => `${line}\r\n`).join('')
}
