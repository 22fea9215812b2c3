import { expect, test } from 'vitest'
import { HouseYears } from '../../../test/house-years'
import { FINE_A_DAY, PaidYears } from '../../../test/paid-years'
import { type TestApp, testStore } from '../../../test/store'
import { loadScheduleTerms, termsInEffect } from '../../billing/terms/schedule-terms'
import type { ScheduleTerms } from '../../billing/terms/terms'
import { insertRow } from '../../db/rows'
import type { NewRow, Row } from '../../db/schema/tables'
import { addDays, type Day, daysBetween, monthAfter } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { type JsonObject, readJsonObject } from '../../values/json'
import { rupiahText } from '../../values/money'
import { chargesToSettle } from '../charges/charges-to-settle'
import { meteredUtilities, type Utility } from '../settings/utility-rules'

type Lease = Row<'kos_leases'>
type Bill = Row<'bill_invoices'>
type Line = Row<'bill_invoice_lines'> & { bill: Bill; detail: JsonObject }

// HOUSE_SEED=12 npx vitest run src/kos/billing/house-years.test.ts
const seed = Number(process.env.HOUSE_SEED ?? 11)

test('three years of a house are billed without a gap and with nothing twice', async () => {
  const store = await testStore()
  const house = new HouseYears(store, 40, '2024-01-03', seed)
  for (let day = 0; day < 1045; day++) house.liveOneDay()
  // From now on all bills stay drafts.
  house.isIssuing = false
  const before = planOf(store)
  for (let day = 0; day < 50; day++) house.liveOneDay()

  const tenancies = tenanciesOf(store)
  expect(tenancies.length).toBeGreaterThan(30)
  const numbers = tenancies.flatMap(({ bills }) => [...new Set(bills.map(({ number }) => number))])
  expect(numbers).toHaveLength(new Set(numbers).size)
  let [charges, readings, refunds, left] = [0, 0, 0, 0]
  for (const tenancy of tenancies) {
    checkPeriods(tenancy, house.today)
    readings += checkMeters(house, tenancy)
    left += checkAllUse(house, tenancy)
    charges += checkCharges(house, tenancy)
    refunds += checkTimeAfterLeaving(house, tenancy)
  }
  // Some houses are quieter than others.
  expect(refunds).toBeGreaterThan(0)
  expect(left).toBeGreaterThan(10)
  expect(charges).toBeGreaterThan(100)
  expect(readings).toBeGreaterThan(500)

  const written = totalChanges(store)
  expect(house.plan().length).toBeGreaterThan(60)
  expect(totalChanges(store)).toBe(written)

  // The first bill of a renewal is there long before its time.
  const due = addDays(house.today, 4)
  const daily = billsOf(store, due)
  restorePlan(store, before)
  expect(billsOf(store, due)).not.toEqual(daily)
  house.plan()
  expect(billsOf(store, due)).toEqual(daily)
}, 300_000) // takes half a minute, but for a busy machine

test('over two years nobody is asked or fined for money that the house has, and late rent is seen', async () => {
  const store = await testStore()
  const house = new HouseYears(store, 12, '2024-01-03', seed)
  const paid = new PaidYears(house)
  let daysWithLateRent = 0
  for (let day = 0; day < 700; day++) {
    paid.liveOneDay()
    expect(paid.withIdleCredit(), house.today).toEqual([])
    const missing = paid.lateUnissued()
    const line = store.core.bills.unpaid().unissued?.text ?? 'Rp0'
    expect(line.split('· ').at(-1), house.today).toBe(rupiahText(missing))
    if (missing > 0) daysWithLateRent++
  }
  const bills = store.db.select<Bill>(
    "SELECT * FROM bill_invoices WHERE status = 'PAID' AND deleted_at IS NULL",
  )
  const fined = bills.filter(({ late_rule_json }) => late_rule_json?.includes('PER_DAY'))
  expect(fined.length).toBeGreaterThan(50)
  expect(fined.map(({ id, late_fee_idr }) => [id, late_fee_idr])).toEqual(
    fined.map(({ id }) => [id, paid.lateDaysOf(id) * FINE_A_DAY]),
  )
  expect(daysWithLateRent).toBeGreaterThan(30)
  const ways = [
    ...['booking money', 'early rent', 'two months', 'cancelled', 'noted anew'],
    ...['rent without fines', 'rent beside fines'],
  ]
  for (const way of ways) expect([way, paid.done[way]]).not.toEqual([way, undefined])
}, 300_000)

