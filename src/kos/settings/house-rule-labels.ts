/*
 * Turns a room's house rules into one line of short labels, leaving out those that are unset or
 * unknown.
 */
import { rupiahText } from '../../values/money'
import type { HouseRules } from './house-rules'

const genderLabels = { PRIA: 'Khusus pria', WANITA: 'Khusus wanita', CAMPUR: 'Campur' }
const petLabels = { NO: 'Tanpa hewan', SOME: 'Hewan tertentu boleh', YES: 'Boleh hewan' }

/** What somebody who looks for a room asks first: "Khusus wanita · Tanpa rokok · Tanpa hewan". */
export const houseRuleLabels = (rules: Partial<HouseRules>): string =>
  [
    rules.gender && genderLabels[rules.gender],
    rules.couples === true && 'Pasutri boleh',
    (rules.smoking === 'NO' || rules.smoking === 'AREA') && 'Tanpa rokok',
    rules.pets && petLabels[rules.pets],
    overnightLabel(rules),
  ]
    .filter(Boolean)
    .join(' · ')

/**
 * NO is tested first, so a leftover price is not shown. 25000 gives `Tamu menginap
 * Rp25.000/malam`; with 0 or no price the plain label stands if `overnight` is set.
 */
function overnightLabel({ overnight, overnightPriceIdr }: Partial<HouseRules>) {
  if (overnight === 'NO') return 'Tanpa tamu menginap'
  if (overnightPriceIdr) return `Tamu menginap ${rupiahText(overnightPriceIdr)}/malam`
  return overnight && 'Tamu boleh menginap'
}
