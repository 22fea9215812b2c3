/*
 * Simulates a boarding house day by day in a test store, with a seeded row of numbers in place of
 * chance. The constructor adds the rooms, the gas facility and the parking fee; each call of
 * liveOneDay then sets the clock, lets leases begin, change and end, reads meters, may refresh and
 * issue bills, and moves today on. All choices draw from one source, so an added, dropped or
 * reordered draw changes everything after it. What was left to pay at a move-out is kept in
 * settled.
 */
import { issueInvoice } from '../src/billing/invoices/issue-invoices'
import { loadScheduleTerms, termsInEffect } from '../src/billing/terms/schedule-terms'
import { addScheduleTerms } from '../src/billing/terms/schedules'
import type { TermsDocument } from '../src/billing/terms/terms'
import { nowIso, setAppClock } from '../src/db/clock'
import { newRow } from '../src/db/ids'
import { insertRow } from '../src/db/rows'
import type { NewRow, Row } from '../src/db/schema/tables'
import {
  refreshAllKosInvoices,
  refreshLeaseInvoices,
  resyncLeaseInvoices,
} from '../src/kos/billing/refresh-invoices'
import { type ChargeToSettle, chargesToSettle } from '../src/kos/charges/charges-to-settle'
import { loadStays, StayTerms, tenancyOf } from '../src/kos/charges/lease-stays'
import { cancelGuestStay, recordGuestStay } from '../src/kos/guests/guest-stays'
import { addVehicle, stopVehicle } from '../src/kos/leases/lease-vehicles'
import { validateRenewal } from '../src/kos/leases/renew-lease'
import { unitsMeterRules } from '../src/kos/meters/unit-meter-rules'
import { type FinalUsage, finalUsage } from '../src/kos/move-out/final-usage'
import { type MoveOutBill, moveOutBills } from '../src/kos/move-out/move-out-bills'
import type { KosUnit } from '../src/kos/rooms/rooms'
import { writeTicketReport } from '../src/kos/tickets/report-ticket'
import { addTicketCost, billOfTicket } from '../src/kos/tickets/ticket-costs'
import { changeSetting } from '../src/store/settings'
import { addDays, type Day, daysBetween, monthDate } from '../src/values/days'
import { groupBy } from '../src/values/group-by'
import { addRunningLease } from './billed-leases'
import { addRoom } from './rooms'
import type { TestApp } from './store'

type Lease = Row<'kos_leases'> & { schedule_id: string; start_on: Day }
type Meter = 'LISTRIK' | 'AIR'

/** How long a lease runs (0: without end) and on which day its periods begin. */
const kinds: [months: number, fixedDay: number | null][] = [
  [0, null],
  [1, null],
  [3, null],
  [6, null],
  [12, null],
  [0, 1],
  [0, 10],
  [0, 31],
  [1, 1],
]

const electricity = { SUBMETER: { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 5000 } }
/**
 * The order counts: #changeFixedWater takes entries 1 and 2 by index, the two that need no meter.
 */
const waterRules = [
  { mode: 'METERAN', price_per_m3_idr: 4000 },
  { mode: 'TETAP', amount_idr: 30_000, per: 'PERSON' },
  { mode: 'TERMASUK' },
]

/** The same numbers in every run. */
function numbersFrom(seed: number) {
  let state = seed
  return (below: number) => {
    // A linear congruential generator. With seed 1 the first state is 1,103,527,590, about 0.51 of
    // 2 ** 31, so below(10) gives 5. Large products are rounded as doubles, alike in each run;
    // exact arithmetic would give another sequence.
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31
    return Math.floor((state / 2 ** 31) * below)
  }
}

interface Settled {
  on: Day
  charges: ChargeToSettle[]
  bills: MoveOutBill[]
  /** What the meters had counted since the last bills, and what these had of the time after. */
  usage: FinalUsage
}

