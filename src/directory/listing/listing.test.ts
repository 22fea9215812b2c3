/*
 * Checks the public listing of a building through the store's core, comparing results with the
 * stored row, the activity log and the mark that a push is due. Before each test the clock is
 * fixed and `testStore` supplies a store, whose current location becomes `house`. `save` passes
 * through the rules for rights and fields, while `change` writes columns directly to set up a
 * state without them. `row` and `log` read again at each call, so an expectation sees the state
 * after the latest step. Saving and deciding are synchronous, which `refusalOf` relies on;
 * `profile` and `tile` have to be awaited.
 */
import { beforeEach, expect, test } from 'vitest'
import { completeListing } from '../../../test/listing'
import {
  activityLog,
  addLocation,
  addStaff,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow, updateRow } from '../../db/rows'
import type { RowChanges } from '../../db/schema/tables'
import { resolveCurrentLocationId } from '../../store/locations'
import { writeSetting } from '../../store/settings'
import { AppError } from '../../values/app-error'
import { readPushState } from '../push/push-state'

let store: TestApp & { ownerId: string }
let house: string

/**
 * It is 01:00 on 6 March in Asia/Jakarta, seven hours ahead of UTC, so the two calendars disagree
 * about the day. The test of a temporary closing rests on this difference.
 */
const at = '2030-03-05T18:00:00.000Z' // the 6th here

beforeEach(async () => {
  setAppClock(() => new Date(at))
  store = await testStore()
  house = resolveCurrentLocationId(store.db)
})

const row = () => findRow(store.db, 'locations', house)!
/**
 * Goes past `save`, so no rights are checked, no listing rules apply and no entry of the listing's
 * own is written to the log by this code.
 */
const change = (changes: RowChanges<'locations'>) =>
  updateRow(store.db, 'locations', changes, 'id = ?', [house])
/**
 * Both parameters have defaults, so `save` can be handed to `refusalOf` as it is. Repeating a call
 * with the same arguments asks for the same values again.
 */
const save = (changes = {}, address = 'Jl. Melati 5') =>
  store.core.listing.save(house, { ...completeListing, ...changes }, address)
const log = () => activityLog(store, { action: 'LOCATION_PUBLIC_PROFILE', entityId: house })

/**
 * Returns the refusal so that its code, message and problems can be compared. Work that succeeds
 * fails the test here instead of passing unnoticed. The work must throw synchronously: a rejected
 * promise would not reach this catch.
 */
function refusalOf(work: () => unknown) {
  try {
    work()
  } catch (error) {
    if (error instanceof AppError) return error
  }
  throw new Error('Nothing was refused')
}

test('a listing is saved once, with who switched it on and a blurred point in the log', () => {
  // The second save finds no difference and returns false. That is why the version below is 2 and
  // not 3, and why the log holds a single entry.
  expect([save(), save()]).toEqual([true, false])
  expect(row()).toMatchObject({
    public_listed: 1,
    public_listed_at: at,
    public_listed_by: store.ownerId,
    version: 2,
    public_consent_version: 2,
    address: 'Jl. Melati 5',
    timezone: 'Asia/Jakarta',
  })
  expect(readPushState(store.db).due).toBe(true)
  // The log gets the point rounded to thousands: the stored latitude -6914744 appears as -6915000.
  // The row itself keeps the exact value.
  expect(log()).toMatchObject([
    {
      note: 'Tampil di peta dinyalakan',
      before: { listed: false, address: null, region: null },
      after: {
        listed: true,
        address: 'Jl. Melati 5',
        latitudeE6: -6915000,
        longitudeE6: 107610000,
        region: { id: null, code: '32', name: 'Jawa Barat' },
      },
    },
  ])

  // A blank address is trimmed to nothing and stored as null. Switching off clears who and when,
  // but the consent version stays as it was.
  expect(save({ listed: false }, ' ')).toBe(true)
  expect(row()).toMatchObject({
    public_listed_at: null,
    public_listed_by: null,
    public_consent_version: 2,
    address: null,
  })
  expect(log()[1]).toMatchObject({ note: 'Tampil di peta dimatikan' })
})

