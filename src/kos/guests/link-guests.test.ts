/*
 * Tests the guests whom a tenant reports through a link, from the waiting request to the decision.
 * Each report is a pair: a request, whose payload tells the tenant what was decided, and a stay in
 * the store's own table. `report` makes both, `decideElsewhere` changes only the request, and the
 * tests check that the two end up the same. A decision that already stands in the request wins
 * over one made here.
 */
import { beforeEach, expect, test } from 'vitest'
import { setMoment } from '../../../test/bills'
import { receiveRequest } from '../../../test/cloud/tenants'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { readJsonObject } from '../../values/json'
import { followGuestDecisions } from './decide-link-guest'

let app: TestApp
let lease: { leaseId: string; scheduleId: string; customerId: string }

beforeEach(async () => {
  setMoment('2026-02-27T03:00:00Z')
  app = await testStore()
  lease = addBilledLease(app, addRoom(app, { code: 'A1' }), { start_on: '2026-01-01' })
})

const days = { fromOn: '2026-02-28', toOn: '2026-03-02' }

/** A guest who waits, with the tenant's request. */
function report(name: string, changes: object = {}) {
  const requestId = receiveRequest(app, lease, 'TAMU', { ...days, guestName: name })
  // The id of the stay follows from that of the request, so either can be found from the other
  // without a stored link.
  const stayId = sharedIds.linkGuest(requestId)
  // Inserted directly, as such a stay does not come through the form of the staff. It waits with
  // its amount already set, which is what acceptance later bills.
  insertRow(app.db, 'kos_guest_stays', {
    ...newRow(),
    id: stayId,
    number: 'T-AB12',
    guest_name: name,
    relation: 'TEMAN',
    unit_id: findRow(app.db, 'kos_leases', lease.leaseId)!.unit_id,
    lease_id: lease.leaseId,
    host_customer_id: lease.customerId,
    from_on: days.fromOn,
    to_on: days.toOn,
    nights: 2,
    amount_idr: 150_000,
    status: 'MENUNGGU',
    reported_via: 'TAUTAN',
    note: 'Adik',
    ...changes,
  })
  return { requestId, stayId }
}

const stayOf = (id: string) => findRow(app.db, 'kos_guest_stays', id)!
const requestOf = (id: string) =>
  readJsonObject(findRow(app.db, 'kos_link_requests', id)!.payload_json, 'test')

/** As it comes from another phone. */
const decideElsewhere = (requestId: string, decision: object) => {
  // The decision is merged into what the tenant sent, so the name and the days stay in the
  // payload. The row of the stay is left untouched.
  const payload = { ...requestOf(requestId), ...decision, decided_by: 'other' }
  updateRow(app.db, 'kos_link_requests', { payload_json: JSON.stringify(payload) }, 'id = ?', [
    requestId,
  ])
}

const billed = () =>
  app.db.select("SELECT * FROM bill_invoice_lines WHERE code = 'FEE:tamu_menginap'").length

