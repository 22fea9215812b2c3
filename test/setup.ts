import { afterEach } from 'vitest'
import { setAppClock } from '../src/db/clock'
import { loadHash } from '../src/values/hash'

await loadHash()

afterEach(() => setAppClock(undefined))
