/*
 * Checks the way from a phone position to a map point, the judging and writing of accuracy, the
 * map address and the hints for location settings. The phone is replaced by a function handed to
 * the test store, so each outcome can be forced.
 */
import { expect, test } from 'vitest'
import { testStore } from '../../../test/store'
import type { Location } from '../../platform/location'
import { formatAccuracyMetres, isGoodGpsAccuracy } from './gps-fix'
import { wayToGpsSettings } from './gps-problem'
import { mapsPageUrl } from './maps-page'

const capture = async (current: Location['current']) =>
  (await testStore({ location: { current } })).core.mapPoint.captureGpsFix()

test('a position becomes a point of the map', async () => {
  const position = { latitude: -6.9147445, longitude: 107.60981, accuracyM: 12.4 }
  const fix = { latitudeE6: -6914745, longitudeE6: 107609810, accuracy: 12.4 }
  // Degrees become whole millionths: -6.9147445 lies half way and ends as -6914745, away from
  // zero.
  expect(await capture(async () => position)).toEqual(fix)
  // The fake times out only when it is given exactly 20,000 ms, which proves that the limit
  // reaches the phone.
  expect(await capture(async (limit) => (limit === 20_000 ? 'timeout' : position))).toBe('timeout')
  expect(await capture(() => Promise.reject(new Error('No such service')))).toBe('failed')
})

// Accuracy is judged before rounding: 100.4 reads as 100 m yet is not good. Halves round up, so
// 2500.5 becomes 2.501.
test.each([
  [100, true, '± 100 m'],
  [100.4, false, '± 100 m'],
  [2500.5, false, '± 2.501 m'],
])('%d metres', (accuracy, isGood, text) => {
  expect([isGoodGpsAccuracy(accuracy), formatAccuracyMetres(accuracy)]).toEqual([isGood, text])
})

test('a point opens as an address, which tells whether it opened', () => {
  const url = new URL(mapsPageUrl({ latitudeE6: -6914744, longitudeE6: 107609810 }))
  expect(url.protocol).toBe('https:')
  // Millionths turn back into six decimals, with the final zero kept.
  expect(Object.fromEntries(url.searchParams)).toEqual({ api: '1', query: '-6.914744,107.609810' })
})

test('who has to change a setting of the phone reads where it is', () => {
  expect(wayToGpsSettings('deniedForever', true)).toContain('Dravio Kos → Izin → Lokasi')
  expect(wayToGpsSettings('deniedForever', false)).toContain('alamat halaman → Izin → Lokasi')
  expect(wayToGpsSettings('serviceOff', true)).toContain('ikon Lokasi')
  expect(wayToGpsSettings('denied', true)).toBeUndefined()
})
