/*
 * Checks how stored bills follow the plan: made ahead of their period, rewritten or cleared while
 * unissued, left alone once issued, and given a status by their lines and payments. The tests add
 * a schedule, refresh it as of a day and read its bills back. Extra charges reach the plan through
 * garages.sources, which the tests share and which is therefore emptied before each one.
 */
import { beforeEach, expect, test } from 'vitest'
import { addSchedule, billsOf, charge, garages, monthlyTerms, refresh } from '../../../test/billing'
import { addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { ChargeLineDraft } from '../plan/rent-plan-types'
import { addScheduleTerms } from '../terms/schedules'
import type { TermsDocument } from '../terms/terms'
import { outranks, recomputeInvoiceStatus } from './invoice-status'
import { refreshInvoicesOf } from './refresh-invoices'

let store: TestApp
beforeEach(async () => {
  store = await testStore()
  garages.sources.clear()
})

const bills = (id: string) => billsOf(store, id)
const billed = (id: string) =>
  bills(id).map(({ period, status, subtotal_idr }) => [period, status, subtotal_idr])
/**
 * Matches on the period alone, so it changes the bills of all schedules that have one for that
 * month.
 */
const setStatus = (status: string, period: string) =>
  store.db.execute('UPDATE bill_invoices SET status = ? WHERE period = ?', [status, period])
/**
 * Replaces the charges set before; called without any, it takes them all out of the plan.
 */
const chargeWith = (id: string, ...charges: ChargeLineDraft[]) =>
  garages.sources.set(id, { extraLines: () => charges })

/** How many rows were written meanwhile. */
function writes(work: () => unknown) {
  // SQLite counts an updated row even when its values stay the same, so a difference of 0 means
  // that no row was written at all.
  const total = () =>
    store.db.selectOne<{ n: number }>('SELECT total_changes() AS n, ? AS x', [1])!.n
  const before = total()
  work()
  return total() - before
}

/**
 * The subtotal of the bill does not include the line until a refresh or recomputeInvoiceStatus
 * adds it up.
 */
function addManualLine(invoice_id: string, amount_idr = 30_000) {
  const line = { kind: 'FEE', code: 'FEE:manual', label: 'Kunci hilang', source: 'MANUAL', sort: 9 }
  insertRow(store.db, 'bill_invoice_lines', { ...newRow(), ...line, invoice_id, amount_idr })
}

test('a bill is made some days before its period, once, and only written again when it differs', () => {
  const id = addSchedule(store)
  // On 27 March the bill for April is made too, five days before its period starts.
  const made = refresh(store, id, '2026-03-27')
  expect(billed(id)).toEqual(
    ['2026-01', '2026-02', '2026-03', '2026-04'].map((period) => [period, 'DRAFT', 1_000_000]),
  )
  expect(bills(id)[3]).toMatchObject({
    id: made[3],
    number: 'G1-2604',
    period_from: '2026-04-01',
    period_to: '2026-04-30',
    due_on: '2026-04-01',
    grace_days: 3,
    customer_id: 'c1',
    app: 'GARASI',
    lines: [{ kind: 'RENT', source: 'AUTO', sort: 0, detail_json: null }],
  })
  // An unchanged bill is still returned, only not written.
  expect(writes(() => expect(refresh(store, id, '2026-03-27')).toEqual(made))).toBe(0)
})

test('an unissued bill follows the terms, an issued one stays, and so do lines added by hand', () => {
  const fees = [{ code: 'parkir', label: 'Parkir', amount_idr: 50_000 }]
  const id = addSchedule(store, { terms: monthlyTerms({ fees }) })
  refresh(store, id, '2026-02-01')
  setStatus('ISSUED', '2026-01')
  setStatus('READY', '2026-02')
  // Read while the parking fee is still on the bill, because its line id is needed at the end.
  const [, february] = bills(id)
  addManualLine(february!.id)
  // The terms change from 1 January and so touch both months, but January is issued and keeps its
  // 50,000 for parking.
  const change = (terms: TermsDocument) =>
    addScheduleTerms(store.app.store(), id, '2026-01-01', (old) => ({ ...old, ...terms }), null)
  change({ fees: [] })
  // February has the rent and the manual 30,000 left, and stays READY although its lines changed.
  expect(refresh(store, id, '2026-02-01')).toEqual([february!.id])
  expect(billed(id)).toEqual([
    ['2026-01', 'ISSUED', 1_050_000],
    ['2026-02', 'READY', 1_030_000],
  ])
  // The parking line returns under its old id, which is made from the bill, the code and the count
  // of that code, so the deleted row is revived and no second one inserted.
  change({ fees })
  refresh(store, id, '2026-02-01')
  expect(bills(id)[1]).toMatchObject({
    subtotal_idr: 1_080_000,
    lines: [
      { code: 'RENT' },
      { id: february!.lines[1]!.id, code: 'FEE:parkir' },
      { source: 'MANUAL' },
    ],
  })
})

test('a bill waits as long as one of its lines does', () => {
  const id = addSchedule(store, { startOn: '2026-02-01' })
  // Each call builds on the bill that the one before left behind, so the order within the arrays
  // below matters.
  const statusWith = (...charges: ChargeLineDraft[]) => {
    chargeWith(id, ...charges)
    refresh(store, id, '2026-02-01')
    return bills(id)[0]?.status
  }
  const waiting = charge('2026-02', { detail: { waiting: true } })
  // Once nothing waits, the bill goes back to DRAFT and not to READY.
  expect([statusWith(waiting), statusWith(charge('2026-02'))]).toEqual(['WAITING_METER', 'DRAFT'])
  setStatus('READY', '2026-02')
  // READY survives the loss of a charge, but not a line that waits.
  expect([statusWith(), statusWith(waiting)]).toEqual(['READY', 'WAITING_METER'])
})

test('a bill whose period is no longer planned loses its planned lines, and goes when none is left', () => {
  // Without rent, the charges are the only planned lines, so a month without one has nothing left
  // to bill.
  const id = addSchedule(store, { terms: monthlyTerms({ rent: { monthly_idr: 0 } }) })
  chargeWith(id, charge('2026-01'), charge('2026-02'), charge('2026-03'))
  const made = refresh(store, id, '2026-03-01')
  setStatus('ISSUED', '2026-01')
  addManualLine(made[1]!)
  // January is issued and keeps its charge, February is kept by the manual line, and March has no
  // line left and is marked as deleted.
  chargeWith(id)
  expect(refresh(store, id, '2026-03-01')).toEqual([])
  expect(billed(id)).toEqual([
    ['2026-01', 'ISSUED', 50_000],
    ['2026-02', 'DRAFT', 30_000],
  ])
  chargeWith(id, charge('2026-03'))
  // The deleted bill for March comes back under the same id.
  expect(refresh(store, id, '2026-03-01')).toEqual([made[2]])
  expect(billed(id)[2]).toEqual(['2026-03', 'DRAFT', 50_000])
})

test('charges are asked for the periods that can still carry them', () => {
  const id = addSchedule(store)
  refresh(store, id, '2026-03-01')
  setStatus('PAID', '2026-01')
  setStatus('VOID', '2026-03')
  const asked: unknown[] = []
  // Notes the periods it is offered and how many windows count as issued. Just two entries are
  // expected, so it may be asked only once per refresh.
  garages.sources.set(id, {
    extraLines(plan, isIssued) {
      asked.push(
        plan.periods.map(({ period }) => period),
        plan.windows.filter(({ period }) => isIssued(period)).length,
      )
      return [charge('2026-01'), charge('2026-02')]
    },
  })
  refresh(store, id, '2026-03-01')
  // The paid and the void month are not offered but count as issued.
  expect(asked).toEqual([['2026-02', '2026-04', '2026-05'], 2])
  // The charge for January is dropped although the source returns it; only February grows by
  // 50,000.
  expect(billed(id).map(([, , subtotal]) => subtotal)).toEqual([1_000_000, 1_050_000, 1_000_000])
})

test('a schedule that fails is told and holds up no other; what has nothing to do is not read', () => {
  const [broken, damaged, fine, ended, billedAlready] = ['a', 'b', 'c', 'd', 'e'].map((refId) =>
    addSchedule(store, { refId, startOn: '2026-03-01' }),
  ) as [string, string, string, string, string]
  store.db.execute("UPDATE bill_schedule_terms SET terms_json = '{' WHERE schedule_id = ?", [
    broken,
  ])
  store.db.execute("UPDATE bill_schedules SET status = 'ENDED' WHERE id = ?", [ended])
  garages.sources.set(damaged, {
    extraLines() {
      throw new Error('No such room')
    },
  })
  // Billed and issued before the others have any bill, since setStatus would otherwise issue their
  // March bills as well.
  refresh(store, billedAlready, '2026-03-01')
  setStatus('ISSUED', '2026-03')
  // Forgets what the refresh above loaded.
  garages.loads.length = 0
  const errors: string[] = []
  // Sorted by ref_id, which fixes the order in which the errors are expected.
  const all = store.db.select<Row<'bill_schedules'>>('SELECT * FROM bill_schedules ORDER BY ref_id')
  const made = refreshInvoicesOf(store.db, all, '2026-03-01', (error) => errors.push(String(error)))
  expect(made).toEqual(bills(fine).map(({ id }) => id))
  expect(errors).toEqual([
    'INVALID: Harga sewa kontrak ini tidak terbaca [Billing terms without rent.monthly_idr]',
    'Error: No such room',
  ])
  // One load for two of the five schedules: those without work are left out, and the rest are not
  // loaded one by one.
  expect(garages.loads).toEqual([2])
  // Refreshed on its own, a broken schedule throws instead of reporting.
  expect(() => refresh(store, broken, '2026-03-01')).toThrow('Harga sewa')
  expect(refresh(store, ended, '2026-03-01')).toEqual([])
  // Has to come last, as everything after it runs with the access of this staff member.
  signInAs(store, addStaff(store, 'GUDANG'))
  expect(() => refresh(store, fine, '2026-03-01')).toThrow('Anda tidak memiliki akses')
})

test('what was issued is no draft again because another phone planned it later', () => {
  const bill = (status: string, deleted_at: string | null = null) => ({ status, deleted_at })
  // An issued or void bill outranks an unissued one, even a deleted one, but not once it is
  // deleted itself. Between two issued or two unissued bills neither outranks the other by status.
  expect(outranks(bill('ISSUED'), bill('READY'))).toBe(true)
  expect(outranks(bill('VOID'), bill('DRAFT', '2026-01-01'))).toBe(true)
  expect(outranks(bill('ISSUED', '2026-01-01'), bill('DRAFT'))).toBe(false)
  expect(outranks(bill('PAID'), bill('PART'))).toBe(false)
  expect(outranks(bill('DRAFT'), bill('WAITING_METER'))).toBe(false)
})

test('the status of an issued bill follows its lines and payments', () => {
  const id = addSchedule(store)
  const [invoice_id] = refresh(store, id, '2026-01-01') as [string]
  // Only inserts the payment; paid_idr and the status follow when state recomputes them.
  const pay = (amount_idr: number, alloc: object = {}) => {
    const row = newRow()
    const payment = { number: 'KWT1', method: 'CASH', at: row.created_at, amount_idr }
    const alloc_json = JSON.stringify(alloc)
    insertRow(store.db, 'bill_payments', { ...row, ...payment, invoice_id, alloc_json })
    return row.id
  }
  // Recomputes twice, because the second time must find nothing to write. The version has to stay
  // 1 through all of it.
  const state = () => {
    recomputeInvoiceStatus(store.db, invoice_id)
    expect(writes(() => recomputeInvoiceStatus(store.db, invoice_id))).toBe(0)
    const [{ status, subtotal_idr, paid_idr, version }] = bills(id) as [ReturnType<typeof bills>[0]]
    expect(version).toBe(1)
    return [status, subtotal_idr, paid_idr]
  }
  expect(state()).toEqual(['DRAFT', 1_000_000, 0])
  setStatus('ISSUED', '2026-01')
  expect(state()).toEqual(['ISSUED', 1_000_000, 0])
  // Of 1,100,000 the bill keeps 1,000,000, as the excess became credit, and that just pays it.
  const payment = pay(1_100_000, { excess: 100_000 })
  expect(state()).toEqual(['PAID', 1_000_000, 1_000_000])
  addManualLine(invoice_id, 50_000)
  expect(state()).toEqual(['PART', 1_050_000, 1_000_000])
  // The cancelling row takes back its credit too: -1,100,000 less -100,000 is -1,000,000, which
  // brings the paid amount to exactly 0.
  pay(-1_100_000, { voids: payment, excess: -100_000 })
  expect(state()).toEqual(['ISSUED', 1_050_000, 0])
  // VOID is not derived from payments, so recomputing leaves it in place.
  setStatus('VOID', '2026-01')
  expect(state()).toEqual(['VOID', 1_050_000, 0])
})
