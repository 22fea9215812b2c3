/*
 * Loads the hash and the shared store file before tests run, and clears clock and databases after
 * them.
 */
import { afterAll, afterEach } from 'vitest'
import { setAppClock } from '../src/db/clock'
import { loadHash } from '../src/values/hash'
import { closeLeftDatabases } from './memory-databases'
import { storeFile } from './store'

await loadHash()
// Before any test sets the clock.
await storeFile

afterEach(() => setAppClock(undefined))
afterAll(closeLeftDatabases)
