import { afterEach } from 'vitest'
import { setAppClock } from '../src/app/db/clock'
import { loadHash } from '../src/app/hash'

await loadHash()

afterEach(() => setAppClock(undefined))
