/*
 * Gives each of three people a room and a billed lease that began ten business days' dates ago,
 * then refreshes the invoices of the whole house once.
 */
import { updateRow } from '../../src/db/rows'
import { refreshAllKosInvoices } from '../../src/kos/billing/refresh-invoices'
import { businessToday } from '../../src/store/business-zone'
import { addDays } from '../../src/values/days'
import { addBilledLease } from '../leases'
import { addRoom } from '../rooms'
import type { TestApp } from '../store'

const people = [
  ['101', 'Rina Amelia'],
  ['102', 'Budi Santoso'],
  ['201', 'Maya Anggraini'],
] as const

/** A house with three tenants whose bills of this month are ready to be issued. */
export function houseWithBills(store: TestApp) {
  const start_on = addDays(businessToday(store.db), -10)
  for (const [code, name] of people) {
    // The first digit of the code is the floor, so 201 is on floor 2.
    const unitId = addRoom(store, { code, floor: Number(code[0]), status: 'TERISI' })
    const { customerId } = addBilledLease(store, unitId, { start_on })
    updateRow(store.db, 'customers', { name, phone: '0812-0000-0001' }, 'id = ?', [customerId])
  }
  // Throwing stops the setup at once, where a failed refresh could otherwise leave a house without
  // bills.
  refreshAllKosInvoices(store.app.store(), (error) => {
    throw error
  })
}
