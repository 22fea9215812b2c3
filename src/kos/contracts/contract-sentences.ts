import { lateFeeRuleOf } from '../../billing/invoices/late-fee'
import type { Fee, Terms } from '../../billing/terms/terms'
import type { JsonObject } from '../../values/json'
import { rupiahText } from '../../values/money'
import { bpsToPercentText } from '../../values/percent'

/** What a contract says where there is nothing to tell. */
export const none = 'tidak ada'

/** "Rp10.000 per hari, paling banyak Rp100.000" */
export function lateFeeSentence(late: JsonObject | undefined): string {
  const { mode, amountIdr, bps, capIdr } = lateFeeRuleOf(late ?? {})
  const cap = capIdr > 0 ? `, paling banyak ${rupiahText(capIdr)}` : ''
  switch (mode) {
    case 'PER_DAY':
      return `${rupiahText(amountIdr)} per hari${cap}`
    case 'ONCE':
      return `${rupiahText(amountIdr)} sekali`
    case 'PERCENT':
      return `${bpsToPercentText(bps)}% dari sisa tagihan${cap}`
    case 'OFF':
      return none
  }
}

/** Follows the words "Tanda jadi". */
export const bookingRuleSentence = (rule: string | null) =>
  `${rule === 'JADI_DEPOSIT' ? 'menjadi bagian uang jaminan (deposit)' : 'memotong sewa pertama'}; bila batal sebelum masuk, tanda jadi hangus`

export const dueSentence = (due: Terms['due'] | undefined) =>
  due?.rule === 'FIXED_DAY'
    ? `tanggal ${due.day}`
    : `tanggal ${due?.day ?? '-'}, sama dengan tanggal masuk`

/** Follows the price of the rent and the word "per". */
export function rentPeriodWord(months: number) {
  if (months === 12) return 'tahun'
  return months < 2 ? 'bulan' : `${months} bulan`
}

/** "Sampah Rp20.000, Air galon Rp15.000 per orang" */
export const feesSentence = (fees: readonly Fee[]) =>
  fees
    .map(({ label, amountIdr, per, qty }) => {
      const price = rupiahText(amountIdr * (per === 'ITEM' ? qty : 1))
      return `${label} ${price}${per === 'PERSON' ? ' per orang' : ''}`
    })
    .join(', ') || none
