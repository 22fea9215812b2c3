/*
 * Tests how rooms are added in batches, from the pure code generator up to the stored rows.
 * generateRoomCodes turns a plan of floors into codes without a store; core.rooms.add takes such a
 * plan, or typed lines with the pattern 'BEBAS', and inserts the rooms. Limits are checked before
 * any work is done, and a batch goes in whole or not at all.
 */
import { expect, test } from 'vitest'
import { addRoom, addRoomType } from '../../../test/rooms'
import { addLocation, addStaff, signInAs, testStore } from '../../../test/store'
import { saveKosSettings } from '../settings/kos-settings'
import { type CodePattern, generateRoomCodes } from './room-codes'

/**
 * plan(2, 3) means two rooms on floor 1 and three on floor 2.
 */
const plan = (...rooms: number[]) =>
  rooms.map((count, index) => ({ floor: index + 1, rooms: count }))

// 'PER_LANTAI' counts the ground floor as 0, so floor 2 gives 101, while 'PER_LANTAI_NOMOR' gives
// 201. 'URUT' runs on through all floors and an empty one uses up no number.
test.each<[CodePattern, number[], string]>([
  ['PER_LANTAI', [2, 3], '001 002 101 102 103'],
  ['PER_LANTAI_NOMOR', [2, 1], '101 102 201'],
  ['HURUF', [2, 1], 'A-01 A-02 B-01'],
  ['URUT', [3, 0, 1], '1 2 3 4'],
])('%s codes for floors of %j', (pattern, rooms, codes) => {
  expect(
    generateRoomCodes(pattern, plan(...rooms))
      .map(({ code }) => code)
      .join(' '),
  ).toBe(codes)
})

test('a building that nobody has named is called after the house once it has rooms', async () => {
  const store = await testStore()
  const typeId = addRoomType(store)
  const add = (line: string) =>
    store.core.rooms.add({ pattern: 'BEBAS', typeId, lines: [line] }).length
  const name = () => store.db.selectOne<{ name: string }>('SELECT name FROM locations')!.name
  // The array is evaluated from left to right: the name before, the adding, the name after. A name
  // that was set by hand stays, as the second check shows.
  expect([name(), add('1'), name()]).toEqual(['Toko Utama', 1, 'Kos Melati'])
  store.db.execute("UPDATE locations SET name = 'Gedung A'")
  expect([add('2'), name()]).toEqual([1, 'Gedung A'])
})

// Leaving out '2' does not move the later codes up: floor 1 has 1 and 3, and floor 2 goes on with
// 4.
test('skipped codes leave their gap, and large floors count with three digits', () => {
  const skip = ['2']
  const floors = plan(3, 2).map((floor) => ({ ...floor, skip }))
  expect(generateRoomCodes('URUT', floors)).toEqual([
    { code: '1', floor: 1 },
    { code: '3', floor: 1 },
    { code: '4', floor: 2 },
    { code: '5', floor: 2 },
  ])
  // With 120 rooms two digits are not enough, so floor 2 runs from 1 + 001 to 1 + 120.
  const codes = generateRoomCodes('PER_LANTAI', plan(0, 120)).map(({ code }) => code)
  expect([codes[0], codes.at(-1)]).toEqual(['1001', '1120'])
})

// Each plan breaks one limit alone: 101 floors of one room are far below 1.000 rooms, and 27
// floors are fine except for letters. The negative floor brings the plain sum to 0, so a check of
// the total would miss the 1e9 rooms.
test.each<[string, CodePattern, number[], string]>([
  ['too many rooms', 'URUT', [1e15], 'Paling banyak 1.000 kamar sekaligus'],
  ['hidden by a negative floor', 'URUT', [1e9, -1e9], 'Paling banyak 1.000 kamar sekaligus'],
  ['too many floors', 'URUT', Array(101).fill(1), 'Paling banyak 100 lantai'],
  ['after Z', 'HURUF', Array(27).fill(1), 'Awalan huruf hanya sampai lantai 26'],
])('a plan with %s is refused at once', (_, pattern, rooms, message) => {
  expect(() => generateRoomCodes(pattern, plan(...rooms))).toThrow(message)
})