// Follows the number in two places, the column of the building and the profile that is shown,
// since they have to agree after each change to the business.
test('the public page keeps the number of the business, also with a second building', async () => {
  const { core } = store
  const saveBusiness = (phone: string) =>
    core.business.saveProfile({ ...core.business.profile().form, phone })
  const shown = async () => {
    const { phone } = await core.listing.profile(house)
    return [row().phone, phone]
  }
  save()
  expect(await shown()).toEqual([null, null])
  saveBusiness('0812-1111-2222')
  expect(await shown()).toEqual(['0812-1111-2222', '0812-1111-2222'])
  const second = addLocation(store, { name: 'Cimahi' })
  saveBusiness('0812-3333-4444')
  expect(await shown()).toEqual(['0812-3333-4444', '0812-3333-4444'])
  // Two buildings are active by now, so the number of the business is no longer taken over and the
  // phone of the second one stays null.
  core.listing.save(second, completeListing, 'Jl. Mawar 1')
  expect(findRow(store.db, 'locations', second)?.phone).toBeNull()
})

test('a house that is put on the map takes the number of the business unless it has its own', () => {
  // Written directly to the table, because `saveProfile` would also pass the number on to the
  // building and leave nothing for the listing to fetch.
  updateRow(store.db, 'business_profile', { phone: '0812' }, 'id IS NOT NULL', [])
  // An unlisted save leaves the phone alone. Only the listed save after it fills the empty column
  // with 0812.
  save({ listed: false })
  expect(row().phone).toBeNull()
  save()
  expect(row().phone).toBe('0812')
  // A number that the building already has wins over that of the business, so 022 survives the
  // next save.
  change({ phone: '022' })
  save({ name: 'Kos Melati' })
  expect(row().phone).toBe('022')
})

test('every field that is wrong is marked at once, and nothing is saved', () => {
  // Two fields are wrong, so the message counts them, while `problems` still holds a text for each
  // field.
  const refusal = refusalOf(() => save({ types: [], whatsapp: '1' }))
  expect(refusal).toMatchObject({
    code: 'VALIDATION',
    message: 'Periksa 2 isian yang ditandai merah',
    problems: { types: 'Pilih minimal satu jenis usaha', whatsapp: expect.any(String) },
  })
  // One character over the limit of 300. With a single problem the message is that of the field
  // itself and not a count.
  expect(refusalOf(() => save({}, 'x'.repeat(301)))).toMatchObject({
    message: 'Alamat maksimal 300 huruf',
    problems: { address: expect.any(String) },
  })
  // The version is still the first one, which shows that neither refusal wrote anything to the
  // row.
  expect(row()).toMatchObject({ version: 1, public_listed: 0 })
})

test('a manager changes what is shown, and only the owner shows it', () => {
  const manager = addStaff(store, 'MANAGER')
  signInAs(store, manager)
  // The house is not listed yet, so this save would switch it on, which a manager may not do.
  expect(refusalOf(save).message).toMatch('Hanya Pemilik')
  signInAs(store, store.ownerId)
  save()
  signInAs(store, manager)
  // Once the owner has listed the house, the same manager may save it as listed, because nothing
  // is switched on. Taking it off the map is allowed as well.
  expect(save({ serviceModes: ['ONLINE'] })).toBe(true)
  expect(save({ listed: false })).toBe(true)
})

test('who may change the profile follows from role, rights and place', async () => {
  const other = addLocation(store, { name: 'Cimahi' })
  // A tile is null for a missing or archived building too, but both buildings here are active, so
  // null can only come from the rights.
  const mayEdit = async (id: string) => (await store.core.listing.tile(id)) !== null
  // Signs in a new member of staff on each call, so the rights of one case cannot carry over into
  // the next.
  const as = (role: Parameters<typeof addStaff>[1], locationIds: string[]) =>
    signInAs(store, addStaff(store, role, { location_ids_json: JSON.stringify(locationIds) }))
  as('MANAGER', [other])
  expect([await mayEdit(house), await mayEdit(other)]).toEqual([false, true])
  expect(refusalOf(save).message).toBe('Outlet ini di luar akses Anda')
  as('CASHIER', [])
  expect(await mayEdit(house)).toBe(false)
  expect(refusalOf(save).message).toMatch('Hanya Pemilik, Admin, atau Manajer')
})

