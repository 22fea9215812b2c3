/*
 * Puts together a phone for tests from parts in memory and parts that answer as if nothing were
 * connected. Each call makes its own databases, files and keystore, so two phones share none of
 * these. Replacements are spread last and one level deep: whoever replaces device has to give all
 * its functions.
 */
import { readFile } from 'node:fs/promises'
import type { Bluetooth } from '../src/platform/bluetooth'
import { keystoreWith, newKeystoreKey } from '../src/platform/keystore'
import type { Phone } from '../src/platform/phone'
import { browserUpdate } from '../src/platform/update'
import { memoryDatabases } from './memory-databases'
import { memoryFiles } from './memory-files'

/** A plain phone without printer, position and push messages; a test replaces what it is about. */
export const testPhone = (replaced: Partial<Phone> = {}): Phone => ({
  databases: memoryDatabases(),
  copies: placeForCopies(),
  files: memoryFiles(),
  keystore: memoryKeystore(),
  // A failed fetch rejects with a TypeError too.
  network: async () => {
    throw new TypeError('No network')
  },
  appFile,
  device: {
    info: async () => ({ model: 'SM-A155F', release: '14', sdk: 34, abi: 'arm64-v8a' }),
    keepScreenOn: async () => {},
    openEmailApp: async () => false,
  },
  bluetooth: noPrinter,
  location: { current: async () => 'serviceOff' },
  push: {
    start: async () => {},
    requestPermission: async () => {},
    token: async () => undefined,
    // Never settles, so whoever waits for a message goes on waiting instead of looping over empty
    // ones.
    next: () => new Promise(() => {}),
  },
  update: browserUpdate(),
  ...replaced,
})

/** One for all, so that a file is read once. */
const appFile = (address: string) => readFile(`.${address}`, 'utf8')

/**
 * The databases are made once, outside the returned function, so that opening the place again
 * finds the copies left there.
 */
function placeForCopies() {
  const databases = memoryDatabases()
  return async () => ({ ...databases, leave: () => {} })
}

const noPrinter: Bluetooth = {
  lists: async () => ['paired'],
  requestPermission: async () => 'granted',
  enabled: async () => true,
  paired: async () => [],
  choose: async () => undefined,
  connect: async () => ({ ok: false, error: 'no such device' }),
  write: async ({ bytes }) => ({
    ok: false,
    written: 0,
    total: bytes.length,
    error: 'not connected',
  }),
  isConnected: async () => false,
  disconnect: async () => {},
}

function memoryKeystore() {
  // Holds promises, not finished keys: two calls for one alias get the same key even while it is
  // still being made.
  const keys = new Map<string, Promise<CryptoKey>>()
  return keystoreWith((alias) => {
    const key = keys.get(alias) ?? newKeystoreKey()
    keys.set(alias, key)
    return key
  })
}
