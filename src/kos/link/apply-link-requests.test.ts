/*
 * Runs tenants' requests through `applyLinkRequests` on a test store and checks the rows, the
 * inbox and the reported errors that come of them. A test usually stores requests with
 * `receiveRequest`, applies them and then often applies them again, at times after emptying
 * `kos_settled_requests`, to show that a repeat changes nothing. The app clock is fixed, because
 * the order of sending and deciding matters in many cases. `beforeEach` renews the store, the
 * room, the lease and the error list that the helpers share.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { receiveRequest } from '../../../test/cloud/tenants'
import { addBilledLease } from '../../../test/leases'
import { addLease, addRoom } from '../../../test/rooms'
import { activityLog, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { decideLinkRequest } from '../link-requests/link-requests'
import { moveOutAgreementText } from '../move-out/move-out-texts'
import { writeTicketStatus } from '../tickets/change-status'
import { writeTicketReport } from '../tickets/report-ticket'
import { applyLinkRequests } from './apply-link-requests'
import { listLinkInbox } from './link-inbox'

let store: TestApp
let leaseId: string
let unitId: string
let errors: string[]

const at = (moment: string) => setAppClock(() => new Date(moment))
/**
 * Failures of single requests land in `errors` as text instead of being thrown, so a test has to
 * look there to notice them.
 */
const apply = () => applyLinkRequests(store.db, (error) => errors.push(String(error)))
const tenant = () => ({ leaseId, occupantId: 'siti' })
/**
 * Sorted by the time of creation, which for tickets from a link is the time of sending; tests that
 * take rows by position rely on it.
 */
const rows = <T extends 'kos_guest_stays' | 'kos_tickets' | 'kos_lease_agreements'>(table: T) =>
  store.db.select<Row<T>>(`SELECT * FROM ${table} ORDER BY created_at, id`)
/**
 * Pairs of the inbox type and the request id, enough to tell why a request still waits for people.
 */
const inbox = () => listLinkInbox(store.db).map(({ type, request }) => [type, request.id])

// The clock is set before the room and the lease are written. The lease ends on 31 March, which
// the guest test needs for a visit that goes past its end.
beforeEach(async () => {
  store = await testStore()
  errors = []
  at('2027-03-05T03:00:00Z')
  unitId = addRoom(store)
  const lease = { start_on: '2027-01-01', end_on: '2027-03-31' }
  leaseId = addBilledLease(store, unitId, lease).leaseId
})
// The clock is set for the whole module, so without this it would stay fixed after a test.
afterEach(() => setAppClock(undefined))

test('a fault becomes a ticket of the tenant’s room, once', async () => {
  const { db } = store
  const { location_id } = findRow(db, 'kos_units', unitId)!
  // The newer meter goes in first, so that finding `2027-01-01` below proves a choice by
  // `created_at` and not by order of insertion.
  for (const created_at of ['2027-01-02', '2027-01-01']) {
    const gas = { kind: 'GAS', name: created_at, location_id }
    insertRow(db, 'kos_facilities', { ...newRow(), created_at, ...gas })
  }
  // One hour before the app clock. The ticket must carry this time as `created_at`, and its
  // deadline of 03:00 is an hour after sending.
  const sentAt = '2027-03-05T02:00:00.000Z'
  const smell = {
    area: 'DAPUR',
    urgency: 'DARURAT',
    tap: 'BAU_GAS',
    note: 'Bau <b>gas</b>',
  } as const
  receiveRequest(store, tenant(), 'GANGGUAN', smell, { id: '9fa0-1', at: sentAt, fileIds: ['f1'] })
  // An empty payload is still a valid report: it becomes a ticket for the tenant's own room with
  // area `KAMAR` and category `LAIN`.
  receiveRequest(store, tenant(), 'GANGGUAN', {}, { id: 'ab12-2' })
  await apply()
  // The difference of 4 is two settled marks deleted and two written again, which leaves no write
  // for tickets or their logs.
  const written = db.writtenRows()
  db.execute('DELETE FROM kos_settled_requests') // as on a phone that joined later
  await apply()
  expect(db.writtenRows() - written).toBe(4)
  const [gas, other] = rows('kos_tickets')
  // The kitchen is not part of the rented room, so the ticket has a location and no unit. Its
  // number takes the part of the request id before the dash, in capitals.
  expect(gas).toMatchObject({
    id: sharedIds.linkTicket('9fa0-1'),
    number: 'G-9FA0',
    created_at: sentAt,
    unit_id: null,
    internal_note: 'Tombol tautan: BAU_GAS',
    photo_ids_json: '["f1"]',
    status: 'DITERIMA',
    location_id,
    due_at: '2027-03-05T03:00:00.000Z',
    request_id: '9fa0-1',
  })
  // The row keeps the code of the button, and the page turns it into words.
  expect(store.core.tickets.page(gas!.id).internalNote).toBe('Tombol tautan: Bau gas / gas bocor')
  expect(findRow(db, 'kos_facilities', gas?.facility_id)?.name).toBe('2027-01-01')
  // Just the angle brackets go: `<b>gas</b>` becomes `bgas/b`, with the letters and the slash left
  // in place.
  expect(findRow(db, 'kos_ticket_logs', sharedIds.linkTicketLog('9fa0-1'))?.tenant_note).toBe(
    'Bau bgas/b',
  )
  expect(other).toMatchObject({
    area: 'KAMAR',
    unit_id: unitId,
    category: 'LAIN',
    due_at: expect.any(String),
  })
  expect(rows('kos_tickets')).toHaveLength(2)
})

