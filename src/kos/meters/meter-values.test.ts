/*
 * Checks which typed texts are meter values, and what a value means for use, cost, rollover and
 * spikes.
 */
import { expect, test } from 'vitest'
import { judgeMeterValue, parseMeterValue } from './meter-values'

test.each([
  ['2071,5', 2_071_500],
  [' 15 ', 15_000],
  ['0,125', 125],
  ['999999999,999', 999_999_999_999],
  ['2.071,5', null],
  ['1234567890', null],
  ['1,2345', null],
  ['1,', null],
  ['-5', null],
  ['', null],
])('"%s" is the value %s', (typed, milli) => expect(parseMeterValue(typed)).toBe(milli))

const price = { unitPriceIdr: 1500, fixedIdr: 10_000 }
const usual = [900_000, 100_000, 100_000, 100_000] // of the three latest bills only

// 12,345 kWh cost 18.517,5, rounded to 18.518, plus 10.000 fixed. A smaller value adds what was
// left up to the rollover: 50 + 120 = 170 kWh. The usual use is 100, so exactly 200 is no spike
// and 201 is; fewer than three bills, or three without use, give nothing to compare with.
test.each<[value: number, last: number | null, usages: number[], told: object]>([
  [5_000, null, usual, { usageMilli: null, amountIdr: null, smaller: false }],
  [12_345, 0, usual, { usageMilli: 12_345, amountIdr: 28_518, spikeX10: null }],
  [7_000, 7_000, usual, { usageMilli: 0, amountIdr: 10_000 }],
  [120_000, 99_950_000, usual, { smaller: true, rolloverUsageMilli: 170_000, usageMilli: null }],
  [0, 950_000, usual, { smaller: true, rolloverUsageMilli: 50_000 }],
  [200_000, 0, usual, { spikeX10: null }],
  [201_000, 0, usual, { spikeX10: 20 }],
  [250_000, 0, usual, { spikeX10: 25 }],
  [250_000, 0, usual.slice(2), { spikeX10: null }],
  [250_000, 0, [0, 0, 0], { spikeX10: null }],
])('%i after %s means what it costs and whether it can be', (value, last, usages, told) => {
  expect(judgeMeterValue(value, last, price, usages)).toMatchObject(told)
})
