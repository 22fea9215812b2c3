import { afterAll, afterEach } from 'vitest'
import { setAppClock } from '../src/db/clock'
import { loadHash } from '../src/values/hash'
import { closeLeftDatabases } from './memory-databases'

await loadHash()

afterEach(() => setAppClock(undefined))
afterAll(closeLeftDatabases)
