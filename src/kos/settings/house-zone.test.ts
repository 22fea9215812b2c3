/*
 * Checks how a house gets its time zone: from the phone at set-up, from the province of its
 * buildings, or from the owner's answer. The phone's zone is faked before each test and released
 * afterwards. The tests look at the stored setting and at whether the home still asks.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { completeListing } from '../../../test/listing'
import { addStaff, emptyApp, newStore, signInAs, storeFile, testStore } from '../../../test/store'
import { setPhoneZone } from '../../db/clock'
import { updateRow } from '../../db/rows'
import { businessZone } from '../../store/business-zone'
import { updateSyncSettings } from '../../store/sync-settings'
import { takeZoneOfBuildings } from './house-zone'
import { storedKosSetting } from './kos-settings'

beforeEach(async () => {
  await storeFile // the store of all tests is made where they are
  // Singapore shares its hour with WITA but is no Indonesian place, so no zone is taken from it
  // and the owner has to be asked.
  setPhoneZone('Asia/Singapore')
})
afterEach(() => setPhoneZone(undefined))

test.each([
  { phone: 'Asia/Makassar', zone: 'WITA', asked: false },
  { phone: 'Asia/Jayapura', zone: 'WIT', asked: false },
  { phone: 'Asia/Jakarta', zone: undefined, asked: false },
  { phone: 'Asia/Singapore', zone: undefined, asked: true }, // the hour of Bali
  { phone: 'Asia/Makassar', listing: completeListing, zone: 'WIB', asked: false }, // in Bandung
])('a house that is set up on a phone in $phone: $zone', async ({ phone, listing, ...made }) => {
  // Has to precede createStore, because the zone is taken while the house is set up.
  setPhoneZone(phone)
  const { core, db } = await emptyApp()
  await core.signIn.createStore(newStore, 'LENGKAP', listing)
  // Jakarta stores nothing: WIB holds without being set.
  expect(storedKosSetting(db).zone).toBe(made.zone)
  expect(core.kosHome.view().house?.zoneQuestion !== undefined).toBe(made.asked)
})

test('only its owner is asked for the zone of a house, once', async () => {
  const app = await testStore()
  const { core, db, ownerId } = app
  const question = () => core.kosHome.view().house?.zoneQuestion
  signInAs(app, addStaff(app, 'MANAGER'))
  expect(question()).toBeUndefined()
  signInAs(app, ownerId)
  expect(question()).toMatchObject([{ value: 'WIB' }, { value: 'WITA' }, { value: 'WIT' }])
  expect(() => core.settings.saveZone('GMT')).toThrow('Pilih zona waktu')
  core.settings.saveZone('WIT')
  expect(businessZone(db)).toBe('WIT')
  // A stored zone ends the question, whichever zone it is.
  expect(question()).toBeUndefined()
})

test('a house takes the zone of its province, but not before this phone has heard of its settings', async () => {
  const { app, db, core } = await testStore()
  const take = () => takeZoneOfBuildings(app.store())
  take()
  // Sync is on but cursor 0 means nothing has arrived yet, so the phone may neither ask nor save.
  updateSyncSettings(db, { enabled: true, cursor: 0 })
  expect(core.kosHome.view().house?.zoneQuestion).toBeUndefined()
  updateRow(db, 'locations', { timezone: 'Asia/Makassar' }, '1', [])
  take()
  expect(storedKosSetting(db).zone).toBeUndefined()
  // Any cursor above 0 opens the choice. The question still stays away, because the building's
  // province already answers it.
  updateSyncSettings(db, { cursor: 7 })
  expect(core.kosHome.view().house?.zoneQuestion).toBeUndefined()
  take()
  expect(businessZone(db)).toBe('WITA')
})
