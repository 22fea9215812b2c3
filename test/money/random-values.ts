import { onTestFinished, vi } from 'vitest'
import { randomFrom } from './random'

/** Row ids and codes come out the same for one seed: rows of equal times are sorted by them. */
export function repeatRandomValues(seed: number) {
  const { below } = randomFrom(seed)
  const spy = vi.spyOn(crypto, 'getRandomValues').mockImplementation((values) => {
    const bytes = new Uint8Array(values.buffer, values.byteOffset, values.byteLength)
    for (const index of bytes.keys()) bytes[index] = below(256)
    return values
  })
  onTestFinished(() => spy.mockRestore())
}
