import type { AppContext } from '../store/app-context'
import { type Passes, runPasses } from './passes'

const passes: Passes = {
  async 'payment proofs'(app) {
    const { syncPaymentProofPhotos } = await import('../pos/payment-proofs/proof-cloud')
    await syncPaymentProofPhotos(app)
  },
  async 'kos photos'(app) {
    const { syncKosPhotos } = await import('../kos/photos/kos-photo-cloud')
    await syncKosPhotos(app)
  },
}

const running = new WeakMap<AppContext, Promise<void>>()

/** Brings the cloud's copies in line with this phone's photos. Who asks meanwhile waits for the same pass. */
export function exchangePhotos(app: AppContext): Promise<void> {
  const pass = running.get(app) ?? runPasses(app, passes).finally(() => running.delete(app))
  running.set(app, pass)
  return pass
}