/** A house as its people run it from day to day, written as the app would write it. */
export class HouseYears {
  readonly store: TestApp
  readonly below: (limit: number) => number
  /**
   * By lease id, written once a tenant has been settled.
   */
  readonly settled = new Map<string, Settled>()
  /** Where false, nobody issues bills, moves in or is settled. */
  isIssuing = true
  /** Left out: nobody is fined. */
  late: TermsDocument | undefined
  /** Months in which nobody issues a bill: rent is taken all the same. */
  quietMonths: readonly string[] = []
  /** Before the first bill of a tenant goes out. */
  onMoveIn: (customerId: string) => void = () => {}
  onMorning = () => {}
  /**
   * The day still to be lived: between two calls of liveOneDay it is already the next one.
   */
  today: Day
  readonly #rooms: string[]
  /**
   * The first day on which a room may be let, by unit id.
   */
  readonly #freeFrom = new Map<string, Day>()
  /**
   * What is taken off countedOn to get the figure on the present meter, by unit and meter. No
   * entry means the first meter, and 0.
   */
  readonly #replacedAt = new Map<string, number>()
  /**
   * One counter for document numbers, plates, the start of new meters and the milliseconds of
   * readings. It only grows, so no two uses get the same value.
   */
  #number = 0

  constructor(store: TestApp, rooms: number, start: Day, seed: number) {
    this.store = store
    this.below = numbersFrom(seed)
    this.today = start
    // Needs today, and comes before the first row, so that whatever asks the app's clock is told
    // the start day.
    this.#setClock()
    this.#rooms = Array.from({ length: rooms }, (_, index) => {
      const id = addRoom(store, { code: `A-${index + 1}` })
      // Rooms come free on the start day or up to 59 days later, so the house fills bit by bit.
      this.#freeFrom.set(id, addDays(start, this.below(60)))
      return id
    })
    changeSetting(store.db, 'kos', { rules: { overnightPriceIdr: 30_000 } })
    const location_id = this.#location()
    const gas = { location_id, kind: 'GAS', name: 'Gas', cost_rule: 'PATUNGAN' }
    insertRow(store.db, 'kos_facilities', { ...newRow(), ...gas })
    // The code must stay the one that #liveWith gives as feeCode when a vehicle is added.
    const parking = { code: 'parkir', label: 'Parkir motor', amount_idr: 100_000, per: 'ITEM' }
    const rules = { needs_plate: 1, prorate: 'PRORATA' }
    insertRow(store.db, 'kos_fee_catalog', { ...newRow(), location_id, ...parking, ...rules })
  }

  /**
   * What happens on a day, in one commit. As long as bills are issued the app is opened every few days
   * only; what changes a lease brings its own bills up to date.
   */
  liveOneDay() {
    this.#setClock()
    this.onMorning()
    this.store.db.transaction(() => {
      // Read once before the rooms have their turn, so a lease that begins today has its first
      // events tomorrow. Rooms without a lease get an empty list.
      const leases = groupBy(this.#openLeases(), ({ unit_id }) => unit_id)
      for (const unitId of this.#rooms) this.#liveIn(unitId, leases.get(unitId) ?? [])
      if (this.today.endsWith('-17')) this.#buyGas()
      if (this.below(6) === 0) this.#readMeters(this.#rooms, 4)
      // While bills are issued, nine days in ten stop here. This leaves the transaction's callback
      // only, so today still moves on below. Without issuing nothing is drawn and the plan is
      // refreshed daily.
      if (this.isIssuing && this.below(10) > 0) return
      // Before issuing, so that bills go out with what the day has changed.
      this.plan()
      if (!this.isIssuing) return
      // Compares the two digits of the month, as in '07', so a quiet month is quiet in each year.
      if (!this.quietMonths.includes(this.today.slice(5, 7))) this.#issueBills()
      if (this.below(3) === 0) this.#cancelBill()
    })
    this.today = addDays(this.today, 1)
  }

  /** What a meter has counted since the first day of the house, in thousandths. */
  countedOn(unitId: string, meter: Meter, day: Day) {
    // A straight line, so the count of any day is known without looking up readings. The third
    // room's LISTRIK runs at 1000 + 40 + 3000 = 4040 a day and stands at 40,400 after ten days;
    // its AIR runs at 1040. No two rooms share a rate for the same meter.
    const rate = 1000 + this.#rooms.indexOf(unitId) * 20 + (meter === 'AIR' ? 0 : 3000)
    return daysBetween('2024-01-01', day) * rate
  }

  plan() {
    // An error handed to this callback is thrown on, so that it ends the run and is not passed
    // over.
    return refreshAllKosInvoices(this.store.app.store(), (error) => {
      throw error
    })
  }

  #setClock() {
    // At 03:00 UTC it is the same date in Indonesia. The clock stands still for the whole day,
    // which is why #read adds milliseconds of its own.
    const now = new Date(`${this.today}T03:00:00.000Z`)
    setAppClock(() => now)
  }

  #location() {
    return this.store.db.selectOne<{ id: string }>('SELECT id FROM locations')!.id
  }

  #nextNumber(prefix: string) {
    this.#number += 1
    return `${prefix}${String(this.#number).padStart(5, '0')}`
  }

  /**
   * By start, because #liveIn takes the first lease of a room as the present one and the second as
   * its renewal.
   */
  #openLeases = () =>
    this.store.db.select<Lease>(
      "SELECT * FROM kos_leases WHERE status IN ('AKTIF', 'AKAN_KELUAR') ORDER BY start_on, id",
    )

  #liveIn(unitId: string, [lease, renewal]: readonly Lease[]) {
    if (!lease) {
      // A room stays empty until its free day, and for as long as no bills are issued.
      if (this.isIssuing && this.today >= this.#freeFrom.get(unitId)!) this.#moveIn(unitId)
      return
    }
    if (lease.move_out_on) {
      // Also catches days that passed while nobody was settled. Until then a tenant who gave
      // notice has no more events and does not renew.
      if (this.isIssuing && lease.move_out_on <= this.today) this.#settle(lease)
      return
    }
    if (lease.start_on <= this.today && (!lease.end_on || this.today <= lease.end_on)) {
      this.#liveWith(lease)
    }
    if (!renewal) this.#thinkOfLeaving(lease)
  }

  #moveIn(unitId: string) {
    // The draws below follow in a fixed order: kind, electricity, rent, then water.
    const [months, fixedDay] = kinds[this.below(kinds.length)]!
    const meters = this.below(3) > 0 ? electricity.SUBMETER : { mode: 'TOKEN' }
    const terms = {
      rent: this.#rent(months, fixedDay),
      due: { rule: fixedDay ? 'FIXED_DAY' : 'FOLLOW_START', day: fixedDay ?? 1 },
      // Charged in every period, so that gaps would show.
      fees: [{ code: 'sampah', amount_idr: 20_000 }],
      electricity: meters,
      water: waterRules[this.below(3)],
      ...(this.late && { late: this.late }),
    }
    this.onMoveIn(this.#addLease(unitId, { period_months: months }, terms).customer_id)
    // Both meters are read, whatever the terms charge by, so a later change of terms finds a first
    // count. The lease must exist by now, as #read looks it up.
    for (const meter of ['LISTRIK', 'AIR'] as const) this.#read(unitId, meter, 'MASUK', null)
  }

  #rent(months: number, fixedDay: number | null) {
    const monthly_idr = 500_000 + this.below(20) * 50_000
    // Three months at 600,000 give a period price of 1,800,000. A lease without end has 0 months
    // here, which makes a period of 1 month with a period price of 0.
    const price = { period_months: Math.max(1, months), period_price_idr: months * monthly_idr }
    return { monthly_idr, ...price, prorate_in: fixedDay !== null, prorate_out: this.below(2) > 0 }
  }

  #addLease(
    unitId: string,
    lease: Partial<NewRow<'kos_leases'>> & { period_months: number },
    terms: TermsDocument,
  ) {
    const start_on = lease.start_on ?? this.today
    const [year, month, day] = start_on.split('-').map(Number) as [number, number, number]
    const months = lease.period_months
    // The day before the same date some months on: three months from 2027-01-15 end on 2027-04-14.
    // The month may pass 12 here, and monthDate has to carry it into the next year.
    const end_on = months ? addDays(monthDate(year, month + months, day), -1) : null
    const number = this.#nextNumber('KS')
    return addRunningLease(this.store.app, unitId, { ...lease, start_on, end_on, number, terms })
  }

  #thinkOfLeaving(lease: Lease) {
    if (!lease.end_on) {
      // About one day in 400, for a day between today and 39 days from now.
      if (this.below(400) === 0) this.#giveNotice(lease, addDays(this.today, this.below(40)))
      return
    }
    const daysLeft = daysBetween(this.today, lease.end_on)
    // Nothing is decided with more than 20 days left. From then on it is one chance in eight a
    // day, and on the last day but one it is decided for certain.
    if (daysLeft > 20 || (daysLeft > 1 && this.below(8) > 0)) return
    // Three in four renew. The others leave on the last day or somewhat earlier: with 5 days left,
    // 0 to 4 days before the end, so tomorrow at the soonest.
    if (this.below(4) > 0) this.#renew(lease)
    else this.#giveNotice(lease, addDays(lease.end_on, -this.below(Math.max(1, daysLeft))))
  }

  #giveNotice(lease: Lease, day: Day) {
    // Written before the resync, which is given the id alone and so has to find the notice in the
    // database.
    this.#change('kos_leases', lease.id, { status: 'AKAN_KELUAR', move_out_on: day })
    resyncLeaseInvoices(this.store.app.store(), lease.id)
  }

  #renew({ id, period_months: months }: Lease) {
    validateRenewal(this.store.app.store(), id, { months, depositTopUpIdr: 0 })
  }

  /** The last reading, what is left to pay, and the room is free. */
  #settle(lease: Lease) {
    const { db } = this.store
    // The order matters: missing monthly readings, then the final ones, then the bills brought up
    // to date with both, and only then what is left to pay. The 1 means that no reading is
    // forgotten.
    this.#readMeters([lease.unit_id], 1)
    for (const meter of ['LISTRIK', 'AIR'] as const) {
      this.#read(lease.unit_id, meter, 'KELUAR', null)
    }
    resyncLeaseInvoices(this.store.app.store(), lease.id)
    const tenancy = tenancyOf(loadStays(db, [lease.id]), lease.id)
    // The day of the notice counts, even where settling comes later; the day it was done is kept
    // as on in settled.
    const [lastDay, feeDay] = [lease.move_out_on!, lease.move_out_on!]
    const terms = new StayTerms(db, tenancy, lastDay)
    const usage = finalUsage(db, { tenancy, terms, day: lastDay })
    const leaving = { terms, lastDay, feeDay, neverLivedThere: false, used: usage.notOwed }
    const { bills } = moveOutBills(db, tenancy, leaving)
    const charges = chargesToSettle(db, lease.id)
    this.settled.set(lease.id, { on: this.today, charges, bills, usage })
    // Last of all, since #read finds only open leases and the final readings would otherwise lose
    // theirs.
    this.#change('kos_leases', lease.id, { status: 'SELESAI' })
    this.#change('bill_schedules', lease.schedule_id, { status: 'ENDED' })
    // Free again between tomorrow and 30 days from now.
    this.#freeFrom.set(lease.unit_id, addDays(this.today, 1 + this.below(30)))
  }

  /** On some days a tenant has a guest, a parcel, something broken, a vehicle or other terms. */
  #liveWith(lease: Lease) {
    // Numbers 0 to 16 of 400 are events, so a tenant has one on about one day in 24. The more
    // cases an event takes up, the more often it comes.
    const event = this.below(400)
    if (event > 16) return
    const { db } = this.store
    const row = newRow()
    const lease_id = lease.id
    switch (event) {
      case 0:
      case 1: {
        // Some are noted only weeks later.
        const noted = addDays(this.today, -this.below(3) * 12)
        // The later of the two, as days in this form sort as text. With a lease from 2027-03-10, a
        // stay noted on 2027-03-15 for 12 days before begins on 2027-03-10.
        const fromOn = [noted, lease.start_on].sort()[1]!
        recordGuestStay(this.store.app.store(), {
          leaseId: lease_id,
          guestName: 'Budi',
          relation: 'TEMAN',
          note: '',
          guestCount: 1,
          guestGender: null,
          payMode: 'TAGIHAN',
          fromOn,
          toOn: addDays(fromOn, 2),
        })
        // May hit an earlier guest than the one just recorded, if that one stayed later.
        if (this.below(3) === 0) this.#cancelGuest(lease_id)
        break
      }
      case 2:
      case 3: {
        // The row names the room and no lease.
        const picked = { status: 'DIAMBIL', picked_at: nowIso(), unit_id: lease.unit_id }
        const cod = { number: this.#nextNumber('P-'), cod_idr: 45_000, cod_mode: 'TAGIHAN' }
        insertRow(db, 'kos_packages', { ...row, ...picked, ...cod })
        break
      }
      case 4:
      case 5:
        this.#chargeRepair(lease, event === 5)
        break
      case 6:
      case 7:
      case 8: {
        const vehicle = { feeCode: 'parkir', plate: this.#nextNumber('B '), kind: 'MOTOR' }
        // From today or 4 or 8 days back, but not before the lease.
        const from = [addDays(this.today, -this.below(3) * 4), lease.start_on].sort()[1]!
        addVehicle(this.store.app.store(), lease_id, { ...vehicle, note: null }, from)
        break
      }
      case 9:
      case 10:
      case 11: {
        // The one with the lowest plate among those still parked; without any the day passes
        // quietly.
        const [parked] = this.#vehicles(lease_id)
        if (parked) stopVehicle(this.store.app.store(), parked.id, this.today)
        break
      }
      case 12:
        // The new rent may lie up to 49 days ahead, so other changes can come in before it takes
        // effect.
        this.#addTerms(lease, addDays(this.today, this.below(50)), (terms) => ({
          ...terms,
          rent: { ...(terms.rent as object), monthly_idr: 500_000 + this.below(20) * 50_000 },
        }))
        break
      case 13:
        this.#changeElectricity(lease)
        break
      case 14:
        this.#replaceMeter(lease.unit_id)
        break
      case 15:
      case 16:
        this.#changeFixedWater(lease)
        break
    }
  }

  /** The last one who is on no bill that went out. */
  #cancelGuest(leaseId: string) {
    // A line on a draft does not hold a guest back. One on a bill cancelled by #cancelBill still
    // does, because issued_at stays set there.
    const guest = this.store.db.selectOne<{ id: string }>(
      `SELECT id FROM kos_guest_stays g WHERE lease_id = ? AND status <> 'BATAL'
         AND NOT EXISTS (SELECT 1 FROM bill_invoice_lines b JOIN bill_invoices i ON i.id = b.invoice_id
           WHERE b.ref_id = g.id AND b.deleted_at IS NULL AND i.issued_at IS NOT NULL)
       ORDER BY from_on DESC, id LIMIT 1`,
      [leaseId],
    )
    if (guest) cancelGuestStay(this.store.app.store(), guest.id)
  }

  /** Again, where the last one cost something else after all. */
  #chargeRepair({ id, unit_id }: Lease, isCorrection: boolean) {
    const { db, app } = this.store
    const [last] = db.select<{ id: string }>(
      'SELECT id FROM kos_tickets WHERE lease_id = ? ORDER BY created_at DESC, number DESC',
      [id],
    )
    const store = app.store()
    const tap = { unitId: unit_id, area: 'KAMAR', category: 'AIR', urgency: 'BIASA', note: '' }
    // A cost is added to the last ticket only while that is on no bill. Otherwise a correction
    // turns into a new ticket at the full 80,000.
    const isOpen = isCorrection && last && !billOfTicket(db, last.id)
    const ticketId = isOpen ? last.id : writeTicketReport(store, tap)
    const amountIdr = isOpen ? 60_000 : 80_000
    addTicketCost(store, ticketId, { amountIdr, mode: 'PENGHUNI', reason: 'Keran patah' })
  }

  #vehicles = (leaseId: string) =>
    this.store.db.select<{ id: string; plate: string }>(
      'SELECT id, plate FROM kos_lease_vehicles WHERE lease_id = ? AND to_on IS NULL ORDER BY plate',
      [leaseId],
    )

  #addTerms(lease: Lease, from: Day, change: (terms: TermsDocument) => TermsDocument) {
    // change is given the old terms and must return the whole document, not just what differs. The
    // bills are refreshed after it, for this lease alone.
    addScheduleTerms(this.store.app.store(), lease.schedule_id, from, change, null)
    refreshLeaseInvoices(this.store.app.store(), lease.id)
  }

  #changeElectricity(lease: Lease) {
    // The first day already has its MASUK reading and keeps the terms it began with.
    if (lease.start_on === this.today) return
    // Closes the count under the old way before the terms change.
    this.#read(lease.unit_id, 'LISTRIK', 'GANTI_CARA', null)
    const terms = termsInEffect(loadScheduleTerms(this.store.db, lease.schedule_id), this.today)
    const isMetered = terms?.electricity.mode === 'SUBMETER'
    const way = { electricity: isMetered ? { mode: 'TOKEN' } : electricity.SUBMETER }
    // Who has renewed already goes on in the new way.
    for (const each of this.#openLeases().filter(({ unit_id }) => unit_id === lease.unit_id)) {
      // A renewal that starts later changes from its own first day, the present lease from today.
      const from = [this.today, each.start_on].sort()[1]!
      if (each.start_on >= lease.start_on) this.#addTerms(each, from, (old) => ({ ...old, ...way }))
    }
  }

  #changeFixedWater(lease: Lease) {
    this.#addTerms(lease, this.today, (terms) => {
      const { mode } = terms.water as { mode: string }
      if (mode === 'METERAN') return terms
      // Swaps a fixed amount for water included in the rent, and back. Metered water is left
      // alone, as its bills hang on readings.
      return { ...terms, water: waterRules[mode === 'TETAP' ? 2 : 1] }
    })
  }

  #replaceMeter(unitId: string) {
    this.#read(unitId, 'LISTRIK', 'GANTI_METER_TUTUP', null)
    // No two new meters begin alike: what phones tell of one meter is taken for the same.
    const counted = this.countedOn(unitId, 'LISTRIK', this.today)
    // Must stand between the two readings: the closing one still uses the old offset. With 50,000
    // counted and the counter going to 12, the offset is 49,988 and the new meter opens at 12.
    this.#replacedAt.set(`${unitId} LISTRIK`, counted - ++this.#number)
    this.#read(unitId, 'LISTRIK', 'GANTI_METER_BUKA', null)
  }

  /** One of so many is forgotten each time, and some rooms for months. */
  #readMeters(unitIds: readonly string[], oneOf: number) {
    const { db } = this.store
    if (!this.isIssuing) return this.#readForWaitingBills()
    const units = db.select<KosUnit>(
      'SELECT * FROM kos_units WHERE id IN (SELECT value FROM json_each(?))',
      [JSON.stringify(unitIds)],
    )
    const rulesOf = unitsMeterRules(db, units, this.today)
    for (const { id } of units) {
      const { electricity, water, leaseId, firstUnissuedPeriod: period } = rulesOf(id)
      // A month can be read from 6 days before it begins: on 2027-01-26 the limit is already
      // 2027-02. Rooms without a lease are passed over.
      if (!leaseId || period > addDays(this.today, 6).slice(0, 7)) continue
      // With oneOf 4 a room is read three times in four. Those at index 7, 15 and so on need a
      // further one in nine, which leaves one in 12. With oneOf 1 nothing is drawn.
      if (
        oneOf > 1 &&
        (this.below(oneOf) === 0 || (this.#rooms.indexOf(id) % 8 === 7 && this.below(9) > 0))
      )
        continue
      if (electricity.mode === 'SUBMETER') this.#readOnce(id, 'LISTRIK', period)
      if (water.mode === 'METERAN') this.#readOnce(id, 'AIR', period)
    }
  }

  /** Where no bill goes out, people still read for each month. */
  #readForWaitingBills() {
    // One row for each line that lacks a reading, so a bill waiting for both meters comes twice.
    const waiting = this.store.db.select<{ unitId: string; period: string; kind: string }>(
      `SELECT l.unit_id AS unitId, i.period, b.kind FROM bill_invoices i
         JOIN kos_leases l ON l.schedule_id = i.schedule_id
         JOIN bill_invoice_lines b ON b.invoice_id = i.id AND b.deleted_at IS NULL
       WHERE i.status = 'WAITING_METER' AND i.deleted_at IS NULL AND l.status = 'AKTIF'
         AND b.detail_json LIKE '%MISSING%' AND i.period_from <= ?
       ORDER BY l.id, i.period, b.kind`,
      [this.today],
    )
    for (const { unitId, period, kind } of waiting) {
      // Those left out are still waiting the next time.
      if (this.below(3) === 0) continue
      this.#read(unitId, kind === 'WATER' ? 'AIR' : 'LISTRIK', 'BULANAN', period)
    }
  }

  /** Again, when the same month is read anew; another phone's value stays until somebody decides. */
  #readOnce(unitId: string, meter: Meter, period: string) {
    const read = this.store.db.select<{ id: string }>(
      `SELECT id FROM kos_meter_readings
       WHERE unit_id = ? AND meter = ? AND period = ? AND deleted_at IS NULL`,
      [unitId, meter, period],
    )
    // A single reading is mostly left as it is; one time in eight the month is read again.
    if (read.length === 1 && this.below(8) > 0) return
    this.#read(unitId, meter, 'BULANAN', period)
    // Half of the second readings stay beside the first. The next turn finds two, skips both of
    // these ways out, and replaces them with a new one.
    if (read.length === 1 && this.below(2) > 0) return
    // read was fetched before the new reading was added, so that one is not among those deleted.
    for (const { id } of read) this.#change('kos_meter_readings', id, { deleted_at: nowIso() })
  }

  #read(unit_id: string, meter: Meter, context: string, period: string | null) {
    const { db } = this.store
    // The earliest open lease, so that a renewal still to come does not take the reading. An empty
    // room gives null.
    const lease = db.selectOne<{ id: string }>(
      `SELECT id FROM kos_leases WHERE unit_id = ? AND status IN ('AKTIF', 'AKAN_KELUAR')
       ORDER BY start_on`,
      [unit_id],
    )
    const counted = this.countedOn(unit_id, meter, this.today)
    // What the present meter shows, not what the room has used in all.
    const value_milli = counted - (this.#replacedAt.get(`${unit_id} ${meter}`) ?? 0)
    // Readings of one moment keep their order.
    const at = new Date(Date.parse(nowIso()) + ++this.#number).toISOString()
    const reading = { unit_id, meter, context, period, value_milli, at, taken_on: this.today }
    const row = { ...newRow(), lease_id: lease?.id ?? null }
    insertRow(db, 'kos_meter_readings', { ...row, ...reading })
  }

  #buyGas() {
    const { db } = this.store
    const [location_id, at] = [this.#location(), nowIso()]
    const facility = db.selectOne<{ id: string }>('SELECT id FROM kos_facilities')!
    // Both ids are made first, as the link has to name the expense.
    const [expense, link] = [newRow(), newRow()]
    const cost = { number: this.#nextNumber('EXP'), at, category: 'Gas', amount: 400_000 }
    insertRow(db, 'expenses', { ...expense, ...cost, location_id })
    const cause = { expense_id: expense.id, facility_id: facility.id, location_id, at }
    insertRow(db, 'kos_cost_links', { ...link, ...cause })
  }

  /** Some time later, maybe with others sent since. */
  #cancelBill() {
    const sent = this.store.db.select<{ id: string }>(
      `SELECT i.id FROM bill_invoices i JOIN kos_leases l ON l.schedule_id = i.schedule_id
       WHERE i.status = 'ISSUED' AND l.status = 'AKTIF' AND i.period_from > ? ORDER BY i.number, i.id`,
      [addDays(this.today, -70)],
    )
    // With no bill sent, below(0) gives 0 and the entry is undefined, so nothing is cancelled.
    const bill = sent[this.below(sent.length)]
    if (bill) this.#change('bill_invoices', bill.id, { status: 'VOID' })
  }

  /** Most bills go out three days before they are due, some later and those of some rooms by weeks. */
  #issueBills() {
    const { db, app } = this.store
    // Draws once for each bill due to go out. Rooms at index 3, 11 and so on send one in five, the
    // others four in five; the rest stay drafts and are found again on a later day.
    const ready = db
      .select<{ id: string; unitId: string }>(
        `SELECT i.id, l.unit_id AS unitId FROM bill_invoices i
           JOIN kos_leases l ON l.schedule_id = i.schedule_id
         WHERE i.status = 'DRAFT' AND i.deleted_at IS NULL AND i.period_from <= ?
         ORDER BY i.number, i.id`,
        [addDays(this.today, 3)],
      )
      .filter(({ unitId }) =>
        this.#rooms.indexOf(unitId) % 8 === 3 ? this.below(5) === 0 : this.below(5) > 0,
      )
    for (const { id } of ready) issueInvoice(app.store(), id)
  }

  #change(table: string, id: string, changes: Record<string, string>) {
    // Table and column names become part of the statement, so they must be fixed words from this
    // code; the values are bound.
    const columns = Object.keys(changes).map((name) => `${name} = ?`)
    this.store.db.execute(
      `UPDATE ${table} SET ${columns.join(', ')}, updated_at = ? WHERE id = ?`,
      [...Object.values(changes), nowIso(), id],
    )
  }
}