test('an accepted guest goes on the next bill, a refused one owes nothing, and the tenant hears of both', () => {
  // Budi gets an earlier creation date, so that Tono, the newer one, is listed first.
  const [accepted, refused] = [report('Budi', { created_at: '2026-02-26' }), report('Tono')]
  updateRow(app.db, 'customers', { name: 'Sari' }, 'id = ?', [lease.customerId])
  expect(app.core.guests.fromLinks()).toMatchObject({
    waiting: 2,
    guests: [{ title: 'Kamar A1: Tono', canDecide: true }, {}],
  })
  // A guest who waits has an amount but is on no bill until somebody accepts.
  expect(billed()).toBe(0)
  expect(app.core.guests.decide(accepted.stayId, true)).toBe('DILAPOR')
  expect(stayOf(accepted.stayId)).toMatchObject({ amount_idr: 150_000, note: 'Adik' })
  expect(requestOf(accepted.requestId)).toMatchObject({ decision: 'ACCEPTED', guestName: 'Budi' })
  expect(billed()).toBe(1)

  // Cleaning leaves nothing of this reason, and a refusal needs one. The stay still waits
  // afterwards, since the next call succeeds.
  expect(() => app.core.guests.decide(refused.stayId, false, ' <> ')).toThrow('Tulis alasan')
  // 201 characters: the "y" at the end is cut off, and both the request and the stay keep the same
  // 200.
  const reason = `${'x'.repeat(200)}y`
  app.core.guests.decide(refused.stayId, false, reason)
  const told = { decision: 'REJECTED', reason: 'x'.repeat(200) }
  expect(requestOf(refused.requestId)).toMatchObject(told)
  expect(stayOf(refused.stayId)).toMatchObject({ amount_idr: 0, note: told.reason })
  // A decision is final on this phone, also when the other answer is tried.
  expect(() => app.core.guests.decide(refused.stayId, true)).toThrow('Tamu ini sudah diputuskan')
  expect(activityLog(app, { entityId: refused.stayId })).toMatchObject([
    { action: 'KOS_GUEST_REJECT', after: { status: 'DITOLAK', reason: told.reason } },
  ])
  const { waiting, guests } = app.core.guests.fromLinks()
  expect(waiting).toBe(0)
  const details = '28 Feb sampai 1 Mar (2 malam) · 1 orang · Teman\nDilapor Sari lewat tautan\n'
  // Sorted, so the order of the list plays no part: "Biaya" comes before "Ditolak".
  expect(guests.map((guest) => guest.details).sort()).toEqual([
    `${details}Biaya Rp150.000, masuk tagihan\nTercatat`,
    `${details}Ditolak\nAlasan: ${told.reason}`,
  ])
})

test('what another phone has told the tenant holds for the stay', () => {
  const [tapped, followed, gone] = [report('Budi'), report('Tono'), report('Wati')]
  decideElsewhere(tapped.requestId, { decision: 'REJECTED', reason: 'Penuh' })
  // Accepted here, but the request already says REJECTED, so the call gives DITOLAK and keeps the
  // reason and the person from the other phone.
  expect(app.core.guests.decide(tapped.stayId, true)).toBe('DITOLAK')
  const refused = { status: 'DITOLAK', amount_idr: 0, note: 'Penuh', decided_by: 'other' }
  expect(stayOf(tapped.stayId)).toMatchObject(refused)
  expect(requestOf(tapped.requestId)).toMatchObject({ reason: 'Penuh', decided_by: 'other' })

  decideElsewhere(followed.requestId, { decision: 'REJECTED', reason: 'Penuh' })
  followGuestDecisions(app.db)
  expect(stayOf(followed.stayId)).toMatchObject(refused)
  // Kept to count the writes that follow.
  const { version } = stayOf(followed.stayId)
  // An undefined value is dropped when the payload becomes JSON, so the old reason "Penuh"
  // disappears from the request.
  decideElsewhere(followed.requestId, { decision: 'ACCEPTED', reason: undefined })
  followGuestDecisions(app.db)
  followGuestDecisions(app.db)
  // Even a refused stay follows a later acceptance. The version rises by one for two runs, so the
  // second run found nothing to write.
  expect(stayOf(followed.stayId)).toMatchObject({ status: 'DILAPOR', version: version! + 1 })

  // With no request left there is nobody else's decision to respect, and the one made here holds.
  app.db.execute('DELETE FROM kos_link_requests WHERE id = ?', [gone.requestId])
  expect(app.core.guests.decide(gone.stayId, true)).toBe('DILAPOR')
})

test('who may not run the house only looks', () => {
  const { stayId } = report('Budi')
  // This role still sees the list, but each guest comes with `canDecide: false` and the decision
  // itself is refused too.
  signInAs(app, addStaff(app, 'GUDANG'))
  expect(app.core.guests.fromLinks().guests).toMatchObject([{ canDecide: false }])
  expect(() => app.core.guests.decide(stayId, true)).toThrow('Anda tidak memiliki akses')
})
