import { ShiftScreen } from '../../../pos/cash/screens/ShiftScreen'
import { useCore } from '../../../ui/core'
import { OldOverpaymentCard } from './OldOverpaymentCard'

/** Old overpayments may have been counted into the drawer: the owner decides about them. */
export function Component() {
  const { data: summary } = useCore((core) => core.payments.oldOverpaymentSummary)
  return <ShiftScreen notice={summary && <OldOverpaymentCard summary={summary} />} />
}
