/*
 * Gathers the sync calls that the screens make on a store, all wrapped in signedIn. Some pass
 * straight to the module that does the work, while switchOn and sendRefused also start a run
 * afterwards, so that what is waiting goes out at once.
 */
import { signedIn } from '../../store/calls'
import type { StoreService } from '../../store/store-service'
import { storeDevices } from '../claims/store-devices'
import { switchSyncOff, switchSyncOn } from '../membership/switch-sync'
import { sendRefusedRows } from '../refused-rows'
import { runSync } from '../sync-run'
import { syncPage } from './sync-page'

export const syncApi = signedIn({
  page: syncPage,
  run: (store: StoreService) => runSync(store),
  async switchOn(store: StoreService, code: string, mayMerge: boolean) {
    // Awaited, so that a refusal reaches the caller and no run starts after it.
    await switchSyncOn(store, code, mayMerge)
    // The first run takes a while, and nobody has to watch it.
    void runSync(store)
  },
  switchOff: switchSyncOff,
  devices: storeDevices,
  // The rows are queued before the run starts, and the caller gets the run's promise, so its
  // action lasts until the run is over.
  sendRefused(store: StoreService) {
    sendRefusedRows(store.db)
    return runSync(store)
  },
})
