/*
 * Pits two changes against each other, made on two phones of one store that have not heard of each
 * other, and checks that both phones end up showing the same outcome. A case builds its starting
 * state on the first phone and returns two steps, a reader and the expected value. The runner
 * spreads that state to a second phone, runs one step on each, lets them meet in one of three
 * orders and syncs until the news has gone both ways. Time is one shared variable that the runner
 * and some cases push forward, so these tests can't run side by side.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { billOf, issueBills, pay } from '../../test/bills'
import { addBilledLease, newLease } from '../../test/leases'
import { addLease, addRoom } from '../../test/rooms'
import { sharedStore, sync } from '../../test/shared-store'
import { addLocation, addStaff, ownerPin, signInAs, type TestApp } from '../../test/store'
import { setAppClock } from '../db/clock'
import { changeRow, findRow } from '../db/rows'
import { dueNow, listKosInvoices } from '../kos/billing/kos-invoices'
import { createLease } from '../kos/leases/create-lease'
import { listMeterRound } from '../kos/meters/meter-round'
import { readMoveOutChoices } from '../kos/move-out/move-out-choices'
import { refreshUnitStatuses } from '../kos/rooms/room-status'
import { effectiveKosSettings } from '../kos/settings/effective-settings'
import { buildingVacancySettings } from '../kos/vacancy/vacancy-settings'
import { resolveCurrentLocationId } from '../store/locations'
import { HOUR } from '../store/periodic-work'
import { pullChanges } from './pull-changes'
import { pushChanges } from './push-changes'

let now = 0

/**
 * Reads `now` afresh on each call, so adding to the variable moves the clock for both phones at
 * once.
 */
const readNow = () => new Date(now)

beforeEach(() => {
  // Cases leave `now` hours or days further on, so it has to go back before each test. The early
  // hour leaves room for the hours the runner adds without the UTC date changing.
  now = Date.parse('2027-01-04T03:00:00Z')
  setAppClock(readNow)
})

/**
 * The result is `unknown` because a step may be plain or async. The runner awaits `here` and
 * `there`, which suits both.
 */
type Step = (phone: TestApp) => unknown

interface TwoChanges {
  /**
   * Runs on the first phone, so it is the older of the two changes.
   */
  here: Step
  /** On a phone that has not heard of it, an hour later. */
  there: Step
  /**
   * Read on both phones after the last sync. It is not awaited, so it has to return its value
   * directly and not a promise.
   */
  shown: Step
  /**
   * What `shown` must give on either phone, whichever of them sent first.
   */
  stands: unknown
}

const room =
  (id: string, ...columns: string[]) =>
  ({ db }: TestApp) => {
    // Spreading a row that isn't found gives an empty object, so its columns read as undefined and
    // the comparison fails with a clear difference instead of a thrown error.
    const unit: Record<string, unknown> = { ...findRow(db, 'kos_units', id) }
    return columns.map((column) => unit[column])
  }

/**
 * Fills the form from the phone that saves, at the moment it saves. Whatever is not in `typed`
 * therefore goes back as that phone knows it, which may be out of date by then.
 */
const saveRoom =
  (id: string, typed: object): Step =>
  ({ core }) =>
    core.rooms.save(id, { ...core.rooms.form(id).values, ...typed })

const newPrice = { specs: { priceDeltaIdr: 200_000 } }
/**
 * The text that `newPrice` leaves in `features_json`. Cases compare the stored text itself, so the
 * spacing counts too.
 */
const priceJson = '{"priceDeltaIdr":200000}'

const picture = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, ...Array(8).fill(0)])

const rulesOf = ({ core }: TestApp) => core.settings.houseRules()

/**
 * The location comes from the same reading of the rules as the values, so the rules are saved back
 * to the place they were read from.
 */
function saveRule(typed: object): Step {
  return (phone) => {
    const { values, locationId } = rulesOf(phone)
    phone.core.settings.saveHouseRules({ ...values, ...typed }, locationId)
  }
}

const saveRent =
  (typed: object): Step =>
  ({ core }) =>
    core.settings.saveRentRules({ ...core.settings.rentRules().values, ...typed })

/** Rent of Rp1,000,000 that is four days late, at Rp10,000 a day. */
function lateBill(phone: TestApp): string {
  // With no days of grace the fee counts from the due day on: four days at 10,000 make 40,000, so
  // the bill stands at 1,040,000. The sums in the cases below start from that figure.
  const terms = { late: { mode: 'PER_DAY', amount_idr: 10_000 }, grace_days: 0 }
  const { scheduleId } = addBilledLease(phone, addRoom(phone), { start_on: '2027-01-04' }, terms)
  const [id] = issueBills(phone, scheduleId)
  // The bill has to be issued before the clock moves, or there would be no days for it to be late.
  now += 4 * 24 * HOUR
  setAppClock(readNow)
  return id!
}

