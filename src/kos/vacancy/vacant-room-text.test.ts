/*
 * Checks the advert of a room through app.core.rooms.card, against a test store with real rows for
 * rooms, types and leases. Each test starts with a new store and the clock at 5 March 2026, which
 * the expected dates rest on. Most checks split the text into lines, since a part with nothing to
 * say must leave no line behind.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addLease, addRoom, addRoomType } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { kosPhotoPath } from '../photos/kos-photos'

let app: TestApp

beforeEach(async () => {
  // 05:00 UTC is 5 March in all Indonesian time zones, so the business day does not hang on which
  // one is used.
  setAppClock(() => new Date('2026-03-05T05:00:00Z'))
  app = await testStore()
})
// The clock is not part of the store, so a new store alone would not undo it.
afterEach(() => setAppClock(undefined))

const advert = async (id: string) => (await app.core.rooms.card(id)).text.split('\n')

test('the advert of a room says what it has and costs, and whom to ask', async () => {
  const type_id = addRoomType(app, { prices_json: '{"1":1000000,"12":11000000}', ac: 'AC' })
  // The extra is per month: 1,000,000 + 100,000 makes 1,100,000, and a year costs 11,000,000 + 12
  // × 100,000 = 12,200,000.
  const features_json = '{"priceDeltaIdr":100000}'
  // Typed with spaces, a hyphen and a leading 0, the number must still end up in the link as 62812
  // and so on.
  updateRow(app.db, 'business_profile', { phone: ' 0812-3456 789' }, '1', [])
  expect(await advert(addRoom(app, { type_id, features_json, code: 'A1' }))).toEqual([
    'Toko Utama · Kamar A1',
    'Standar · AC',
    'Harga:',
    '- Rp1.100.000 per bulan',
    '- Rp12.200.000 per tahun',
    expect.stringMatching(/^Listrik .* · Air /),
    'Kamar kosong, bisa langsung masuk.',
    'Tanya lewat WA: https://wa.me/628123456789',
  ])
  // A phone of blanks counts as none, so the advert ends with the availability. A building that is
  // not in the list gives the plain heading "Kos".
  updateRow(app.db, 'business_profile', { phone: '  ' }, '1', [])
  const plain = await advert(addRoom(app, { code: 'A2', location_id: 'gone' }))
  expect(plain[0]).toBe('Kos · Kamar A2')
  expect(plain).not.toContain('Harga:')
  expect(plain.at(-1)).toBe('Kamar kosong, bisa langsung masuk.')
})

test('the advert tells the rules that the house has chosen, and no others', async () => {
  const [plain, forWomen] = [addRoom(app), addRoom(app, { code: '102', gender_rule: 'PUTRI' })]
  // Without prices the fourth line holds the rules, or the availability when no rule is stated.
  const rules = async (id: string) => (await advert(id))[3]
  expect([await rules(plain), await rules(forWomen)]).toEqual([
    'Kamar kosong, bisa langsung masuk.',
    'Khusus wanita',
  ])
  const { values, locationId } = app.core.settings.houseRules()
  app.core.settings.saveHouseRules({ ...values, gender: 'PRIA' }, locationId)
  // The rule of the room itself, PUTRI, stands against PRIA of the house; the other rules of the
  // house hold for both.
  expect([await rules(plain), await rules(forWomen)]).toEqual([
    'Khusus pria · Tanpa rokok · Tanpa hewan · Tamu boleh menginap',
    'Khusus wanita · Tanpa rokok · Tanpa hewan · Tamu boleh menginap',
  ])
})

const ending = { start_on: '2026-01-01', end_on: '2026-03-31' }

// In the booked case the room is free from today, 5 March, until the day before 10 March. In the
// case with two leases the room would come free on 1 April, but the booking starts that very day
// and has no move-out day, so no date is given.
test.each<[string | null, string, Partial<NewRow<'kos_leases'>>[]]>([
  // Who gave no notice will most likely renew.
  [null, 'TERISI', [ending]],
  ['Kosong mulai 11 Mar 2026.', 'AKAN_KOSONG', [{ ...ending, move_out_on: '2026-03-10' }]],
  [null, 'TERISI', [{ start_on: '2026-01-01' }]],
  [
    null,
    'AKAN_KOSONG',
    [
      { ...ending, move_out_on: '2026-03-31' },
      { status: 'DIPESAN', start_on: '2026-04-01' },
    ],
  ],
  // Nobody is promised a room that somebody else has booked for later.
  [
    'Kosong mulai 5 Mar 2026 sampai 9 Mar 2026.',
    'DIPESAN',
    [{ status: 'DIPESAN', start_on: '2026-03-10' }],
  ],
  [null, 'PERBAIKAN', [ending]],
])('"%s" in the advert of a room that is %s', async (text, status, leases) => {
  const id = addRoom(app, { status })
  for (const lease of leases) addLease(app, id, lease)
  // When no line is found the result is undefined, which the table writes as null.
  expect((await advert(id)).find((line) => line.startsWith('Kosong'))).toBe(text ?? undefined)
})

test('the first photo that lies on this phone goes with the advert', async () => {
  // No file is ever written for the first id, so the second check proves that the search goes on
  // to the next one.
  const type_id = addRoomType(app, { photo_ids_json: '["elsewhere","here"]' })
  const id = addRoom(app, { type_id })
  expect((await app.core.rooms.card(id)).photo).toBeNull()
  await app.app.phone.files.write(kosPhotoPath('here'), Uint8Array.of(1))
  expect((await app.core.rooms.card(id)).photo).toEqual(Uint8Array.of(1))
})
