import { useNavigate } from 'react-router'
import { askConfirmation } from '../../../ui/confirm'
import { useCoreClient } from '../../../ui/core'

/**
 * `if (!(await guardCashReceipt())) return` comes before whatever takes cash or gives it back. Who
 * has to open a shift first is led there, and tries again afterwards.
 */
export function useCashReceiptGuard() {
  const core = useCoreClient()
  const navigate = useNavigate()
  const promptOpenShift = async () => {
    const wantsShift = await askConfirmation({
      title: 'Shift belum dibuka',
      text: 'Buka shift dulu sebelum menerima pembayaran.',
      yes: 'Buka shift',
      no: 'Nanti',
      testId: 'shift-prompt-open',
    })
    if (wantsShift) navigate('/kas')
    return false
  }
  return async () => (await core.cash.mayTakeCash()) || promptOpenShift()
}
