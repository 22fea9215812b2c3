/*
 * Checks which details detailsOf draws from the browser's values, and that empty or missing ones
 * yield nothing.
 */
import { expect, test } from 'vitest'
import { detailsOf } from './device'

const phone = { platform: 'Android', platformVersion: '14.0.0', model: 'SM-A155F' }

// Only Android's version becomes a release, so Linux 6.1.0 gives none; 14.0.0 loses both zeros,
// 8.1.0 just the last.
test.each([
  [undefined, {}], // a browser that tells nothing
  [
    { ...phone, architecture: '', bitness: '' },
    { model: 'SM-A155F', release: '14' },
  ],
  [{ ...phone, platformVersion: '8.1.0', model: '' }, { release: '8.1' }],
  [
    { ...phone, architecture: 'arm', bitness: '64' },
    { model: 'SM-A155F', release: '14', abi: 'arm64-v8a' },
  ],
  [
    { platform: 'Linux', platformVersion: '6.1.0', architecture: 'x86', bitness: '64' },
    { abi: 'x86_64' },
  ],
])('%o tells %o', (values, details) => expect(detailsOf(values)).toEqual(details))
