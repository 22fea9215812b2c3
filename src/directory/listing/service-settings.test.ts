/*
 * Checks how stored settings of pet and care stores are normalized: usable values stay, and others
 * fall back or drop out one by one without spoiling the rest. The first test fixes the full set of
 * defaults, and the table after it compares only the fields that each row names.
 */
import { expect, test } from 'vitest'
import { normalizeCareSettings } from './care-settings'
import { normalizePetSettings } from './pet-settings'

/**
 * Shared by the expected results below, as the limits that hold when a store has set none.
 */
const CAT = { S: 4000, M: 6000 }
const DOG = { S: 5000, M: 10_000, L: 25_000 }
const vaccines = { CAT: [['F3', 'F4'], ['RABIES']], DOG: [['DHPP'], ['RABIES']] }

// A plain string is no object, so every value comes from the defaults.
test('a store for pets that has set nothing has the usual values', () => {
  expect(normalizePetSettings('?')).toEqual({
    serviceTypes: [],
    categories: {},
    sizes: { CAT, DOG },
    vaccines: { required: vaccines, minDaysBefore: 14, forGrooming: false },
    boarding: {
      countMode: 'NIGHT',
      checkInTime: '12:00',
      checkOutTime: '12:00',
      graceMin: 60,
      lateHalfMaxHours: 6,
      earlyCheckIn: 'FREE',
      earlyLeaveCharged: false,
      cancelDays: 3,
      depositBps: 0,
      shareKennel: true,
      unclaimedDays: 7,
    },
    peak: { rateBps: 2500, depositBps: 5000, cancelDays: 7, ranges: [] },
    staffSendUpdates: true,
    home: 'AUTO',
  })
})

// Codes come out in catalogue order without unknown ones. Sizes must rise: M 5000 below S 6000
// rejects all of DOG, even its L, whereas an extra XL is merely dropped. In vaccines ' F3 ', 'F3'
// and '' shrink to one F3, and the empty group and the bare 'F4' vanish. A grace of 720 minutes is
// the last one accepted, and 24:00 is no valid time. Peak ranges are sorted by start, and one that
// ends before it starts is left out.
test.each<[object, object]>([
  [{ serviceTypes: ['SHOP', 'GROOMING', 'CAR'] }, { serviceTypes: ['GROOMING', 'SHOP'] }],
  [{ sizes: { DOG: { S: 6000, M: 5000, L: 30_000 } } }, { sizes: { CAT, DOG } }],
  [
    { sizes: { DOG: { S: 4000, M: 9000, L: 20_000, XL: 40_000 } } },
    { sizes: { CAT, DOG: { S: 4000, M: 9000, L: 20_000 } } },
  ],
  [
    { vaccines: { required: { CAT: [[' F3 ', 'F3', ''], [], 'F4'], DOG: 'all' } } },
    { vaccines: { required: { CAT: [['F3']], DOG: vaccines.DOG } } },
  ],
  [{ boarding: { graceMin: 721 } }, { boarding: { graceMin: 60 } }],
  [
    { boarding: { graceMin: 720, checkInTime: '24:00', checkOutTime: '09:30', countMode: 'DAY' } },
    { boarding: { graceMin: 720, checkInTime: '12:00', checkOutTime: '09:30', countMode: 'DAY' } },
  ],
  [
    {
      peak: {
        ranges: [
          { from: '2026-12-24', to: '2027-01-02', label: ' Natal ' },
          { from: '2026-05-02', to: '2026-05-01' },
          { from: '2026-03-18', to: '2026-03-25' },
        ],
      },
    },
    {
      peak: {
        ranges: [
          { from: '2026-03-18', to: '2026-03-25', label: '' },
          { from: '2026-12-24', to: '2027-01-02', label: 'Natal' },
        ],
      },
    },
  ],
  [
    { categories: { b: { type: 'CAR' }, a: { type: 'SHOP', flags: { petRequired: true, x: 1 } } } },
    { categories: { a: { type: 'SHOP', flags: { petRequired: true } }, b: { type: null } } },
  ],
])('%j of a store for pets becomes %j', (stored, settings) => {
  // toMatchObject ignores fields that a row does not mention, so each row can test one rule alone.
  expect(normalizePetSettings(stored)).toMatchObject(settings)
})

test('a store for care keeps what it has set as far as it can be', () => {
  // These defaults also show the fallback for lateToleranceMin: 121 below is refused and becomes
  // 15.
  const usual = { levels: [], lateToleranceMin: 15, staffMayBook: false, home: 'AUTO' }
  expect(normalizeCareSettings(null)).toEqual({ serviceTypes: [], categories: {}, ...usual })
  // All three flags must survive, including null and false, which are values and not gaps. The
  // added walkIn is dropped because 'yes' is no boolean.
  const flags = { resourceKind: null, depositBps: 5000, team: false }
  // Levels are trimmed, then the empty one and the one of 31 characters go. Of the four left only
  // the first three are kept, so Guru falls away. The category with an empty key disappears as
  // well.
  expect(
    normalizeCareSettings({
      serviceTypes: ['SPA', 'HAIR'],
      levels: [' Junior ', '', 'Senior', 'x'.repeat(31), 'Ahli', 'Guru'],
      categories: { cut: { type: 'HAIR', flags: { ...flags, walkIn: 'yes' } }, '': {} },
      lateToleranceMin: 121,
      staffMayBook: true,
      home: 'QUEUE',
    }),
  ).toEqual({
    serviceTypes: ['HAIR', 'SPA'],
    levels: ['Junior', 'Senior', 'Ahli'],
    categories: { cut: { type: 'HAIR', flags } },
    lateToleranceMin: 15,
    staffMayBook: true,
    home: 'QUEUE',
  })
})
