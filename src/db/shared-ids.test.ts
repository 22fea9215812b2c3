/*
 * Pins two id recipes to their literal texts, so a changed prefix, part order or separator fails
 * here.
 */
import { expect, test } from 'vitest'
import { stableIdFromText } from './ids'
import { sharedIds } from './shared-ids'

test('the texts behind shared ids are those that other devices use', () => {
  expect(sharedIds.invoice('s1', '2026-03')).toBe(stableIdFromText('bill-inv|s1|2026-03'))
  expect(sharedIds.invoiceLine('i1', 'FEE:parkir', 2)).toBe(
    stableIdFromText('bill-line|i1|FEE:parkir|2'),
  )
})
