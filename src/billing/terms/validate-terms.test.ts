/*
 * Feeds validateScheduleTerms one variation of valid monthly terms at a time and compares the
 * message. A row with undefined as its second value must pass, so the table shows both sides of a
 * limit.
 */
import { expect, test } from 'vitest'
import { monthlyTerms } from '../../../test/billing'
import type { TermsDocument } from './terms'
import { validateScheduleTerms } from './validate-terms'

const fee = (cycle: unknown) => ({ fees: [{ code: 'x', amount_idr: 1, cycle }] })
/**
 * The entry is spread last, so that a row can replace the valid code or mode, even with undefined.
 */
const relief = (entry: object) => ({ relief: [{ code: 'x', mode: 'FREE', ...entry }] })
// Limits in pairs: a rent of 0 passes and -1 does not; 10,000 bps pass and 10,001 do not. A number
// written as text is refused, not converted.
test.each<[TermsDocument, string | undefined]>([
  [{}, undefined],
  [{ rent: { monthly_idr: 0 } }, undefined],
  [{ rent: { monthly_idr: -1 } }, 'Harga sewa tidak valid'],
  [{ rent: { monthly_idr: '1000000' } }, 'Harga sewa tidak valid'],
  [{ due: { rule: 'SOMETIMES' } }, 'Aturan jatuh tempo tidak valid'],
  [fee(3), 'Siklus iuran tidak valid'],
  [fee({ every_months: 5 }), 'Siklus iuran harus 1, 2, 3, 4, 6, atau 12 bulan'],
  [fee({ months: [0] }), 'Bulan iuran tidak valid'],
  [fee({ from: '2026-13' }), 'Bulan mulai iuran tidak valid'],
  [fee({ every_months: 6, months: [1, 12], from: '2026-12' }), undefined],
  [relief({ code: undefined }), 'Keringanan tidak valid'],
  [relief({ mode: 'HALF' }), 'Keringanan tidak valid'],
  [relief({ mode: 'AMOUNT' }), 'Nominal keringanan tidak valid'],
  [relief({ mode: 'PERCENT', bps: 10_001 }), 'Persen keringanan tidak valid'],
  [relief({ until: '2026-13' }), 'Bulan keringanan tidak valid'],
  [relief({ mode: 'PERCENT', bps: 10_000, from: '2026-01' }), undefined],
])('terms with %j: %s', (changes, problem) => {
  const check = () => validateScheduleTerms(monthlyTerms(changes))
  if (problem) expect(check).toThrow(problem)
  else expect(check).not.toThrow()
})
