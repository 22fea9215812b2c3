/*
 * Goes through joining by way of the app's core, as screens do: once beside the creation of a new
 * store on the same phone, and once from the owner's sign-in to the choice of a building. Both
 * tests rely on the order of their steps, because what the phone shows first and what it may do
 * depend on the state that the step before has left.
 */
import { expect, test } from 'vitest'
import { cloudOfOwner } from '../../../test/cloud/owner'
import { addLocation, emptyApp, newStore, testStore } from '../../../test/store'
import { setSyncFlag } from '../../store/sync-flag'
import { newsFollowedUp } from '../news-listeners'
import { runSync } from '../sync-run'
import { dropLeftJoin } from './left-join'

test('a phone whose join was cut short can have a store of its own, but not during one', async () => {
  const { cloud, connect } = await cloudOfOwner()
  const phone = await testStore({ network: cloud.network })
  setSyncFlag(phone.db, 'joining', true)
  await connect(phone)
  // Not awaited, so that the join is still under way when dropLeftJoin is called. How it ends
  // doesn't matter here, hence the empty catch.
  const joining = phone.core.joining.join('H2').catch(() => {})
  expect(() => dropLeftJoin(phone.app)).toThrow('sedang diunduh')
  await joining

  // The join that failed has cleared the flag, so it is set again to stand for one that was cut
  // short.
  setSyncFlag(phone.db, 'joining', true)
  await phone.core.signIn.createStore({ ...newStore, name: 'Kos Baru' }, 'LENGKAP')
  expect(phone.core.app.firstScreen()).toBe('home')
  expect(phone.db.select('SELECT name FROM business_profile')).toEqual([{ name: 'Kos Baru' }])
})

test('a new phone asks for the owner, then for its building, and tells the cloud where it is', async () => {
  const { cloud, connect } = await cloudOfOwner()
  const first = await testStore({ network: cloud.network })
  const cimahi = addLocation(first, { name: 'Cimahi' })
  await connect(first)
  // The cloud needs both buildings before the second phone joins. With more than one to choose
  // from, that phone stops at the branch screen.
  await first.core.sync.switchOn('H1', false)
  await first.core.sync.run()

  const { app, core } = await emptyApp({ network: cloud.network })
  expect(await core.joining.view()).toEqual({ owner: 'SIGNED_OUT', progress: undefined })
  await core.ownerAccount.signIn('sari@kos.example', 'melati-8-kamar')
  expect(await core.joining.view()).toMatchObject({ owner: 'READY' })
  expect(await core.joining.join('h2')).toMatchObject({ name: 'Kos Melati' })

  expect(core.app.firstScreen()).toBe('branch')
  core.locations.choose(cimahi)
  expect(core.app.firstScreen()).toBe('sign-in')
  // From here on the account is the owner's alone, who has not signed in.
  expect(() => core.ownerAccount.signOut()).toThrow('Silakan login')
  await runSync(app)
  // Registration with the chosen building follows from the sync run, so it has to be waited for.
  // The join has registered before, when no building was chosen, and therefore the last request is
  // the one that counts.
  await newsFollowedUp(app.db)
  const registered = cloud.receivedBy('POST /api/v1/sync/register').at(-1)?.body
  expect(registered).toMatchObject({ deviceCode: 'H2', locationId: cimahi })
})