// Follows one ticket through two repairs. An answer acts on a finished ticket if it was sent after
// that finish; one sent earlier belongs to the repair before it.
test('an answer counts for the repair that was finished when it was sent', async () => {
  const service = store.app.store()
  const report = { unitId, area: 'KAMAR', category: 'AC', urgency: 'BIASA', note: 'Panas' }
  const ticketId = writeTicketReport(service, report)
  const status = () => findRow(store.db, 'kos_tickets', ticketId)
  // Goes through `DIKERJAKAN` to `SELESAI` at the current app clock, so `at` has to be called
  // first to date the repair.
  const finish = () => {
    writeTicketStatus(service, ticketId, 'DIKERJAKAN', {})
    writeTicketStatus(service, ticketId, 'SELESAI', {})
  }
  finish()
  at('2027-03-06T03:00:00Z')
  receiveRequest(store, tenant(), 'BUKA_LAGI', { ticketId, note: 'Masih panas' })
  await apply()
  expect(status()?.status).toBe('DIBUKA_LAGI')
  const { tenantWords, history } = store.core.tickets.page(ticketId)
  expect(tenantWords).toBe('Masih panas')
  expect(history.at(-1)?.details).toBe('Dari penghuni: Masih panas\nPenghuni (tautan)')
  // Tapped twice; the second tap comes after the next repair.
  at('2027-03-07T03:00:00Z')
  // This repair ends on 7 March, while the second tap was sent on 6 March at 03:00:05. The tap is
  // therefore about the earlier repair and leaves `SELESAI` alone.
  finish()
  const again = { at: '2027-03-06T03:00:05.000Z' }
  receiveRequest(store, tenant(), 'BUKA_LAGI', { ticketId }, again)
  await apply()
  expect(status()?.status).toBe('SELESAI')
  at('2027-03-08T03:00:00Z')
  // The tenant confirms first and taps for reopening at nine seconds past the hour. The
  // confirmation stands, along with its rating.
  receiveRequest(store, tenant(), 'BERES', { ticketId, rating: 4 })
  receiveRequest(store, tenant(), 'BUKA_LAGI', { ticketId }, { at: '2027-03-08T03:00:09.000Z' })
  await apply()
  expect(status()).toMatchObject({ status: 'BERES', rating: 4 })
})

