/*
 * Checks what the page of a room is told when stored data is broken or gone: unreadable JSON, a
 * type without prices, a deleted lease or customer. Each test starts with a new store, adds rows
 * with the helpers and reads the result through app.core.rooms, as the screens do.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addLease, addRoom, addRoomType } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { updateRow } from '../../db/rows'
import { onDamagedJson } from '../../values/json'

let app: TestApp

beforeEach(async () => {
  // These tests store broken JSON on purpose, so its reports are silenced here and go to the
  // console again afterwards.
  onDamagedJson(() => {})
  app = await testStore()
})
afterEach(() => onDamagedJson((error) => console.error(error)))

const room = (id: string) => app.core.rooms.detail(id)

test('damaged data of a room is told until the room is saved again', () => {
  const type_id = addRoomType(app, { ac: 'AC', electricity_json: '{"mode":"TOKEN"}' })
  // Two of these texts cannot be parsed; '5' can, but it is a number and not an object.
  const damaged = { features_json: '{"ac":', electricity_json: '[', meter_json: '5' }
  const id = addRoom(app, { type_id, ...damaged })
  expect(room(id)).toMatchObject({ isDamaged: true, description: 'Standar · AC' })
  // The type's way, not "included in the rent".
  expect(room(id).meters.ways[0]?.text).toContain('token')
  const { values } = app.core.rooms.form(id)
  // The values go back just as the form gave them: saving alone must clear the damage.
  app.core.rooms.save(id, values)
  expect(room(id)).toMatchObject({ isDamaged: false, description: 'Standar · AC' })
})

test.each([
  ['Harga Standar belum ada atau tidak terbaca.', { prices_json: '{"1":' }],
  ['Jenis kamar ini sudah dihapus.', { prices_json: '{"1":900000}', deleted_at: '2026-01-01' }],
])('in place of prices: %s', async (note, type) => {
  const id = addRoom(app, { type_id: addRoomType(app, type) })
  expect(room(id)).toMatchObject({ prices: [], pricesNote: expect.stringContaining(note) })
  expect((await app.core.rooms.card(id)).text).not.toContain('Rp')
})

test('a room says when the lease of who lives there, or their record, was taken away', () => {
  const id = addRoom(app, { status: 'TERISI' })
  const lease = addLease(app, id)
  app.db.execute('DELETE FROM customers')
  // The lease outlives its customer's record, so the room still counts as let.
  expect(room(id)).toMatchObject({ lease: { id: lease }, isLeaseLost: false, canLet: false })
  updateRow(app.db, 'kos_leases', { deleted_at: '2026-01-01' }, 'id = ?', [lease])
  expect(room(id)).toMatchObject({ lease: undefined, isLeaseLost: true, earlierLeases: [] })
  expect(() => app.core.leases.page(lease)).toThrow('Kontrak tidak ditemukan')
})