test('a building that became a warehouse can be taken off the map, and not be put back', async () => {
  save()
  // The type is changed behind the back of the listing, which therefore stays switched on although
  // a warehouse could not be listed anew.
  change({ type: 'WAREHOUSE' })
  const { listing, switchOnBlocker } = await store.core.listing.profile(house)
  expect([listing.listed, switchOnBlocker]).toEqual([true, expect.stringMatching('gudang')])
  expect(await store.core.listing.tile(house)).not.toBeNull()
  // Any save that keeps `listed` true is refused, even one that only changes the name. The problem
  // is put on the switch, as that is the field to change.
  expect(refusalOf(() => save({ name: 'Gudang' })).problems).toHaveProperty('listed')
  expect(save({ listed: false })).toBe(true)
  // The tile was there only so that the building could be taken off. With that done there is
  // nothing left to offer.
  expect(await store.core.listing.tile(house)).toBeNull()
})

test('a closing lasts to the end of its last day where the business is', async () => {
  // The last day is the 6th, which has just begun in Jakarta, so the house still counts as closed.
  save({ tempClosedUntil: '2030-03-06' })
  const tile = () => store.core.listing.tile(house)
  // Nobody sees either before there is an owner's account.
  expect(await tile()).toMatchObject({
    status: 'Tampil di peta · tutup sementara',
    isWaiting: true,
  })
  // The 5th is over in Jakarta but not in UTC. Taking the day from UTC would still show the house
  // as closed here.
  change({ temp_closed_until: '2030-03-05' })
  expect(await tile()).toMatchObject({ status: 'Tampil di peta Dravio' })
})

test('regions that only have a code are not missing', async () => {
  // Without a point the listing can only be saved unlisted. The status names the point alone, so
  // the regions count as present without their ids.
  save({ listed: false, latitudeE6: null, longitudeE6: null })
  const status = async () => (await store.core.listing.tile(house))?.status
  expect(await status()).toBe('Belum tampil · belum ada titik lokasi')
  change({ area_code: null })
  expect(await status()).toBe('Belum tampil · belum ada wilayah & titik lokasi')
})

test('what was listed under the older text is looked at again, and the log tells by whom', async () => {
  save()
  const profile = () => store.core.listing.profile(house)
  expect(await profile()).toMatchObject({ needsReview: false })
  // Null stands for a listing whose agreement was not recorded under the current version; a normal
  // save cannot leave a listed house like this.
  change({ public_consent_version: null })
  expect(await profile()).toMatchObject({ needsReview: true })
  const confirm = () => store.core.listing.confirmReview(house)
  // Confirming twice changes the row once: the second call returns false and adds no entry, so one
  // entry remains after that of the save.
  expect([confirm(), confirm()]).toEqual([true, false])
  expect(row().public_consent_version).toBe(2)
  expect(log().slice(1)).toMatchObject([{ user_id: store.ownerId, after: { consentVersion: 2 } }])
})

/**
 * There is no accuracy and no user with the id `gone`. The profile has to fill in 0 and the name
 * `Staf` for them.
 */
const proposal = {
  pending_point_lat_e6: -6920400,
  pending_point_lng_e6: 107600600,
  pending_point_by: 'gone',
  pending_point_at: '2030-03-04T00:00:00.000Z',
}
/**
 * The same columns with null in each, to check that a decision clears the whole proposal.
 */
const none = Object.fromEntries(Object.keys(proposal).map((column) => [column, null]))

test('a point that staff sent is taken or thrown away, as it was looked at', async () => {
  save()
  const decide = (take: boolean, proposedAt = proposal.pending_point_at) =>
    store.core.listing.decidePoint(house, { take, proposedAt })
  change(proposal)
  const { pendingPoint } = await store.core.listing.profile(house)
  expect(pendingPoint).toMatchObject({ proposerName: 'Staf', accuracyM: 0 })
  // The time differs from that of the stored proposal, so the decision was about another point and
  // is refused before anything is written.
  expect(refusalOf(() => decide(true, '2030-03-03T00:00:00.000Z')).code).toBe('CONFLICT')

  // Throwing the point away clears the proposal and keeps the latitude that was saved before. A
  // further decision then finds nothing to decide on.
  decide(false)
  expect(row()).toMatchObject({ ...none, latitude_e6: -6914744 })
  expect(refusalOf(() => decide(true)).code).toBe('NOT_FOUND')

  change(proposal)
  decide(true)
  expect(row()).toMatchObject({
    ...none,
    latitude_e6: -6920400,
    longitude_e6: 107600600,
    location_source: 'GPS',
    location_accuracy_m: 0,
  })
  // The first entry belongs to `save`. The proposed -6920400 and 107600600 are logged as -6920000
  // and 107601000, also in the copy of the pending point.
  expect(log().slice(1)).toMatchObject([
    { note: 'Titik lokasi dari Staf ditolak', after: { latitudeE6: -6915000 } },
    {
      note: 'Titik lokasi dari Staf disetujui',
      before: { pendingPoint: { latitudeE6: -6920000, longitudeE6: 107601000, by: 'gone' } },
      after: { latitudeE6: -6920000, pendingPoint: null },
    },
  ])

  // Without its minus sign the latitude lies north of the equator. The refusal comes before the
  // write, so the proposal is still waiting afterwards.
  change({ ...proposal, pending_point_lat_e6: 6920400 })
  expect(refusalOf(() => decide(true)).message).toMatch('di luar Indonesia')
  expect(row().pending_point_at).toBe(proposal.pending_point_at)
})

