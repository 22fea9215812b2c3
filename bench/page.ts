/*
 * Puts `measure` on `window`, which starts the worker, has it time its own quick calls and times
 * the larger reads from here, so that these include the way through the worker and back.
 */
import { wrap } from 'comlink'
import type { BenchWorker } from './core.worker'
import { median } from './median'

const worker = wrap<BenchWorker>(
  new Worker(new URL('./core.worker.ts', import.meta.url), { type: 'module' }),
)

async function timeCalls(call: () => Promise<unknown>, times = 50) {
  const results: number[] = []
  for (let i = 0; i < times; i++) {
    const start = performance.now()
    await call()
    results.push(performance.now() - start)
  }
  return median(results)
}

/** What the script that drives the browser reads, in milliseconds. */
export async function measure() {
  await worker.start()
  // Awaited one by one, so no call queues in the worker behind another.
  return {
    'small commit': await worker.smallCommit(),
    'read by key': await worker.readByKey(),
    'list of 500 rows through the worker': await timeCalls(() => worker.listOf500()),
    'board of 500 rooms through the worker': await timeCalls(() => worker.board()),
  }
}

Object.assign(window, { measure })
