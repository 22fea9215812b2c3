/*
 * Checks who is reminded, on which day and with which words, for unpaid bills and for leases that
 * end soon. Most tests take a tenant with bills of January to March 2026, of Rp1.000.000 each and
 * due on the 1st, and start on 27 February. They move the clock or change a payment, lease or
 * booking, then read the list again; the subject of an entry leads to its message and marks it as
 * sent.
 */
import { expect, test } from 'vitest'
import { pay, payInFull, setMoment, tenantWithBills } from '../../../test/bills'
import { receiveRequest } from '../../../test/cloud/tenants'
import { addLease, addRoom } from '../../../test/rooms'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { changeSetting } from '../../store/settings'
import { reachedStep } from './reminders'

test.each([
  ['2026-03-06', undefined],
  ['2026-03-07', -3],
  ['2026-03-10', 0],
  ['2026-03-16', 1],
  ['2026-05-01', 7],
])('on %s a bill due on 10 March has reached step %s', (today, step) => {
  // The steps are days from the due day and come unsorted; the latest one reached counts. 16 March
  // is six days late, so step 1 holds until day 7, and before the first step there is none.
  expect(reachedStep('2026-03-10', [7, 0, -3, 1], today)).toBe(step)
})

test('a bill is reminded of once at each step, whichever phone does it', async () => {
  const house = await tenantWithBills()
  const { core, db, customerId, bills } = house
  updateRow(db, 'customers', { phone: '081234567890' }, 'id = ?', [customerId])
  pay(house, { invoiceIds: [bills[0]!], amountIdr: 1_000_000 })
  // 27 February: the bill of March is due in two days.
  const [february, march] = core.bills.reminders()
  expect(february?.details).toBe('Tagihan Rp1.000.000, 26 hari lewat jatuh tempo')
  expect(march?.details).toBe('Tagihan Rp1.000.000, 2 hari sebelum jatuh tempo')

  const { phone, text } = core.bills.reminderMessage(march!.subject)
  expect(phone).toBe('081234567890')
  expect(text).toMatch(/^Halo Sari Wijaya, pengingat tagihan .* jatuh tempo 1 Mar 2026/)
  core.bills.markReminderSent(march!.subject, text)
  // Marked twice on purpose: the table must still hold a single row. Its due_at is the day of the
  // step, three days before 1 March, and not 27 February, when it was sent.
  core.bills.markReminderSent(march!.subject, text)
  expect(db.select('SELECT * FROM customer_reminders')).toMatchObject([
    {
      customer_id: customerId,
      kind: 'KOS_BILL',
      due_at: '2026-02-26',
      message: text,
      status: 'SENT',
      ref_type: 'bill_invoice',
      ref_id: bills[2],
    },
  ])
  expect(core.bills.reminders()).toEqual([february])
  // On the due day the next step is reached, so the bill of March comes back although its earlier
  // reminder was sent.
  setMoment('2026-03-01T03:00:00Z')
  expect(core.bills.reminders()[1]?.details).toContain('hari jatuh tempo')

  // Without a fine there is no hole in the sentence.
  const late = core.bills.reminderMessage(february!.subject)
  expect(late.text).toContain('belum kami terima. Terima kasih.')
  // This person still gets the text, but not the tenant's number.
  signInAs(house, addStaff(house, 'PETUGAS'))
  expect(core.bills.reminderMessage(february!.subject).phone).toBeNull()
})

test('a reminder for a mere fine names its sum once', async () => {
  const late = { late: { mode: 'PER_DAY', amount_idr: 10_000 }, grace_days: 0 }
  const house = await tenantWithBills(late)
  const [january] = house.bills
  // Pays the rent alone. From 1 January to 27 February are 57 days at Rp10.000, which leaves a
  // fine of Rp570.000.
  pay(house, { invoiceIds: [january!], amountIdr: 1_000_000 })
  const [reminder] = house.core.bills.reminders()
  expect(house.core.bills.reminderMessage(reminder!.subject).text).toContain(
    'sebesar Rp570.000 belum kami terima. Itu denda keterlambatan. Terima kasih.',
  )
  // The house's own text may name another sum, or none.
  const reminderLate = 'Tagihan {total} belum lunas. {denda}'
  // Here {total} is rent and fine together, Rp1.570.000, without taking off what was paid. The
  // fine is another sum, so {denda} has to name it.
  changeSetting(house.db, 'kos', { waTexts: { reminderLate } })
  expect(house.core.bills.reminderMessage(reminder!.subject).text).toBe(
    'Tagihan Rp1.570.000 belum lunas. Denda sampai hari ini Rp570.000.',
  )
})

test('nobody is reminded of a bill on the day on which it was sent', async () => {
  const { core, bills } = await tenantWithBills()
  const reminded = () => core.bills.reminders().length
  expect(reminded()).toBe(3)
  // Past midnight where the house is.
  setMoment('2026-03-01T17:30:00Z')
  core.payments.markInvoiceSent(bills[2]!)
  // Half an hour before midnight at the house, still the day of sending, though the UTC date has
  // changed since then. One hour later the bill is back.
  setMoment('2026-03-02T16:30:00Z')
  expect(reminded()).toBe(2)
  setMoment('2026-03-02T17:30:00Z')
  expect(reminded()).toBe(3)
})