interface Tenancy {
  leases: Lease[]
  /** Also cancelled ones: nothing else asks for the rent of their months. */
  bills: Bill[]
  lines: Line[]
}

const isStanding = ({ bill }: Line) => bill.status !== 'VOID'

/** Each tenant's leases with all that is billed for them, in time order. */
function tenanciesOf({ db }: TestApp): Tenancy[] {
  const leases = db.select<Lease>('SELECT * FROM kos_leases ORDER BY start_on')
  const bills = db.select<Bill>(
    'SELECT * FROM bill_invoices WHERE deleted_at IS NULL ORDER BY period_from',
  )
  const byId = new Map(bills.map((bill) => [bill.id, bill]))
  const lines = db
    .select<Row<'bill_invoice_lines'>>(
      'SELECT * FROM bill_invoice_lines WHERE deleted_at IS NULL ORDER BY sort',
    )
    .map((line) => ({
      ...line,
      bill: byId.get(line.invoice_id)!,
      detail: readJsonObject(line.detail_json, 'detail_json'),
    }))
  const linesOf = groupBy(lines, ({ invoice_id }) => invoice_id)
  const billsOfSchedule = groupBy(bills, ({ schedule_id }) => schedule_id)
  return leases
    .filter(({ prev_lease_id }) => !prev_lease_id)
    .map((first) => {
      const own = [first]
      for (let next: Lease | undefined = first; next; ) {
        const { id }: Lease = next
        next = leases.find(({ prev_lease_id }) => prev_lease_id === id)
        if (next) own.push(next)
      }
      const ownBills = own.flatMap((lease) => billsOfSchedule.get(lease.schedule_id!) ?? [])
      return {
        leases: own,
        bills: ownBills,
        lines: ownBills.flatMap(({ id }) => linesOf.get(id) ?? []),
      }
    })
}

/** Every day from the first to the last is in one period, and its rent is there once. */
function checkPeriods({ leases, bills, lines }: Tenancy, today: Day) {
  let next = leases[0]!.start_on!
  for (const bill of bills) {
    expect(bill.period_from).toBe(next)
    const rent = lines.findLast(({ kind, invoice_id }) => kind === 'RENT' && invoice_id === bill.id)
    // On a fixed day a whole month is due, also where the lease ends in it: a renewal goes on after it.
    const isWhole = rent && !rent.detail.days && leases.some((lease) => lease.period_months === 1)
    const isFixed = isWhole && bill.period_from.endsWith('-01')
    next = isFixed ? `${monthAfter(bill.period)}-01` : addDays(bill.period_to, 1)
  }
  const { move_out_on, end_on } = leases.at(-1)!
  const last = move_out_on ?? end_on
  expect(next > (last && last < today ? last : today)).toBe(true)
  expect(lines.filter(({ code }) => code === 'FEE:sampah')).toHaveLength(bills.length)
  for (const lease of leases) {
    const ofLease = bills.filter(({ schedule_id }) => schedule_id === lease.schedule_id)
    const months = Math.max(1, lease.period_months)
    const rents = ofLease.flatMap(({ id }) => {
      const ofBill = lines.filter(({ kind, invoice_id }) => kind === 'RENT' && invoice_id === id)
      // A few days before the first fixed day are a line of their own.
      return ofBill.length > 1 ? ofBill.slice(1) : ofBill
    })
    expect(rents).toHaveLength(Math.ceil(ofLease.length / months))
  }
}

/** Who has left pays nothing for the time after, be it a month that was billed ahead or the rest of one. */
function checkTimeAfterLeaving({ settled, store }: HouseYears, { leases, bills, lines }: Tenancy) {
  const { id, move_out_on, end_on, period_months, schedule_id } = leases.at(-1)!
  const sum = (some: Line[]) => some.reduce((total, { amount_idr }) => total + amount_idr, 0)
  const refunds = (settled.get(id)?.bills ?? []).filter(({ invoiceId, notOwedIdr }) => {
    const { period_from } = bills.find((bill) => bill.id === invoiceId)!
    const own = lines.filter(({ invoice_id }) => invoice_id === invoiceId)
    if (period_from > move_out_on!) {
      expect(notOwedIdr).toBe(sum(own.filter(({ ref_id }) => !ref_id)))
      return true
    }
    const rent = own.filter(({ kind, detail }) => kind === 'RENT' && !detail.days)
    if (period_months !== 1 || !period_from.endsWith('-01') || rent.length === 0) return false
    const next = `${monthAfter(period_from.slice(0, 7))}-01`
    // Where the last month is paid by days, whoever goes earlier pays to their last day.
    const terms = termsInEffect(loadScheduleTerms(store.db, schedule_id!), period_from)
    const paidTo = terms?.rent.prorateOut ? move_out_on! : end_on!
    const free = Math.max(0, daysBetween(paidTo, next) - 1) / daysBetween(period_from, next)
    expect(notOwedIdr).toBe(Math.round(sum(rent) * free))
    return free > 0
  })
  return refunds.length
}

