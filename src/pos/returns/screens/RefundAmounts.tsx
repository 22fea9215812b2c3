/*
 * Shows how a return splits up: the total always, the part taken off the debt and the part given
 * back only when they are above zero, so a plain cash return has no debt row.
 */
import { KeyValueRow } from '../../../ui/rows'
import { rupiahText } from '../../../values/money'
import { methodLabel } from '../../cash/method-labels'

interface RefundAmountsProps {
  total: number
  receivableCredit: number
  payout: number
  method: string
}

export const RefundAmounts = ({ total, receivableCredit, payout, method }: RefundAmountsProps) => (
  <>
    <KeyValueRow label="Total retur" value={rupiahText(total)} strong />
    {receivableCredit > 0 && (
      <KeyValueRow label="Memotong piutang" value={rupiahText(receivableCredit)} />
    )}
    {payout > 0 && (
      <KeyValueRow
        label={`Dikembalikan (${methodLabel(method)})`}
        value={rupiahText(payout)}
        strong
      />
    )}
  </>
)
