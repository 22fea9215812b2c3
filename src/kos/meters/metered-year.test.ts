import { afterEach, expect, test } from 'vitest'
import { newLease } from '../../../test/leases'
import { randomFrom } from '../../../test/money/random'
import { addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow, updateRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { addDays, type Day, daysBetween } from '../../values/days'
import { readJsonObject } from '../../values/json'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { lastReadingUntil } from '../charges/meter-readings'
import { createLease } from '../leases/create-lease'
import { validateRenewal } from '../leases/renew-lease'
import { validateMoveOutFinish } from '../move-out/finish-move-out'
import { validateMoveOutCancel, validateMoveOutNotice } from '../move-out/move-out-notice'
import { leasesOfTenancy } from '../tenancies/same-tenancy'
import { changeUtilityMode } from './change-utility-mode'
import { roomMeterEntry } from './meter-entry'
import { writeMeterReading } from './save-meter-reading'

afterEach(() => setAppClock(undefined))

const electricity = { mode: 'SUBMETER', price_per_kwh_idr: 1000 }
const START = '2026-01-01'
const picture = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 1, 2, 3])

/** Counts on whoever lives there, and may be replaced or run past its highest value. */
class Meter {
  readonly #offsets: { from: Day; kwh: number }[]
  #replacement: { closingMilli: number; openingMilli: number } | undefined
  readonly rate: number
  constructor(rate: number, shown: number) {
    this.rate = rate
    this.#offsets = [{ from: START, kwh: shown }]
  }
  countedOn = (day: Day) => daysBetween(START, day) * this.rate
  shownOn(day: Day) {
    const { kwh } = this.#offsets.findLast(({ from }) => from <= day)!
    return (kwh + this.countedOn(day)) % 10_000
  }
  replaceOn(day: Day) {
    this.#replacement = { closingMilli: this.shownOn(day) * 1000, openingMilli: 0 }
    this.#offsets.push({ from: day, kwh: -this.countedOn(day) })
    return { replacement: this.#replacement }
  }
  isOld = (day: Day) => daysBetween(this.#offsets.at(-1)!.from, day) > 200 || !this.#replacement
  /** Why it shows less than before. */
  explainOn(day: Day, last: number) {
    if (this.shownOn(day) >= last) return {}
    const isPastZero = this.#offsets.at(-1)!.kwh + this.countedOn(day) >= 10_000
    return isPastZero ? { rollover: true } : { replacement: this.#replacement }
  }
}

interface Tenant {
  startOn: Day
  leaseId: string
  /** null: the lease runs on. */
  endOn: Day | null
  /** Some never are. */
  isReadIn: boolean
  leavesOn?: Day
  /** What the meter had counted when the tenant began to pay by token. */
  leftAt?: number
  /** What it counted while they did. */
  byToken: number
  /** What it had counted when they came back to it, where the value of that day is wrong. */
  backAt?: number | undefined
  changedOn: Day
}

interface Value {
  day: Day
  /** With which somebody came or left. */
  opens?: Tenant
  closes?: Tenant
}

const lastDay = ({ leavesOn, endOn }: Tenant) => leavesOn ?? endOn ?? '9999-12-31'

/** METER_SEED=7 npx vitest run src/kos/meters/metered-year.test.ts */
const seed = Number(process.env.METER_SEED ?? 13)

class Room {
  readonly tenants: Tenant[] = []
  readonly starts: Day[] = []
  readonly meter: Meter
  readonly id: string
  readonly values: Value[] = []
  mistyped = false
  /** The last value, with which this tenant began, and nothing was read since. */
  mistypedFor: Tenant | undefined
  /** The last day of whoever was settled last. */
  leftOn: Day = START
  constructor(id: string, rate: number, shown: number) {
    this.id = id
    this.meter = new Meter(rate, shown)
  }

  /** Before the first value nobody knows that the meter began again from zero since. */
  canTellLast(tenant: Tenant) {
    const days = this.values.map(({ day }) => day).sort()
    const last = lastDay(tenant)
    return days[0]! <= last || this.meter.shownOn(last) <= this.meter.shownOn(days[0]!)
  }

  /** The day of the value with which the use of a tenant begins, as the house promises it. */
  beginningOf(tenant: Tenant): Day | undefined {
    const { startOn } = tenant
    const latest = (values: readonly Value[]) =>
      values
        .map(({ day }) => day)
        .sort()
        .at(-1)
    // Who had left by then may have been read out only afterwards.
    const until = this.values.filter(
      ({ day, opens, closes }) =>
        (day <= startOn || (closes && lastDay(closes) <= startOn)) && opens !== tenant,
    )
    const left = latest(until.filter(({ closes }) => closes)) ?? ''
    const opening = this.values.find(({ opens }) => opens === tenant)?.day
    if (opening && opening <= addDays(startOn, 14) && opening >= left) return opening
    return latest(until) ?? this.values.map(({ day }) => day).sort()[0]
  }
}

test('over a year each tenant pays for what the meter counted between their first and last value', async () => {
  const random = randomFrom(seed)
  const one = (inSoMany: number) => random.below(inSoMany) === 0
  let today: Day = START
  const goTo = (day: Day) => {
    today = day
    setAppClock(() => new Date(`${day}T03:00:00.000Z`))
  }
  goTo(START)
  const app = await testStore()
  const store = () => app.app.store()
  const electricity_json = JSON.stringify(electricity)
  const rooms = [3, 5, 7, 11].map((rate, index) => {
    const id = addRoom(app, { code: `A${index}`, electricity_json })
    return new Room(id, rate, [6_000, 9_700, 6_000, 8_000][index]!)
  })
  let [settled, people] = [0, 0]

  const type = (room: Room, kwh: number, context: string, more = {}) =>
    writeMeterReading(store(), {
      unitId: room.id,
      meter: 'LISTRIK',
      valueMilli: kwh * 1000,
      context,
      ...more,
    })

  const wrongValue = (shown: number) => (one(2) ? shown + 900 : Math.max(0, shown - 900))

  /** As the page asks for it: a smaller value is explained. */
  const read = (room: Room, tenant?: Tenant) => {
    const [line] = roomMeterEntry(store(), room.id, 'LISTRIK').lines
    // The page says so, and asks to type again only where it was wrong. Some do all the same.
    if (!line || (line.isDone && !(line.newMeter && one(2)))) return
    const last = (line.lastMilli ?? 0) / 1000
    const { meter } = room
    const isFirst = !tenant || tenant.startOn === today || room.values.length === 0
    // Only a smaller value can be explained by a new meter, and nobody has two of them in one year.
    if (!isFirst && one(8) && meter.isOld(today) && last > 0 && last <= meter.shownOn(today)) {
      type(room, 0, 'BULANAN', meter.replaceOn(today))
    } else {
      room.mistyped = !isFirst && today < lastDay(tenant) && one(8)
      // What somebody begins with is put right at once.
      if (room.mistyped || (tenant && isFirst && one(3))) {
        type(room, Math.min(Math.max(last, meter.shownOn(today)) + 900, 9_999), 'BULANAN')
      }
      if (!room.mistyped) {
        type(room, meter.shownOn(today), 'BULANAN', meter.explainOn(today, last))
      }
    }
    room.values.push({ day: room.mistyped ? addDays(today, 1) : today })
  }

  const moveIn = (room: Room, startOn: Day, billingStartOn: Day | null = null) => {
    const months = startOn < today ? 0 : random.oneOf([0, 0, 1, 1, 3])
    const name = `Penghuni ${++people}`
    const phone = `08120000${1000 + people}`
    const dueRule = months < 3 && one(3) ? 'FIXED_DAY' : null
    const terms = { periodMonths: months, dueRule, billingStartOn, electricity }
    const lease = newLease(room.id, { name, phone, startOn, ...terms })
    const { leaseId } = createLease(store(), lease)
    const endOn = findRow(app.db, 'kos_leases', leaseId)!.end_on
    room.starts.push(startOn)
    const tenant = { leaseId, startOn, endOn, isReadIn: !one(3), byToken: 0, changedOn: startOn }
    room.tenants.push(tenant)
  }

  const settle = (room: Room, tenant: Tenant) => {
    const { leaseId } = tenant
    const leavesOn = lastDay(tenant)
    validateMoveOutNotice(store(), leaseId, leavesOn)
    const hasMovedIn = room.starts.some((day) => day > tenant.startOn && day <= today)
    const day = hasMovedIn ? leavesOn : today
    const checkId = app.core.inspections.start('KELUAR', leaseId)
    const shown = room.meter.shownOn(day)
    const last = (lastReadingUntil(app.db, room.id, 'LISTRIK', day)?.valueMilli ?? 0) / 1000
    const meter = { valueMilli: shown * 1000, ...room.meter.explainOn(day, last) }
    const isMetered = tenant.leftAt === undefined
    const itemId = sharedIds.inspectionItem(checkId, isMetered ? 'meter_listrik' : 'token_kwh')
    app.core.inspections.changeItem(itemId, { meter: isMetered ? meter : { valueMilli: 5_000 } })
    app.core.inspections.finish(checkId)
    app.core.moveOuts.start(leaseId)
    const choices = { manual: [], forfeit: { mode: 'NONE', amount: 0, reason: '' } } as const
    app.core.moveOuts.save(leaseId, { ...choices, manual: [] }, 'CASH')
    validateMoveOutFinish(store(), leaseId, { refundMethod: 'CASH', roomAfter: 'KOSONG' })
    if (isMetered) room.values.push({ day, closes: tenant })
    const from = room.meter.countedOn(room.beginningOf(tenant)!)
    const counted = (tenant.leftAt ?? room.meter.countedOn(day)) - from - tenant.byToken
    expect(chargedKwh(app, leaseId), `${room.id} ${leaseId} until ${day}`).toBe(counted)
    room.tenants.splice(room.tenants.indexOf(tenant), 1)
    room.leftOn = [room.leftOn, leavesOn].sort()[1]!
    settled++
  }

  // The house begins with the app: they have lived there for months, and paid for some to come.
  for (const room of rooms.slice(2)) {
    moveIn(room, addDays(START, -random.from(20, 300)), addDays(START, random.from(0, 70)))
  }
  for (let day = 0; day < 400; day++) {
    goTo(addDays(START, day))
    for (const room of rooms) {
      // Somebody sees it on the next day, or weeks later.
      const { mistypedFor } = room
      if (mistypedFor && (one(8) || today >= lastDay(mistypedFor))) {
        putOpeningRight(room, mistypedFor)
        room.mistypedFor = undefined
      }
      if (room.mistyped) {
        room.mistyped = false
        const [line] = roomMeterEntry(store(), room.id, 'LISTRIK').lines
        const last = line?.correction?.lastMilli ?? line?.lastMilli ?? 0
        const explanation = room.meter.explainOn(today, last / 1000)
        type(room, room.meter.shownOn(today), 'BULANAN', explanation)
      }
      const last = room.tenants.at(-1)
      const isFull = room.tenants.length > 1
      if (!last) {
        if (one(10)) read(room)
        const late = Math.min(20, daysBetween(room.leftOn, today) - 1)
        if (one(10)) moveIn(room, addDays(today, random.from(one(3) ? -Math.max(0, late) : 0, 20)))
      } else if (!isFull && daysBetween(today, lastDay(last)) < 20 && one(25)) {
        // Some are written down weeks after they came.
        const isLate = lastDay(last) < today && lastDay(last) > room.leftOn && one(4)
        const free = isLate || lastDay(last) > today ? lastDay(last) : today
        moveIn(room, addDays(free, random.from(1, 10)))
      }
      for (const tenant of room.mistypedFor ? [] : room.tenants.toReversed()) {
        if (tenant.isReadIn && today <= lastDay(tenant) && one(4)) readIn(room, tenant)
        if (!room.mistypedFor) liveWith(room, tenant)
      }
      const [only] = room.tenants
      if (only && !room.mistyped && !room.mistypedFor && one(60)) await changeWay(room, only)
    }
    if (one(4)) issue()
    if (one(40)) cancelBill()
  }
  expect(settled).toBeGreaterThan(6)

  /** Some at signing, some in their first days, and some are forgotten until it is too late. */
  function readIn(room: Room, tenant: Tenant) {
    const { context, lines } = roomMeterEntry(store(), room.id, 'LISTRIK')
    if (context !== 'MASUK' || lines[0]?.leaseId !== tenant.leaseId) return
    if (room.values.some(({ opens }) => opens === tenant)) return
    const shown = room.meter.shownOn(today)
    const isOver = shown * 1000 >= (lines[0].lastMilli ?? 0) && shown < 9_000
    if (!room.mistyped && isOver && today < lastDay(tenant) && one(4)) {
      type(room, wrongValue(shown), 'MASUK')
      room.mistypedFor = tenant
    } else {
      type(room, shown, 'MASUK')
      room.values.push({ day: today, opens: tenant })
    }
  }

  function putOpeningRight(room: Room, tenant: Tenant) {
    const [line] = roomMeterEntry(store(), room.id, 'LISTRIK').lines
    type(room, room.meter.shownOn(today), 'BULANAN', { mistypedMilli: line!.lastMilli! })
    const isNew = tenant.backAt === undefined && today <= addDays(tenant.startOn, 14)
    room.values.push({ day: today, ...(isNew && { opens: tenant }) })
    // Nobody can tell any more what the meter showed when they came back to it.
    if (tenant.backAt !== undefined) {
      tenant.byToken += room.meter.countedOn(today) - tenant.backAt
      tenant.backAt = undefined
      tenant.changedOn = addDays(today, 1)
    }
  }

  function liveWith(room: Room, tenant: Tenant) {
    const { startOn } = tenant
    // Also one who has come and gone before this one was settled.
    const next = room.tenants[room.tenants.indexOf(tenant) + 1] ?? lastDay(tenant) < room.leftOn
    const isRead = startOn <= today && today <= lastDay(tenant) && tenant.leftAt === undefined
    if (isRead && !room.mistyped && one(startOn === today ? 3 : 26)) read(room, tenant)
    // Who left a meter that nobody had read could not tell the next tenant's use from their own.
    if (room.mistyped || startOn > today || room.values.length === 0) return
    const left = daysBetween(today, lastDay(tenant))
    const isSure = tenant.leavesOn !== undefined
    if (!isSure && !next && left < 20 && left > -10 && one(12)) {
      const request = { months: random.oneOf([1, 3]), depositTopUpIdr: 0 }
      tenant.leaseId = validateRenewal(store(), tenant.leaseId, request).leaseId
      tenant.endOn = leaseOf(tenant).end_on
    } else if (!isSure && !next && left > 0 && one(left < 20 ? 12 : 120)) {
      const day = addDays(today, random.from(0, Math.min(left, 20)))
      tenant.leavesOn = [day, secondDay(tenant)].sort()[1]!
      validateMoveOutNotice(store(), tenant.leaseId, tenant.leavesOn)
    } else if (!isSure && !next && one(120)) {
      // Gone for weeks, and nobody has said so.
      const day = addDays(today, -random.from(1, 50))
      const days = [day, secondDay(tenant), tenant.changedOn, room.beginningOf(tenant) ?? today]
      tenant.leavesOn = [days.sort().at(-1)!, lastDay(tenant)].sort()[0]!
      validateMoveOutNotice(store(), tenant.leaseId, tenant.leavesOn)
    } else if (isSure && !next && left > 0 && one(10)) {
      delete tenant.leavesOn
      validateMoveOutCancel(store(), tenant.leaseId)
    } else if (left < 0 && room.canTellLast(tenant) && one(8)) settle(room, tenant)
  }

  /** What the meter counts while the tenant pays by token is nobody's. */
  async function changeWay(room: Room, tenant: Tenant) {
    const { leaseId, leftAt, startOn } = tenant
    if (today <= startOn || today <= leaseOf(tenant).start_on! || today >= lastDay(tenant)) return
    const [counted, shown] = [room.meter.countedOn(today), room.meter.shownOn(today)]
    const last = (lastReadingUntil(app.db, room.id, 'LISTRIK', today)?.valueMilli ?? 0) / 1000
    const explanation = leftAt === undefined ? room.meter.explainOn(today, last) : {}
    const isWrong = leftAt !== undefined && shown < 9_000 && one(3)
    const change = {
      leaseId,
      on: today,
      tokenLeftMilli: null,
      reason: null,
      utility: 'electricity',
      rule: leftAt === undefined ? { mode: 'TOKEN' } : electricity,
      reading: { valueMilli: (isWrong ? wrongValue(shown) : shown) * 1000, ...explanation },
    } as const
    await changeUtilityMode(store(), change, picture)
    if (leftAt === undefined) tenant.leftAt = counted
    else {
      tenant.byToken += counted - leftAt
      delete tenant.leftAt
    }
    tenant.changedOn = addDays(today, 1)
    if (isWrong) {
      tenant.backAt = counted
      room.mistypedFor = tenant
    } else room.values.push({ day: today })
  }

  function leaseOf({ leaseId }: Tenant) {
    return findRow(app.db, 'kos_leases', leaseId)!
  }

  /** Who leaves on the first day never moved in. */
  function secondDay(tenant: Tenant) {
    return addDays(leaseOf(tenant).start_on!, 1)
  }

  /** Only where a later bill or the settlement has a value to count to. */
  function cancelBill() {
    const metered = rooms.flatMap(({ tenants }) =>
      tenants.filter(({ leftAt }) => leftAt === undefined),
    )
    const leaseIds = metered.flatMap(({ leaseId }) => leasesOfTenancy(app.db, leaseId))
    const sent = app.db.select<{ id: string }>(
      `SELECT i.id FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id
         JOIN kos_leases l ON l.id = s.ref_id
       WHERE i.status = 'ISSUED' AND l.id IN (SELECT value FROM json_each(?))
       ORDER BY i.number, i.id`,
      [JSON.stringify(leaseIds.map(({ id }) => id))],
    )
    if (sent.length === 0) return
    updateRow(app.db, 'bill_invoices', { status: 'VOID' }, 'id = ?', [random.oneOf(sent).id])
  }

  /** Most bills go out days before their time, some weeks after it. */
  function issue() {
    refreshAllKosInvoices(store(), (error) => {
      throw error
    })
    const ready = app.db.select<{ id: string }>(
      `SELECT id FROM bill_invoices WHERE status IN ('DRAFT', 'READY') AND deleted_at IS NULL
         AND period_from <= ?`,
      [addDays(today, 5)],
    )
    const sent = ready.filter(() => !one(3))
    if (!rooms.some(({ mistyped }) => mistyped)) {
      app.core.payments.issueInvoices(sent.map(({ id }) => id))
    }
  }
})

/** On the bills and in the settlement of a tenant. */
function chargedKwh({ db }: TestApp, leaseId: string) {
  const ids = JSON.stringify(leasesOfTenancy(db, leaseId).map(({ id }) => id))
  const { milli } = db.selectOne<{ milli: number }>(
    `SELECT coalesce(sum(b.qty_milli), 0) AS milli FROM kos_leases l
       JOIN bill_invoices i ON i.schedule_id = l.schedule_id AND i.deleted_at IS NULL
       JOIN bill_invoice_lines b ON b.invoice_id = i.id AND b.deleted_at IS NULL
     WHERE l.id IN (SELECT value FROM json_each(?)) AND b.kind = 'ELECTRICITY'
       AND i.status <> 'VOID'`,
    [ids],
  )!
  const { lines } = readJsonObject(
    findRow(db, 'kos_moveouts', sharedIds.moveOut(leaseId))!.lines_json,
    'lines_json',
  ) as { lines: { code: string; kind: string; amount: number }[] }
  const settled = lines.filter(({ kind, code }) => kind === 'USAGE' && code === 'ELECTRICITY')
  const { backIdr } = db.selectOne<{ backIdr: number }>(
    `SELECT coalesce(sum(b.amount_idr), 0) AS backIdr FROM kos_leases l
       JOIN bill_invoices i ON i.schedule_id = l.schedule_id
       JOIN bill_invoice_lines b ON b.invoice_id = i.id AND b.code = 'AFTER_LEAVING:ELECTRICITY'
     WHERE l.id IN (SELECT value FROM json_each(?)) AND i.status <> 'VOID'`,
    [ids],
  )!
  const settledIdr = settled.reduce((sum, { amount }) => sum + amount, 0)
  return (milli + settledIdr + backIdr) / 1000
}