const meterKinds = [
  ['ELECTRICITY', 'LISTRIK'],
  ['WATER', 'AIR'],
] as const

/** Who has left has paid for what their meters counted, whatever became of single bills. */
function checkAllUse(house: HouseYears, { leases, lines }: Tenancy) {
  const last = leases.at(-1)!
  const settled = house.settled.get(last.id)
  if (!settled) return 0
  const { notOwed, lines: finalLines } = settled.usage
  const terms = leases.map((lease) => ({
    from: lease.start_on!,
    history: loadScheduleTerms(house.store.db, lease.schedule_id!),
  }))
  for (const [kind, meter] of meterKinds) {
    const billed = lines
      .filter((line) => isStanding(line) && line.kind === kind && line.detail.toOn)
      .reduce((sum, { qty_milli }) => sum + qty_milli, 0)
    const utility = kind === 'WATER' ? 'water' : 'electricity'
    const back = notOwed
      .filter((use) => use.utility === utility)
      .reduce((sum, { milli }) => sum + milli, 0)
    const final = finalLines
      .filter(({ code }) => code === kind)
      .reduce((sum, { label }) => sum + usageIn(label), 0)
    const counted = (day: Day) => house.countedOn(last.unit_id, meter, day)
    const used = daysFrom(leases[0]!.start_on!, settled.on)
      .filter((day) => isMetered(terms, utility, day))
      .reduce((sum, day) => sum + counted(addDays(day, 1)) - counted(day), 0)
    expect(billed + final - back, `${last.number} ${meter}`).toBe(used)
  }
  return 1
}

const sum = (numbers: readonly number[]) => numbers.reduce((total, each) => total + each, 0)

const daysFrom = (from: Day, until: Day) =>
  Array.from({ length: Math.max(0, daysBetween(from, until)) }, (_, index) => addDays(from, index))

function isMetered(
  leases: readonly { from: Day; history: readonly ScheduleTerms[] }[],
  utility: Utility,
  day: Day,
) {
  const { history } = leases.findLast(({ from }) => from <= day)!
  // Until the first bill of a renewal, what the tenant agreed before goes on.
  const { [utility]: rule } = termsInEffect(history, day) ?? history[0]!.terms
  return rule.mode === meteredUtilities[utility].mode
}

/** "Listrik 1.200 → 1.250,5, 50,5 kWh (sampai keluar)" */
const usageIn = (label: string) => {
  const [, usage] = /, ([\d.,]+) (?:kWh|m³)/.exec(label)!
  return Math.round(Number(usage!.replaceAll('.', '').replace(',', '.')) * 1000)
}

/** What a bill counts from is where the one before it ended. */
function checkMeters(house: HouseYears, { leases, lines }: Tenancy) {
  const { unit_id, start_on } = leases[0]!
  const switched = house.store.db
    .select<{ day: Day }>(
      "SELECT taken_on AS day FROM kos_meter_readings WHERE unit_id = ? AND context = 'GANTI_CARA'",
      [unit_id],
    )
    .map(({ day }) => day)
  // Where a later bill went out first, the one before it leaves that part out.
  const isOutOfOrder = lines.some(
    (line) => !isStanding(line) || line.label.includes('sudah ditagih'),
  )
  for (const [kind, meter] of isOutOfOrder ? [] : meterKinds) {
    let last = start_on
    const used = lines.filter((line) => line.kind === kind && line.ref_type === 'kos_meter_reading')
    for (const { qty_milli, detail } of used.sort((a, b) => (spanOf(a) < spanOf(b) ? -1 : 1))) {
      const from = detail.fromOn as Day
      expect(from === last || (meter === 'LISTRIK' && switched.includes(from))).toBe(true)
      last = detail.toOn as Day
      expect(qty_milli).toBe(
        house.countedOn(unit_id, meter, last) - house.countedOn(unit_id, meter, from),
      )
    }
  }
  return lines.filter(({ ref_type }) => ref_type === 'kos_meter_reading').length
}

const spanOf = ({ detail }: Line) => `${detail.toOn} ${detail.fromOn}`

