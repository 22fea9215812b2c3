import { wrap } from 'comlink'
import type { HousesWorker } from './houses.worker'

/** Read by the script that drives the browser. */
Object.assign(window, {
  houses: wrap<HousesWorker>(
    new Worker(new URL('./houses.worker.ts', import.meta.url), { type: 'module' }),
  ),
})
