import { useEffect } from 'react'
import { browserPagePhone } from '../../../platform/page-phone'
import { GuardTaskAlarm } from '../../guardians/screens/GuardTaskAlarm'

/** What holds as long as somebody keeps the gate, whichever page they have open. */
export function KeptGate() {
  useEffect(() => {
    const { device } = browserPagePhone()
    void device.keepScreenOn(true)
    return () => void device.keepScreenOn(false)
  }, [])
  return <GuardTaskAlarm />
}
