/*
 * Plays random days at the gate on two phones that start from the same data and only now and then
 * exchange their books. After each act the presence that the phone reads with its narrow queries
 * is compared with a plain replay of its whole book. At the end both phones hear everything and
 * must show the same people, vehicles, guests and counts of today. The acts, the time steps and
 * the order in which rows arrive are drawn from one seeded source, and both phones share one
 * clock.
 */
import { afterEach, expect, test } from 'vitest'
import { addGateTenant } from '../../../test/gate'
import { memoryDatabases } from '../../../test/memory-databases'
import { type Random, randomFrom } from '../../../test/money/random'
import { storeFile, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import { updateSyncSettings } from '../../store/sync-settings'
import { addDays } from '../../values/days'
import { groupBy } from '../../values/group-by'
import {
  cancelGateEvent,
  flipGateEvent,
  markGateEventAway,
  setGateEventVehicle,
} from './gate-corrections'
import type { GateEvent } from './gate-events'
import { applyGateFixes, reduceGateChain } from './gate-fixes'
import { recordTenantMovement } from './gate-movements'
import { gatePresenceAt, tenantPresence } from './gate-presence'
import { gateGuestsInside, recordGuestArrival, recordGuestExit } from './gate-visitors'
import { recordLateEntry } from './late-entries'

const MINUTE = 60_000
let now = 0
afterEach(() => setAppClock(undefined))

type Tenant = ReturnType<typeof addGateTenant>

/** Two phones of one house that have not heard of each other yet. */
async function twoPhones(random: Random) {
  // The clock reads this variable at each call, so a test moves the time of both phones just by
  // changing the number.
  now = Date.parse('2027-03-05T10:00:00Z')
  setAppClock(() => new Date(now))
  const files = new Map([['/dravio.db', await storeFile]])
  const house = await testStore({ databases: memoryDatabases(files) })
  const tenants = ['101', '102', '103', '104'].map((code) =>
    addGateTenant(house, code, { vehicles: random.below(3) }),
  )
  // The tenants are added before the phones are made, so both know the same people, rooms and
  // vehicles under the same ids.
  house.db.close()
  const phoneOf = async (deviceCode: string) => {
    // Each phone gets a map of its own, so that what one writes does not turn up in the other
    // before an exchange.
    const phone = await testStore({ databases: memoryDatabases(new Map(files)) })
    updateSyncSettings(phone.db, { enabled: true, deviceCode })
    return phone
  }
  return { tenants, phones: [await phoneOf('A'), await phoneOf('B')] as const }
}

const bookOf = (db: LocalDb) => db.select<GateEvent>('SELECT * FROM kos_gate_events')

/** Rows arrive in any order. */
function hear(random: Random, { db }: TestApp, theirs: GateEvent[]) {
  // Comparing ids is enough, because a correction is a row of its own that points to its movement
  // by fix_of. What was heard before is skipped and not inserted twice.
  const known = new Set(bookOf(db).map(({ id }) => id))
  const news = theirs.filter(({ id }) => !known.has(id))
  while (news.length > 0) {
    // Takes out one row at a random place, so the list shrinks until it is empty. A correction may
    // thus arrive before the movement it corrects.
    for (const event of news.splice(random.below(news.length), 1)) {
      insertRow(db, 'kos_gate_events', event)
    }
  }
}

function exchange(random: Random, [a, b]: readonly [TestApp, TestApp]) {
  // Both books are read before either phone hears, so that each is offered only what the other had
  // by then.
  const [bookA, bookB] = [bookOf(a.db), bookOf(b.db)]
  hear(random, a, bookB)
  hear(random, b, bookA)
}

/**
 * Sorted, because the order of the map depends on how each one was found: first who moved
 * recently, then who was looked up further back.
 */
const idsOf = (presence: Map<string, { eventId: string }>) =>
  [...presence].map(([id, { eventId }]) => [id, eventId]).sort()

const shown = ({ app, db }: TestApp, locationId: string) => ({
  ...gatePresenceAt(db, locationId),
  guests: gateGuestsInside(app.store()),
})

/** By which events everybody is where they are, from replaying the whole book. */
function recount({ db }: TestApp) {
  // The whole book goes in at once, corrections included, without the time limits and lookups by
  // which the presence keeps its reading short. That makes it an independent answer to compare
  // with.
  const standing = applyGateFixes(bookOf(db), new Date(now).toISOString())
  const lastOf = (subject: 'occupant_id' | 'vehicle_id') =>
    [...groupBy(standing, (event) => event[subject])]
      .filter(([id]) => id !== null)
      .map(([id, events]) => [id, reduceGateChain(events).last?.id])
      .sort()
  const guests = standing.filter(({ subject }) => subject === 'TAMU')
  const isOut = (id: string) =>
    guests.some((exit) => exit.direction === 'KELUAR' && exit.guest_of_event_id === id)
  // A group is inside when its arrival stands and no standing exit points to it. An exit flipped
  // to MASUK still names its group, and is kept by that from counting as an arrival of its own.
  return {
    people: lastOf('occupant_id'),
    vehicles: lastOf('vehicle_id'),
    guests: guests
      .filter(
        (event) => event.direction === 'MASUK' && !event.guest_of_event_id && !isOut(event.id),
      )
      .map(({ id }) => id),
  }
}

type Act = (phone: TestApp, tenant: Tenant, random: Random) => unknown

/** Some corrections are made while the phone's clock is behind. */
const ofLast =
  (correct: (...args: [...Parameters<Act>, lastId: string, isOut: boolean]) => unknown): Act =>
  (phone, tenant, random) => {
    // Read before the clock goes back, so the correction can bear an earlier time than the
    // movement it corrects.
    const last = tenantPresence(phone.db, tenant.locationId, tenant.occupantId)
    // Half of the draws leave the clock right; the others set it back by an hour and a half or by
    // 50 hours.
    const behind = random.oneOf([0, 0, 90, 3000]) * MINUTE
    now -= behind
    // Away at home counts as out too. Who has no movement yet has nothing to correct, and the act
    // does nothing.
    if (last) correct(phone, tenant, random, last.eventId, last.status !== 'DI_DALAM')
    now += behind
  }

/**
 * The plain movement stands here twice, to be drawn twice as often as any other act.
 */
const acts: Act[] = [
  ({ app }, { occupantId }) => recordTenantMovement(app.store(), { occupantId }),
  ({ app }, { occupantId }) => recordTenantMovement(app.store(), { occupantId }),
  (phone, { occupantId, locationId }) => {
    const before = shown(phone, locationId)
    const { eventId } = recordTenantMovement(phone.app.store(), { occupantId })
    cancelGateEvent(phone.app.store(), eventId)
    // A movement cancelled at once must leave no trace, neither in where people are nor in the
    // counts of today.
    expect(shown(phone, locationId)).toEqual(before)
  },
  ({ app }, { occupantId }, random) =>
    recordLateEntry(app.store(), {
      occupantId,
      direction: random.oneOf(['KELUAR', 'MASUK']),
      time: new Date(now - random.below(720) * MINUTE).toISOString(),
      reason: 'RAMAI',
    }),
  ofLast(({ app }, _tenant, _random, lastId) => cancelGateEvent(app.store(), lastId)),
  ofLast(({ app }, _tenant, _random, lastId) => flipGateEvent(app.store(), lastId)),
  ofLast(({ app }, { vehicleIds }, random, lastId) =>
    setGateEventVehicle(app.store(), lastId, random.oneOf([...vehicleIds, null])),
  ),
  ofLast(({ app, db }, _tenant, random, lastId, isOut) => {
    // Only an exit can be marked. A draw of 0 gives today, which still counts as away, since the
    // last day is included.
    if (isOut) markGateEventAway(app.store(), lastId, addDays(businessToday(db), random.below(9)))
  }),
  ({ app }, { unitId }) => recordGuestArrival(app.store(), { unitId, guestCount: 2, name: '' }),
  ({ app }, _tenant, random) => {
    const [group] = gateGuestsInside(app.store())
    if (!group) return
    const { eventId: exitId } = recordGuestExit(app.store(), group.eventId)
    // Some exits are undone at once, which puts the group back inside, where a later act can let
    // it out again.
    if (random.percent(40)) random.oneOf([cancelGateEvent, flipGateEvent])(app.store(), exitId)
  },
]

/**
 * A failing run names its seed in the title; setting GATE_SEED to it replays the same draws alone.
 */
const seeds = process.env.GATE_SEED ? [Number(process.env.GATE_SEED)] : [1, 2, 3]

test.each(seeds)('two phones agree on who is in the house (GATE_SEED=%i)', async (seed) => {
  const random = randomFrom(seed)
  const { tenants, phones } = await twoPhones(random)
  // The replay does not look at the building, so the comparison needs all tenants to live in the
  // same one.
  const { locationId } = tenants[0] as Tenant
  for (let done = 0; done < 150; done++) {
    // Steps of nothing or half a minute let both phones record the same passage almost together,
    // 60 minutes falls on the edge of the hour that is read before a last movement, and 3000 skips
    // whole days.
    now += random.oneOf([0, 0.5, 1, 5, 60, 600, 3000]) * MINUTE
    const phone = random.oneOf(phones)
    random.oneOf(acts)(phone, random.oneOf(tenants), random)
    if (random.percent(20)) exchange(random, phones)
    // Between exchanges the phones may rightly differ, so only the one that acted is checked, and
    // against its own book.
    const { people, vehicles, guests } = shown(phone, locationId)
    expect({
      people: idsOf(people),
      vehicles: idsOf(vehicles),
      guests: guests.map(({ eventId }) => eventId),
    }).toEqual(recount(phone))
  }
  // Only now do both hold the same rows, and the full presence can be compared, times and counts
  // included.
  exchange(random, phones)
  expect(shown(phones[0], locationId)).toEqual(shown(phones[1], locationId))
})
