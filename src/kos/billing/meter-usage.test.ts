/*
 * Checks how thousandths of a kWh are written out and how usage is summed over a run of readings.
 * The tables give kWh; the helper and the test body turn them into thousandths.
 */
import { expect, test } from 'vitest'
import { meterUsage, milliText } from './meter-usage'

test.each([
  [2_345_600, '2.345,6'],
  [65_000, '65'],
  [1050, '1,05'],
  [-2500, '-2,5'],
  [0, '0'],
])('%i thousandths read %s', (milli, text) => expect(milliText(milli)).toBe(text))

const value = (kwh: number, context = 'BULANAN', rollover = false) => ({
  valueMilli: kwh * 1000,
  context,
  rollover,
})

// Rollover: 99,850 has five digits, so counting restarts at 100,000, and 100,000 + 120 - 99,850 =
// 270. Replacement: 30 before the swap plus 20 after it; the drop from 130 to 5 is skipped.
test.each([
  [[value(100)], 0, {}],
  [[value(100), value(120), value(165)], 65, {}],
  [[value(100), value(90)], undefined, {}],
  [[value(99_850), value(120, 'BULANAN', true)], 270, { rollover: true }],
  [
    [value(100), value(130, 'GANTI_METER_TUTUP'), value(5, 'GANTI_METER_BUKA'), value(25)],
    50,
    { replaced: true },
  ],
])('readings %j count %s kWh', (readings, kwh, remarks) => {
  const milli = kwh === undefined ? undefined : kwh * 1000
  expect(meterUsage(readings)).toEqual({ replaced: false, rollover: false, ...remarks, milli })
})
