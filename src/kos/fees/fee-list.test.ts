/*
 * Follows the fee list as a manager sees it: unpriced at first, then with prices, a switched-off
 * fee and parking places taken. Edits go through the same list and save calls that a form would
 * use, while vehicles are inserted directly to control their last day. A second building then
 * shows that prices and places are kept apart.
 */
import { expect, test } from 'vitest'
import { addLease, addRoom } from '../../../test/rooms'
import { addLocation, addStaff, signInAs, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import { addDays, type Day } from '../../values/days'

test('the list tells prices, places taken and what is no longer used', async () => {
  const app = await testStore()
  const { fees } = app.core
  const { locationId, buildings, rows } = fees.list()
  // With a single building there is nothing to choose, so no choices are given.
  expect(buildings).toEqual([])
  expect(new Set(rows.map(({ details }) => details))).toEqual(new Set(['nominal belum diisi']))
  const change = (index: number, changes: object) => {
    // The row's own values are sent back with one or two changed, which also shows that what the
    // list gives can be saved as it is.
    const { id, values } = rows[index]!
    fees.save(locationId, id, { ...values, ...changes })
  }
  change(0, { amount: 50_000, quota: 10 })
  change(2, { amount: 20_000, active: false })
  change(5, { amount: 100_000 })
  // Without a name for the item, the price falls back to "per barang".
  change(6, { amount: 75_000, unitLabel: '' })

  const today = businessToday(app.db)
  const park = (lease_id: string, to_on: Day | null) =>
    insertRow(app.db, 'kos_lease_vehicles', {
      ...newRow(),
      lease_id,
      fee_code: 'parkir_motor',
      plate: 'D 1234 AB',
      to_on,
    })
  const lease = addLease(app, addRoom(app))
  // Two vehicles without an end and one that ends today take a place; the one that ended yesterday
  // does not. That makes the 3 of 10 expected below.
  for (const to_on of [null, null, today, addDays(today, -1)]) park(lease, to_on)
  // A vehicle of a finished lease takes no place, even without an end date.
  park(addLease(app, addRoom(app), { status: 'SELESAI' }), null)
  const elsewhere = addLocation(app, { name: 'Melati 2' })
  // This one parks in the other building and must not raise the count here.
  park(addLease(app, addRoom(app, { location_id: elsewhere })), null)

  expect(fees.list()).toMatchObject({ locationId, buildings: [{}, { value: elsewhere }] })
  const [there] = fees.list(elsewhere).rows
  fees.save(elsewhere, there!.id, { ...there!.values, amount: 70_000 })
  expect(fees.list(elsewhere).rows[0]).toMatchObject({
    details: 'Rp70.000 per motor',
  })
  expect(fees.list().rows.map(({ details }) => details)).toEqual([
    'Rp50.000 per motor · 3 dari 10 slot terisi',
    'nominal belum diisi',
    'Rp20.000 per kamar · tidak dipakai',
    'nominal belum diisi',
    'nominal belum diisi',
    'Rp100.000 per orang',
    'Rp75.000 per barang',
    'nominal belum diisi',
  ])
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(() => fees.list()).toThrow('Anda tidak memiliki akses')
})
