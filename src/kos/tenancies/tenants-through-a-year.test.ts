/*
 * Plays a year of random tenant decisions against the real store and compares its list of
 * residents with a simple model every day. `HouseOfTenants` holds both: each action runs in a
 * transaction on the store, and the model changes only when the store accepts it. For each day
 * `liveOn` has to run before `tenantsOn`, because the model keeps its present state and no
 * history.
 */
import { afterEach, expect, test } from 'vitest'
import { newLease } from '../../../test/leases'
import { randomFrom } from '../../../test/money/random'
import { addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { whoLivesHere } from '../../../test/who-lives-here'
import { setAppClock } from '../../db/clock'
import { AppError } from '../../values/app-error'
import { addDays, type Day, daysBetween } from '../../values/days'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { validateRenewal } from '../leases/renew-lease'
import { validateMoveOutFinish } from '../move-out/finish-move-out'
import { loadKosLease } from './lease-records'

afterEach(() => setAppClock(undefined))

// TENANTS_SEED=12,13 npx vitest run src/kos/tenancies
const seeds = process.env.TENANTS_SEED?.split(',').map(Number) ?? [7, 11, 12]

test.each(seeds)(
  'all lists name who moved in last, until they are settled: seed %i',
  async (seed) => {
    const house = new HouseOfTenants(await testStore(), ['A1', 'A2', 'A3', 'A4'], seed)
    // Days are ISO strings, so comparing them as text puts them in date order; the last one played
    // is 2026-12-31.
    for (let day: Day = '2026-01-01'; day < '2027-01-01'; day = addDays(day, 1)) {
      house.liveOn(day)
      expect(whoLivesHere(house.app), day).toEqual(house.tenantsOn(day))
    }
    // Each kind of action must have succeeded at least once, or the run would have tested nothing
    // of it.
    expect(Object.values(house.done)).not.toContain(0)
  },
  60_000,
) // takes a second or two, but for a busy machine

/**
 * A renewal replaces `leaseId` but leaves `startOn` at the first day of the first lease.
 */
interface Tenant {
  name: string
  startOn: Day
  /** The last one, when they have renewed. */
  leaseId: string
  /** The last day there, once it is settled. */
  leftOn: Day | null
}

interface Room {
  code: string
  unitId: string
  /**
   * In the order of signing, which need not be the order of `startOn`; nobody is ever taken out.
   */
  tenants: Tenant[]
}

/** People decide late, early and otherwise than yesterday; what the house refuses does not happen. */
class HouseOfTenants {
  readonly app: TestApp
  readonly done = { moveIn: 0, renew: 0, giveNotice: 0, takeNoticeBack: 0, settle: 0 }
  /**
   * Used as a whole number from 0 up to, but not including, `limit`. All decisions draw from this
   * one sequence, so an added or removed draw changes everything after it for the same seed.
   */
  readonly #below: (limit: number) => number
  readonly #rooms: Room[]

  constructor(app: TestApp, codes: readonly string[], seed: number) {
    this.app = app
    this.#below = randomFrom(seed).below
    this.#rooms = codes.map((code) => ({ code, unitId: addRoom(app, { code }), tenants: [] }))
  }

  /**
   * The model's answer: of those who have started, the one with the latest first day has the room,
   * and on a tie the one signed later.
   */
  tenantsOn(day: Day) {
    return this.#rooms.flatMap(({ code, tenants }) => {
      const last = tenants
        // Whoever left on the first day has never lived there.
        .filter(({ startOn, leftOn }) => startOn <= day && !(leftOn && leftOn <= startOn))
        .reduce<Tenant | undefined>((a, b) => (a && a.startOn > b.startOn ? a : b), undefined)
      // When the latest one has been settled the room is empty, even if somebody before them never
      // was.
      return last && !last.leftOn ? `${code} ${last.name}` : []
    })
  }

  liveOn(day: Day) {
    setAppClock(() => new Date(`${day}T03:00:00.000Z`))
    // Nobody opens the app every day.
    if (this.#below(3) === 0) {
      // Throwing here makes an error that the refresh hands over fail the test.
      refreshAllKosInvoices(this.app.app.store(), (error) => {
        throw error
      })
    }
    for (const room of this.#rooms) {
      // Happens whether or not the room is taken, so overlapping leases arise; the start is 0 to
      // 39 days ahead.
      if (this.#below(10) === 0) this.#moveIn(room, addDays(day, this.#below(40)))
      for (const tenant of room.tenants) {
        if (!tenant.leftOn) this.#decide(tenant, day)
      }
    }
  }

  #moveIn({ code, unitId, tenants }: Room, startOn: Day) {
    const name = `${code}-${tenants.length + 1}`
    const periodMonths = [0, 1, 1, 3][this.#below(4)]!
    const lease = newLease(unitId, { name, phone: `08${name}`, startOn, periodMonths })
    this.#try('moveIn', () => {
      const { leaseId } = this.app.core.leases.create(lease)
      // Reached only once the lease exists, so a refused one uses up no number in the names.
      tenants.push({ name, startOn, leaseId, leftOn: null })
    })
  }

  #decide(tenant: Tenant, day: Day) {
    const { leaseId } = tenant
    const { leases } = this.app.core
    const { move_out_on, end_on } = loadKosLease(this.app.db, leaseId)
    // Without a last day '9999' sorts after any date and gives MANY. On 2026-03-01 the limit is
    // 03-11: a lease to 03-11 is FEW, one to 03-12 is MANY.
    const daysLeft = (move_out_on ?? end_on ?? '9999') > addDays(day, 10) ? 'MANY' : 'FEW'
    const oneOf = { MANY: 60, FEW: 12 }[daysLeft]
    if (this.#below(oneOf) === 0) {
      this.#try('renew', () => {
        const request = { months: [1, 1, 3, 0][this.#below(4)]!, depositTopUpIdr: 0 }
        tenant.leaseId = validateRenewal(this.app.app.store(), leaseId, request).leaseId
      })
    } else if (this.#below(30) === 0) {
      this.#try('giveNotice', () => leases.giveNotice(leaseId, this.#lastDay(tenant, day)))
    } else if (move_out_on && this.#below(20) === 0) {
      this.#try('takeNoticeBack', () => leases.takeNoticeBack(leaseId))
    } else if (this.#below(oneOf * 2) === 0) {
      this.#try('settle', () => {
        // Settling needs a last day: a lease that has run out gets its own end, any other gets
        // today.
        if (!move_out_on) leases.giveNotice(leaseId, end_on && end_on < day ? end_on : day)
        this.#settle(leaseId)
        // The earlier of the two: with notice for 03-10, settling on 03-04 gives 03-04, and
        // settling on 03-15 gives 03-10.
        tenant.leftOn = [day, move_out_on ?? day].sort()[0]!
      })
    }
  }

  /** Mostly one of these days; some say only afterwards that they left long ago. */
  #lastDay({ startOn }: Tenant, day: Day) {
    const stayed = Math.max(0, daysBetween(startOn, day))
    // One time in three any day from the first one to today, otherwise from 5 days ago to 34 days
    // ahead.
    return this.#below(3) === 0
      ? addDays(startOn, this.#below(stayed + 1))
      : addDays(day, this.#below(40) - 5)
  }

  #settle(leaseId: string) {
    const { moveOuts } = this.app.core
    const { choices } = moveOuts.start(leaseId)
    moveOuts.save(leaseId, choices, 'CASH')
    const how = { refundMethod: 'CASH', roomAfter: 'KOSONG' } as const
    validateMoveOutFinish(this.app.app.store(), leaseId, how)
  }

  #try(what: keyof HouseOfTenants['done'], call: () => void) {
    try {
      // A refusal halfway, such as after the notice in a settlement, undoes the earlier steps too.
      this.app.db.transaction(call)
      this.done[what] += 1
    } catch (error) {
      // An `AppError` is the house saying no; anything else is a real failure and ends the test.
      if (!(error instanceof AppError)) throw error
    }
  }
}