// Each case gives a business type, its stored settings and the part of the proposal to compare.
// Arrays must match in length and order: SALON follows the catalogue, not the stored SPA before
// HAIR, and LODGING puts the villa before the hostel. Where `modes` is the text ROOM instead of a
// list, it is ignored and the default type of the business remains.
test.each<[string, Record<string, unknown>, object]>([
  ['KOS', {}, { types: ['inap.kos'], serviceModes: ['IN_STORE'], countryCode: 'ID' }],
  ['IURAN', {}, { group: null, types: [] }],
  ['LAUNDRY', {}, { serviceModes: ['IN_STORE', 'PICKUP', 'DELIVERY'] }],
  ['LAUNDRY', { 'laundry.trips': { mode: 'NONE' } }, { serviceModes: ['IN_STORE'] }],
  ['JASTIP', {}, { serviceModes: ['ONLINE', 'DELIVERY'], hideExact: true }],
  [
    'SALON',
    { care: { serviceTypes: ['SPA', 'HAIR'] } },
    {
      group: 'cakep',
      types: [
        ...['cakep.barbershop', 'cakep.salon', 'cakep.spa-pijat', 'cakep.refleksi'],
        ...['cakep.bekam', 'cakep.baby-spa'],
      ],
    },
  ],
  [
    'RENTAL',
    { rental: { segments: ['BABY', 'CAMPING', 'CAMERA', 'MOTOR'] } },
    {
      types: ['kendaraan.sewa-kendaraan'],
      extraTypes: ['acara.sewa-kamera', 'acara.sewa-alat-camping'],
    },
  ],
  ['LODGING', { lodging: { modes: 'ROOM' } }, { types: ['inap.homestay-hotel'] }],
  ['LODGING', { lodging: { modes: ['BED', 'UNIT'] } }, { types: ['inap.villa', 'inap.hostel'] }],
  ['PET', { pet: { serviceTypes: ['TRANSPORT', 'SHOP'] } }, { types: ['belanja.pet-shop'] }],
])('for %s with %j the profile starts with %j', async (business_type, settings, listing) => {
  updateRow(store.db, 'business_profile', { business_type }, 'id IS NOT NULL', [])
  for (const [key, value] of Object.entries(settings)) writeSetting(store.db, key, value)
  // The house was never saved in this test, so the profile shows the proposal made from the
  // business and its settings.
  expect((await store.core.listing.profile(house)).listing).toMatchObject(listing)
})

test('with several buildings none takes the address of the business', async () => {
  // As long as there is one building, the address of the business is offered for it. With a second
  // one it could belong to either, so the field starts empty.
  updateRow(store.db, 'business_profile', { address: 'Jl. Melati 5' }, 'id IS NOT NULL', [])
  const address = async () => (await store.core.listing.profile(house)).address
  expect(await address()).toBe('Jl. Melati 5')
  addLocation(store)
  expect(await address()).toBe('')
})

test('whoever may change a profile finds the way there', () => {
  // Both entries that lead to a profile end in `-profile`, so this also shows that nobody is
  // offered the two at once.
  const offered = () =>
    store.core.kosHome
      .settingsMenu()
      .flatMap(({ entries }) => entries)
      .map(({ key }) => key)
      .filter((key) => key.endsWith('-profile'))
  expect(offered()).toEqual(['settings-profile'])
  signInAs(store, addStaff(store, 'MANAGER'))
  expect(offered()).toEqual(['settings-public-profile'])
  signInAs(store, addStaff(store, 'CASHIER'))
  expect(offered()).toEqual([])
})
