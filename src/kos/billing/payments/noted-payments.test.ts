/*
 * Takes a payment through its note to being stored, undone, refused or put off, and checks the
 * tenant's bill and money after each step. The tests start from notedPayment, which leaves an
 * unpaid bill and one note under the key layar-1. From there storing and undoing go by that key
 * alone, as the amount, the day and the person who took the money are read from the note.
 */
import { expect, test, vi } from 'vitest'
import { billOf, moneyOf, setMoment, tenantWithBills } from '../../../../test/bills'
import { restart } from '../../../../test/store'
import { Core } from '../../../app/core'
import { storeWaitingPayments } from './noted-payments'

const taken = { method: 'CASH', amountIdr: 1_000_000, idempotencyKey: 'layar-1' }

async function notedPayment() {
  const house = await tenantWithBills({ late: { mode: 'PER_DAY', amount_idr: 1000 } })
  const [bill] = house.bills as [string]
  // The amount is the rent of 1,000,000 and 54 days of the late fee at 1000 each, so it pays the
  // bill exactly.
  const payment = { ...taken, invoiceIds: [bill], amountIdr: 1_054_000 }
  await house.core.payments.notePayment(payment)
  return { house, bill, payment }
}

test('a noted payment is stored when its time to be undone has passed, once', async () => {
  const { house, bill, payment } = await notedPayment()
  const { app, core, db } = house
  // notePayment has run the whole payment once and rolled it back, so neither the bill nor the
  // sales may show a trace of it.
  expect(billOf(house, bill).status).toBe('ISSUED')
  expect(db.select('SELECT id FROM sales')).toEqual([])
  // With nobody signed in, storing has to load the session of the user whose id is in the note.
  app.setUser(undefined)
  const results = await core.payments.storeNotedPayment('layar-1')
  expect(results).toMatchObject([
    { invoiceId: bill, status: 'PAID', appliedIdr: payment.amountIdr },
  ])
  // The note is gone by now, so this call reads back what was stored under the key.
  expect(await core.payments.storeNotedPayment('layar-1')).toEqual(results)
  expect(db.selectOne('SELECT count(*) AS count FROM bill_payments')).toEqual({ count: 1 })
})

test('only undoing keeps it from being stored', async () => {
  const { house, bill, payment } = await notedPayment()
  const { core } = house
  expect(await core.payments.undoPayment('layar-1')).toBe(true)
  // Undoing removed the note and nothing was stored under the key, hence an empty list and no
  // error.
  expect(await core.payments.storeNotedPayment('layar-1')).toEqual([])
  expect(billOf(house, bill).status).toBe('ISSUED')
  await core.payments.notePayment(payment)
  await core.payments.storeNotedPayment('layar-1')
  expect(await core.payments.undoPayment('layar-1')).toBe(false)
  expect(billOf(house, bill).status).toBe('PAID')
})

test('after a crash the next start stores it, as of the day on which it was taken', async () => {
  const { house, bill } = await notedPayment()
  // Three weeks later, a fee counted up to this day would be 21,000 higher. The total of 1,054,000
  // below holds because the day in the note is used.
  setMoment('2026-03-20T03:00:00Z')
  const next = await restart(house)
  new Core(next.app, () => {})
  await vi.waitFor(() => expect(billOf(next, bill).status).toBe('PAID'))
  expect(billOf(next, bill).total).toBe(1_054_000)
  await next.app.work.stop()
})

test('one that can not be stored any more waits for a person, who hears why', async () => {
  const { house, bill, payment } = await notedPayment()
  const { core, customerId } = house
  // The trial in notePayment refuses this one before a note is written, so layar-2 is missing from
  // the failed payments below.
  await expect(async () =>
    core.payments.notePayment({ ...payment, idempotencyKey: 'layar-2', method: 'SALDO' }),
  ).rejects.toThrow('Saldo bebas penghuni tidak cukup')
  // Another key pays the same bill directly, which leaves the note of layar-1 with nothing to pay.
  await core.payments.payKosBills({ ...payment, idempotencyKey: 'layar-3' })
  const before = moneyOf(house, customerId)
  const store = async () => core.payments.storeNotedPayment('layar-1')
  await expect(store).rejects.toThrow('Tagihan ini sudah lunas')
  expect(await core.payments.failedPayments()).toEqual([
    {
      key: 'layar-1',
      title: 'Rp1.054.000 dari 101 · Sari Wijaya',
      day: '2026-02-27',
      problem: 'Tagihan ini sudah lunas',
    },
  ])
  expect(moneyOf(house, customerId)).toEqual(before)
  // True, since nothing was stored under layar-1: this drops the note, while the bill stays paid
  // through layar-3.
  expect(await core.payments.undoPayment('layar-1')).toBe(true)
  expect([await core.payments.failedPayments(), billOf(house, bill).status]).toEqual([[], 'PAID'])
})

test('one that a full phone does not take is told as noted, and stored once there is room', async () => {
  const { house, bill } = await notedPayment()
  const { app, core, db } = house
  const limit = (pages: number) => db.execute(`PRAGMA max_page_count = ${pages}`)
  // A payment needs more room than its note.
  db.execute(`CREATE TABLE ballast (bytes);
    CREATE TRIGGER more_room AFTER INSERT ON sales BEGIN
      INSERT INTO ballast VALUES (zeroblob(100000)); END`)
  const { page_count } = db.selectOne<{ page_count: number }>('PRAGMA page_count')!
  // At its present size the database can't grow, so the 100,000 bytes which the trigger adds for a
  // sale don't fit.
  limit(page_count)
  const store = async () => core.payments.storeNotedPayment('layar-1')
  await expect(store).rejects.toThrow('Pembayaran sudah dicatat dan akan disimpan')
  // Still full: the error is swallowed and the key goes back among the waiting ones, or the later
  // call would not find it.
  storeWaitingPayments(app)
  expect(await core.payments.failedPayments()).toMatchObject([
    { key: 'layar-1', problem: 'Penyimpanan HP penuh. Disimpan sendiri begitu ada ruang.' },
  ])
  expect(billOf(house, bill).status).toBe('ISSUED')
  limit(2 * page_count)
  storeWaitingPayments(app)
  expect([await core.payments.failedPayments(), billOf(house, bill).status]).toEqual([[], 'PAID'])
  expect(await store()).toHaveLength(1)
})