test('forty rooms on three floors are there at once, behind all earlier ones', async () => {
  const store = await testStore()
  const { core, db } = store
  const typeId = addRoomType(store)
  // A deleted room gives its code free but keeps its place in the order: 001 is used again, and
  // the forty new rooms take sort 8 to 47.
  addRoom(store, { code: '001', sort: 7, deleted_at: '2027-01-01' })
  const ids = core.rooms.add({ pattern: 'PER_LANTAI', typeId, floors: plan(14, 13, 13) })
  expect(ids).toHaveLength(40)
  // The first and the last room are enough to show the range. The last is the 13th on floor 3,
  // hence 213.
  expect(
    db.select(
      `SELECT id, code, floor, type_id, status, rent_kind, sort FROM kos_units
       WHERE deleted_at IS NULL AND sort IN (8, 47) ORDER BY sort`,
    ),
  ).toEqual([
    {
      id: ids[0],
      code: '001',
      floor: 1,
      type_id: typeId,
      status: 'KOSONG',
      rent_kind: 'KOS',
      sort: 8,
    },
    {
      id: ids[39],
      code: '213',
      floor: 3,
      type_id: typeId,
      status: 'KOSONG',
      rent_kind: 'KOS',
      sort: 47,
    },
  ])
  expect([...core.rooms.addChoices().usedCodes.values()]).toEqual([expect.any(Set)])
})

test('typed codes may name their floor, and a rented house is let as one', async () => {
  const store = await testStore()
  const typeId = addRoomType(store)
  saveKosSettings(store.app.store(), { rentKinds: ['APARTEMEN'] })
  // The part after the bar is the floor. Without one, or with text that is no number, it is 1; a
  // negative floor becomes 0. Blank lines are skipped and spaces around the parts are cut off.
  store.core.rooms.add({
    pattern: 'BEBAS',
    typeId,
    lines: [' A1 ', ' ', 'T2-1508| 2 ', 'B7|x', 'C1|-1'],
  })
  expect(store.db.select('SELECT code, floor, rent_kind FROM kos_units ORDER BY sort')).toEqual([
    { code: 'A1', floor: 1, rent_kind: 'UNIT_UTUH' },
    { code: 'T2-1508', floor: 2, rent_kind: 'UNIT_UTUH' },
    { code: 'B7', floor: 1, rent_kind: 'UNIT_UTUH' },
    { code: 'C1', floor: 0, rent_kind: 'UNIT_UTUH' },
  ])
})

test('a batch with one wrong code adds nothing', async () => {
  const store = await testStore()
  const { core, db } = store
  const typeId = addRoomType(store)
  addRoom(store, { code: 'B2' })
  // The wrong line mostly stands behind a good one, so a room left over from a half-done batch
  // would show in the count below. Codes are compared without regard to case: 'a1' equals 'A1',
  // and 'b2' meets the existing 'B2'.
  const add = (...lines: string[]) => core.rooms.add({ pattern: 'BEBAS', typeId, lines })
  expect(() => add('A1', '|2')).toThrow('Kode kamar wajib diisi')
  expect(() => add('x'.repeat(21))).toThrow('Kode kamar maksimal 20 karakter')
  expect(() => add('a1', 'A1')).toThrow('Kode A1 dobel')
  expect(() => add('c1', 'b2')).toThrow('Kode sudah ada di gedung ini: b2')
  expect(() => add(' ')).toThrow('Belum ada kamar yang ditambahkan')
  expect(() => core.rooms.add({ pattern: 'X' as 'URUT', typeId })).toThrow('Pola kode kamar')
  expect(() => core.rooms.add({ pattern: 'URUT', typeId: 'x' })).toThrow('Jenis kamar tidak')
  // Still only the B2 from the start.
  expect(db.selectOne('SELECT COUNT(*) AS n FROM kos_units')).toEqual({ n: 1 })

  // Another building has codes of its own.
  const locationId = addLocation(store)
  // The same code is accepted here because it only has to be unique within one building.
  core.rooms.add({ pattern: 'BEBAS', typeId, lines: ['B2'], locationId })
  signInAs(store, addStaff(store, 'MANAGER'))
  expect(() => add('C1')).toThrow('Anda tidak memiliki akses')
})
