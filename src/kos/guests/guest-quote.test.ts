/*
 * Checks how a planned guest stay is priced and which warnings it gets, against stays already
 * stored and against the rules of house, room type and room. Every test saves its settings, adds a
 * lease and asks checkGuestStay directly. Nothing is recorded through the guest functions
 * themselves: earlier stays are inserted as plain rows, which lets a test set free nights or a
 * status at will.
 */
import { beforeEach, expect, test } from 'vitest'
import { addLease, addRoom, addRoomType } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { findRow, insertRow } from '../../db/rows'
import type { JsonObject } from '../../values/json'
import { saveKosSettings } from '../settings/kos-settings'
import { checkGuestStay, type PlannedStay } from './guest-quote'
import { guestRulesForUnit } from './guest-rules'

let app: TestApp

// A new store for each test and each table row, so stays from one case do not use up the nights of
// the next.
beforeEach(async () => {
  app = await testStore()
})

const unitOf = (leaseId: string) =>
  findRow(app.db, 'kos_units', findRow(app.db, 'kos_leases', leaseId)!.unit_id)!

/**
 * to_on is merely the arrival day, so the length of a stored stay comes from nights. The fields in
 * more are spread last and override the defaults, such as the status.
 */
function addStay(lease_id: string, from_on: string, nights: number, more: JsonObject = {}) {
  const row = newRow()
  const guest = { unit_id: 'room', number: row.id, guest_name: 'Budi', to_on: from_on }
  insertRow(app.db, 'kos_guest_stays', { ...row, ...guest, lease_id, from_on, nights, ...more })
  return row.id
}

/**
 * One night for one guest, the base that cases change by a field or two. The null payMode leaves
 * the choice to the house.
 */
const one: PlannedStay = {
  fromOn: '2027-01-10',
  toOn: '2027-01-11',
  guestCount: 1,
  guestGender: null,
  payMode: null,
}

// The house: Rp50.000 a night for each guest, 2 nights free and 7 allowed in a month, 3 in a row.
// Before these stays the lease has had: 28 December, 4 nights (2 free); 2 January, 1 night (free);
// 5 January, 1 night; one cancelled and one deleted; the neighbours had a week.
test.each<[string, Partial<PlannedStay>, [number, number, number, string[]]]>([
  ['one of the free nights is left', { toOn: '2027-01-13' }, [3, 1, 100_000, []]],
  ['each guest pays', { toOn: '2027-01-13', guestCount: 3 }, [3, 1, 300_000, []]],
  ['too many in a row', { toOn: '2027-01-14' }, [4, 1, 150_000, ['OVER_CONSECUTIVE']]],
  ['just within the month', { toOn: '2027-01-15' }, [5, 1, 200_000, ['OVER_CONSECUTIVE']]],
  [
    'too many in the month',
    { toOn: '2027-01-16' },
    [6, 1, 250_000, ['OVER_CONSECUTIVE', 'OVER_MONTH']],
  ],
  // All its nights belong to January, none to February.
  ['over the end of a month', { fromOn: '2027-01-31', toOn: '2027-02-03' }, [3, 1, 100_000, []]],
  ['in a new month', { fromOn: '2027-02-01', toOn: '2027-02-04' }, [3, 2, 50_000, []]],
  // The stay that ran into January had begun in December.
  ['in the month before', { fromOn: '2026-12-31', toOn: '2027-01-03' }, [3, 0, 150_000, []]],
  ['over a leap day', { fromOn: '2028-02-28', toOn: '2028-03-01' }, [2, 2, 0, []]],
  ['free of charge, which uses up free nights', { payMode: 'GRATIS' }, [1, 1, 0, []]],
  ['no night at all', { toOn: '2027-01-10' }, [0, 0, 0, []]],
  ['the wrong way round', { toOn: '2027-01-08' }, [0, 0, 0, []]],
])('%s: %j', (_, planned, [nights, freeNights, amountIdr, warnings]) => {
  saveKosSettings(app.app.store(), {
    rules: { overnightPriceIdr: 50_000 },
    guest: { freeNightsPerMonth: 2 },
  })
  const leaseId = addLease(app, addRoom(app))
  // These 4 nights count for December, where the stay began, and use up both of its free nights.
  // That is why the case starting on 31 December pays for all 3 of its nights.
  addStay(leaseId, '2026-12-28', 4, { free_nights: 2 })
  addStay(leaseId, '2027-01-02', 1, { free_nights: 1 })
  addStay(leaseId, '2027-01-05', 1)
  // Neither this cancelled stay nor the deleted one below may count: the 2 free nights of either
  // would leave none for January, where the cases expect 1.
  addStay(leaseId, '2027-01-06', 5, { free_nights: 2, status: 'BATAL' })
  addStay(leaseId, '2027-01-06', 5, { free_nights: 2, deleted_at: '2027-01-06' })
  addStay(addLease(app, addRoom(app)), '2027-01-05', 7, { free_nights: 2 })
  // January already holds 1 + 1 nights. Five more make 7, which is allowed; six make 8 and bring
  // OVER_MONTH. One of the 2 free nights is used, so six nights cost 5 × 50,000 = 250,000.
  const quote = checkGuestStay(app.db, unitOf(leaseId), { leaseId, ...one, ...planned })
  expect(quote).toEqual({
    nights,
    freeNights,
    amountIdr,
    warnings,
    payMode: planned.payMode ?? 'TAGIHAN',
  })
})

