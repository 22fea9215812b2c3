/*
 * Checks that many rows get through a slow or breaking line within a fixed number of runs. Both
 * tests fill a store with rooms before sync is switched on, call runSync repeatedly and expect no
 * pending rows at the end. The first also lets a second phone join, and compares the bytes on the
 * line with the size of the cloud's log.
 */
import { expect, test } from 'vitest'
import { cloudOfOwner } from '../../test/cloud/owner'
import { slowLine } from '../../test/cloud/slow-line'
import { addRoom } from '../../test/rooms'
import { emptyApp, testStore } from '../../test/store'
import { joinStore } from './membership/join-store'
import { switchSyncOn } from './membership/switch-sync'
import { pendingRowCount } from './outbox'
import { runSync } from './sync-run'

test('a line of 60 kbit/s gets 5,000 rows through, and a second phone joins on it', async () => {
  const { cloud, connect } = await cloudOfOwner()
  const line = slowLine(cloud, 60)
  const first = await testStore({ network: line.network })
  const second = await emptyApp({ network: line.network })
  for (const phone of [first, second]) await connect(phone)
  first.db.transaction(() => {
    for (let count = 0; count < 5000; count++) addRoom(first, { code: `K${count}` })
  })
  await switchSyncOn(first.app.store(), 'H1')
  for (let run = 0; run < 5; run++) await runSync(first.app)
  expect(pendingRowCount(first.db)).toBe(0)
  // Copied as a number here, so that the second phone's share can be told apart from the first's
  // below.
  const { bytes } = line

  await joinStore(second.app, 'H2')
  expect(second.db.selectOne('SELECT count(*) AS n FROM kos_units')).toEqual({ n: 5000 })
  // Hardly anything goes twice.
  const size = JSON.stringify(cloud.sync.log().page({ cursor: 0, limit: 9999 })).length
  // The measure is the cloud's log as JSON text; its limit of 9999 leaves room for all 5,000 rooms
  // on one page.
  expect(bytes).toBeLessThan(2.3 * size)
  expect(line.bytes - bytes).toBeLessThan(1.3 * size)
})

test('one that breaks every 12 seconds gets 630 rows through, too', async () => {
  const { cloud, connect } = await cloudOfOwner()
  // At 60 kbit/s, 12 seconds carry at most 720 kbit, about 90 kB, so a call that needs more cannot
  // finish between two breaks.
  const { network } = slowLine(cloud, 60, { breaksEveryMs: 12_000 })
  const phone = await testStore({ network })
  await connect(phone)
  phone.db.transaction(() => {
    for (let count = 0; count < 630; count++) addRoom(phone, { code: `K${count}` })
  })
  await switchSyncOn(phone.app.store(), 'H1')
  // A run that a break cuts short has to resolve all the same: a rejection would end the test
  // here.
  for (let run = 0; run < 15; run++) await runSync(phone.app)
  expect(pendingRowCount(phone.db)).toBe(0)
})
