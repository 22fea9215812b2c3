/*
 * Drives guest stays through `app.core` on a new test store: recording, the lines on bills, money
 * at the desk, cancelling and the list of tonight. Before each test `app` and `lease` are
 * replaced, and the helpers read both, so they work only inside a test. `record` stores the
 * default stay of `stay` with the given changes, while `stayOf`, `guests` and `guestLines` read
 * back the row, the lease page and the bill lines. Several tests write to tables directly to reach
 * a state, such as an ended lease, without going through its own steps.
 */
import { beforeEach, expect, test } from 'vitest'
import { billOf, issueBills, moneyOf, pay, setMoment } from '../../../test/bills'
import { addBilledLease, newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { newId } from '../../db/ids'
import { findRow, updateRow } from '../../db/rows'
import { refundApprovedSale } from '../../pos/returns/refund-sale'
import { changeSetting } from '../../store/settings'
import { createLease } from '../leases/create-lease'
import { validateRenewal } from '../leases/renew-lease'
import type { GuestStayInput } from './guest-stays'

let app: TestApp
let lease: { leaseId: string; scheduleId: string; customerId: string }

// Bills begin on the 1st; that of March is a draft already.
beforeEach(async () => {
  // The default stay begins on this same day and is therefore stored as MENGINAP; a later first
  // night would give DILAPOR.
  setMoment('2026-02-27T03:00:00Z')
  app = await testStore()
  changeSetting(app.db, 'kos', { rules: { overnightPriceIdr: 75_000 } })
  lease = addBilledLease(app, addRoom(app, { code: 'A1' }), { start_on: '2026-01-01' })
})

/**
 * Two nights, those of 27 and 28 February, at 75,000 each make the 150,000 that most tests expect.
 * The spaces around the name and the blank note show what cleaning does, and `payMode: null`
 * leaves the choice to the rules of the room.
 */
const stay = (changes: Partial<GuestStayInput> = {}): GuestStayInput => ({
  leaseId: lease.leaseId,
  guestName: ' Budi ',
  relation: 'TEMAN',
  guestGender: 'L',
  guestCount: 1,
  note: ' ',
  fromOn: '2026-02-27',
  toOn: '2026-03-01',
  payMode: null,
  ...changes,
})

const record = (changes?: Partial<GuestStayInput>) => app.core.guests.record(stay(changes))
const stayOf = (id: string) => findRow(app.db, 'kos_guest_stays', id)!
const guests = (leaseId = lease.leaseId) => app.core.leases.page(leaseId).guests!.rows
/**
 * Deleted lines are left out, so a guest whose cost was given up shows as an empty list.
 */
const guestLines = () =>
  app.db.select(
    `SELECT i.period, b.label, b.amount_idr FROM bill_invoice_lines b
     JOIN bill_invoices i ON i.id = b.invoice_id
     WHERE b.ref_type = 'kos_guest_stay' AND b.deleted_at IS NULL`,
  )

// In Indonesia, 7 to 9 hours ahead of UTC, the first moment is already past midnight on the 28th,
// yet the night that began on the 27th is still the one proposed. The second moment is in the
// morning, when the new date counts.
test.each([
  ['2026-02-27T18:00:00Z', '2026-02-27'],
  ['2026-02-28T01:00:00Z', '2026-02-28'],
])('at %s the night is proposed that began on %s', (moment, fromOn) => {
  setMoment(moment)
  expect(app.core.guests.form(lease.leaseId).values.fromOn).toBe(fromOn)
})

test('a guest is recorded once, however often the form is sent', () => {
  const id = newId()
  // The second call finds the row under the same id and returns before it takes a number or writes
  // to the log.
  for (const _ of [1, 2]) expect(app.core.guests.record(stay(), id)).toBe(id)
  expect(stayOf(id)).toMatchObject({
    number: 'T-0001',
    guest_name: 'Budi',
    nights: 2,
    amount_idr: 150_000,
    note: null,
    status: 'MENGINAP',
    pay_mode: 'TAGIHAN',
    host_customer_id: lease.customerId,
  })
  // One entry for two calls; a second one would mean that the repeat was recorded as well.
  expect(activityLog(app, { entityId: id }).map(({ after }) => after)).toEqual([
    { nights: 2, amount: 150_000, payMode: 'TAGIHAN', warnings: [] },
  ])
  // It starts a day after today, hence DILAPOR. That it gets T-0002 shows that the repeated form
  // used up no number.
  const later = record({ fromOn: '2026-02-28', toOn: '2026-03-08' })
  expect(stayOf(later)).toMatchObject({ number: 'T-0002', status: 'DILAPOR' })
})

// Each case changes one field of a valid stay. The name ' <> ' has nothing left after cleaning, 0
// and 11 lie just outside the range, and leaving on the first day would be zero nights. The
// unknown lease passes the checks of the form and is refused only when the lease is loaded.
test.each<[Partial<GuestStayInput>, string]>([
  [{ guestName: ' <> ' }, 'Isi nama tamu'],
  [{ guestCount: 0 }, 'Jumlah tamu 1 sampai 10 orang'],
  [{ guestCount: 11 }, 'Jumlah tamu 1 sampai 10 orang'],
  [{ toOn: '2026-02-27' }, 'Tanggal pulang harus sesudah malam pertama'],
  [{ relation: 'BOS' }, 'Hubungan tamu tidak dikenal'],
  [{ payMode: 'SALDO' as 'GRATIS' }, 'Cara bayar tamu tidak valid'],
  [{ leaseId: 'none' }, 'Kontrak tidak ditemukan'],
])('refuses %j: %s', (changes, message) => {
  expect(() => record(changes)).toThrow(message)
  expect(guests()).toEqual([])
})

test('only a room in which somebody lives has guests', () => {
  updateRow(app.db, 'kos_leases', { status: 'SELESAI' }, 'id = ?', [lease.leaseId])
  expect(() => record()).toThrow('Tamu menginap hanya untuk kamar yang terisi')
})

test('the next bill takes a guest at once and gives a cancelled one up, until it went out', () => {
  const first = record()
  const line = { period: '2026-03', amount_idr: 150_000 }
  // The label names the last night, 28 February, and not 1 March, the day on which the guest
  // leaves.
  expect(guestLines()).toEqual([
    { ...line, label: 'Tamu menginap: Budi, 2 malam (27 sampai 28 Feb)' },
  ])
  // Cancelling sets the amount to 0 and refreshes the open bills, which takes the line off the
  // draft again.
  app.core.guests.cancel(first)
  expect(guestLines()).toEqual([])
  expect(stayOf(first)).toMatchObject({ status: 'BATAL', amount_idr: 0 })

  const second = record()
  const march = issueBills(app, lease.scheduleId).at(-1)!
  // 150,000 for the guest on top of the 1,000,000 that the bill has otherwise.
  expect(billOf(app, march).total).toBe(1_150_000)
  // The line now stands on a bill that was issued, so the stay can no longer change behind it.
  expect(() => app.core.guests.cancel(second)).toThrow('Biaya tamu ini sudah ditagih')
  // Nobody owes what stands on a bill that was cancelled.
  updateRow(app.db, 'bill_invoices', { status: 'VOID' }, 'id = ?', [march])
  app.core.guests.cancel(second)
  // Both cancelled stays remain listed, but without an amount.
  expect(guests().map(({ details }) => details)).toEqual([
    '27 sampai 28 Feb · 2 malam · Batal',
    '27 sampai 28 Feb · 2 malam · Batal',
  ])
})

test('the lease that follows bills the last guests, and after its end none is cancelled', () => {
  // The first lease ends with February and the next one starts on 1 March. `prev_lease_id` links
  // them, which is what lets the guests of the first reach the bills of the second.
  updateRow(app.db, 'kos_leases', { end_on: '2026-02-28' }, 'id = ?', [lease.leaseId])
  updateRow(app.db, 'bill_schedules', { end_on: '2026-02-28' }, 'id = ?', [lease.scheduleId])
  const { unit_id } = findRow(app.db, 'kos_leases', lease.leaseId)!
  const next = addBilledLease(app, unit_id, {
    start_on: '2026-03-01',
    prev_lease_id: lease.leaseId,
    number: 'KS0002',
  })
  issueBills(app, lease.scheduleId)
  // Recorded on the old lease, yet billed in March by the new one, since the refresh goes through
  // the renewals too.
  const id = record()
  expect(guestLines()).toMatchObject([{ period: '2026-03', amount_idr: 150_000 }])
  // This ends both leases. The last one in the chain has to be SELESAI before a stay on the bill
  // mode counts as settled.
  app.db.execute("UPDATE kos_leases SET status = 'SELESAI'")
  app.db.execute("UPDATE bill_schedules SET status = 'ENDED'")
  // Without any line left, the refusal below has to come from the ended lease and not from a bill.
  app.db.execute('UPDATE bill_invoice_lines SET deleted_at = created_at')
  // Makes sure that there really were two leases, otherwise the chain would not be tested.
  expect(next.leaseId).not.toBe(lease.leaseId)
  expect(() => app.core.guests.cancel(id)).toThrow('Biaya tamu ini sudah ditagih')
})

test('the first bill of a renewal gives up a cancelled guest months before it is due', () => {
  // Six months from 1 February run to the end of July, so the renewal has its first bill in
  // August.
  const terms = { startOn: '2026-02-01', periodMonths: 6, periodPriceIdr: 5_000_000 }
  const { leaseId } = createLease(app.app.store(), newLease(addRoom(app, { code: 'B1' }), terms))
  const id = record({ leaseId })
  validateRenewal(app.app.store(), leaseId, { months: 6, depositTopUpIdr: 0 })
  // The guest was recorded before the renewal existed and still lands on its first bill.
  expect(guestLines()).toMatchObject([{ period: '2026-08', amount_idr: 150_000 }])
  app.core.guests.cancel(id)
  expect(guestLines()).toEqual([])
})

test('money at the desk is taken once and has a receipt, also in a building with a code', () => {
  // The code of the building becomes the first part of the receipt number, as in
  // JKT-20260227-0001.
  app.db.execute("UPDATE locations SET code = 'JKT'")
  // The name holds the same separator and the word "kamar" that the receipt text uses itself; it
  // must come out whole further down.
  const id = record({ payMode: 'LANGSUNG', guestName: 'KWTeguh · kamar B · X' })
  expect(guests()).toMatchObject([{ canPay: true, canCancel: true }])
  expect(app.core.guests.due(id)).toMatchObject({
    amountIdr: 150_000,
    methods: [{ code: 'CASH', label: 'Tunai' }, { code: 'TRANSFER' }, { code: 'QRIS' }],
  })
  // The balances are compared three times: the first payment must change them, and the repeat with
  // the same key must not.
  const before = moneyOf(app, lease.customerId)
  const paid = app.core.guests.pay(id, 'key', 'CASH')
  expect(paid).toMatchObject({ amountIdr: 150_000, receiptNumber: 'JKT-20260227-0001' })
  const after = moneyOf(app, lease.customerId)
  expect(after).not.toEqual(before)
  expect(app.core.guests.pay(id, 'key', 'CASH')).toEqual(paid)
  expect(moneyOf(app, lease.customerId)).toEqual(after)
  expect(stayOf(id).sale_id).toBe(paid.saleId)
  // Another key is a new payment and not a repeat, and nothing is left to pay.
  expect(() => app.core.guests.pay(id, 'other', 'CASH')).toThrow('Biaya tamu ini sudah lunas')
  expect(app.core.guests.due(id)).toBeNull()
  expect(guests()).toMatchObject([{ canPay: false, details: expect.stringMatching(/langsung$/) }])

  updateRow(app.db, 'customers', { phone: '0812' }, 'id = ?', [lease.customerId])
  expect(app.core.guests.receipt(id, paid)).toEqual({
    phone: '0812',
    text: [
      'Kos Melati',
      'KUITANSI JKT-20260227-0001',
      'Tanggal 27 Feb 2026',
      'Diterima dari Sari Wijaya (kamar A1)',
      'Tamu menginap: KWTeguh · kamar B · X, 2 malam (27 sampai 28 Feb)',
      'Jumlah Rp150.000',
      'Penerima Sari Dewi',
      'Dibuat dengan Dravio Kos',
    ].join('\n'),
  })
  // For this member of staff the receipt comes without the tenant's phone number, and with
  // `madeWith` off the line of the receiver is the last one.
  signInAs(app, addStaff(app, 'PETUGAS'))
  changeSetting(app.db, 'kos', { madeWith: false })
  const { phone, text } = app.core.guests.receipt(id, paid)
  expect([phone, text.split('\n').at(-1)]).toEqual([null, 'Penerima PETUGAS'])
})

test('no receipt has the number of another one, also on a phone that joined again', () => {
  // Guests and bills are paid in different ways but draw their receipt numbers from one series, so
  // both kinds take turns here.
  const payGuest = () =>
    app.core.guests.pay(record({ payMode: 'LANGSUNG' }), 'key', 'CASH').receiptNumber
  const bill = issueBills(app, lease.scheduleId)[0]!
  const payBill = () => {
    pay(app, { invoiceIds: [bill], amountIdr: 100_000 })
    const { number } = app.db.selectOne<{ number: string }>(
      'SELECT number FROM bill_payments ORDER BY number DESC',
    )!
    return number
  }
  const numbers = [payGuest(), payBill()]
  // Without counters the next number has to follow from the receipts that are stored.
  app.db.execute('DELETE FROM counters')
  numbers.push(payBill())
  app.db.execute('DELETE FROM counters')
  // The latest receipt is now one of a bill, 0003. A guest payment that looked only at earlier
  // guest payments would follow 0001 and give out 0002 twice.
  numbers.push(payGuest())
  expect(numbers.map((number) => number.slice(-4))).toEqual(['0001', '0002', '0003', '0004'])
})

test('what is on the bill or free is not paid at the desk, and only with money that comes in', () => {
  // Gives the message of the refusal, or undefined when the payment goes through. Each call
  // records a stay of its own, so an earlier payment cannot be the cause.
  const refusal = (payMode: GuestStayInput['payMode'], method = 'CASH') => {
    try {
      app.core.guests.pay(record({ payMode }), 'key', method)
    } catch (error) {
      return (error as Error).message
    }
  }
  expect(refusal('TAGIHAN')).toBe('Tamu ini tidak dibayar langsung')
  expect(refusal('GRATIS')).toBe('Tamu ini tidak dibayar langsung')
  // The stay itself may be paid at the desk; it is the method that is refused, as neither brings
  // in new money.
  expect(refusal('LANGSUNG', 'SALDO')).toBe('Cara bayar ini tidak bisa dipakai')
  expect(refusal('LANGSUNG', 'DEPOSIT')).toBe('Cara bayar ini tidak bisa dipakai')
  // With just these two permissions a cashier can take cash, but not a transfer.
  app.db.execute(`UPDATE roles SET permissions_json = '["services.operate","sales.checkout"]'
    WHERE system_role = 'CASHIER'`)
  signInAs(app, addStaff(app, 'CASHIER'))
  expect(refusal('LANGSUNG', 'TRANSFER')).toBe('Cara bayar ini tidak bisa dipakai')
  expect(refusal('LANGSUNG')).toBeUndefined()
})

test('money for a guest who does not come is the tenant’s, once', async () => {
  const id = record({ payMode: 'LANGSUNG' })
  const { saleId } = app.core.guests.pay(id, 'key', 'TRANSFER')
  const [line] = app.db.select<{ id: string }>('SELECT id FROM sale_items')
  // Of the two nights one was given back at the till.
  refundApprovedSale(app.app.store(), {
    saleId,
    lines: [{ saleItemId: line!.id, qtyMilli: 500, restock: false }],
    method: 'TRANSFER',
    reason: 'Satu malam',
    idempotencyKey: newId(),
    approvedBy: 'x',
  })
  // Of the 150,000 paid, half went back at the till, so 75,000 is open again.
  expect(app.core.guests.due(id)?.amountIdr).toBe(75_000)
  // The second cancel must neither add to the credit nor write another log entry.
  for (const _ of [1, 2]) app.core.guests.cancel(id)
  const credits = app.db.select('SELECT amount, kind, note FROM customer_credits')
  // Only what was still held is credited: 150,000 paid less the 75,000 given back.
  expect(credits).toEqual([{ amount: 75_000, kind: 'TOPUP', note: 'Kelebihan bayar tamu T-0001' }])
  expect(activityLog(app, { action: 'KOS_GUEST_CANCEL' })).toHaveLength(1)
  // A cancelled stay costs nothing, so the 75,000 that was due before is gone as well.
  expect(() => app.core.guests.pay(id, 'again', 'CASH')).toThrow('Biaya tamu ini sudah lunas')

  // Nor does the till give it back again.
  const reason = 'Salah catat'
  // The other half of the sale, which has become the tenant's credit by now. Paying it out here
  // too would give the same money twice.
  const lines = [{ saleItemId: line!.id, qtyMilli: 500, restock: false }]
  const back = { saleId, lines, reason, method: 'CASH', idempotencyKey: newId() } as const
  await expect(app.core.returns.refund(back)).rejects.toThrow('sudah jadi saldo penghuni')
  await expect(app.core.voids.cancelSale({ saleId, reason })).rejects.toThrow('saldo penghuni')
  expect(app.core.sales.detail(saleId).sale).toMatchObject({ canRefund: false, canVoid: false })
})

test('the guests of tonight are those who came and do not leave today', () => {
  const next = addBilledLease(app, addRoom(app, { code: 'A0' }), { start_on: '2026-01-01' })
  // Leaves on the 27th, which is today, and so does not sleep here tonight.
  record({ guestName: 'Kemarin', fromOn: '2026-02-25', toOn: '2026-02-27' })
  // Comes only tomorrow.
  record({ guestName: 'Besok', fromOn: '2026-02-28' })
  app.core.guests.cancel(record({ guestName: 'Batal' }))
  const id = record({ guestName: 'Dua', guestCount: 2, toOn: '2026-02-28' })
  // Came a month ago and stays until 1 March, so the first night need not be recent.
  record({ guestName: 'Lama', fromOn: '2026-01-27', leaseId: next.leaseId })
  // Sorted by room code: A0 comes first although its guest was recorded last.
  expect(app.core.guests.tonight()).toEqual([
    expect.objectContaining({ roomCode: 'A0', guestName: 'Lama' }),
    { id, roomCode: 'A1', guestName: 'Dua', guestCount: 2, toOn: '2026-02-28' },
  ])
  signInAs(app, addStaff(app, 'GUDANG'))
  expect(() => app.core.guests.tonight()).toThrow('Anda tidak memiliki akses')
})
