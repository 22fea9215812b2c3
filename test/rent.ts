import { expect } from 'vitest'
import { followCreditEverywhere } from '../src/kos/billing/payments/credit-rule'
import { refreshAllKosInvoices } from '../src/kos/billing/refresh-invoices'
import { issueBills, setMoment } from './bills'
import { addBilledLease } from './leases'
import { addRoom } from './rooms'
import { sharedStore, sync } from './shared-store'
import { ownerPin, type TestApp } from './store'

const terms = { late: { mode: 'PER_DAY', amount_idr: 10_000 }, grace_days: 0 }
export const paid = { status: 'PAID', total: 1_000_000, paid: 1_000_000 }

export const noon = (day: string) => `${day}T05:00:00Z`

/** A new day on which somebody has the app open. */
export function wakeOn(day: string, ...phones: TestApp[]) {
  setMoment(noon(day))
  for (const { app } of phones) followCreditEverywhere(app)
}

/** Rp1.000.000 is due on the 10th of each month, and Rp10.000 for each day after it. March's bill is out. */
export function rentsFromMarch(house: TestApp, code: string, name = code) {
  const unitId = addRoom(house, { code })
  const lease = addBilledLease(house, unitId, { start_on: '2026-03-10', number: code }, terms)
  house.db.execute('UPDATE customers SET name = ? WHERE id = ?', [name, lease.customerId])
  const [march = ''] = issueBills(house, lease.scheduleId)
  return { ...lease, march }
}

export const cancelPayment = ({ core }: TestApp, paymentId: string) =>
  core.payments.cancelPayment({ paymentId, reason: 'Salah catat', pin: ownerPin })

/** Makes the bills of a day and gives that of a month. */
export function billFor({ app, db }: TestApp, scheduleId: string, period: string) {
  refreshAllKosInvoices(app.store(), (error) => {
    throw error
  })
  return db.selectOne<{ id: string }>(
    'SELECT id FROM bill_invoices WHERE schedule_id = ? AND period = ?',
    [scheduleId, period],
  )!.id
}

export async function twoPhones() {
  setMoment(noon('2026-03-08'))
  const { first, join } = await sharedStore()
  const ani = rentsFromMarch(first, '101', 'Ani')
  await sync(first, first)
  const second = await join()
  const meet = async () => {
    for (let round = 0; round < 4; round++) await sync(first, second)
  }
  /** On both phones alike. */
  const both = (see: (phone: TestApp) => unknown, seen: unknown) =>
    expect([first, second].map(see)).toEqual([seen, seen])
  return { first, second, meet, both, ...ani }
}
