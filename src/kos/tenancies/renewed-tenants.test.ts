/*
 * Renews one lease twice and checks that the three leases still count as one tenancy for guest
 * nights, emergency answers, the gate post, the residents' report and requests from a tenant's
 * link. beforeEach builds the chain on 10 January; each test then moves the clock with setDay, so
 * the order of those calls is part of the case. Old ids are used on purpose after a renewal, to
 * see whether they still lead to the same person or vehicle.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { receiveRequest } from '../../../test/cloud/tenants'
import { newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { findRow, insertRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { changeSetting } from '../../store/settings'
import type { Day } from '../../values/days'
import { postAnnouncement } from '../announcements/post-announcement'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { checkGuestStay } from '../guests/guest-quote'
import { validateRenewal } from '../leases/renew-lease'
import { applyLinkRequests } from '../link/apply-link-requests'
import { loadKosUnit } from '../rooms/room-records'

let app: TestApp
let unitId: string
/** From 10 January, 10 February and 10 March, for a month each. */
let leases: [string, string, string]

beforeEach(async () => {
  // The clock must stand on 10 January before the store and the leases are made. In the first test
  // app is still undefined here, so setDay moves the clock and refreshes nothing.
  setDay('2026-01-10')
  app = await testStore()
  unitId = addRoom(app, { code: 'A1' })
  changeSetting(app.db, 'kos', {
    gate: { enabled: true },
    guest: { freeNightsPerMonth: 2, needsApproval: true },
    rules: { overnightPriceIdr: 50_000 },
  })
  // Two vehicles of the same kind, so that a test can tell whether the right one was carried over
  // and not just any.
  const vehicles = ['D 1', 'D 2'].map((plate) => ({
    feeCode: null,
    plate,
    kind: 'MOTOR',
    note: null,
  }))
  const start = { startOn: '2026-01-10', periodMonths: 1, vehicles }
  const { leaseId } = app.core.leases.create(newLease(unitId, start))
  // Returns the id of the new lease, from which the next renewal has to start: the third lease
  // renews the second, not the first.
  const renew = (id: string) =>
    validateRenewal(app.app.store(), id, { months: 1, depositTopUpIdr: 0 }).leaseId
  const second = renew(leaseId)
  leases = [leaseId, second, renew(second)]
})
// Clears the fixed clock, so that it doesn't outlast the test.
afterEach(() => setAppClock(undefined))

/** Also closes the leases that others have replaced. */
function setDay(day: Day) {
  // At 03:00 UTC it is between 10:00 and 12:00 in Indonesia, so the calendar day is the same in
  // both.
  setAppClock(() => new Date(`${day}T03:00:00.000Z`))
  if (app) refreshAllKosInvoices(app.app.store(), console.error)
}

/**
 * Each lease has occupant rows of its own, so the same person has a different id in leases[0] and
 * leases[2].
 */
const occupantOf = (leaseId: string) =>
  app.db.selectOne<{ id: string }>('SELECT id FROM kos_lease_occupants WHERE lease_id = ?', [
    leaseId,
  ])!.id

test('free nights and the limit of a month count over a renewal', () => {
  const stay = { guestCount: 1, guestGender: null, payMode: null }
  const before = { ...stay, guestName: 'Budi', relation: 'TEMAN', note: '' }
  const nights = { leaseId: leases[0], fromOn: '2026-02-01', toOn: '2026-02-07' }
  setDay('2026-02-01')
  app.core.guests.record({ ...before, ...nights })
  setDay('2026-02-12')
  const now = { ...stay, leaseId: leases[1], fromOn: '2026-02-12', toOn: '2026-02-14' }
  // The six nights from 1 to 7 February, on the first lease, have used up the two free ones of the
  // month. The two nights from 12 to 14 February are therefore all charged: 2 × 50_000 = 100_000.
  // The warning shows that the limit adds up both stays as well.
  expect(checkGuestStay(app.db, loadKosUnit(app.db, unitId), now)).toMatchObject({
    freeNights: 0,
    amountIdr: 100_000,
    warnings: ['OVER_MONTH'],
  })
})

