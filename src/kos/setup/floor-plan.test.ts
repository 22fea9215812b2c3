/*
 * Checks the preview for typed floors and rooms. Up to six codes are listed in full, more are cut
 * to the first three and the last. Numbers far over the limits give a message and no codes.
 */
import { expect, test } from 'vitest'
import { floorPreview, type TypedFloors } from './floor-plan'

const preview = (floors: string, roomsPerFloor: string, pattern: TypedFloors['pattern']) =>
  floorPreview({ floors, roomsPerFloor, pattern })

// The width follows the rooms on a floor: 7 fit in two digits after the floor, as in 001, while
// 100 need three, as in 0100.
test.each<[string, string, TypedFloors['pattern'], string]>([
  ['2', '7', 'PER_LANTAI', '14 kamar: 001, 002, 003 … 107'],
  ['1', '6', 'PER_LANTAI', '6 kamar: 001, 002, 003, 004, 005, 006'],
  ['2', '7', 'HURUF', '14 kamar: A-01, A-02, A-03 … B-07'],
  ['3', '5', 'URUT', '15 kamar: 1, 2, 3 … 15'],
  ['1', '100', 'PER_LANTAI', '100 kamar: 0001, 0002, 0003 … 0100'],
  ['', '7', 'PER_LANTAI', '0 kamar: '],
])('%s floors of %s rooms, %s: "%s"', (floors, rooms, pattern, text) => {
  expect(preview(floors, rooms, pattern)).toMatchObject({ text, problem: false })
})

test.each([
  // A browser would run out of memory before it had a list of them.
  ['99999999999', '1', 'Paling banyak 100 lantai'],
  ['2', '99999999999', 'Paling banyak 1.000 kamar sekaligus'],
])('%s floors of %s rooms are refused before any code is made', (floors, rooms, text) => {
  expect(preview(floors, rooms, 'PER_LANTAI')).toMatchObject({ count: 0, text, problem: true })
})
