/** What the rows of a table are to the people of the house. */
const names: readonly (readonly [RegExp, string])[] = [
  [/^(users|roles)$/, 'Staf'],
  [/^(locations|business_profile)$/, 'Cabang & profil'],
  [/^(settings|module_flags)$/, 'Pengaturan'],
  [/^(sales?|payments|refunds?|receivable)/, 'Transaksi'],
  [/^(shifts|cash_|account_|expenses|kos_cost)/, 'Kas & pengeluaran'],
  [/^(payment_proofs|kos_photos)$/, 'Foto'],
  [/^bill_/, 'Tagihan'],
  [/^kos_(lease|guest|moveout|inspection|prospect)/, 'Kontrak & tamu'],
  [/^kos_meter/, 'Meteran'],
  [/^(customer|kos_tenant|kos_identity)/, 'Penghuni'],
  [/^kos_(unit|fee)/, 'Kamar & biaya'],
  [/^kos_(ticket|vendor)/, 'Gangguan'],
  [/^kos_package/, 'Paket'],
  [/^kos_(gate|guard)/, 'Buku keluar-masuk'],
  [/^kos_(facilit|announcement|feedback|rule)/, 'Fasilitas & pengumuman'],
]

/**
 * The first pattern that fits gives the name. Many are tied only to the start, so kos_units fits
 * kos_(unit|fee) and becomes 'Kamar & biaya', while payment_proofs does not fit 'payments' and
 * goes on to 'Foto'. A table that fits none still gets a name.
 */
export const rowName = (table: string) =>
  names.find(([pattern]) => pattern.test(table))?.[1] ?? 'Data lain'
