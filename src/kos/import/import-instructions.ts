/** On the page of the import, and in the template. */
export const importInstructions = [
  'Satu baris = satu kamar. Isi nama penghuni bila kamar sedang terisi.',
  'Kolom kamar ditulis sebagai teks supaya 001 tetap 001.',
  'Nomor HP dipakai untuk mengenali penghuni: nomor yang sama tidak dibuat dua kali.',
  'Sudah bayar sampai: bulan terakhir yang sudah lunas. Tagihan dibuat mulai bulan sesudahnya.',
  'Sewa kontrak 3, 6, atau 12 bulan dianggap sudah dibayar di muka. Listrik, air, dan biaya bulanan tetap ditagih.',
  'Tunggakan awal masuk ke tagihan pertama. Deposit dicatat sebagai saldo awal tanpa uang masuk.',
  'Wali (tidak wajib): nama, HP, dan hubungan. Wali dari impor menunggu persetujuan penghuni sebelum bisa melihat apa pun.',
  'Semua baris harus benar dulu. Bila ada yang salah, perbaiki filenya lalu pilih lagi.',
]
