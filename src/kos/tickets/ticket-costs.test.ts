/*
 * Tests what a ticket's repair costs lead to: expenses for the house, a line on the bill for the
 * tenant. Each test starts from repair, which sets the clock and makes a store with a room, a
 * lease and a ticket. Costs are then booked through core.tickets.addCost and looked up in the
 * tables, on the ticket's page and in the logs. Tests that reach billing move the clock forward to
 * the end of January first.
 */
import { afterEach, expect, test } from 'vitest'
import { issueBills, setMoment } from '../../../test/bills'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow, updateRow } from '../../db/rows'
import { openShift } from '../../pos/cash/shifts'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { writeTicketReport } from './report-ticket'

// Otherwise the moment set by one test would still hold in the next.
afterEach(() => setAppClock(undefined))

/** A dripping tap in the room of somebody who has lived there since January. */
async function repair() {
  // Set before anything is made, so that the store, the lease and the ticket start from the same
  // moment.
  setMoment('2026-01-10T03:00:00Z')
  const app = await testStore()
  const unitId = addRoom(app, { code: 'A1' })
  const lease = addBilledLease(app, unitId, { start_on: '2026-01-01' })
  const ticketId = app.db.transaction(() => report(app, unitId))
  // The fields of the app are spread into the result, so it can be passed to the helpers that want
  // a TestApp.
  return { ...app, ...lease, unitId, ticketId }
}

/**
 * A null unitId gives a ticket without a room, though its area is still KAMAR.
 */
const report = ({ app }: TestApp, unitId: string | null) =>
  writeTicketReport(app.store(), {
    unitId,
    area: 'KAMAR',
    category: 'AIR',
    urgency: 'BIASA',
    note: 'Keran bocor',
  })

/**
 * A cost of the house is booked without a reason; a tenant has to be given one.
 */
const house = (amountIdr: number) => ({ amountIdr, mode: 'GEDUNG', reason: '' })
const tenant = (amountIdr: number, reason = 'Keran patah') => ({
  amountIdr,
  mode: 'PENGHUNI',
  reason,
})

/**
 * The two stored values as a pair: the amount and whether the tenant is charged, 1 or 0. Before
 * any cost the pair is null and 0.
 */
const costOf = ({ db }: TestApp, ticketId: string) => {
  const { cost_idr, charge_to_tenant } = findRow(db, 'kos_tickets', ticketId)!
  return [cost_idr, charge_to_tenant]
}

/**
 * Brings the invoices up to date first, then reads the repair lines that are not deleted. The
 * error handler throws, so that a failure in the refresh ends the test.
 */
const repairLines = ({ app, db }: TestApp) => {
  refreshAllKosInvoices(app.store(), (error) => {
    throw error
  })
  return db.select(
    `SELECT i.period, b.amount_idr AS amount, b.label
     FROM bill_invoice_lines b JOIN bill_invoices i ON i.id = b.invoice_id
     WHERE b.kind = 'REPAIR' AND b.deleted_at IS NULL AND i.deleted_at IS NULL`,
  )
}

