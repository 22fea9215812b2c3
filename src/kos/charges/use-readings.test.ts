/*
 * Checks with one list that a meter change reaches both a deleted value that was billed and the
 * value that took its place, but none after them.
 */
import { expect, test } from 'vitest'
import { type UseReading, withNewMeters } from './use-readings'

const reading = (context: UseReading['context'], kwh: number, more: Partial<UseReading> = {}) => ({
  id: `${context} ${kwh}`,
  unitId: 'room',
  meter: 'LISTRIK' as const,
  takenOn: '2025-11-27',
  at: '',
  context,
  period: null,
  valueMilli: kwh * 1000,
  rollover: false,
  deviceCode: '',
  leaseId: 'lease',
  billed: null,
  isDeleted: false,
  ...more,
})

test('a new meter was new for the billed value, too, that somebody replaced without it', () => {
  const billed = { lineId: 'line', period: '2025-12', fromOn: '', fromMilli: 0, milli: 118_560 }
  const told = [{ closingMilli: 3_132_000, openingMilli: 0 }]
  const readings = withNewMeters([
    reading('GANTI_METER_TUTUP', 3132),
    reading('GANTI_METER_BUKA', 0),
    reading('BULANAN', 41, { isDeleted: true, billed }),
    reading('BULANAN', 42, { isDeleted: true }),
    reading('BULANAN', 187),
    reading('BULANAN', 200),
  ])
  // 41 is deleted but billed: it stays and borrows the change without using it up. 42 is deleted
  // and unbilled, so it drops out. 187 takes the change and clears it, which leaves 200 with none.
  expect(readings.map(({ valueMilli, newMeters }) => [valueMilli, newMeters])).toEqual([
    [41_000, told],
    [187_000, told],
    [200_000, []],
  ])
})
