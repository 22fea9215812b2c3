/*
 * Offers random gate, visitor and meter entries that name neither moves nor a refusal. Each plan
 * goes through withTenant, which draws a tenant from the current list and hands over the occupant
 * or unit that the entry is about. The run then writes it through the app's own functions.
 */
import { appClock, isoUtc } from '../../src/db/clock'
import { cancelGateEvent } from '../../src/kos/gate/gate-corrections'
import { recordTenantMovement } from '../../src/kos/gate/gate-movements'
import { listGateTenants } from '../../src/kos/gate/gate-tenants'
import {
  gateGuestsInside,
  recordGuestArrival,
  recordGuestExit,
} from '../../src/kos/gate/gate-visitors'
import { recordLateEntry } from '../../src/kos/gate/late-entries'
import { writeMeterReading } from '../../src/kos/meters/save-meter-reading'
import { HOUR } from '../../src/store/periodic-work'
import type { House, Operation } from '../money/house'

type Tenant = ReturnType<typeof listGateTenants>[number]

/**
 * Turns a plan that needs a tenant into an ordinary one; with no tenants it plans nothing.
 */
const withTenant =
  (planFor: (house: House, tenant: Tenant) => ReturnType<Operation['plan']>): Operation['plan'] =>
  (house) => {
    const tenants = listGateTenants(house.app.store())
    return tenants.length > 0 ? planFor(house, house.random.oneOf(tenants)) : undefined
  }

/** What is written down all day, and moves no money. */
export const dailyRecords: readonly Operation[] = [
  {
    name: 'tenant at the gate',
    weight: 60,
    plan: withTenant(({ random }, { occupantId }) => ({
      run: (store) => {
        const { eventId } = recordTenantMovement(store, { occupantId })
        if (random.percent(10)) cancelGateEvent(store, eventId)
      },
    })),
  },
  {
    name: 'tenant at the gate, written down later',
    plan: withTenant(({ random }, { occupantId }) => {
      // HOUR / 60 is a minute, so the entry lies 1 to 600 minutes back: a draw of 90 means an hour
      // and a half ago.
      const time = isoUtc(new Date(appClock().getTime() - random.from(1, 600) * (HOUR / 60)))
      const direction = random.oneOf(['KELUAR', 'MASUK'])
      return {
        run: (store) => recordLateEntry(store, { occupantId, direction, time, reason: 'RAMAI' }),
      }
    }),
  },
  {
    name: 'visitors',
    weight: 20,
    plan: withTenant((house, { unitId }) => {
      // With nobody inside, guests is false and an arrival is recorded, so an exit always has an
      // arrival to refer to.
      const inside = gateGuestsInside(house.app.store())
      const guests = inside.length > 0 && house.random.percent(60) && house.random.oneOf(inside)
      return {
        run: (store) =>
          guests
            ? recordGuestExit(store, guests.eventId)
            : recordGuestArrival(store, { unitId, guestCount: 2, name: 'Budi' }),
      }
    }),
  },
  {
    name: 'meter read',
    weight: 30,
    plan: withTenant(({ db, random }, { unitId }) => {
      // max() over no readings still gives a row, with null in it; the first reading then starts
      // from 0.
      const last = db.selectOne<{ value: number | null }>(
        'SELECT max(value_milli) AS value FROM kos_meter_readings WHERE unit_id = ?',
        [unitId],
      )
      const before = last?.value ?? 0
      // From 50,000 with 20,000 used, the next reading is 70,000, or now and then a correction to
      // 30,000 that names 50,000 as mistyped. Corrections need before to be greater than used,
      // which keeps them above zero.
      const used = random.from(1, 200) * 1000
      // Somebody else may have read it, or put it right already.
      const value =
        before > used && random.percent(15)
          ? { valueMilli: before - used, mistypedMilli: before }
          : { valueMilli: before + used }
      return { run: (store) => writeMeterReading(store, { unitId, meter: 'LISTRIK', ...value }) }
    }),
  },
]
