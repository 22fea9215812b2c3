/*
 * Runs the push against a simulated cloud and checks its outcomes, the stored push state and the
 * status texts. A save marks the profile as due; tick sends only what is due and skips the pauses,
 * while runAt moves the clock and makes an unforced run that keeps to them. The tests share shop
 * and house, which are set anew before each one. Many expectations hold two calls in one array,
 * whose order matters because the first changes what the second finds.
 */
import { beforeEach, expect, test } from 'vitest'
import { connectedStore, newOwner, storeWithCloud } from '../../../test/cloud/connected-phones'
import { completeListing } from '../../../test/listing'
import { addLocation, addStaff, signInAs } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { resolveCurrentLocationId } from '../../store/locations'
import { updateSyncSettings } from '../../store/sync-settings'
import type { DirectoryListing } from '../listing/directory-listing'
import { pushDirectoryProfileIfDue, pushPublicProfile } from './push-public-profile'
import { readPushState } from './push-state'

const PROFILE = 'POST /api/v1/devices/public-profile'

let shop: Awaited<ReturnType<typeof connectedStore>>
let house: string

beforeEach(async () => {
  await use(connectedStore())
})

/**
 * house belongs to the store, so a test that switches to another store has to come through here to
 * renew both.
 */
async function use(store: ReturnType<typeof storeWithCloud>) {
  setClock('01T00:00')
  shop = await store
  house = resolveCurrentLocationId(shop.db)
}

/**
 * Takes day and time in UTC: '07T23:59' becomes 2030-01-07T23:59:00.000Z.
 */
const setClock = (time: string) => setAppClock(() => new Date(`2030-01-${time}:00.000Z`))
/**
 * The changes are spread last, so they win over the complete listing and the default name.
 */
const save = (changes: Partial<DirectoryListing> = {}) =>
  shop.core.listing.save(house, { ...completeListing, name: 'Kos Melati', ...changes }, '')
const status = async () => (await shop.core.listing.profile(house)).status
const state = () => readPushState(shop.db)
const tries = () => shop.cloud.receivedBy(PROFILE).length

/** The hourly run. */
function runAt(time: string) {
  setClock(time)
  return pushPublicProfile(shop.app)
}

/** The run of every minute. */
const tick = () => pushDirectoryProfileIfDue(shop.app)

test('what was saved leaves with the next minute, and once a week although nothing changed', async () => {
  expect(await runAt('01T00:00')).toBe('NOT_LISTED')
  save()
  expect(await status()).toMatchObject({ url: null, title: expect.stringMatching('akan tampil') })
  // The first tick clears the due mark, so the second finds nothing to do.
  expect([await tick(), await tick()]).toEqual(['SENT', undefined])
  // The clock stands at 00:00 UTC; the text shows 07.00 because it uses the phone's time.
  expect(await status()).toEqual({
    url: 'https://dravio.example/toko/kota-bandung/kos-melati',
    title: 'Tampil di dravio.example',
    isShown: true,
    warnings: ['Jam buka belum diisi.'],
    text: 'Terakhir dikirim ke dravio.example 01/01/2030 07.00.',
    leadsTo: null,
  })
  // The last sending was on 01T00:00. A minute short of seven days the same text is held back; at
  // exactly seven days it goes out again.
  expect(await runAt('07T23:59')).toBe('UNCHANGED')
  expect(await runAt('08T00:00')).toBe('SENT')
})

test('what is taken off the map is told once more', async () => {
  // Its public_listed is set, yet the type alone keeps it off the map, so it is sent without a
  // profile.
  const warehouse = addLocation(shop, { type: 'WAREHOUSE', public_listed: true })
  save()
  await tick()
  expect(shop.cloud.directory.outlets.get(house)?.profile).toMatchObject({
    public_listed: 1,
    public_types_json: '["inap.kos"]',
    latitude_e6: -6914744,
  })
  expect(shop.cloud.directory.outlets.get(warehouse)).toEqual({
    locationId: warehouse,
    listed: false,
    updatedAt: expect.any(String),
  })
  // Nothing is listed now, but the last sent text still has the house as listed, so the removal
  // must go out.
  save({ listed: false })
  expect(await tick()).toBe('SENT')
  expect(await status()).toMatchObject({ url: null, title: 'Belum tampil di dravio.example' })
  // That removal is now the last sent text. With nothing listed before or after, the push only
  // clears the due mark.
  save({ listed: false, name: 'Kos Mawar' })
  expect([await tick(), await tick()]).toEqual(['NOT_LISTED', undefined])
})

test('a house is taken off the map by a phone that never put it there', async () => {
  save()
  await tick()
  // The copy on a new phone comes without what the old one had sent.
  shop.db.writeMeta('public_profile_push', '{}')
  // This comes after the wipe, which also took the due mark; the save sets it again.
  save({ listed: false })
  shop.cloud.fail(PROFILE, { breaks: 'before' })
  // The failed try leaves sentBody empty, so the consent kept with the location still calls for
  // the removal an hour later. Once that is sent, the next run has nothing to take off.
  expect([await tick(), await runAt('01T01:00')]).toEqual(['FAILED', 'SENT'])
  expect(shop.cloud.directory.outlets.get(house)).toMatchObject({ listed: false })
  expect(await runAt('01T02:00')).toBe('NOT_LISTED')
})

