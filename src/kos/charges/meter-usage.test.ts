/*
 * Checks decimal commas, grouping dots, dropped trailing zeros and the sign of negatives.
 */
import { expect, test } from 'vitest'
import { milliText } from './meter-usage'

test.each([
  [2_345_600, '2.345,6'],
  [65_000, '65'],
  [1050, '1,05'],
  [-2500, '-2,5'],
  [0, '0'],
])('%i thousandths read %s', (milli, text) => expect(milliText(milli)).toBe(text))