// 50,000 and 25,000 make 75,000 on the ticket, and the tenant is not charged.
test('what the house pays is an expense for this ticket, and adds up', async () => {
  const app = await repair()
  const { core, db, ticketId, unitId } = app
  core.tickets.addCost(ticketId, house(50_000))
  const expenseId = core.tickets.addCost(ticketId, house(25_000))
  expect(costOf(app, ticketId)).toEqual([75_000, 0])
  expect(core.tickets.page(ticketId).actions?.costs.text).toBe('Rp75.000 · biaya gedung')
  // The note is made from the ticket's number, its category and the room, so the expense can be
  // understood without the ticket.
  expect(db.selectOne('SELECT * FROM expenses WHERE id = ?', [expenseId!])).toMatchObject({
    amount: 25_000,
    category: 'Perbaikan',
    note: 'G-0001 Air & kamar mandi Kamar A1',
  })
  // One link for each of the two expenses, both to the same room and ticket.
  expect(db.select('SELECT unit_id, ticket_id FROM kos_cost_links')).toEqual(
    Array(2).fill({ unit_id: unitId, ticket_id: ticketId }),
  )
  // The newest entry names the 25,000 of the last cost, not the sum.
  const [last] = core.tickets.page(ticketId).history.slice(-1)
  expect(last?.details).toMatch(/^Internal: Biaya Rp25\.000 \(EXP/)

  // Another device cancels what was booked by mistake.
  const cancel = (id: string) =>
    updateRow(db, 'expenses', { voided_at: '2026-01-11T03:00:00.000Z' }, 'id = ?', [id])
  // The page must count again from expenses that are not voided: 75,000 less 25,000 leaves 50,000.
  cancel(expenseId!)
  expect(core.tickets.page(ticketId).actions?.costs.text).toBe('Rp50.000 · biaya gedung')
  // With both voided the page says that there is no cost yet, not that it is Rp0.
  for (const { id } of db.select<{ id: string }>('SELECT id FROM expenses')) cancel(id)
  expect(core.tickets.page(ticketId).actions?.costs.text).toBe('Belum ada')
})

// The house pays before and after the charge, so the last booking would show it if a house cost
// reset the charge.
test('a tenant who is charged is not let off by what the house pays beside it', async () => {
  const app = await repair()
  const { core, ticketId } = app
  core.tickets.addCost(ticketId, house(50_000))
  core.tickets.addCost(ticketId, tenant(100_000))
  core.tickets.addCost(ticketId, house(30_000))
  // Once the tenant is charged the ticket keeps the charge of 100,000; the house's 50,000 and
  // 30,000 appear beside it on the page as 80,000.
  expect(costOf(app, ticketId)).toEqual([100_000, 1])
  expect(core.tickets.page(ticketId).actions?.costs.text).toBe(
    'Rp100.000 · ditagihkan ke penghuni\nRp80.000 · biaya gedung',
  )
  setMoment('2026-01-29T03:00:00Z')
  // The 80,000 of the house must not reach the bill.
  expect(repairLines(app)).toMatchObject([{ amount: 100_000 }])
})

test('a charge is corrected in place until its bill is issued, and then on the bill', async () => {
  const app = await repair()
  const { core, db, ticketId, scheduleId } = app
  setMoment('2026-01-29T03:00:00Z')
  // The reason carries angle brackets to show that they are taken out: it is logged below as Keran
  // bpatah.
  core.tickets.addCost(ticketId, tenant(100_000, 'Keran <b>patah'))
  setMoment('2026-01-30T03:00:00Z')
  // A second charge replaces the first: 80,000 is owed, not 180,000.
  core.tickets.addCost(ticketId, tenant(80_000))
  // The drafts follow at once.
  const draft = "SELECT sum(amount_idr) AS sum FROM bill_invoice_lines WHERE kind = 'REPAIR'"
  // The query leaves out no deleted lines, so a line of the first charge that was merely marked as
  // deleted would raise the sum to 180,000.
  expect(db.selectOne(draft)).toEqual({ sum: 80_000 })
  // The tenant sees one entry, with the later time and the corrected amount.
  const charges = db.select(
    "SELECT at, tenant_note FROM kos_ticket_logs WHERE tenant_note LIKE 'Biaya perbaikan%'",
  )
  expect(charges).toEqual([
    {
      at: '2026-01-30T03:00:00.000Z',
      tenant_note: 'Biaya perbaikan Rp80.000 ditagihkan: Keran patah',
    },
  ])
  // The activity log, unlike the tenant's entry, keeps both charges.
  expect(activityLog(app, { action: 'KOS_TICKET_CHARGE' }).map(({ after }) => after)).toEqual([
    { amount: 100_000, reason: 'Keran bpatah' },
    { amount: 80_000, reason: 'Keran patah' },
  ])

  // From here on the charge is fixed: 70,000 is refused with the number of the bill, and the
  // ticket stays at 80,000.
  issueBills(app, scheduleId)
  expect(() => core.tickets.addCost(ticketId, tenant(70_000))).toThrow(
    'Biaya ini sudah ada di tagihan A1-2602. Ubah di sana.',
  )
  expect(core.tickets.page(ticketId).actions?.costs.bill).toMatchObject({ number: 'A1-2602' })
  expect(costOf(app, ticketId)).toEqual([80_000, 1])
})

test('a charge that no bill could ever take is refused', async () => {
  const app = await repair()
  const { core, db, ticketId, leaseId } = app
  // This ticket has no room and so no lease whose bill could take the charge.
  const elsewhere = db.transaction(() => report(app, null))
  expect(() => core.tickets.addCost(elsewhere, tenant(1000))).toThrow('tidak terhubung ke kontrak')
  // Blanks around the reason do not count, and the two letters left are too few.
  expect(() => core.tickets.addCost(ticketId, tenant(1000, ' ab '))).toThrow('Tulis alasan biaya')
  expect(() => core.tickets.addCost(ticketId, house(0))).toThrow('Isi biaya lebih dari 0')
  // The lease is ended directly in its row, after which the same ticket can no longer be charged
  // to the tenant.
  updateRow(db, 'kos_leases', { status: 'SELESAI' }, 'id = ?', [leaseId])
  expect(() => core.tickets.addCost(ticketId, tenant(1000))).toThrow(
    'Kontrak penghuni sudah selesai',
  )
  // None of the refused calls left an amount or a charge behind.
  expect(costOf(app, ticketId)).toEqual([null, 0])
})

test('staff pay from their own drawer, and charge nobody', async () => {
  const app = await repair()
  const { core, db, ticketId } = app
  // The signed-in person changes in mid-test, and the calls that follow run with the rights of the
  // new one.
  signInAs(app, addStaff(app, 'CASHIER'))
  // With automatic cash there is a drawer, though an empty one.
  expect(() => core.tickets.addCost(ticketId, house(50_000))).toThrow('melebihi uang tunai')
  // The refused cost must not leave a link without an expense.
  expect(db.select('SELECT id FROM kos_cost_links')).toEqual([])
  // 60,000 in the drawer covers the first 50,000; the 10,000 left is too little for the second, so
  // the ticket stays at 50,000.
  openShift(app.app.store(), 60_000)
  core.tickets.addCost(ticketId, house(50_000))
  expect(() => core.tickets.addCost(ticketId, house(50_000))).toThrow('melebihi uang tunai')
  expect(costOf(app, ticketId)).toEqual([50_000, 0])
  // This role sees what was spent but may neither add a cost nor charge one. The call at the end
  // shows that the core refuses it too, not just the buttons.
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(core.tickets.page(ticketId).actions?.costs).toMatchObject({
    text: 'Rp50.000 · biaya gedung',
    canAdd: false,
    canCharge: false,
  })
  expect(() => core.tickets.addCost(ticketId, tenant(1000))).toThrow('tidak memiliki akses')
})
