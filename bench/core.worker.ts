/*
 * Runs the app's core in a worker on a store with 500 rooms and offers a few reads and writes over
 * comlink. `start` has to finish first, since it sets the `app` and `core` that the other methods
 * share. Commits and reads by key are timed in here, while the list and the board are returned for
 * the caller to time.
 */
import { expose } from 'comlink'
import type { CoreApi } from '../src/app/api'
import { startApp } from '../src/app/core'
import { browserCorePhone } from '../src/platform/core-phone'
import type { PagePhone } from '../src/platform/phone'
import type { AppContext } from '../src/store/app-context'
import { coreApi } from '../test/core-api'
import { fillWithRooms } from '../test/many-rooms'
import { median } from './median'

let app: AppContext
let core: CoreApi

/** Times in batches: the browser's clock is too coarse for one read. */
function timeBatches(batch: number, work: () => void) {
  const results: number[] = []
  for (let i = 0; i < 50; i++) {
    const start = performance.now()
    for (let j = 0; j < batch; j++) work()
    // A batch of 500 reads that takes 4 ms counts as 0.008 ms for each.
    results.push((performance.now() - start) / batch)
  }
  return median(results)
}

const worker = {
  async start() {
    const device = { info: async () => ({}) }
    // The page's part of the phone is reduced to a device without details.
    const page = { device } as unknown as PagePhone
    app = await startApp({ ...(await browserCorePhone()), ...page })
    core = await coreApi(app)
    await core.signIn.createStore(
      {
        name: 'Kos Besar',
        address: '',
        phone: '',
        ownerName: 'Sari',
        username: 'sari',
        pin: '1234',
        ownerPhone: '',
      },
      'LENGKAP',
    )
    fillWithRooms(app.db, { rooms: 500, leases: 400 })
  },
  smallCommit: () =>
    timeBatches(5, () => app.db.transaction(() => app.db.writeMeta('bench', `${Math.random()}`))),
  readByKey: () =>
    timeBatches(500, () => app.db.selectOne('SELECT * FROM settings WHERE key = ?', ['kos'])),
  listOf500: () => app.db.select('SELECT * FROM kos_units LIMIT 500'),
  board: () => core.rooms.board(),
}

export type BenchWorker = typeof worker

expose(worker)
