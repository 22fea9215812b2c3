import { browserAppFile } from './app-file'
import { browserDatabases, copyDatabases } from './databases'
import { browserFiles } from './files'
import { browserKeystore } from './keystore'
import { browserNetwork } from './network'
import type { CorePhone } from './phone'

/** The half of the phone that lives in the core's worker. */
export const browserCorePhone = async (): Promise<CorePhone> => ({
  // First, because they wait until no other page writes.
  databases: await browserDatabases(),
  copies: copyDatabases,
  files: await browserFiles('drafts'),
  keystore: browserKeystore(),
  network: browserNetwork,
  appFile: browserAppFile,
})