test('a stored stay does not count against itself, and a rejected one costs nothing', () => {
  saveKosSettings(app.app.store(), {
    rules: { overnightPriceIdr: 50_000 },
    guest: { freeNightsPerMonth: 1 },
  })
  const leaseId = addLease(app, addRoom(app))
  const exceptId = addStay(leaseId, '2027-01-10', 7, { free_nights: 1 })
  const stay = { leaseId, ...one }
  const check = (known?: { status?: string; exceptId?: string }) =>
    checkGuestStay(app.db, unitOf(leaseId), stay, known)
  // The stored 7 nights plus this one make 8, over the limit of 7, and the single free night is
  // taken. Leaving the stored stay out by its id removes both effects.
  expect(check()).toMatchObject({ freeNights: 0, amountIdr: 50_000, warnings: ['OVER_MONTH'] })
  expect(check({ exceptId })).toMatchObject({ freeNights: 1, amountIdr: 0, warnings: [] })
  // A refusal sets the price to 0 without granting a free night, and the warning remains.
  const rejected = { nights: 1, freeNights: 0, amountIdr: 0, warnings: ['OVER_MONTH'] }
  expect(check({ status: 'DITOLAK' })).toMatchObject(rejected)
})

test.each<[JsonObject, string | null, PlannedStay['guestGender'], string[]]>([
  [{ gender: 'WANITA' }, null, 'L', ['OPPOSITE_GENDER']],
  [{ gender: 'WANITA' }, null, null, []],
  [{ gender: 'WANITA' }, null, 'P', []],
  [{ gender: 'WANITA', overnightOpposite: true }, null, 'L', []],
  // Whom the room is for goes before the house.
  [{ gender: 'WANITA' }, 'PUTRA', 'P', ['OPPOSITE_GENDER']],
  [{ gender: 'PRIA' }, 'PASUTRI', 'P', []],
  [{ gender: 'PRIA', overnight: 'NO' }, null, 'P', ['NOT_ALLOWED', 'OPPOSITE_GENDER']],
])('with the rules %j in a room for %s a guest %s: %j', (rules, genderRule, gender, warnings) => {
  // The price is spread in after the rules, so it is 40,000 in every case; the expectation below
  // thus also shows that a warning, even NOT_ALLOWED, does not change the amount.
  saveKosSettings(app.app.store(), { rules: { ...rules, overnightPriceIdr: 40_000 } })
  const leaseId = addLease(app, addRoom(app, { gender_rule: genderRule }))
  const stay = { leaseId, ...one, guestGender: gender }
  expect(checkGuestStay(app.db, unitOf(leaseId), stay)).toMatchObject({
    amountIdr: 40_000,
    warnings,
  })
})

test('the type of the room may price guests its own way, and what cannot be read counts as unset', () => {
  const type_id = addRoomType(app, {
    rules_json: '{"overnightPriceIdr":75000,"overnightPer":"UNIT","overnightMaxRow":"banyak"}',
  })
  saveKosSettings(app.app.store(), {
    rules: { overnightPriceIdr: 50_000, overnightMaxMonth: -1 },
    guest: { payMode: 'NANTI', freeNightsPerMonth: null },
  })
  const leaseId = addLease(app, addRoom(app, { type_id }))
  // The text "banyak", the -1, the unknown "NANTI" and the null each fall back to a default
  // instead of raising an error.
  expect(guestRulesForUnit(app.db, unitOf(leaseId))).toMatchObject({
    maxNightsInRow: 3,
    maxNightsPerMonth: 7,
    freeNightsPerMonth: 0,
    payMode: 'TAGIHAN',
  })
  // Priced per UNIT, four guests pay 75,000 together and not 300,000. The room type's price also
  // goes before the 50,000 of the house.
  const stay = { leaseId, ...one, guestCount: 4 }
  expect(checkGuestStay(app.db, unitOf(leaseId), stay).amountIdr).toBe(75_000)
})
