/*
 * Checks that the trip settings can be read whatever is stored, with each bad value replaced by
 * its own default.
 */
import { expect, test } from 'vitest'
import { testStore } from '../../../test/store'
import { writeSetting } from '../../store/settings'
import { readTripServiceSettings } from './trip-service'

test('what is damaged in the setting of trips counts as not chosen', async () => {
  const { db } = await testStore()
  const read = (value: unknown) => {
    writeSetting(db, 'laundry.trips', value)
    return readTripServiceSettings(db)
  }
  expect(readTripServiceSettings(db)).toEqual({ mode: 'BOTH', freeFeeMinTotal: null })
  // Zero is no valid threshold; the least is 1.
  expect(read({ mode: 'PICKUP', freeFeeMinTotal: 0 }).freeFeeMinTotal).toBeNull()
  expect(read({ mode: 'PICKUP', freeFeeMinTotal: 50_000 })).toEqual({
    mode: 'PICKUP',
    freeFeeMinTotal: 50_000,
  })
  // A number written as text is refused, not converted.
  expect(read({ mode: 'X', freeFeeMinTotal: '5000' })).toEqual({
    mode: 'BOTH',
    freeFeeMinTotal: null,
  })
  // Written by SQL to get broken JSON into the row; reading it must still give the default mode.
  db.execute("UPDATE settings SET value_json = '{' WHERE key = 'laundry.trips'")
  expect(readTripServiceSettings(db).mode).toBe('BOTH')
})
