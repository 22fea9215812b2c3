/*
 * Describes the columns that a file of customers can fill, as one constant list with two types
 * derived from it. The names of a column serve to recognise headers: `key` and `aliases` are
 * learned for the whole list before `otherPrograms`, and a name that stands under two columns goes
 * to the one learned first. Once paired, the sheet carries the `key` as its header, and the
 * importer asks for cells by that same key, so a key has to be renamed in both places. Only `nama`
 * and `telepon` are required; a file without a sure match for both goes to manual mapping first.
 */
import type { rowReader } from '../../data_io/row-reader'
import { type KnownColumn, names } from './known-column'

/** In the order of the template. */
export const customerColumns = [
  {
    key: 'nama',
    label: 'Nama pelanggan',
    aliases: names('name, nama_pelanggan, pelanggan, customer, nama_member, member'),
    otherPrograms: names(
      'customer_name, nama_customer, nama_konsumen, konsumen, full_name, nama_lengkap, contact_name, nama_kontak',
    ),
    required: true,
    formatHint: 'Teks, maks. 120 huruf',
    example: 'Rina Kartika',
  },
  {
    key: 'telepon',
    label: 'Nomor HP',
    aliases: names(
      'phone, hp, no_hp, nomor_hp, telp, whatsapp, wa, no_telepon, no_wa, nomor_telepon, handphone, no_telp',
    ),
    otherPrograms: names(
      'mobile_number, phone_number, mobile, telephone, contact_number, cell_phone, no_handphone, nomor_handphone, nomor_whatsapp, no_whatsapp, nomor_ponsel, no_ponsel, telp_wa, hp_wa, no_hp_wa',
    ),
    required: true,
    formatHint: '08xx, 62xx, atau +62xx',
    example: '0812-3456-7890',
    note: 'Nomor HP dipakai untuk mengenali pelanggan; impor ulang dengan nomor sama akan memperbarui data. Disimpan dalam bentuk +62…',
    isText: true,
  },
  {
    key: 'email',
    label: 'E-mail',
    aliases: names('e_mail, surel'),
    otherPrograms: names('email_address, alamat_email'),
    formatHint: 'Teks, maks. 120 huruf',
    example: 'rina@example.com',
    note: 'Boleh kosong',
  },
  {
    key: 'alamat',
    label: 'Alamat',
    aliases: names('address'),
    otherPrograms: names('full_address, alamat_lengkap, street_address, address_line, domisili'),
    formatHint: 'Teks, maks. 500 huruf',
    example: 'Jl. Melati 5, Bandung',
    note: 'Boleh kosong',
  },
  {
    key: 'catatan',
    label: 'Catatan',
    aliases: names('notes, note, keterangan'),
    otherPrograms: names('remarks, memo, comment, comments'),
    formatHint: 'Teks, maks. 2000 huruf',
    example: 'Suka pewangi lavender',
    note: 'Boleh kosong',
  },
  {
    key: 'tanggal_lahir',
    label: 'Tanggal lahir',
    aliases: names('tgl_lahir, birthday, birth_date, ulang_tahun, lahir'),
    otherPrograms: names('date_of_birth, dob, birthdate, tanggal_ulang_tahun, tgl_ultah'),
    formatHint: 'dd/mm/yyyy',
    example: '17/08/1990',
    note: 'Untuk ucapan ulang tahun. Kosong = tidak diubah',
  },
  {
    key: 'grup',
    label: 'Grup harga',
    aliases: names('group, customer_group, grup_harga, kelompok, golongan'),
    otherPrograms: names(
      'customer_group_name, customer_type, tipe_pelanggan, kategori_pelanggan, membership_level, level_member, tier',
    ),
    formatHint: 'Teks, maks. 40 huruf',
    example: 'GROSIR',
    note: 'Grup harga. Boleh kosong',
  },
  {
    key: 'limit_kredit',
    label: 'Limit kredit',
    aliases: names('credit_limit, limit, batas_kredit'),
    otherPrograms: names('credit_limit_amount, plafon, plafon_kredit, batas_piutang'),
    formatHint: 'Angka tanpa Rp, boleh 500.000',
    example: '500000',
    note: 'Batas piutang. Kosong = tidak diubah',
  },
  {
    key: 'poin',
    label: 'Poin',
    aliases: names('points, point, poin_member, saldo_poin'),
    otherPrograms: names(
      'loyalty_points, reward_points, total_points, jumlah_poin, sisa_poin, point_balance',
    ),
    formatHint: 'Bilangan bulat',
    example: '120',
    note: 'Saldo awal poin. Impor ulang tidak menambah dua kali',
  },
  {
    key: 'saldo_deposit',
    label: 'Saldo deposit',
    aliases: names('deposit, saldo, store_credit, saldo_member'),
    otherPrograms: names('deposit_balance, prepaid_balance, saldo_titipan'),
    formatHint: 'Angka tanpa Rp, boleh 50.000',
    example: '50000',
    note: 'Saldo awal deposit. Impor ulang tidak menambah dua kali',
  },
  {
    key: 'saldo_piutang',
    label: 'Saldo piutang',
    aliases: names('piutang, opening_balance, saldo_awal_piutang, hutang'),
    otherPrograms: names(
      'sisa_piutang, total_piutang, outstanding, outstanding_balance, receivable, accounts_receivable, amount_due, sisa_tagihan, total_hutang, sisa_hutang, unpaid_amount, utang',
    ),
    formatHint: 'Angka tanpa Rp, boleh 75.000',
    example: '75000',
    note: 'Piutang lama yang belum dibayar. Impor ulang tidak membuat piutang kedua',
  },
  {
    key: 'jatuh_tempo',
    label: 'Jatuh tempo',
    aliases: names('due_date, tempo, tanggal_jatuh_tempo'),
    otherPrograms: names('due, tanggal_tempo, tgl_jatuh_tempo, payment_due_date'),
    formatHint: 'dd/mm/yyyy',
    example: '31/12/2026',
    note: 'Untuk piutang. Boleh kosong',
  },
] as const satisfies readonly KnownColumn[]

/**
 * The union of the keys above, from `nama` to `jatuh_tempo`. It works because `as const satisfies`
 * checks the entries against `KnownColumn` and still keeps each key as a literal; with a plain
 * annotation the keys would take the type that `KnownColumn` gives them. A new entry widens the
 * union by itself, but its cells have no effect until the importer or the opening balances read
 * them.
 */
export type CustomerColumnKey = (typeof customerColumns)[number]['key']

/**
 * The reader of one row, limited to the keys above, so that a misspelt column fails to compile.
 * The type argument after `rowReader` picks the variant without calling it, and the type-only
 * import loads nothing at run time. `readValues` takes the fields of the customer from such a
 * reader, and the opening balances are read from the same one.
 */
export type CustomerReader = ReturnType<typeof rowReader<CustomerColumnKey>>
