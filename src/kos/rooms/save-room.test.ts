/*
 * Checks how editing and deleting a room behave, by running the core against a test store and
 * reading the kos_units row back. The edits go through the same round trip as the form: load its
 * values, lay the changes over them, save all of it. Comparing the raw JSON text as well as the
 * values pins down key order and which keys are left out. The cases build on their own earlier
 * saves, so the order of the steps within a test matters.
 */
import { expect, test } from 'vitest'
import { addLease, addRoom, addRoomType } from '../../../test/rooms'
import { addLocation, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import type { RoomInput } from './save-room'

/** Opens the form, changes something and saves. */
function edit({ core }: TestApp, id: string, { specs, ...changes }: Partial<RoomInput> = {}) {
  // Specs are merged one level deeper than the rest, so a test can change one feature and still
  // send the others as the form gave them.
  const { values } = core.rooms.form(id)
  core.rooms.save(id, { ...values, ...changes, specs: { ...values.specs, ...specs } })
}

const room = ({ db }: TestApp, id: string) =>
  db.selectOne('SELECT * FROM kos_units WHERE id = ?', [id])

test('saving keeps what the form does not show, and writes nothing when nothing changed', async () => {
  const store = await testStore()
  // The type offers tv and meja and the room takes tv away, so the room's own list of facilities
  // comes out as just meja.
  const type_id = addRoomType(store, { ac: 'AC', facilities_json: '["tv","meja"]' })
  const id = addRoom(store, {
    floor: 2,
    type_id,
    features_json: '{"facilitiesRemove":["tv"],"sizeM2x10":120,"view":"taman"}',
    electricity_json: '{"price_per_kwh_idr":1500,"mode":"SUBMETER"}',
    meter_json: '{"submeter_no":"S-1","token_no":"123","water_no":"W-1"}',
  })
  const before = room(store, id)
  // An edit without changes still sends every value. The stored text must survive as it is,
  // although rebuilding it would put view before facilitiesRemove.
  edit(store, id)
  expect(room(store, id)).toEqual(before)
  // The spaces around 456 are trimmed and floor -1 is raised to 0. The electricity and water rules
  // go along unchanged and must not be rewritten.
  edit(store, id, { tokenNo: ' 456 ', genderRule: 'PUTRI', floor: -1 })
  expect(room(store, id)).toMatchObject({
    ...before,
    meter_json: '{"submeter_no":"S-1","token_no":"456","water_no":"W-1"}',
    gender_rule: 'PUTRI',
    floor: 0,
    version: 2,
    updated_at: expect.any(String),
  })
  // A blank token number removes its key and leaves the other meter numbers. The changed ac forces
  // features_json to be rebuilt: unknown keys first, then the room's own keys in their fixed
  // order, then the facilities.
  edit(store, id, { tokenNo: ' ', specs: { ac: 'KIPAS' } })
  // A newer version on another phone knows what a view is.
  expect(room(store, id)?.features_json).toBe(
    '{"view":"taman","sizeM2x10":120,"ac":"KIPAS","facilitiesRemove":["tv"]}',
  )
  expect(room(store, id)?.meter_json).toBe('{"submeter_no":"S-1","water_no":"W-1"}')
  // The number is stored here as a JSON number, yet the form must give text.
  store.db.execute(`UPDATE kos_units SET meter_json = '{"token_no":789}'`)
  expect(store.core.rooms.form(id).values.tokenNo).toBe('789')
})

test('a room stores only its differences from its type', async () => {
  const store = await testStore()
  const type_id = addRoomType(store, { ac: 'KIPAS', window: 'ADA', facilities_json: '["meja"]' })
  const id = addRoom(store, { type_id })
  const features = () => room(store, id)?.features_json
  // The window stays ADA as in the type, so it isn't stored. Of the facilities, tv and wifi are
  // added and meja is removed.
  edit(store, id, { specs: { ac: 'AC', facilities: ['tv', 'wifi'], priceDeltaIdr: 100_000 } })
  expect(features()).toBe(
    '{"ac":"AC","priceDeltaIdr":100000,"facilitiesAdd":["tv","wifi"],"facilitiesRemove":["meja"]}',
  )
  expect(store.core.rooms.detail(id).description).toBe('Standar · AC · Ada jendela · TV, wifi')
  // Another type leaves the room as it is.
  edit(store, id, {
    typeId: addRoomType(store, { ac: 'AC', window: 'TANPA', facilities_json: '["tv","wifi"]' }),
  })
  // The new type already has AC, tv and wifi, so those differences vanish. Its window is TANPA
  // while the room had ADA, so the window now has to be stored for the room to stay the same.
  expect(features()).toBe('{"window":"ADA","priceDeltaIdr":100000}')
  // With the last two differences gone nothing is left to keep, and the column becomes null
  // instead of an empty object.
  edit(store, id, { specs: { window: 'TANPA', priceDeltaIdr: 0 } })
  expect(features()).toBeNull()
})

test('a room without a type has features and a price of its own', async () => {
  const store = await testStore()
  const id = addRoom(store, { features_json: '{"bathroom":"DALAM"}' })
  // The bathroom isn't among the form's specs. It has to come through from the stored features,
  // which the description below confirms.
  edit(store, id, { specs: { ac: 'AC', facilities: ['tv'], priceDeltaIdr: 50_000 } })
  expect(store.core.rooms.form(id).values.specs).toMatchObject({
    ac: 'AC',
    facilities: ['tv'],
    priceDeltaIdr: 50_000,
  })
  expect(store.core.rooms.detail(id).description).toBe('Kamar · AC · KM dalam · TV')
})

test('a code is free once per building, whatever its case', async () => {
  const store = await testStore()
  const id = addRoom(store, { code: 'A1' })
  addRoom(store, { code: 'b1' })
  addRoom(store, { code: 'C1', location_id: addLocation(store) })
  addRoom(store, { code: 'D1', deleted_at: '2027-01-01' })
  // The other room is stored as b1, so this covers both trimming and letter case.
  expect(() => edit(store, id, { code: ' B1 ' })).toThrow('Kode B1 sudah ada di gedung ini')
  expect(() => edit(store, id, { code: ' ' })).toThrow('Kode kamar wajib diisi')
  expect(() => edit(store, id, { code: 'x'.repeat(21) })).toThrow('maksimal 20 karakter')
  expect(() => edit(store, id, { genderRule: 'X' })).toThrow('putra/putri tidak dikenal')
  expect(() => edit(store, id, { typeId: 'x' })).toThrow('Jenis kamar tidak ditemukan')
  // All three are allowed: a1 is the room's own code in another case, C1 belongs to another
  // building and D1 to a deleted room.
  for (const code of ['a1', 'C1', 'D1']) edit(store, id, { code })
  // Three successful saves take the version from 1 to 4, so the five refused ones before them
  // wrote nothing.
  expect(room(store, id)).toMatchObject({ code: 'D1', version: 4 })
})

test('only a room that never had a lease can be deleted', async () => {
  const store = await testStore()
  const { core } = store
  const [id, used] = [addRoom(store), addRoom(store, { code: '102' })]
  // Even a cancelled lease counts as history.
  addLease(store, used, { status: 'BATAL' })
  expect(() => core.rooms.remove(used)).toThrow('Kamar 102 punya riwayat kontrak')
  core.rooms.remove(id)
  expect(() => core.rooms.detail(id)).toThrow('Kamar tidak ditemukan')
  signInAs(store, addStaff(store, 'MANAGER'))
  // The same room now gives the access error instead of the lease error, because the permission is
  // checked first.
  expect(() => core.rooms.remove(used)).toThrow('Anda tidak memiliki akses')
  expect(() => core.rooms.form(used)).toThrow('Anda tidak memiliki akses')
})