interface Billed {
  refId: string | null
  kind: string
  code: string | null
  label: string
  detail: JsonObject | null
}

/** Each charge is on one bill, or left for the settlement or for a bill that isn't there yet. */
function checkCharges(house: HouseYears, tenancy: Tenancy) {
  const { db } = house.store
  const { leases, bills } = tenancy
  const lines = tenancy.lines.filter(isStanding)
  const last = leases.at(-1)!
  const left = house.settled.get(last.id)?.charges ?? chargesToSettle(db, last.id)
  const isLeaving = last.move_out_on !== null
  for (const { on } of isLeaving ? [] : left) {
    const open = bills.filter(({ status }) => status === 'DRAFT' || status === 'WAITING_METER')
    expect(open.filter(({ period_from }) => period_from > on)).toEqual([])
  }
  const all: Billed[] = [...left, ...lines.map((line) => ({ ...line, refId: line.ref_id }))]
  const ids = JSON.stringify(leases.map(({ id }) => id))
  const charges = db.select<{ id: string }>(
    `SELECT id FROM kos_guest_stays
       WHERE lease_id IN (SELECT value FROM json_each(?1)) AND status <> 'BATAL'
     UNION ALL SELECT id FROM kos_tickets WHERE lease_id IN (SELECT value FROM json_each(?1))
     UNION ALL SELECT id FROM kos_packages WHERE unit_id = ?2
       AND substr(picked_at, 1, 10) BETWEEN ?3 AND ?4`,
    [ids, last.unit_id, leases[0]!.start_on, last.move_out_on ?? last.end_on ?? '9999'],
  )
  const cancelled = db.select<{ id: string }>(
    "SELECT id FROM kos_guest_stays WHERE status = 'BATAL'",
  )
  expect(all.filter(({ refId }) => cancelled.some(({ id }) => id === refId))).toEqual([])
  for (const { id } of charges) expect(all.filter(({ refId }) => refId === id)).toHaveLength(1)
  const gas = all.filter(({ kind }) => kind === 'GAS_SHARE').map(({ detail }) => detail?.month)
  expect(gas.sort()).toEqual(
    monthsLivedIn(tenancy, house.settled.get(last.id)?.on ?? addDays(house.today, -1)),
  )
  checkMonthlyDays(house, tenancy, all)
  return charges.length
}

/** The months on whose last day the tenant was there, and that had come to it when they settled. */
function monthsLivedIn({ leases }: Tenancy, until: Day) {
  const { move_out_on, end_on } = leases.at(-1)!
  const last = move_out_on ?? end_on ?? until
  const months: string[] = []
  for (let day = leases[0]!.start_on!; day <= last && day <= until; day = addDays(day, 1)) {
    if (addDays(day, 1).endsWith('-01')) months.push(day.slice(0, 7))
  }
  return months
}

/**
 * All days on which something was there are paid once, be it by whole periods or by days, and no others,
 * whichever lease they belong to. A bill of the time after the last day counts for nothing: the settlement
 * takes that off it.
 */