// The number is the index of the lease whose occupant row carries the answer. The second lease
// begins on 10 February, so row two answers on it a day early and row three uses the first one a
// day late.
test.each([
  ['before', 0, '2026-02-09'],
  ['on the link of the next lease already', 1, '2026-02-09'],
  ['on the old link', 0, '2026-02-10'],
])('who has answered %s is safe after the renewal', (_, lease, day) => {
  setDay('2026-02-09')
  const fire = { level: 'DARURAT', title: 'Kebakaran', body: 'Segera keluar.' } as const
  const announcement_id = postAnnouncement(app.app.store(), fire)
  const answer = {
    kind: 'AMAN',
    at: `${day}T03:00:00.000Z`,
    occupant_id: occupantOf(leases[lease]!),
  }
  insertRow(app.db, 'kos_announcement_acks', { ...newRow(), announcement_id, ...answer })
  // Looks on the day of the answer and again once the second lease runs; in the last row both are
  // the same day.
  for (const today of [day, '2026-02-10']) {
    setDay(today)
    expect(app.core.announcements.page(announcement_id).rooms).toMatchObject([{ state: 'SAFE' }])
  }
})

test('who is away stays away with their motorbike, however often the lease is renewed', () => {
  const { gatePost } = app.core
  const vehicleOf = (plate: string, leaseId: string) =>
    app.db.selectOne<{ id: string }>(
      'SELECT id FROM kos_lease_vehicles WHERE plate = ? AND lease_id = ?',
      [plate, leaseId],
    )!.id
  const out = gatePost.recordMovement({ occupantId: occupantOf(leases[0]) })
  // The movement is recorded first and its vehicle added afterwards; the id that setVehicle
  // returns is the one to go on with.
  const eventId = gatePost.setVehicle(out.eventId, vehicleOf('D 2', leases[0]))
  gatePost.markAway(eventId, '2026-03-20')
  // Two renewals later, and still before the 20 March until which they are away.
  setDay('2026-03-12')
  expect(gatePost.view()).toMatchObject({ post: { tenants: [{ isOut: true }] } })
  const occupantId = occupantOf(leases[2])
  const vehicleId = vehicleOf('D 2', leases[2])
  // The event keeps its old id, but the vehicle comes back as the row of the third lease, not the
  // one that was recorded.
  expect(gatePost.tenant(occupantId)).toMatchObject({ last: { eventId, vehicleId } })
  // The last movement went out, so the next one is suggested as coming in, on the same D 2.
  expect(gatePost.recordMovement({ occupantId })).toMatchObject({
    direction: 'MASUK',
    suggestedVehicle: { vehicleId },
  })
})

test('the RT reads since when people live here, not since when their lease runs', () => {
  // The third lease begins on this very day, so a report that read its start would show 10 March
  // and not 10 January.
  setDay('2026-03-10')
  expect(app.core.kosHome.view().house?.rtReportText).toMatch('1 penghuni baru')
  expect(app.core.reports.rtResidents().rows).toMatchObject([
    { details: expect.stringContaining('Masuk 10 Jan 2026') },
  ])
})

test('a guest reported for the days around a renewal, or on the link before it, is welcome', async () => {
  const report = async (fromOn: Day, toOn: Day) => {
    // Always sends from the first lease, as somebody would who still uses their old link.
    const sender = { leaseId: leases[0], occupantId: occupantOf(leases[0]) }
    const requestId = receiveRequest(app, sender, 'TAMU', { fromOn, toOn })
    await applyLinkRequests(app.db, console.error)
    // The id of the stay is derived from that of the request, so it can be looked up without
    // searching for it.
    return { requestId, stayId: sharedIds.linkGuest(requestId) }
  }
  const stay = (id: string) => findRow(app.db, 'kos_guest_stays', id)
  setDay('2026-02-05')
  const around = await report('2026-02-08', '2026-02-12')
  // The stay begins before the renewal of 10 February, so it belongs to the first lease although
  // it ends in the second.
  expect(stay(around.stayId)).toMatchObject({ status: 'MENUNGGU', lease_id: leases[0] })
  setDay('2026-02-10')
  const guestsOf = (leaseId: string) => app.core.leases.page(leaseId).guests?.rows.length
  // The stay is listed under both leases whose days it touches, and not under the third.
  expect(leases.map(guestsOf)).toEqual([1, 1, 0])
  setDay('2026-02-20')
  const late = await report('2026-02-21', '2026-02-22')
  // Sent from the first lease, but the guest comes on 21 February, so the stay is put on the
  // second.
  expect(stay(late.stayId)).toMatchObject({ status: 'MENUNGGU', lease_id: leases[1] })
  // The decision on the stay also has to reach the request it came from, whose payload then holds
  // the answer.
  app.core.guests.decide(late.stayId, true)
  expect(findRow(app.db, 'kos_link_requests', late.requestId)?.payload_json).toContain('ACCEPTED')
  // The last lease runs for a month from 10 March and nothing renews it, so a stay until 11 April
  // goes beyond the whole tenancy and is turned down at once.
  const tooLong = await report('2026-04-08', '2026-04-11')
  expect(stay(tooLong.stayId)).toMatchObject({ status: 'DITOLAK' })
})
