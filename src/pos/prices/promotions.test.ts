/*
 * Checks when a promotion applies and how much it takes off a line. Each table row changes a few
 * fields of one base promotion, 10 percent off everything without limits, so a row shows just what
 * its case depends on. Daily windows are read in local time, so these cases need a process that
 * runs 7 hours ahead of UTC.
 */
import { expect, test } from 'vitest'
import { bestPromotion, isPromotionActive, type Promotion } from './promotions'

const tenth: Promotion = {
  id: 'tenth',
  name: 'Promo',
  type: 'PERCENT_OFF',
  scope: 'ALL',
  targetIds: [],
  value: 1000,
  buyQty: null,
  getQty: null,
  minQtyMilli: null,
  usageLimit: null,
  usageCount: 0,
  code: null,
  startsAt: null,
  endsAt: null,
  active: true,
  daysOfWeek: null,
  timeFrom: null,
  timeTo: null,
}

// 2026-03-02 is a Monday; the phone is 7 hours ahead of UTC.
const monday = (time: string) => `2026-03-02T${time}+07:00`
const tuesday = (time: string) => `2026-03-03T${time}+07:00`
/**
 * Open from Monday 22:00 until just before Tuesday 02:00. Monday 01:00 is outside, because it
 * belongs to Sunday's evening.
 */
const mondayNight = { daysOfWeek: [1], timeFrom: '22:00', timeTo: '02:00' }

// A bare start date begins at 00:00 UTC, which is 07:00 on the phone. Dates and times that cannot
// be read set no limit, and a window with equal ends is open all day.
test.each<[Partial<Promotion>, string, boolean]>([
  [{}, monday('12:00'), true],
  [{ active: false }, monday('12:00'), false],
  [{ code: 'HEMAT' }, monday('12:00'), false],
  [{ usageLimit: 0 }, monday('12:00'), false],
  [{ usageLimit: 3, usageCount: 2 }, monday('12:00'), true],
  [{ usageLimit: 3, usageCount: 3 }, monday('12:00'), false],
  [{ startsAt: '2026-03-02' }, monday('06:59'), false],
  [{ startsAt: '2026-03-02' }, monday('07:00'), true],
  [{ endsAt: '2026-03-02' }, monday('07:01'), false],
  [{ endsAt: 'besok' }, monday('07:01'), true],
  [{ daysOfWeek: [] }, monday('12:00'), false],
  [{ timeFrom: '8:00', timeTo: '9:30' }, monday('09:29'), true],
  [{ timeFrom: '8:00', timeTo: '9:30' }, monday('09:30'), false],
  [{ timeFrom: '8:00', timeTo: '24:00' }, monday('23:59'), true],
  [{ timeFrom: '25:00' }, monday('00:10'), true],
  [{ timeFrom: '9:00', timeTo: '9:00' }, monday('12:00'), true],
  [mondayNight, monday('23:30'), true],
  [mondayNight, tuesday('01:00'), true],
  [mondayNight, monday('01:00'), false],
  [mondayNight, tuesday('02:00'), false],
])('%o at %s: %s', (promotion, at, isActive) => {
  expect(isPromotionActive({ ...tenth, ...promotion }, new Date(at))).toBe(isActive)
})

/**
 * Seven units at 10,000 make a gross of 70,000, the most that any discount can reach.
 */
const line = { variantId: 'galon', categoryId: 'air', unitPrice: 10_000, qtyMilli: 7_000 }
const amountOff = { type: 'AMOUNT_OFF', value: 500 }

// Buying 2 to get 1 takes rounds of 3 units: 7 units hold 2 full rounds, so 2 units or 20,000 are
// free.
test.each<[Partial<Promotion>, number]>([
  [{}, 7_000],
  [{ value: 20_000 }, 70_000],
  [amountOff, 3_500],
  [{ ...amountOff, value: 50_000 }, 70_000],
  [{ type: 'BUY_X_GET_Y', buyQty: 2, getQty: 1 }, 20_000],
  [{ type: 'BUY_X_GET_Y', buyQty: 2 }, 0],
  [{ type: 'OTHER' }, 0],
  [{ minQtyMilli: 7_001 }, 0],
  [{ scope: 'CATEGORY', targetIds: ['air'] }, 7_000],
  [{ scope: 'CATEGORY', targetIds: ['galon'] }, 0],
  [{ scope: 'VARIANT', targetIds: ['galon'] }, 7_000],
])('%o gives %i', (promotion, discount) => {
  // No promotion is returned when the discount is 0, hence the fallback.
  expect(bestPromotion([{ ...tenth, ...promotion }], line)?.discount ?? 0).toBe(discount)
})

test('the best promotion wins, and of equal ones the first', () => {
  const [equal, better] = [
    { ...tenth, id: 'equal' },
    { ...tenth, id: 'better', value: 2000 },
  ]
  // A later promotion has to give more, not the same, to replace an earlier one.
  expect(bestPromotion([tenth, equal], line)?.id).toBe('tenth')
  expect(bestPromotion([tenth, equal, better], line)?.id).toBe('better')
})
