/*
 * Pins down which texts parseMapPoint reads, which error it gives for the others, and how degrees
 * are rounded. The two tables pass no country code, so they also rest on a missing code being
 * treated as Indonesia. One later test passes another country to show that the bounds and the swap
 * hint then fall away.
 */
import { expect, test } from 'vitest'
import { degreesToE6, parseMapPoint } from './map-point'

const site = 'https://maps.example/maps'

// For the rows in minutes and seconds: 6 + 54/60 + 53.1/3600 is 6.91475, and S makes it -6914750;
// 107 + 36/60 + 35.3/3600 is 107.6098055…, which rounds to 107609806.
test.each([
  ['-6.914744, 107.609810', -6914744, 107609810, 'MANUAL'],
  [' -6.914744 107.609810 ', -6914744, 107609810, 'MANUAL'],
  ['-6,914744; 107,609810', -6914744, 107609810, 'MANUAL'],
  ['6° 54′ 53.1″ S, 107° 36′ 35.3″ E', -6914750, 107609806, 'MANUAL'],
  [`6°54'53.1"s 107°36'35.3"e`, -6914750, 107609806, 'MANUAL'],
  ['-11, 141', -11000000, 141000000, 'MANUAL'], // the corners of the country's frame
  ['6, 95', 6000000, 95000000, 'MANUAL'],
  ['geo:-6.9,107.6?q=Kos', -6900000, 107600000, 'LINK'],
  // The place, and not the middle of the map; the seventh decimal rounds, further ones don't count.
  [`${site}/place/@-6.1,106.8,17z/data=!3d-6.9147449!4d107.6098104`, -6914745, 107609810, 'LINK'],
  [`${site}/@-6.9147,107.6098,17z`, -6914700, 107609800, 'LINK'],
  [`${site}/search/-6.9147,+107.6098?entry=tts`, -6914700, 107609800, 'LINK'],
  [`${site}?hl=id&q=-6.9147%2C107.6098`, -6914700, 107609800, 'LINK'],
  [`${site}/search/?api=1&query=-6.9147,+107.6098`, -6914700, 107609800, 'LINK'],
  [`${site}?q=0,0#map=17/-6.9147/107.6098`, -6914700, 107609800, 'LINK'],
  ['https://map.example/?mlat=-6.9147&mlon=107.6098', -6914700, 107609800, 'LINK'],
] as const)('%s is read', (text, latitudeE6, longitudeE6, source) => {
  expect(parseMapPoint(text)).toEqual({ ok: true, latitudeE6, longitudeE6, source })
})

// "0, 0" has the shape of a pair but counts as no point, hence INVALID. "95.5, 200" fits neither
// way round, so it is out of range and not swapped.
test.each([
  ['  ', 'EMPTY'],
  ['https://maps.app.goo.gl/AbC?q=-6.9147,107.6098', 'SHORT_LINK'],
  ['Kos Melati https://goo.gl/maps/AbC', 'SHORT_LINK'],
  [`${site}/place/Kos+Melati`, 'NO_POINT'],
  ['Jl. Melati 5', 'INVALID'],
  ['0, 0', 'INVALID'],
  ['95.5, 200', 'OUT_OF_RANGE'],
  ['107.609810, -6.914744', 'SWAPPED'],
  ['6.914744, 107.609810', 'OUTSIDE_INDONESIA'],
])('"%s" is refused as %s', (text, error) => {
  expect(parseMapPoint(text)).toMatchObject({
    ok: false,
    error,
    message: expect.stringMatching(/./),
  })
})

test('elsewhere the point may lie anywhere on earth', () => {
  expect(parseMapPoint('3.139, 101.6869', 'MY')).toMatchObject({ ok: true, latitudeE6: 3139000 })
  expect(parseMapPoint('107.6, -6.9', 'MY')).toMatchObject({ error: 'OUT_OF_RANGE' })
})

// toEqual tells -0 from 0, so the last value also asks that a zero loses its sign.
test('degrees round away from zero', () => {
  expect([0.0000005, -0.0000005, -0].map(degreesToE6)).toEqual([1, -1, 0])
})
