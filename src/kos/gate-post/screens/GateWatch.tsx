import { useLate } from '../../../ui/late'
import { isGateKept, useVisit } from './post-home'

/** Stands over all pages as long as somebody is signed in. */
export function GateWatch() {
  useVisit()
  return isGateKept.use() ? <Watch /> : null
}

function Watch() {
  const late = useLate(() => import('./KeptGate'))
  return late && <late.KeptGate />
}
