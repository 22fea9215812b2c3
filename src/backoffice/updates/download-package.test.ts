import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { StandInCloud } from '../../../test/cloud/cloud'
import { packagePhone } from '../../../test/package-phone'
import type { Network } from '../../platform/network'
import { downloadPackage } from './download-package'
import type { UpdateFile } from './update-feed'

/**
 * The pattern repeats every 251 bytes, which divides neither 1000 nor 3000, so a piece put at a
 * wrong offset gives other content.
 */
const content = new Uint8Array(10_000).map((_, at) => at % 251)
const path = 'updates/kos.apk'
let cloud: StandInCloud
let file: UpdateFile
let { packages } = packagePhone().update

beforeEach(() => {
  // `setImmediate` stays real, because the loop in `download` needs it to let pending work go on
  // while the clock stands still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  cloud = new StandInCloud()
  file = cloud.updates.addPackage('kos.apk', content)
  packages = packagePhone().update.packages
})
afterEach(() => {
  vi.useRealTimers()
})

/** Says what came of it; the pauses between attempts take no time. */
async function download(network: Network = cloud.network, cancel = new AbortController()) {
  const progress: number[] = []
  let outcome: string | undefined
  const address = 'https://unduh.example/android/kos/stable/kos.apk'
  const onProgress = (received: number) => progress.push(received)
  downloadPackage({ network, packages, address, file, cancelled: cancel.signal, onProgress }).then(
    () => {
      outcome = 'done'
    },
    (error) => {
      outcome = error.message
    },
  )
  // Each turn moves the clock on by one second, so the 2 s pause after a first failure is over
  // after a few quick turns.
  while (outcome === undefined) {
    await new Promise((resolve) => setImmediate(resolve))
    await vi.advanceTimersByTimeAsync(1000)
  }
  return { outcome, progress }
}

/**
 * A missing file reads as an empty array, so a comparison fails plainly instead of throwing.
 */
const stored = async () => new Uint8Array((await (await packages.open(path))?.arrayBuffer()) ?? [])
const ranges = () => cloud.received.map(({ headers }) => headers.get('range'))

test('a download goes on where it ended, and a finished one is not fetched again', async () => {
  await packages.append('updates/alt.apk', content)
  await packages.append(`${path}.part`, content.slice(0, 3000))
  expect(await download()).toEqual({ outcome: 'done', progress: [3000, 10_000] })
  expect(ranges()).toEqual(['bytes=3000-'])
  expect(await stored()).toEqual(content)
  expect(await packages.list('updates')).toHaveLength(1)
  expect(await download()).toEqual({ outcome: 'done', progress: [10_000] })
  expect(cloud.received).toHaveLength(1)
})

test('a server that begins anew, or has another file, is followed', async () => {
  await packages.append(`${path}.part`, content.slice(0, 3000))
  const whole: Network = async () => new Response(content.slice())
  expect((await download(whole)).progress).toEqual([0, 10_000])
  await packages.remove('updates')
  await packages.append(`${path}.part`, content.slice(0, 3000))
  // The 416 makes `receive` remove the part, so the next attempt finds 0 bytes and sends no range:
  // hence `null` below.
  cloud.fail('GET /android/kos/:channel/:name', { answer: { status: 416, json: {} } })
  expect((await download()).outcome).toBe('done')
  expect(ranges()).toEqual(['bytes=3000-', null])
  await packages.remove('updates')
  await packages.append(`${path}.part`, new Uint8Array(10_001))
  expect((await download()).progress).toEqual([0, 10_000])
})

test('a line that always breaks ends it only when nothing comes any more', async () => {
  // Eight pieces of 1000 bytes leave 8000. Each piece sets the count of attempts back to 1, so
  // five more tries without a byte raise it to 6, above the limit of 5.
  let pieces = 8
  const breaking: Network = async (_, { headers }) => {
    const from = Number(/\d+/.exec((headers as { range?: string }).range ?? '0')?.[0])
    if (pieces === 0) throw new TypeError('line cut')
    pieces -= 1
    return new Response(content.slice(from, from + 1000), { status: from > 0 ? 206 : 200 })
  }
  expect((await download(breaking)).outcome).toMatch(/^Unduhan terputus.*line cut\)$/)
  expect((await packages.open(`${path}.part`))?.size).toBe(8000)
  expect((await download()).outcome).toBe('done')
  expect(ranges()).toEqual(['bytes=8000-'])
})

test('what is too long or altered is thrown away', async () => {
  // The length is right and only the order differs, so the size check passes and the sha256 has to
  // catch it.
  const altered: Network = async () => new Response(content.toReversed())
  expect((await download(altered)).outcome).toContain('tidak cocok dengan sidik sha256')
  const endless: Network = async () => new Response(new Uint8Array(20_000))
  expect((await download(endless)).outcome).toContain('File lebih besar dari seharusnya')
  expect(await packages.open(path)).toBeUndefined()
})

test('it can be cancelled, also between two attempts', async () => {
  const cancel = new AbortController()
  const offline: Network = async () => {
    // The first pause lasts 2 s, so an abort after 1.5 s falls into it.
    setTimeout(() => cancel.abort(), 1500)
    throw new TypeError('offline')
  }
  expect((await download(offline, cancel)).outcome).toBe('Unduhan dibatalkan.')
})