// An answer may arrive before the phone knows that the repair is finished. Such a request gets no
// settled mark, so a later run looks at it again.
test('an answer waits for the repair that it is about', async () => {
  const report = { unitId, area: 'KAMAR', category: 'AC', urgency: 'BIASA', note: '' }
  const ticketId = writeTicketReport(store.app.store(), report)
  // Sent at 06:00, while the ticket is still open here. Once the finish is written with 05:00, the
  // answer is later than the finish and counts.
  receiveRequest(store, tenant(), 'BERES', { ticketId }, { at: '2027-03-05T06:00:00.000Z' })
  // A ticket that this phone doesn't know must not keep the other answer from being applied.
  receiveRequest(store, tenant(), 'BERES', { ticketId: 'unknown' })
  await apply()
  at('2027-03-05T05:00:00Z')
  writeTicketStatus(store.app.store(), ticketId, 'SELESAI', {})
  await apply()
  expect(findRow(store.db, 'kos_tickets', ticketId)?.status).toBe('BERES')
})

// Covers limits on what was typed, the end of the lease, reversed days, a refusal by staff, a
// repeated request and a lease that arrives later. Ids are chosen so that the number shows the
// request: the last four characters in capitals, so `rejected` gives `T-CTED`.
test('guests stay as the house and the lease allow, and a refusal stays one', async () => {
  const guest = (fromOn: string, toOn: string, id: string, changes = {}) =>
    receiveRequest(store, tenant(), 'TAMU', { fromOn, toOn, ...changes }, { id })
  // The minute goes into the text as it is, so it needs two digits to make a valid time.
  const sentAt = (minute: number) => ({ at: `2027-03-05T03:${minute}:00.000Z` })
  // Over both limits: the name of 100 characters is cut to 80 and the 25 guests become 10. From
  // the 10th to the 12th makes two nights.
  guest('2027-03-10', '2027-03-12', 'ab12', { guestName: 'x'.repeat(100), guestCount: 25 })
  // Leaves on 1 April, a day after the lease ends, so it is written as refused with the reason and
  // an amount of 0.
  guest('2027-03-30', '2027-04-01', 'late')
  // Ends before it begins. It makes no stay and is the one error that the first run reports.
  guest('2027-03-12', '2027-03-11', 'wrong')
  const rejected = guest('2027-03-20', '2027-03-21', 'rejected')
  // Decided before the first run. The stay is written nevertheless, as refused and with the reason
  // that staff gave.
  decideLinkRequest(store.app.store(), rejected, { decision: 'REJECTED', reason: 'Kamar penuh' })
  const twice = { fromOn: '2027-03-10', toOn: '2027-03-12' }
  // The same days as `ab12`, under another id and sent later. The count of four stays at the end
  // shows that it makes none of its own.
  receiveRequest(store, tenant(), 'TAMU', twice, { id: 'twice', ...sentAt(59) })
  // Its lease isn't on this phone, so it waits without an error until `addLease` below brings it.
  receiveRequest(store, { leaseId: 'not here yet' }, 'TAMU', twice, { id: 'early' })
  await apply()
  const stays = () =>
    Object.fromEntries(rows('kos_guest_stays').map((row) => [row.number, row] as const))
  const expected = {
    'T-AB12': { status: 'DILAPOR', guest_name: 'x'.repeat(80), guest_count: 10, nights: 2 },
    'T-LATE': { status: 'DITOLAK', note: 'Kontrak berakhir sebelum tamu pulang', amount_idr: 0 },
    'T-CTED': { status: 'DITOLAK', note: 'Kamar penuh' },
  }
  expect(stays()).toMatchObject(expected)
  // One entry for each stay written so far: `ab12`, `late` and `rejected`.
  expect(activityLog(store, { action: 'KOS_GUEST_LINK' })).toHaveLength(3)
  expect(errors).toEqual(["Error: A tenant's request can't be read: TAMU"])

  // Months later the lease runs on, a new phone looks at all of it, and the other lease is there.
  updateRow(store.db, 'kos_leases', { end_on: '2027-12-31' }, 'id = ?', [leaseId])
  addLease(store, unitId, { id: 'not here yet', start_on: '2027-01-01' })
  // Without the marks all requests are looked at again. `late` would now fit the longer lease, yet
  // the refusal already written holds, and `early` is the one new stay.
  store.db.execute('DELETE FROM kos_settled_requests')
  await apply()
  expect(stays()).toMatchObject({ ...expected, 'T-ARLY': { status: 'DILAPOR' } })
  expect(rows('kos_guest_stays')).toHaveLength(4)
})