test('without the account of the owner nothing is sent, and the status leads there', async () => {
  await use(storeWithCloud())
  save()
  // Without a token neither call clears the due mark, which is why the tick at the end of this
  // test still sends.
  expect([await tick(), await runAt('01T01:00')]).toEqual([undefined, 'NO_TOKEN'])
  expect(await status()).toMatchObject({
    text: 'Belum bisa dikirim: HP ini belum tersambung ke akun pemilik.',
    leadsTo: 'ownerAccount',
  })
  const owner = shop.app.session!.userId
  signInAs(shop, addStaff(shop, 'MANAGER'))
  expect(await status()).toMatchObject({
    text: expect.stringMatching('Minta pemilik'),
    leadsTo: null,
  })

  signInAs(shop, owner)
  await shop.core.ownerAccount.register(newOwner)
  shop.cloud.accounts.confirm()
  await shop.core.ownerAccount.signIn(newOwner.phone, newOwner.password)
  expect(await tick()).toBe('SENT')
})

test('with sync the listing goes along, and is taken off after it, too', async () => {
  save()
  updateSyncSettings(shop.db, { enabled: true })
  // With sync on the push only notes cloud: true and clears the due mark, so no request reaches
  // the profile address.
  expect([await tick(), await tick()]).toEqual(['CLOUD', undefined])
  expect(await status()).toMatchObject({
    title: 'Tampil di dravio.example',
    isShown: true,
    text: 'Profil ini ikut terkirim lewat sinkronisasi.',
  })
  expect(tries()).toBe(0)
  updateSyncSettings(shop.db, { enabled: false })
  save({ listed: false })
  // The cloud mark left from sync is enough to send the removal, and the successful answer clears
  // it.
  expect([await tick(), state().cloud]).toEqual(['SENT', false])
})

test('what the directory answered before sync was on says nothing any more', async () => {
  save()
  await tick()
  updateSyncSettings(shop.db, { enabled: true })
  save({ listed: false })
  // The page address from the first answer is still stored, but with sync on the location's own
  // public_listed decides.
  const hidden = { url: null, title: 'Belum tampil di dravio.example', isShown: false }
  expect(await status()).toMatchObject(hidden)
})

test('a directory that is filled by sync is left alone until it answers otherwise', async () => {
  save()
  shop.cloud.directory.usesSync = true
  expect([await tick(), await tick()]).toEqual(['CLOUD', undefined])
  // Being referred to sync isn't counted as a failure, so no pause begins.
  expect(state()).toMatchObject({ cloud: true, failures: 0, failedAt: null })
  expect(await status()).toMatchObject({ leadsTo: 'sync' })
  shop.cloud.fail(PROFILE, { answer: { status: 500, text: '' } })
  // The cloud mark lets the unchanged text be tried again. An answer with an error status then
  // clears that mark.
  expect([await runAt('01T01:00'), state().cloud]).toEqual(['FAILED', false])
})

test('after a failure it is not tried every minute, but with growing pauses', async () => {
  save()
  shop.cloud.directory.isStoreDeleted = true
  expect([await tick(), await tick()]).toEqual(['STOPPED', undefined])
  expect((await status()).text).toMatch('(toko tidak aktif di server). Dicoba lagi otomatis')
  shop.cloud.directory.isStoreDeleted = false
  const end = shop.cloud.fail(PROFILE, { breaks: 'before' }, { times: 9 })
  // The pause doubles with each failure: 1, 2, 4, 8 and 16 hours, then 24 instead of 32. Each pair
  // tries one minute before the end of the pause and exactly at it; a WAIT doesn't move the start
  // of the pause.
  for (const [early, due] of [
    ['01T00:59', '01T01:00'],
    ['01T02:59', '01T03:00'],
    ['01T06:59', '01T07:00'],
    ['01T14:59', '01T15:00'],
    ['02T06:59', '02T07:00'],
    ['03T06:59', '03T07:00'],
  ] as const) {
    expect([await runAt(early), await runAt(due)]).toEqual(['WAIT', 'FAILED'])
  }
  expect((await status()).text).toMatch('(belum tersambung ke internet atau server sibuk)')
  end()
  // Whoever saves now doesn't wait.
  save({ name: 'Kos Mawar' })
  expect(await tick()).toBe('SENT')
  expect(state()).toMatchObject({ failures: 0, failedAt: null, lastError: null })
})

// Not JSON, empty, an array instead of an object, and a result without a locationId.
test.each([
  { text: '<html>Masuk ke WiFi</html>' },
  { text: '' },
  { json: [] },
  { json: { results: [{ state: 'LISTED' }] } },
])('the answer %j does not count as sent', async (answer) => {
  save()
  shop.cloud.fail(PROFILE, { answer })
  expect([await tick(), await tick()]).toEqual(['FAILED', undefined])
  // sentBody stays null, so a later run doesn't take this text for one that has arrived.
  expect(state()).toMatchObject({ sentBody: null, lastError: 'ANSWER_UNREADABLE', failures: 1 })
})

test('what is saved while the profile is under way leaves after it', async () => {
  save()
  shop.cloud.fail(PROFILE, { waitMs: 200 })
  const running = tick()
  // The mark is cleared after the body is built and just before the request. Saving earlier could
  // put the new name into the first body, and the test would miss the case.
  await expect.poll(() => state().due).toBe(false)
  expect(await pushPublicProfile(shop.app)).toBe('BUSY')
  save({ name: 'Kos Mawar' })
  expect([await running, await tick()]).toEqual(['SENT', 'SENT'])
  expect(shop.cloud.directory.outlets.get(house)?.profile?.public_name).toBe('Kos Mawar')
})
