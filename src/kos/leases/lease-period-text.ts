/** For how long a lease runs: "Bulanan terus", "3 bulan", "1 tahun". */
export function leasePeriodLabel(months: number) {
  if (months === 0) return 'Bulanan terus'
  return months === 12 ? '1 tahun' : `${months} bulan`
}