// The hash in the answer is compared with the one on the lease. A match makes an agreement, and a
// difference goes to the inbox, since nobody can tell from it that the tenant accepts the present
// text.
test('a tenant agrees to the text as it stands; an older one is shown', async () => {
  const { db } = store
  const agree = (textHash: string, id: string) =>
    receiveRequest(
      store,
      tenant(),
      'SETUJU',
      { subject: 'KONTRAK', answer: 'SETUJU', textHash },
      { id },
    )
  updateRow(db, 'kos_leases', { terms_text_hash: 'new' }, 'id = ?', [leaseId])
  agree('old', 'r1')
  await apply()
  expect(inbox()).toEqual([['OLD_TEXT', 'r1']])
  at('2027-03-06T03:00:00Z')
  agree('new', 'r2')
  // A second tap on the same text. The list expected below has one element, so this adds no second
  // agreement.
  agree('new', 'r3')
  await apply()
  expect(rows('kos_lease_agreements')).toMatchObject([{ text_hash: 'new', channel: 'LINK' }])
  expect(findRow(db, 'kos_leases', leaseId)).toMatchObject({
    agreed_at: '2027-03-06T03:00:00.000Z',
    agreed_channel: 'LINK',
  })
  // `r1` leaves the inbox too, although nobody decided on it: an agreement to the newer text makes
  // the old one pointless.
  expect(inbox()).toEqual([])
  // What was agreed to stays agreed, whatever the contract says later.
  updateRow(db, 'kos_leases', { terms_text_hash: 'newest' }, 'id = ?', [leaseId])
  db.execute('DELETE FROM kos_settled_requests')
  // No run happens between the deletion and this check, so the inbox itself has to see from the
  // agreements that nothing is open.
  expect(inbox()).toEqual([])
})

// A note is copied into the check or settlement and the request also stays in the inbox. Agreement
// changes the status, but doesn't close a question asked before.
test('remarks on a room check and a settlement are noted there and wait for people', async () => {
  const { db } = store
  const check = { kind: 'MASUK', status: 'SELESAI', unit_id: unitId, lease_id: leaseId }
  // `linkHash` here and `hash` in the settlement are what `revision` in an answer has to name;
  // `c1` and `m1` match below.
  const template_json = '{"linkHash":"c1","rows":[]}'
  insertRow(db, 'kos_inspections', { ...newRow(), id: 'check', ...check, template_json })
  const lines_json = '{"hash":"m1","lines":[]}'
  const moveOut = { lease_id: leaseId, status: 'DIKIRIM', lines_json }
  // The id follows from the lease, so the request can name the settlement without looking it up.
  const out = sharedIds.moveOut(leaseId)
  insertRow(db, 'kos_moveouts', { ...newRow(), id: out, ...moveOut })
  const say = (
    subject: 'CEK_MASUK' | 'HITUNG_KELUAR',
    subjectId: string,
    revision: string,
    id: string,
    answer?: 'SETUJU',
  ) =>
    receiveRequest(
      store,
      { ...tenant(), leaseId: null },
      'SETUJU',
      { subject, subjectId, revision, note: 'Lemari?', ...(answer && { answer }) },
      { id },
    )
  say('CEK_MASUK', 'check', 'c1', 'r1')
  say('HITUNG_KELUAR', out, 'm1', 'r2')
  await apply()
  // A request shown in the inbox is not marked as settled, so the second run meets both again. The
  // lists below must still hold one remark each.
  await apply()
  const remark = (request: string) => [{ request, note: 'Lemari?', channel: 'LINK' }]
  const jsonOf = (table: 'kos_inspections' | 'kos_moveouts', column: string, id: string) =>
    JSON.parse(String((findRow(db, table, id) as Record<string, unknown>)[column]))
  expect(jsonOf('kos_inspections', 'template_json', 'check').remarks).toMatchObject(remark('r1'))
  expect(jsonOf('kos_moveouts', 'lines_json', out).questions).toMatchObject(remark('r2'))
  expect(inbox()).toEqual([
    ['NOTE', 'r1'],
    ['NOTE', 'r2'],
  ])
  expect(store.core.inspections.page('check').remarks).toEqual(['Lemari?'])
  const answer = () => moveOutAgreementText(db, leaseId)
  expect(answer()).toBe('Penghuni bertanya: Lemari?')
  // Closes just the request about the room check; the question on the settlement stays open and is
  // the one left at the end.
  decideLinkRequest(store.app.store(), 'r1', { decision: 'DONE' })
  say('CEK_MASUK', 'check', 'c1', 'r3', 'SETUJU')
  say('HITUNG_KELUAR', out, 'm1', 'r4', 'SETUJU')
  await apply()
  expect(findRow(db, 'kos_inspections', 'check')?.status).toBe('DISETUJUI')
  expect(findRow(db, 'kos_moveouts', out)?.status).toBe('DISETUJUI')
  // The agreement replaces the question in this text, even though the question still waits in the
  // inbox.
  expect(answer()).toBe('Penghuni: setuju 5 Mar 2027')
  expect(rows('kos_lease_agreements').map(({ lease_id }) => lease_id)).toEqual([leaseId, leaseId])
  expect(inbox()).toEqual([['NOTE', 'r2']])
})