const waive =
  (invoiceId: string, amountIdr: number): Step =>
  ({ core }) =>
    core.payments.reduceLateFee({ invoiceId, amountIdr, reason: 'Sakit', pin: ownerPin })

const take =
  (id: string, amountIdr: number): Step =>
  (phone) =>
    pay(phone, { invoiceIds: [id], amountIdr })

/**
 * What is still to be paid on one bill, late fee included. If the bill is not listed this is
 * undefined, which no expected amount equals.
 */
const leftOf =
  (id: string) =>
  ({ app }: TestApp) =>
    listKosInvoices(app.store(), { ids: [id] }).map(dueNow)[0]

/**
 * Each function runs before the second phone joins, so whatever it writes is known to both phones.
 * Only the returned steps are done apart, and they share ids through the closure.
 */
const cases: Record<string, (phone: TestApp) => TwoChanges | Promise<TwoChanges>> = {
  'new prices stand while a contract comes to its end elsewhere'(phone) {
    // The lease ends 27 days after the test's clock, and the room is still stored as TERISI. The
    // refresh on the second phone is what turns it into AKAN_KOSONG, while the first phone saves
    // prices from a form that knows nothing of that.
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
  'a price of its own stands in a room while that of the house rises elsewhere'(phone) {
    // House and room start at the same 1500. The room then goes to 2500 on one phone and the house
    // to 1700 on the other, and the room must read 2500 on both.
    const byMeter = (price: number) => ({
      electricity: { mode: 'SUBMETER', price_per_kwh_idr: price, fixed_idr: 0 },
    })
    saveRent(byMeter(1500))(phone)
    const id = addRoom(phone, { electricity_json: JSON.stringify(byMeter(1500).electricity) })
    return {
      here: saveRoom(id, byMeter(2500)),
      there: saveRent(byMeter(1700)),
      shown: room(id, 'electricity_json'),
      stands: [JSON.stringify(byMeter(2500).electricity)],
    }
  },
  'a new price stands while somebody moves in elsewhere'(phone) {
    const id = addRoom(phone)
    return {
      here: saveRoom(id, newPrice),
      // The lease changes the status of the same row whose price the first phone has just saved,
      // so both columns have to come through.
      there: ({ app }) => createLease(app.store(), newLease(id)),
      shown: room(id, 'status', 'features_json'),
      stands: ['TERISI', priceJson],
    }
  },
  'a room in repair with a new price'(phone) {
    const id = addRoom(phone)
    return {
      // The second phone still has the old status when it saves the price an hour later. That
      // later save must not undo the repair.
      here: ({ core }) => core.rooms.setStatus(id, 'PERBAIKAN'),
      there: saveRoom(id, newPrice),
      shown: room(id, 'status', 'features_json'),
      stands: ['PERBAIKAN', priceJson],
    }
  },
  'a room in repair, whatever another phone makes of its leases'(phone) {
    // The room is marked TERISI although this case gives it no lease, so the refresh has a reason
    // to change the status. PERBAIKAN was set by hand and has to stand, even though the refresh
    // comes later.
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
      // Saves the whole form with a single price, while the photo is added to the same room type
      // elsewhere. Neither may cost the other its change.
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
    // Both phones add the very same bytes. A count of 2 shows that equal pictures are kept as two
    // photos and not taken for one.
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
      // Dismissal goes through the full staff form, which the first phone fills without knowing of
      // the PIN that changes an hour later.
      here: ({ core }) => core.staff.update({ ...staff, id, pin: '', active: false }),
      async there(phone) {
        // Staff change their own PIN, so the second phone signs in as that person for a moment and
        // then goes back to its former user for the syncing that follows.
        const { userId } = phone.app.store().session
        signInAs(phone, id)
        await phone.core.staff.changeOwnPin('4321', '8765')
        signInAs(phone, userId)
        // The hash is known only once this step has run, so it is kept here and `shown` compares
        // against it. That is why `stands` holds `true` and not a hash.
        newPin = findRow(phone.db, 'users', id)!.pin_hash
      },
      shown({ db }) {
        const { active, pin_hash } = findRow(db, 'users', id)!
        return [active, pin_hash === newPin]
      },
      stands: [0, true],
    }
  },
  'two house rules': () => ({
    here: saveRule({ gate: '22.30', needsApproval: true }),
    there: saveRule({ extra: 'Jaga kebersihan' }),
    // The first phone sets two rules and the second a third, and all of them must survive. The
    // time typed as 22.30 is read back as 22:30.
    shown(phone) {
      const { gate, extra, needsApproval } = rulesOf(phone).values
      return [gate, extra, needsApproval]
    },
    stands: ['22:30', 'Jaga kebersihan', true],
  }),
  'rules of the rent that nobody had saved before': () => ({
    here: saveRent({
      graceDays: '7',
      electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 0 },
    }),
    there: saveRent({ noticeDays: '14' }),
    // Reads the settings as they take effect, not as the form shows them, so the typed texts '7'
    // and '14' come back as numbers.
    shown({ db }) {
      const { graceDays, noticeDays, electricity } = effectiveKosSettings(db)
      return [graceDays, noticeDays, electricity.price_per_kwh_idr]
    },
    stands: [7, 14, 1500],
  }),
  'a hidden price and a hidden room'(phone) {
    // Both changes end up in the settings of one building, so the later one must add the hidden
    // room without bringing back the visible price.
    const id = addRoom(phone)
    const locationId = resolveCurrentLocationId(phone.db)
    return {
      here: ({ core }) => core.vacancy.saveSettings(locationId, { show_price: false }),
      there: ({ core }) => core.vacancy.hideRoom(locationId, id, true),
      shown({ db }) {
        const { show_price, hidden_unit_ids } = buildingVacancySettings(db, locationId)
        return [show_price, hidden_unit_ids]
      },
      stands: [false, [id]],
    }
  },
  'two rooms that are hidden'(phone) {
    const [one, other] = [addRoom(phone), addRoom(phone, { code: '102' })]
    const locationId = resolveCurrentLocationId(phone.db)
    // Each phone adds a room to a list that is empty for both of them. The two lists have to be
    // joined: if the later simply replaced the earlier, the first room would show again.
    const hide =
      (id: string): Step =>
      ({ core }) =>
        core.vacancy.hideRoom(locationId, id, true)
    return {
      here: hide(one),
      there: hide(other),
      // Sorted on both sides, as the order in which the rooms were hidden doesn't matter here.
      shown: ({ db }) => [...buildingVacancySettings(db, locationId).hidden_unit_ids].sort(),
      stands: [one, other].sort(),
    }
  },
  'a late fee, though another phone saves its page for the first time': () => {
    // Each save sends the whole page. The second phone's page holds the late fee as it was before
    // the first phone set it, so those untouched values must not count as a change.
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
    // A room with somebody in it can't stay removed. The removal is an hour older than the lease,
    // and in the end `deleted_at` is null again and the room is taken.
    const id = addRoom(phone)
    return {
      here: ({ core }) => core.rooms.remove(id),
      there: ({ app }) => createLease(app.store(), newLease(id)),
      shown: room(id, 'deleted_at', 'status'),
      stands: [null, 'TERISI'],
    }
  },
  'a room that was put out of use while somebody moved in'(phone) {
    // A price per kWh puts the room among those whose meter is read, so the meter round can show
    // that it is fully in use again, not just that its status changed.
    const electricity_json = JSON.stringify({ mode: 'SUBMETER', price_per_kwh_idr: 1500 })
    const id = addRoom(phone, { electricity_json })
    return {
      here: ({ core }) => core.rooms.setStatus(id, 'NONAKTIF'),
      there: ({ app }) => createLease(app.store(), newLease(id)),
      shown: ({ app, db }) => [
        findRow(db, 'kos_units', id)?.status,
        listMeterRound(app.store()).map(({ unit }) => unit.id),
      ],
      stands: ['TERISI', [id]],
    }
  },
  'the building that was left to somebody last'(phone) {
    const [one, other] = [resolveCurrentLocationId(phone.db), addLocation(phone, { name: 'B' })]
    // The person starts with both buildings and each phone leaves them a different one. Unlike the
    // hidden rooms, these lists are not joined: the later choice stands whole, which is the first
    // building alone.
    const at = (...ids: string[]) => ({ location_ids_json: JSON.stringify(ids) })
    const id = addStaff(phone, 'CASHIER', at(one, other))
    const leave =
      (left: string): Step =>
      ({ db }) =>
        changeRow(db, 'users', findRow(db, 'users', id)!, at(left))
    return {
      here: leave(other),
      there: leave(one),
      shown: ({ db }) => findRow(db, 'users', id)!.location_ids_json,
      stands: at(one).location_ids_json,
    }
  },
  'a late fee that was waived while the rent came in'(phone) {
    // The second phone takes 1,000,000 towards a bill it sees at 1,040,000, which is only a part.
    // With the 40,000 waived the total is 1,000,000, so the bill must turn out PAID on both
    // phones.
    const id = lateBill(phone)
    return {
      here: waive(id, 40_000),
      there: take(id, 1_000_000),
      shown: (phone) => billOf(phone, id),
      stands: { status: 'PAID', total: 1_000_000, paid: 1_000_000 },
    }
  },
  'a late fee that was waived while the bill was sent again'(phone) {
    // Marking the bill as sent is the later change to it, and must not bring back the fee:
    // 1,040,000 less 40,000 leaves 1,000,000.
    const id = lateBill(phone)
    return {
      here: waive(id, 40_000),
      there: ({ core }) => core.payments.markInvoiceSent(id),
      shown: leftOf(id),
      stands: 1_000_000,
    }
  },
  'half of a late fee that stood on the bill by then'(phone) {
    // Payment and waiver both count: 1,040,000 less 500,000 paid and 20,000 waived leaves 520,000.
    const id = lateBill(phone)
    return { here: take(id, 500_000), there: waive(id, 20_000), shown: leftOf(id), stands: 520_000 }
  },
  'parts of a late fee that two people waived'(phone) {
    // The two waivers add up to 25,000, so 15,000 of the fee remains on top of the rent. If the
    // later one replaced the earlier, 1,025,000 would be left.
    const id = lateBill(phone)
    return {
      here: waive(id, 10_000),
      there: waive(id, 15_000),
      shown: leftOf(id),
      stands: 1_015_000,
    }
  },
  'a late fee that was waived and paid'(phone) {
    // The whole 1,040,000 is paid before the other phone waives 40,000, so that amount has been
    // paid too much and must be reported to the owner.
    const id = lateBill(phone)
    return {
      here: take(id, 1_040_000),
      there: waive(id, 40_000),
      // The first two words of the message are cut off, and the rest is compared word by word.
      shown: ({ core }) =>
        core.kosHome
          .view()
          .house?.money?.twicePaid.map(({ details }) => details.split(' ').slice(2)),
      stands: [['dibayar', 'lebih', 'Rp40.000.']],
    }
  },
  'the day on which a lease was settled'(phone) {
    const { leaseId } = addBilledLease(phone, addRoom(phone), { start_on: '2026-12-10' })
    phone.core.leases.giveNotice(leaseId, '2027-01-04')
    return {
      // Starting, saving and finishing have to come in this order, and finishing is awaited so
      // that the lease is settled before the other phone acts.
      async here({ core }) {
        core.moveOuts.start(leaseId)
        core.moveOuts.save(leaseId, readMoveOutChoices({}), 'CASH')
        await core.moveOuts.finish(leaseId, {
          refundMethod: 'CASH',
          roomAfter: 'KOSONG',
          pin: ownerPin,
        })
      },
      // This notice comes later than the settlement, yet a settled lease keeps the day on which it
      // ended.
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
  // Two separate loops are needed. If each phone fetched and sent in one go, the second would
  // already have heard of the first before sending. The phones go one after another, so the order
  // of the arguments decides whose change arrives first.
  for (const { app } of phones) await pullChanges(app)
  for (const { app } of phones) await pushChanges(app)
}

/**
 * The same changes must give the same outcome in each of these orders. In the last one the later
 * change reaches the cloud before the earlier.
 */
const meetings: Record<string, (first: TestApp, second: TestApp) => unknown> = {
  'one hears of the other': (first, second) => sync(first, second),
  'both send at once': meetAtOnce,
  'both send at once, the last one first': (first, second) => meetAtOnce(second, first),
}

describe.each(Object.keys(meetings))('when %s', (meeting) => {
  test.each(Object.keys(cases))('%s', async (name) => {
    const { first, join } = await sharedStore()
    const { here, there, shown, stands } = await cases[name]!(first)
    // Sends the starting state to the cloud before the second phone joins, so that both begin with
    // the same data.
    await sync(first)
    const second = await join()
    // The hours keep the two changes well apart in time, so it is clear which is the later.
    now += HOUR
    await here(first)
    now += HOUR
    await there(second)
    now += HOUR
    await meetings[meeting]!(first, second)
    // Two rounds, so that what a phone changes while taking in the other's news also gets back to
    // the other.
    await sync(first, second, first, second)
    expect([shown(first), shown(second)]).toEqual([stands, stands])
  })
})
