/** The words of the guide, on its screen and in the template alike. */
export const importSteps = [
  'Unduh templat di layar Impor data (Excel .xlsx atau CSV).',
  'Isi di Excel atau Google Sheets: satu baris = satu data. Baris judul (baris 1) jangan diubah. Baris contoh boleh ditimpa atau dihapus.',
  'Simpan sebagai .xlsx, atau .csv (pemisah koma atau titik koma, UTF-8).',
  'Di HP: Pengaturan → Cadangan → Impor data → pilih jenis data → Pilih file. Pindah dari aplikasi lain: ekspor datanya ke Excel atau CSV, lalu pilih file itu langsung.',
  'Pasangkan kolom: bila judul kolom file berbeda dari templat, pilih kolom Dravio untuk tiap kolom file. Yang tidak perlu, pilih Tidak dipakai. Pasangan ini diingat untuk impor berikutnya.',
  'Cek pratinjau: berapa data baru, diperbarui, tidak berubah, dan baris yang salah (dengan nomor barisnya).',
  'Perbaiki baris yang salah di file, lalu pilih file lagi. Tombol Simpan aktif bila semua baris benar.',
  'Simpan: semua data masuk sekaligus (kalau gagal, tidak ada yang tersimpan) lalu ikut sinkron ke HP / komputer lain.',
]

/**
 * Each entry becomes one line under "Aturan" on the guide sheet of the template, which puts the
 * bullet in front, so the texts carry none. The limits named here, such as 15 header rows and
 * 5.000 rows per file, are plain words tied to no constant: whoever changes a limit has to change
 * its sentence too. The first rule rests on the opening balances: with 100 points imported before
 * and 120 in the file, 20 are posted.
 */
export const importRules = [
  'Impor ulang file yang sama aman: data yang sudah ada diperbarui, tidak dobel. Saldo awal (poin, deposit, piutang, kuota) tidak dihitung dua kali — yang tersimpan adalah selisihnya.',
  'Pelanggan dikenali dari nomor HP (0812…, 62812…, +62 812… dianggap sama), jadi kolom telepon wajib diisi. Impor ulang dengan nomor sama akan memperbarui data pelanggan itu.',
  'Produk dikenali dari SKU, lalu barcode, lalu nama yang sama.',
  'Sel kosong pada data yang sudah ada = tidak diubah.',
  'Angka boleh ditulis 15000, 15.000, atau Rp 15.000. Koma untuk desimal: 2,5 kg. Uang dibulatkan ke rupiah.',
  'Tanggal ditulis dd/mm/yyyy (31/12/2026). Sel tanggal Excel juga bisa dibaca.',
  'Judul kolom boleh ada di salah satu dari 15 baris pertama; baris judul laporan, nama toko, atau tanggal di atasnya dilewati. Kolom yang belum dikenali dipasangkan di layar Pasangkan kolom.',
  'Maksimal 5.000 baris per file.',
]

/**
 * Pairs of what a person sees and what to do about it, shown side by side in two columns of the
 * guide sheet, in this order. The problems echo messages of the import, with "…" where a message
 * names the field, but nothing links the two: a reworded message needs its entry here reworded by
 * hand. The same holds for the column "Kesalahan", whose name is set in errorRowsFile. That column
 * may stay in a corrected file, since a header that no column knows is passed over.
 */
export const importMistakes = [
  {
    problem: 'Kolom wajib Nama produk belum dipasangkan',
    fix: 'Di layar Pasangkan kolom, pilih kolom file yang berisi nama untuk Nama produk (atau Nama pelanggan).',
  },
  {
    problem: 'Nomor HP rusak oleh Excel (6.28123E+12)',
    fix: 'Kolom telepon terbaca sebagai angka. Ubah format kolom ke Teks, lalu ketik ulang nomornya.',
  },
  {
    problem: 'Nomor HP tidak valid',
    fix: 'Pakai nomor Indonesia: 08…, 628…, atau +62…, 9–13 angka. Nomor luar negeri belum didukung.',
  },
  { problem: '… bukan angka', fix: 'Tulis angka saja, tanpa huruf. Contoh: 15000 atau 15.000.' },
  {
    problem: '… membingungkan (15,000)',
    fix: 'Di Indonesia koma = desimal. Tulis 15000 atau 15.000 untuk lima belas ribu.',
  },
  { problem: '… tidak ada di kalender', fix: 'Tanggal salah, mis. 31/02. Tulis dd/mm/yyyy.' },
  {
    problem: 'Tanggal lahir tidak boleh di masa depan',
    fix: 'Periksa tahunnya. Tulis dd/mm/yyyy, mis. 17/08/1990.',
  },
  {
    problem: 'Banyak baris salah',
    fix: 'Tekan Unduh baris yang salah: file berisi baris itu saja dengan kolom Kesalahan. Perbaiki, hapus kolom Kesalahan bila mau, lalu pilih file itu lagi.',
  },
  {
    problem: 'Telepon / SKU sama dengan baris lain',
    fix: 'Satu data hanya boleh muncul sekali di file. Gabungkan barisnya.',
  },
  {
    problem: 'SKU / barcode sudah dipakai produk lain',
    fix: 'Ganti SKU / barcode, atau samakan nama produknya bila memang produk yang sama.',
  },
  {
    problem: 'Paket / pelanggan belum ada (kuota)',
    fix: 'Impor pelanggan dan buat paketnya dulu, baru impor sisa kuota.',
  },
]
