import type { StoreService } from '../../store/store-service'
import { kosGateText } from '../gate/gate-config'
import { canOperateGate } from '../gate/gate-rights'

/** What leads from a home to the guard post; undefined: this person doesn't work there. */
export const gateButtonText = (store: StoreService) =>
  canOperateGate(store) ? kosGateText('home') : undefined