function checkMonthlyDays({ store: { db }, today }: HouseYears, tenancy: Tenancy, all: Billed[]) {
  const { leases } = tenancy
  const { move_out_on, end_on } = leases.at(-1)!
  const last = [move_out_on ?? '9999', end_on ?? '9999'].sort()[0]!
  const bills = tenancy.bills.filter(
    ({ period_from }) => period_from <= last && period_from <= today,
  )
  // Where all is due on one day, the last bill of a lease has the first days of the next one.
  const windows = bills.map((bill, index) => {
    const next = bills[index + 1]?.period_from
    const renewal = leases[leases.findIndex((lease) => lease.schedule_id === bill.schedule_id) + 1]
    const isShared =
      renewal &&
      bill.period_from.endsWith('-01') &&
      bill.period_to === addDays(renewal.start_on!, -1)
    const to = next ? addDays(next, -1) : isShared ? monthEnd(bill.period_from) : bill.period_to
    return { ...bill, period_to: [to, last].sort()[0]! }
  })
  const daysOf = (from: Day, to: Day) => Math.max(0, daysBetween(from, to) + 1)
  const paidDays = (
    code: string,
    isFor: (line: Pick<Billed, 'label'>) => boolean,
    there: readonly number[],
  ) => {
    const whole = windows.map(({ id, status, period_from, period_to }, index) => {
      const lines = tenancy.lines.filter((line) => line.invoice_id === id && !line.ref_id)
      const count = lines.filter((line) => line.code === code && isFor(line)).length
      const asked = count * daysOf(period_from, period_to)
      // Nobody pays what a cancelled bill asked, and nobody gets it back.
      return status === 'VOID' ? Math.min(asked, there[index]!) : asked
    })
    const byDays = all
      .filter((line) => leases.some(({ id }) => id === line.refId))
      .filter((line) => line.code === code && isFor(line))
      .map(
        ({ kind, label }) =>
          Number(/(\d+) hari/.exec(label)![1]) * (kind === 'CORRECTION' ? -1 : 1),
      )
    return sum([...whole, ...byDays])
  }
  const terms = leases.map((lease) => ({
    from: lease.start_on!,
    history: loadScheduleTerms(db, lease.schedule_id!),
  }))
  const isFixedOn = (day: Day) => {
    const at = terms.findLastIndex(({ from }) => from <= day)
    const inEffect = termsInEffect(terms[at]!.history, day)
    // Until the first bill of a renewal, what the tenant agreed before goes on.
    const before = at > 0 && termsInEffect(terms[at - 1]!.history, addDays(terms[at]!.from, -1))
    return (inEffect ?? (before || undefined))?.water.mode === 'TETAP'
  }
  const fixedDays = windows.map(
    ({ period_from, period_to }) =>
      daysFrom(period_from, addDays(period_to, 1)).filter(isFixedOn).length,
  )
  const isFixedWater = ({ label }: Pick<Billed, 'label'>) => label.startsWith('Air (biaya tetap)')
  expect(paidDays('WATER', isFixedWater, fixedDays)).toBe(sum(fixedDays))
  const vehicles = db.select<Row<'kos_lease_vehicles'>>(
    'SELECT * FROM kos_lease_vehicles WHERE lease_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(leases.map(({ id }) => id))],
  )
  for (const [plate, rows] of groupBy(vehicles, (vehicle) => vehicle.plate)) {
    const there = windows.map(({ period_from, period_to }) =>
      sum(
        rows.map(({ from_on, to_on }) =>
          daysOf([from_on!, period_from].sort()[1]!, [to_on ?? '9999', period_to].sort()[0]!),
        ),
      ),
    )
    const isOfVehicle = ({ label }: Pick<Billed, 'label'>) =>
      /\(([^()]*)\)$/.exec(label)![1]!.split(', ').includes(plate!)
    expect(paidDays('FEE:parkir', isOfVehicle, there), `${leases[0]!.number} ${plate}`).toBe(
      sum(there),
    )
  }
}

const monthEnd = (day: Day) => addDays(`${monthAfter(day.slice(0, 7))}-01`, -1)

const planTables = ['bill_invoices', 'bill_invoice_lines'] as const

const planOf = ({ db }: TestApp) => ({
  closed: db.select<{ id: string }>("SELECT id FROM kos_leases WHERE status = 'SELESAI'"),
  rows: planTables.map((table) => db.select<NewRow<typeof table>>(`SELECT * FROM ${table}`)),
})

/** Takes back what planning wrote since, and nothing of what people did. */
function restorePlan({ db }: TestApp, { closed, rows }: ReturnType<typeof planOf>) {
  db.transaction(() => {
    for (const [index, table] of planTables.entries()) {
      db.execute(`DELETE FROM ${table}`)
      for (const row of rows[index]!) insertRow(db, table, row)
    }
    const before = JSON.stringify(closed.map(({ id }) => id))
    const isClosedSince = "status = 'SELESAI' AND id NOT IN (SELECT value FROM json_each(?))"
    db.execute(
      `UPDATE bill_schedules SET status = 'ACTIVE'
       WHERE ref_id IN (SELECT id FROM kos_leases WHERE ${isClosedSince})`,
      [before],
    )
    db.execute(`UPDATE kos_leases SET status = 'AKTIF' WHERE ${isClosedSince}`, [before])
  })
}

/** Without the remark on an unusual use: which bills it is compared with depends on the day. */
const billsOf = ({ db }: TestApp, until: Day) =>
  db.select(
    `SELECT i.id, i.number, i.period_from, i.period_to, i.status, i.subtotal_idr, b.code, b.label,
       b.amount_idr, json_remove(b.detail_json, '$.spikeX10') AS detail
     FROM bill_invoices i JOIN bill_invoice_lines b ON b.invoice_id = i.id
     WHERE i.deleted_at IS NULL AND b.deleted_at IS NULL AND i.period_from <= ?
     ORDER BY i.id, b.sort`,
    [until],
  )

const totalChanges = ({ db }: TestApp) =>
  db.selectOne<{ changes: number }>('SELECT total_changes() AS changes')!.changes