// Puts requests that fail, or that lead to nothing, in front of a good one. Each is applied in an
// inner transaction, so a failure undoes that one and the rest of the step is kept.
test('one request that fails holds up no other', async () => {
  const broken = receiveRequest(store, tenant(), 'GANGGUAN', {}, { id: 'r1' })
  updateRow(store.db, 'kos_link_requests', { payload_json: '{broken' }, 'id = ?', [broken])
  const subject = { subject: 'KONTRAK', answer: 'SETUJU', textHash: 'x' } as const
  // An agreement without a lease and a guest for a room that doesn't exist make no error: the list
  // below names just the broken payload and the refused row.
  receiveRequest(store, { leaseId: null }, 'SETUJU', subject, { id: 'r2' })
  const goneRoom = addBilledLease(store, 'gone', { start_on: '2027-01-01' }).leaseId
  const days = { fromOn: '2027-03-10', toOn: '2027-03-12' }
  receiveRequest(store, { leaseId: goneRoom }, 'TAMU', days, { id: 'r3' })
  // Whatever the reason: here a row that the table does not take.
  store.db.execute(`CREATE TEMP TRIGGER refuses BEFORE INSERT ON kos_tickets
    WHEN NEW.request_id = 'r4' BEGIN SELECT raise(ABORT, 'refused'); END`)
  for (const id of ['r4', 'r5']) receiveRequest(store, tenant(), 'GANGGUAN', {}, { id })
  await apply()
  expect(rows('kos_tickets').map(({ request_id }) => request_id)).toEqual(['r5'])
  expect(errors).toEqual([expect.stringContaining('GANGGUAN'), expect.stringContaining('refused')])
  // The failed run rolled back without a settled mark, so `r4` is tried again and succeeds once
  // the table takes its row. `r1` still makes no ticket.
  store.db.execute('DROP TRIGGER refuses')
  await apply()
  expect(rows('kos_tickets')).toHaveLength(2)
})

// A claim that names a known parcel is written to its log and needs nobody. One with just a
// receipt number that matches no parcel goes to the inbox, for people to look.
test('a missed parcel is claimed, or looked for when nobody has seen it', async () => {
  const { db } = store
  const parcel = { kind: 'BARANG', number: 'P-0001', status: 'MENUNGGU', unit_id: unitId }
  insertRow(db, 'kos_packages', { ...newRow(), id: 'parcel', ...parcel })
  receiveRequest(store, tenant(), 'KLAIM_PAKET', { packageId: 'parcel', note: 'Tidak ada' })
  receiveRequest(store, tenant(), 'KLAIM_PAKET', { awb: 'JNE1' }, { id: 'r2' })
  await apply()
  // The repeat must not log the claim a second time.
  await apply()
  expect(db.select('SELECT package_id, event FROM kos_package_logs')).toEqual([
    { package_id: 'parcel', event: 'KLAIM' },
  ])
  expect(store.core.parcels.page('parcel').claim).toEqual({ note: 'Tidak ada' })
  expect(inbox()).toEqual([['KLAIM_PAKET', 'r2']])
})
