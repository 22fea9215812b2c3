/*
 * Checks what a ticket looks like after two phones have worked on it without hearing from each
 * other. The table runs lists of steps straight through standingStatus, with no database. The
 * other tests put one ticket on two phones, let them drift apart at set moments and sync until
 * both must show the same row. The moments matter, because entries are replayed in order of their
 * time.
 */
import { afterEach, expect, test } from 'vitest'
import { setMoment } from '../../../test/bills'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { sharedStore, sync } from '../../../test/shared-store'
import type { TestApp } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { changeTicketStatus, writeTicketStatus } from './change-status'
import { writeTicketReport } from './report-ticket'
import { addTicketCost } from './ticket-costs'
import { standingStatus } from './ticket-history'
import type { TicketMove } from './ticket-moves'
import { addTicketNote } from './ticket-notes'

afterEach(() => setAppClock(undefined))

// Steps stand in replay order, and a stale one counts only where it leads further. After
// DITERIMA-SELESAI a late DITERIMA-DIKERJAKAN is ignored, because SELESAI does not lead on to
// DIKERJAKAN; the other way round SELESAI wins. The last two cases start from a status that no
// earlier step reached, so no status is given.
test.each<[string, string[], string | undefined]>([
  ['one after the other', ['-DITERIMA', 'DITERIMA-DIKERJAKAN', 'DIKERJAKAN-SELESAI'], 'SELESAI'],
  ['begun again', ['-DITERIMA', 'DITERIMA-SELESAI', 'SELESAI-DIKERJAKAN'], 'DIKERJAKAN'],
  [
    'begun by somebody who had not heard that it was done',
    ['-DITERIMA', 'DITERIMA-SELESAI', 'DITERIMA-DIKERJAKAN'],
    'SELESAI',
  ],
  [
    'done by somebody who had not heard that it was begun',
    ['-DITERIMA', 'DITERIMA-DIKERJAKAN', 'DITERIMA-SELESAI'],
    'SELESAI',
  ],
  [
    'reopened, then closed by a phone that slept',
    [
      ...['-DITERIMA', 'DITERIMA-SELESAI', 'SELESAI-DIBUKA_LAGI'],
      'SELESAI-SELESAI_TANPA_KONFIRMASI',
    ],
    'DIBUKA_LAGI',
  ],
  [
    'closed by itself, and reopened by a tenant who saw it open',
    [
      ...['-DITERIMA', 'DITERIMA-SELESAI', 'SELESAI-SELESAI_TANPA_KONFIRMASI'],
      'SELESAI-DIBUKA_LAGI',
    ],
    'DIBUKA_LAGI',
  ],
  ['with an entry that has not come', ['-DITERIMA', 'SELESAI-DIKERJAKAN'], undefined],
  ['of which the report has not come', ['DITERIMA-SELESAI'], undefined],
])('a ticket %s', (_, steps, status) => {
  // '-DITERIMA' splits into an empty text and DITERIMA; the empty one becomes null below, as in
  // the entry of a report.
  const entries = steps.map((step) => step.split('-') as [string, string])
  expect(
    standingStatus(entries.map(([from, to]) => ({ from_status: from || null, to_status: to }))),
  ).toBe(status)
})

/**
 * The room has a billed lease because a ticket without one cannot be charged to the tenant. The
 * first phone syncs before the second joins, so both start from the same reported ticket.
 */
async function ticketOnTwoPhones() {
  const { first, join, cloud } = await sharedStore()
  setMoment('2026-02-27T03:00:00Z')
  const unitId = addRoom(first)
  addBilledLease(first, unitId, { start_on: '2026-01-01' })
  const report = { unitId, area: 'KAMAR', category: 'AC', urgency: 'BIASA', note: 'Menetes' }
  const id = writeTicketReport(first.app.store(), report)
  await sync(first, first)
  return { cloud, first, second: await join(), id }
}

/**
 * Reads without a WHERE, as each test has a single ticket. The internal note is left out, since
 * that is what the late phone changes.
 */
const ticketOf = ({ db }: TestApp) =>
  db.selectOne(
    `SELECT status, tenant_note, json_array_length(after_photo_ids_json) AS photos,
       charge_to_tenant, cost_idr, urgency FROM kos_tickets`,
  )

test('a finished repair stays so, with its photos and what the tenant pays, whoever notes something late', async () => {
  const { cloud, first, second, id } = await ticketOnTwoPhones()
  const notes = { tenantNote: 'Freon diisi' }
  const photos = { pictures: [Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 0, 0])], showOnLink: true }
  await changeTicketStatus(first.app.store(), id, 'SELESAI', notes, photos)
  const charge = { amountIdr: 350_000, mode: 'PENGHUNI', reason: 'Remot hilang' }
  setMoment('2026-02-27T03:01:00Z')
  addTicketCost(first.app.store(), id, charge)
  const done = ticketOf(first)
  expect(done).toMatchObject({ status: 'SELESAI', photos: 1, cost_idr: 350_000 })

  // The second phone has not synced since it joined, so its note is written on a ticket that still
  // says DITERIMA, yet at a later moment than the repair. Its entry goes from DITERIMA to
  // DITERIMA, which the replay skips.
  setMoment('2026-02-27T04:00:00Z')
  addTicketNote(second.app.store(), id, { internalNote: 'Tanya penghuni' })
  for (let round = 0; round < 3; round++) await sync(first, second)
  expect([ticketOf(first), ticketOf(second)]).toEqual([done, done])

  // Charging again rewrites the ticket's one charge entry but adds an audit row, and the amount of
  // the newest audit row is the one that holds.
  addTicketCost(first.app.store(), id, { ...charge, amountIdr: 300_000 })
  const corrected = ticketOf(first)
  setMoment('2026-02-27T05:00:00Z')
  addTicketNote(second.app.store(), id, { internalNote: 'Sudah ditanya' })
  for (let round = 0; round < 3; round++) await sync(first, second)
  expect([ticketOf(first), ticketOf(second)]).toEqual([corrected, corrected])
  // Once both agree, more rounds must add nothing to the cloud's log, or the phones would go on
  // correcting each other's rows.
  const { cursor } = cloud.sync.log()
  for (let round = 0; round < 2; round++) await sync(first, second)
  expect(cloud.sync.log().cursor).toBe(cursor)
})

test('a phone whose clock is slow starts a finished repair again', async () => {
  const { first, second, id } = await ticketOnTwoPhones()
  // The minute must be a single digit, as it is put after a 0.
  const move = ({ app }: TestApp, minute: number, to: TicketMove) => {
    setMoment(`2026-02-27T03:0${minute}:00Z`)
    writeTicketStatus(app.store(), id, to, {})
  }
  move(first, 1, 'SELESAI')
  move(first, 2, 'DIKERJAKAN')
  move(first, 7, 'SELESAI')
  await sync(first, second)
  // The second phone knows of the entry of 03:07 while its own clock says 03:04. Sorted at 03:04,
  // its step would be replayed before the last SELESAI and the ticket would end as SELESAI;
  // DIKERJAKAN comes out only if the new entry is placed after the newest known one.
  move(second, 4, 'DIKERJAKAN')
  await sync(second, first, second)
  expect([ticketOf(first), ticketOf(second)]).toMatchObject(Array(2).fill({ status: 'DIKERJAKAN' }))
})