test('nobody is reminded of a month after they leave, until the settlement has left something of it', async () => {
  const { core, db } = await tenantWithBills()
  const remindedAs = (status: 'AKAN_KELUAR' | 'SELESAI') => {
    updateRow(db, 'kos_leases', { status, move_out_on: '2026-02-27' }, 'true', [])
    return core.bills.reminders().length
  }
  // January and February are still asked for; March, due after the last day, is not until the
  // lease is settled.
  expect(remindedAs('AKAN_KELUAR')).toBe(2)
  expect(remindedAs('SELESAI')).toBe(3)
})

test('whoever is late reads of the fine, also without a page of their own', async () => {
  const { core } = await tenantWithBills({ late: { mode: 'ONCE', amount_idr: 20_000 } })
  const { text } = core.bills.reminderMessage(core.bills.reminders()[0]!.subject)
  expect(text).toContain(
    'sebesar Rp1.020.000 belum kami terima. Denda sampai hari ini Rp20.000. Terima kasih.',
  )
})

test('tenants are asked about leases that end soon and that nobody renewed', async () => {
  setMoment('2026-03-01T03:00:00Z')
  const house = await testStore()
  const lease = (code: string, end_on: string, more = {}) =>
    addLease(house, addRoom(house, { code }), { start_on: '2025-04-01', end_on, ...more })
  // A1 has 30 days left and is asked about, A2 has 31 and is not yet. A3 ends sooner, but A3b
  // follows it. A4 runs for this month only, so its turn comes later.
  const ending = lease('A1', '2026-03-31')
  lease('A2', '2026-04-01')
  const renewed = lease('A3', '2026-03-15')
  lease('A3b', '2027-03-15', { prev_lease_id: renewed })
  lease('A4', '2026-03-31', { start_on: '2026-03-01' })
  const reminders = () => house.core.bills.reminders().map(({ title }) => title.slice(0, 2))
  expect(reminders()).toEqual(['A1'])

  const subject = { kind: 'KOS_LEASE_END', refId: ending } as const
  const { text } = house.core.bills.reminderMessage(subject)
  expect(text).toContain('kontrak kamar A1 berakhir 31 Mar 2026')
  house.core.bills.markReminderSent(subject, text)
  expect(reminders()).toEqual([])
  // Whoever came for a month is asked in the middle of it.
  setMoment('2026-03-16T03:00:00Z')
  // A4 has 15 days behind it and 15 to go. A1 stays away, as it was asked already.
  expect(reminders()).toEqual(['A4', 'A2'])
})

test('only who could stay for another month is asked whether they want to', async () => {
  setMoment('2026-03-01T03:00:00Z')
  const house = await testStore()
  const { core, db } = house
  const asked = () => core.bills.reminders().length
  const unitId = addRoom(house)
  const period = { start_on: '2025-04-01', end_on: '2026-03-31' }
  const leaseId = addLease(house, unitId, period)
  expect(asked()).toBe(1)
  core.leases.giveNotice(leaseId, '2026-03-31')
  expect(asked()).toBe(0)
  core.leases.takeNoticeBack(leaseId)
  expect(asked()).toBe(1)
  // Another month would last until 30 April, so a booking from that day is in the way, while one
  // from 1 May is not. A cancelled booking holds up nothing, even from 10 April.
  const booking = addLease(house, unitId, { status: 'DIPESAN', start_on: '2026-04-30' })
  expect(asked()).toBe(0)
  const changeBooking = (change: Partial<Row<'kos_leases'>>) =>
    updateRow(db, 'kos_leases', change, 'id = ?', [booking])
  changeBooking({ start_on: '2026-05-01' })
  expect(asked()).toBe(1)
  changeBooking({ start_on: '2026-04-10', status: 'BATAL' })
  expect(asked()).toBe(1)
})

test('a late bill is asked for with the whole fine, and not while a proof of its transfer waits', async () => {
  const house = await tenantWithBills({ late: { mode: 'PER_DAY', amount_idr: 10_000 } })
  const { core, leaseId, bills } = house
  const [january, february] = bills as [string, string]
  payInFull(house, [january])
  // The fine has run for 23 days by now, 5 to 27 February: Rp230.000. Two more days until 1 March
  // add Rp20.000, so 1.000.000 + 250.000 - 500.000 leaves Rp750.000.
  pay(house, { invoiceIds: [february], amountIdr: 500_000 })
  setMoment('2026-03-01T03:00:00Z')
  // Fined since the 5th.
  const { subject } = core.bills.reminders()[0]!
  expect(core.bills.reminderMessage(subject).text).toContain(
    'sebesar Rp750.000 belum kami terima. Denda sampai hari ini Rp250.000.',
  )
  expect(core.payments.invoiceWaText(february).text).toContain(
    `Denda telat: Rp230.000
Sudah dibayar: -Rp500.000
Tambahan denda sampai hari ini: Rp20.000
Total Rp750.000`,
  )
  // The proof holds back only the bill it names; March is still asked for.
  receiveRequest(house, { leaseId }, 'BUKTI', { invoiceId: february, amount: 750_000 })
  expect(core.bills.reminders().map(({ subject }) => subject.refId)).toEqual([bills[2]])
})
