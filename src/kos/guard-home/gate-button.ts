import type { StoreService } from '../../store/store-service'
import { canOperateGate } from '../gate/gate-rights'
import { kosGateText } from '../settings/gate-config'

/** What leads from a home to the guard post; undefined: this person doesn't work there. */
export const gateButtonText = (store: StoreService) =>
  canOperateGate(store) ? kosGateText('home') : undefined
