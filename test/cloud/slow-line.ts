import { onTestFinished, vi } from 'vitest'
import type { Network } from '../../src/platform/network'
import type { StandInCloud } from './cloud'

/** As long as the phone waits for an answer when it syncs. */
const PATIENCE_MS = 30_000

/**
 * A line of so many kilobits a second, which may break time and again. Nobody has to wait for it: what it
 * takes passes at once.
 */
export function slowLine(
  { network }: StandInCloud,
  kilobits: number,
  { breaksEveryMs = Number.POSITIVE_INFINITY } = {},
) {
  const line = { bytes: 0 }
  let now = performance.now()
  let breaksAt = now + breaksEveryMs
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now)
  const { setTimeout: later } = globalThis
  const pauses = vi
    .spyOn(globalThis, 'setTimeout')
    .mockImplementation(((run: () => void) => later(run)) as typeof setTimeout)
  onTestFinished(() => {
    clock.mockRestore()
    pauses.mockRestore()
  })
  const slowed: Network = async (url, request) => {
    const givesUpAt = now + PATIENCE_MS
    const pass = (bytes: number) => {
      const ends = Math.min(givesUpAt, breaksAt)
      const moved = Math.min(bytes, ((ends - now) * kilobits) / 8)
      line.bytes += moved
      now += (moved * 8) / kilobits
      if (moved === bytes) return
      if (ends === givesUpAt) throw new DOMException('Too late', 'TimeoutError')
      breaksAt += breaksEveryMs
      throw new TypeError('The line broke')
    }
    pass(new Blob([request.body as string]).size)
    const answer = await network(url, request)
    const body = await answer.arrayBuffer()
    pass(body.byteLength)
    return new Response(body, answer)
  }
  return Object.assign(line, { network: slowed })
}
