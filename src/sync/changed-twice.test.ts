import { beforeEach, describe, expect, test } from 'vitest'
import { addBilledLease, newLease } from '../../test/leases'
import { addLease, addRoom } from '../../test/rooms'
import { sharedStore, sync } from '../../test/shared-store'
import { ownerPin, signInAs, type TestApp } from '../../test/store'
import { setAppClock } from '../db/clock'
import { findRow } from '../db/rows'
import { createLease } from '../kos/leases/create-lease'
import { readMoveOutChoices } from '../kos/move-out/move-out-choices'
import { refreshUnitStatuses } from '../kos/rooms/room-status'
import { buildingVacancySettings } from '../kos/vacancy/vacancy-settings'
import { resolveCurrentLocationId } from '../store/locations'
import { HOUR } from '../store/periodic-work'
import { pullChanges } from './pull-changes'
import { pushChanges } from './push-changes'

let now = 0

beforeEach(() => {
  now = Date.parse('2027-01-04T03:00:00Z')
  setAppClock(() => new Date(now))
})

type Step = (phone: TestApp) => unknown

interface TwoChanges {
  here: Step
  /** On a phone that has not heard of it, an hour later. */
  there: Step
  shown: Step
  stands: unknown
}

const room =
  (id: string, ...columns: string[]) =>
  ({ db }: TestApp) => {
    const unit: Record<string, unknown> = { ...findRow(db, 'kos_units', id) }
    return columns.map((column) => unit[column])
  }

const saveRoom =
  (id: string, typed: object): Step =>
  ({ core }) =>
    core.rooms.save(id, { ...core.rooms.form(id).values, ...typed })

const newPrice = { specs: { priceDeltaIdr: 200_000 } }
const priceJson = '{"priceDeltaIdr":200000}'

const picture = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, ...Array(8).fill(0)])

const rulesOf = ({ core }: TestApp) => core.settings.houseRules()

function saveRule(typed: object): Step {
  return (phone) => {
    const { values, locationId } = rulesOf(phone)
    phone.core.settings.saveHouseRules({ ...values, ...typed }, locationId)
  }
}

