/*
 * Checks what the house rules of a room say about the people, pets and vehicles of a new lease.
 * The first test feeds plain values to evaluateHouseRules and compares the resulting sentences.
 * The other two go through the store with real rows, to see whose data is looked at and when a
 * full parking quota is mentioned.
 */
import { expect, test } from 'vitest'
import { newLease } from '../../../test/leases'
import { addLease, addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import { resolveCurrentLocationId } from '../../store/locations'
import { seedFeeCatalogIfEmpty } from '../fees/fee-catalog'
import { evaluateHouseRules, houseRuleIssueText } from './house-rule-check'

/**
 * Taken from the function itself, so the table below follows when its rules change.
 */
type Rules = Parameters<typeof evaluateHouseRules>[0]

// Genders are matched to names by position: the misfit at the third place is Tono, and the unknown
// gender before him raises nothing. With pets set to NO the list of allowed kinds does not count.
test.each<
  [
    Partial<Rules>,
    Partial<{ couple: boolean; genders: (string | null)[]; pets: string[] }>,
    string[],
  ]
>([
  [{ gender: 'PRIA' }, { genders: ['L', null, 'P'] }, ['Tono tidak sesuai jenis kos kamar ini']],
  [{ gender: 'WANITA' }, { genders: ['L', 'P'] }, ['Andi tidak sesuai jenis kos kamar ini']],
  [{ gender: 'CAMPUR' }, { genders: ['L', 'P'] }, []],
  [
    { pets: 'SOME', petKinds: ['kucing'] },
    { pets: ['kucing', 'anjing'] },
    ['Hewan anjing tidak boleh di kamar ini'],
  ],
  [
    { pets: 'NO', petKinds: ['kucing'] },
    { pets: ['kucing'] },
    ['Hewan kucing tidak boleh di kamar ini'],
  ],
  [{ pets: 'YES' }, { pets: ['ular'] }, []],
  [{ couples: false }, { couple: true }, ['Kamar ini tidak menerima pasutri']],
  [{ couples: true }, { couple: true }, []],
])('rules %j say to %j: %j', (rules, { couple = false, genders = [], pets = [] }, texts) => {
  // Each row changes only the rules it is about. The base accepts any gender but no pets and no
  // couples.
  const all: Rules = { gender: 'CAMPUR', pets: 'NO', petKinds: [], couples: false, ...rules }
  const issues = evaluateHouseRules(all, couple, genders, pets)
  expect(issues.map((issue) => houseRuleIssueText(issue, ['Andi', 'Sari', 'Tono']))).toEqual(texts)
})

const holderOf = ({ db }: TestApp, leaseId: string) =>
  findRow(db, 'kos_leases', leaseId)!.customer_id

test('whoever booked the room is asked about, not who was typed', async () => {
  const app = await testStore()
  const unitId = addRoom(app, { gender_rule: 'PUTRI' })
  const bookingLeaseId = addLease(app, unitId, { status: 'DIPESAN' }, { name: 'Budi' })
  // Makes the booked customer a misfit for this room.
  updateRow(app.db, 'kos_tenant_profiles', { gender: 'L' }, 'customer_id = ?', [
    holderOf(app, bookingLeaseId),
  ])
  // Both calls send the same form apart from the booking, so a difference in warnings can only
  // come from who holds the booking.
  const warningsOf = (bookingId: string | null) =>
    app.core.leases.checkHouseRules(newLease(unitId, { bookingLeaseId: bookingId })).warnings
  expect(warningsOf(bookingLeaseId)).toEqual(['Budi tidak sesuai jenis kos kamar ini'])
  expect(warningsOf(null)).toEqual([])
})

test('full parking is told, but not to who keeps a place', async () => {
  const app = await testStore()
  const locationId = resolveCurrentLocationId(app.db)
  seedFeeCatalogIfEmpty(app.db, locationId)
  updateRow(app.db, 'kos_fee_catalog', { quota: 2 }, 'code = ?', ['parkir_motor'])
  const leaseId = addLease(app, addRoom(app))
  // Two vehicles use up the quota of 2 set above.
  for (const plate of ['B 1', 'B 2']) {
    insertRow(app.db, 'kos_lease_vehicles', {
      ...newRow(),
      lease_id: leaseId,
      fee_code: 'parkir_motor',
      plate,
    })
  }
  // Adds one more vehicle in a room of its own each time, leaving only the renewed lease and the
  // fee to vary.
  const notes = (renewedLeaseId: string | null, feeCode: string | null = 'parkir_motor') => {
    const vehicles = [{ feeCode, plate: 'B 3', kind: 'MOTOR', note: null }]
    const lease = newLease(addRoom(app), { vehicles, renewedLeaseId })
    return app.core.leases.checkHouseRules(lease).quotaNotes
  }
  expect(notes(null)).toEqual(['Parkir motor: 2 slot, terisi 2. Kendaraan baru melebihi kuota.'])
  // No note for renewing the lease that already holds both places, for a vehicle without a parking
  // fee, or for another fee than the full one. The kind stays MOTOR in the last case, so the fee
  // decides which quota is looked at.
  expect([notes(leaseId), notes(null, null), notes(null, 'parkir_mobil')]).toEqual([[], [], []])
})
