import type { AppFile } from './app-file'
import type { Bluetooth } from './bluetooth'
import type { Databases, SharedDatabases } from './databases'
import type { Device } from './device'
import type { Files } from './files'
import type { Keystore } from './keystore'
import type { Location } from './location'
import type { Network } from './network'
import type { Push } from './push'
import type { AppUpdate } from './update'

/**
 * What the core asks of the phone. Storage, keys and the network are at hand in the core's own worker;
 * the rest lives in the page and answers from there.
 */
export interface CorePhone {
  databases: Databases
  /** Where a thread of its own works on copies of the database. */
  copies: () => Promise<SharedDatabases>
  files: Files
  keystore: Keystore
  network: Network
  appFile: AppFile
}

export interface PagePhone {
  device: Device
  bluetooth: Bluetooth
  location: Location
  push: Push
  update: AppUpdate
}

export type Phone = CorePhone & PagePhone