const cases: Record<string, (phone: TestApp) => TwoChanges | Promise<TwoChanges>> = {
  'new prices stand while a contract comes to its end elsewhere'(phone) {
    const id = addRoom(phone, { status: 'TERISI' })
    addLease(phone, id, { start_on: '2026-02-01', end_on: '2027-01-31' })
    const electricity = { mode: 'SUBMETER', price_per_kwh_idr: 2000, fixed_idr: 0 }
    return {
      here: saveRoom(id, { ...newPrice, electricity, tokenNo: '123' }),
      there: ({ db }) => refreshUnitStatuses(db),
      shown: room(id, 'status', 'features_json', 'electricity_json', 'meter_json'),
      stands: ['AKAN_KOSONG', priceJson, JSON.stringify(electricity), '{"token_no":"123"}'],
    }
  },
  'a new price stands while somebody moves in elsewhere'(phone) {
    const id = addRoom(phone)
    return {
      here: saveRoom(id, newPrice),
      there: ({ app }) => createLease(app.store(), newLease(id)),
      shown: room(id, 'status', 'features_json'),
      stands: ['TERISI', priceJson],
    }
  },
  'a room in repair with a new price'(phone) {
    const id = addRoom(phone)
    return {
      here: ({ core }) => core.rooms.setStatus(id, 'PERBAIKAN'),
      there: saveRoom(id, newPrice),
      shown: room(id, 'status', 'features_json'),
      stands: ['PERBAIKAN', priceJson],
    }
  },
  'a room in repair, whatever another phone makes of its leases'(phone) {
    const id = addRoom(phone, { status: 'TERISI' })
    return {
      here: ({ core }) => core.rooms.setStatus(id, 'PERBAIKAN'),
      there: ({ db }) => refreshUnitStatuses(db),
      shown: room(id, 'status'),
      stands: ['PERBAIKAN'],
    }
  },
  'a new rent with a photo'({ core }) {
    const values = { name: 'Standar', prices: { 1: 1_000_000, 3: 2_900_000 } }
    const id = core.roomTypes.save(values)
    return {
      here: ({ core }) => core.roomTypes.save({ ...values, prices: { 1: 1_300_000 } }, id),
      there: ({ core }) => core.roomTypes.addPhoto(id, picture),
      shown({ core }) {
        const { values, photoIds } = core.roomTypes.form(id)
        return [values.prices[1], photoIds.length]
      },
      stands: [1_300_000, 1],
    }
  },
  'a photo from each'({ core }) {
    const id = core.roomTypes.save({ name: 'Standar', prices: { 1: 1_000_000 } })
    const addPhoto: Step = ({ core }) => core.roomTypes.addPhoto(id, picture)
    return {
      here: addPhoto,
      there: addPhoto,
      shown: ({ core }) => core.roomTypes.form(id).photoIds.length,
      stands: 2,
    }
  },
  async 'who was dismissed stays so, with their new PIN'({ core, db }) {
    const roleId = db.selectOne<{ id: string }>(
      "SELECT id FROM roles WHERE system_role = 'CASHIER'",
    )!.id
    const staff = { name: 'Budi', phone: '081234567890', roleId, courier: false }
    const added = { ...staff, pin: '4321', username: 'budi', withoutPhone: false }
    const id = await core.staff.create(added)
    let newPin: string | undefined
    return {
      here: ({ core }) => core.staff.update({ ...staff, id, pin: '', active: false }),
      async there(phone) {
        const { userId } = phone.app.store().session
        signInAs(phone, id)
        await phone.core.staff.changeOwnPin('4321', '8765')
        signInAs(phone, userId)
        newPin = findRow(phone.db, 'users', id)!.pin_hash
      },
      shown({ db }) {
        const { active, pin_hash } = findRow(db, 'users', id)!
        return [active, pin_hash === newPin]
      },
      stands: [0, true],
    }
  },
  'two house rules'(phone) {
    saveRule({ gate: '21.00' })(phone)
    return {
      here: saveRule({ gate: '22.30' }),
      there: saveRule({ extra: 'Jaga kebersihan' }),
      shown(phone) {
        const { gate, extra } = rulesOf(phone).values
        return [gate, extra]
      },
      stands: ['22:30', 'Jaga kebersihan'],
    }
  },
  'two rooms that are hidden'(phone) {
    const [one, other] = [addRoom(phone), addRoom(phone, { code: '102' })]
    const locationId = resolveCurrentLocationId(phone.db)
    const hide =
      (id: string): Step =>
      ({ core }) =>
        core.vacancy.hideRoom(locationId, id, true)
    return {
      here: hide(one),
      there: hide(other),
      shown: ({ db }) => [...buildingVacancySettings(db, locationId).hidden_unit_ids].sort(),
      stands: [one, other].sort(),
    }
  },
  'a late fee, though another phone saves its page for the first time': () => {
    const save =
      (typed: object): Step =>
      ({ core }) =>
        core.settings.saveBillingRules({ ...core.settings.billingRules().values, ...typed })
    return {
      here: save({ lateMode: 'PER_DAY', lateAmountIdr: 5000 }),
      there: save({ reminderSteps: [0, 2] }),
      shown({ core }) {
        const { lateMode, lateAmountIdr, reminderSteps } = core.settings.billingRules().values
        return [lateMode, lateAmountIdr, reminderSteps]
      },
      stands: ['PER_DAY', 5000, [0, 2]],
    }
  },
  'a room that was removed while somebody moved in'(phone) {
    const id = addRoom(phone)
    return {
      here: ({ core }) => core.rooms.remove(id),
      there: ({ app }) => createLease(app.store(), newLease(id)),
      shown: room(id, 'deleted_at', 'status'),
      stands: [null, 'TERISI'],
    }
  },
  'the day on which a lease was settled'(phone) {
    const { leaseId } = addBilledLease(phone, addRoom(phone), { start_on: '2026-12-10' })
    phone.core.leases.giveNotice(leaseId, '2027-01-04')
    return {
      async here({ core }) {
        core.moveOuts.start(leaseId)
        core.moveOuts.save(leaseId, readMoveOutChoices({}), 'CASH')
        await core.moveOuts.finish(leaseId, {
          refundMethod: 'CASH',
          roomAfter: 'KOSONG',
          pin: ownerPin,
        })
      },
      there: ({ core }) => core.leases.giveNotice(leaseId, '2027-01-25'),
      shown({ db }) {
        const { status, move_out_on } = findRow(db, 'kos_leases', leaseId)!
        return [status, move_out_on]
      },
      stands: ['SELESAI', '2027-01-04'],
    }
  },
}

/** Both fetch before either has sent. */
async function meetAtOnce(...phones: TestApp[]) {
  for (const { app } of phones) await pullChanges(app)
  for (const { app } of phones) await pushChanges(app)
}

const meetings: Record<string, (first: TestApp, second: TestApp) => unknown> = {
  'one hears of the other': (first, second) => sync(first, second),
  'both send at once': meetAtOnce,
  'both send at once, the last one first': (first, second) => meetAtOnce(second, first),
}

describe.each(Object.keys(meetings))('when %s', (meeting) => {
  test.each(Object.keys(cases))('%s', async (name) => {
    const { first, join } = await sharedStore()
    const { here, there, shown, stands } = await cases[name]!(first)
    await sync(first)
    const second = await join()
    now += HOUR
    await here(first)
    now += HOUR
    await there(second)
    now += HOUR
    await meetings[meeting]!(first, second)
    await sync(first, second, first, second)
    expect([shown(first), shown(second)]).toEqual([stands, stands])
  })
})
