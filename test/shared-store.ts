import type { Network } from '../src/platform/network'
import { joinStore } from '../src/sync/membership/join-store'
import { switchSyncOn } from '../src/sync/membership/switch-sync'
import { newsFollowedUp } from '../src/sync/news-listeners'
import { runSync } from '../src/sync/sync-run'
import { cloudOfOwner } from './cloud/owner'
import { emptyApp, signInAs, type TestApp, testStore } from './store'

/** One after the other, and what came is followed up. */
export async function sync(...phones: TestApp[]) {
  for (const { app, db } of phones) {
    await runSync(app)
    await newsFollowedUp(db)
  }
}

/** An owner's phone that shares its store; `join` adds one more, with the owner signed in. */
export async function sharedStore() {
  const { cloud, connect } = await cloudOfOwner()
  const first = await testStore({ network: cloud.network })
  await connect(first)
  await switchSyncOn(first.app.store(), 'H1')
  await sync(first, first)
  return {
    cloud,
    first,
    async join({
      code = 'H2',
      network = cloud.network,
    }: {
      code?: string
      network?: Network
    } = {}) {
      const device = { ...first.app.phone.device, info: async () => ({ androidId: code }) }
      const phone = await emptyApp({ network, device })
      await connect(phone)
      await joinStore(phone.app, code)
      signInAs(phone, first.ownerId)
      await sync(phone)
      return phone
    },
  }
}
