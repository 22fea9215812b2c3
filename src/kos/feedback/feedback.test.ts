/*
 * Plays tenants' surveys, suggestions and repair ratings into a fresh store and checks what is
 * made of them: counts and averages by building, the list of leases whose tenants may leave, and
 * the comfort alert at the home. The helpers insert rows directly, so a test can choose every date
 * and also store an answer that is not readable. Dates lie close to the edges of a business day or
 * of a span of days, so that one second or one day decides. Expected averages are in tenths, such
 * as 43 for 4.3.
 */
import { afterEach, expect, test } from 'vitest'
import { setMoment } from '../../../test/bills'
import { addLease, addRoom } from '../../../test/rooms'
import { addLocation, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { setKosMode } from '../settings/kos-settings'
import { feedbackStats, recentFeedbackSummary } from './feedback-stats'
import { feedbackTables } from './feedback-tables'
import { leasesAtRisk } from './leaving-risk'

// The clock is shared by the tests of this file, so a moment set in one would otherwise still hold
// in the next.
afterEach(() => setAppClock(() => new Date()))

/** As the cloud writes what a tenant answers. */
function addFeedback(
  { db }: TestApp,
  answers: object | string,
  row: Partial<NewRow<'kos_feedback'>> = {},
) {
  // A string goes in unchanged, which is how a test stores broken JSON; an object is written as
  // proper JSON.
  const answers_json = typeof answers === 'string' ? answers : JSON.stringify(answers)
  const at = '2026-05-10T03:00:00.000Z'
  insertRow(db, 'kos_feedback', { ...newRow(), kind: 'SURVEI', at, answers_json, ...row })
}

/** A repair that was finished and rated then. */
function addRating({ db }: TestApp, unit_id: string, rating: number, at: string) {
  const ticket = newRow()
  insertRow(db, 'kos_tickets', {
    ...ticket,
    number: 'G-0001',
    category: 'AC',
    status: 'BERES',
    unit_id,
    rating,
    // Written again long after, as by the next pull.
    updated_at: '2026-09-01T00:00:00.000Z',
  })
  // The rating counts on the day of the first BERES. The SELESAI in April, the second BERES in
  // August and the late updated_at are there to show that none of them moves it.
  for (const [to_status, loggedAt] of [
    ['SELESAI', '2026-04-01T00:00:00.000Z'],
    ['BERES', at],
    ['BERES', '2026-08-01T00:00:00.000Z'],
  ] as const) {
    insertRow(db, 'kos_ticket_logs', { ...newRow(), ticket_id: ticket.id, to_status, at: loggedAt })
  }
}

test('what tenants say is counted by building and business day, and a damaged answer by itself is left out', async () => {
  const store = await testStore()
  const { db } = store
  const melati = addLocation(store, { id: 'a', name: 'Melati' })
  const mawar = addLocation(store, { id: 'b', name: 'Mawar' })
  const unit_id = addRoom(store, { code: 'A1', location_id: melati })
  for (const rating of [4, 4, 5]) addRating(store, unit_id, rating, '2026-05-04T00:00:00.000Z')
  // Business days here begin at 17:00 UTC: this is the last second of 30 April, and the next
  // rating falls on the first moment of 1 June. Counting either would pull the average of May
  // below 4.3.
  addRating(store, unit_id, 1, '2026-04-30T16:59:59.000Z')
  addRating(store, unit_id, 1, '2026-05-31T17:00:00.000Z')
  addFeedback(store, { comfort: 5, stay: 'YA', note: 'Betah' }, { unit_id })
  // The first moment of 1 May, so its comfort counts. "Ya" is not the exact word "YA", so its stay
  // answer is not counted, yet the rest of the survey is kept.
  addFeedback(store, { comfort: 4, stay: 'Ya' }, { unit_id, at: '2026-04-30T17:00:00.000Z' })
  addFeedback(store, { comfort: 1 }, { unit_id, at: '2026-04-30T16:59:59.999Z' })
  // Cut-off JSON, a list and a bare string: each is skipped without losing the readable answers
  // around it.
  for (const damaged of ['{"comfort": 1', '[1]', '"TIDAK"']) {
    addFeedback(store, damaged, { unit_id })
  }
  // The building named in the suggestion wins over that of the unit, and the room is left out of
  // the note even though the row has one.
  const suggestion = { note: 'Tambah jemuran', locationId: mawar }
  addFeedback(store, suggestion, { unit_id, kind: 'SARAN' })
  addFeedback(store, '', { kind: 'LEWAT' })
  const none = { count: 0, avg10: null }
  // Ratings 4, 4 and 5 make 13 / 3 = 4.33, kept as 43; comforts 5 and 4 make 4.5, kept as 45.
  // Where nobody answered, the average is null and not 0.
  expect([...feedbackStats(db, '2026-05-01', '2026-05-31')]).toEqual([
    ['-', { ratings: none, comfort: none, stay: { YA: 0, MUNGKIN: 0, TIDAK: 0 }, notes: [] }],
    [
      melati,
      {
        ratings: { count: 3, avg10: 43 },
        comfort: { count: 2, avg10: 45 },
        stay: { YA: 1, MUNGKIN: 0, TIDAK: 0 },
        notes: [{ text: 'Betah', room: 'A1' }],
      },
    ],
    [
      mawar,
      {
        ratings: none,
        comfort: none,
        stay: { YA: 0, MUNGKIN: 0, TIDAK: 0 },
        notes: [{ text: 'Tambah jemuran', room: null }],
      },
    ],
  ])
  const tables = feedbackTables(db, { from: '2026-05-01', to: '2026-05-31' })
  expect(tables.map(({ rows }) => rows)).toEqual([
    [
      ['Lainnya', '- (0)', '- (0)', '0', '0', '0'],
      ['Melati', '4,3 (3)', '4,5 (2)', '1', '0', '0'],
      ['Mawar', '- (0)', '- (0)', '0', '0', '0'],
    ],
    [
      ['A1', 'Betah'],
      ['Tanpa nama', 'Tambah jemuran'],
    ],
    [],
  ])
  // Three ratings and two comforts are averaged together: (13 + 9) / 5 = 4.4, given as 44.
  setMoment('2026-05-30T03:00:00Z')
  expect(recentFeedbackSummary(db)).toEqual({ answers: 5, avg10: 44, atRisk: 0 })
})

test('a lease is at risk from 60 days before its end, by the last word of its tenant', async () => {
  setMoment('2026-05-10T03:00:00Z')
  const store = await testStore()
  const { core, db, app } = store
  const lease = (
    code: string,
    row: Partial<NewRow<'kos_leases'>>,
    ...answers: (string | object)[]
  ) => {
    const unitId = addRoom(store, { code })
    const lease_id = addLease(store, unitId, row)
    answers.forEach((answer, day) => {
      // A string that begins with a capital is a stay answer; one that begins otherwise, such as a
      // cut-off "{", is stored raw.
      const said = typeof answer === 'string' && /^[A-Z]/.test(answer) ? { stay: answer } : answer
      // The position of an answer gives its day, the first on 1 May and the second on 2 May, so
      // the last argument is the tenant's last word.
      addFeedback(store, said, { lease_id, at: `2026-05-0${day + 1}T03:00:00.000Z` })
    })
    return { unitId, lease_id }
  }
  // 9 July is exactly 60 days after 10 May and is still listed; 10 July, for the next lease, is
  // one day too far.
  const last = lease('A60', { end_on: '2026-07-09' }, 'YA', 'TIDAK')
  lease('A61', { end_on: '2026-07-10' }, 'TIDAK')
  // The move-out date counts here and not the later end of the contract: 20 May is 10 days away.
  lease(
    'OUT',
    { status: 'AKAN_KELUAR', move_out_on: '2026-05-20', end_on: '2026-11-26' },
    'MUNGKIN',
  )
  lease('GONE', { end_on: '2026-05-09' }, 'TIDAK')
  lease('STAYS', { end_on: '2026-06-01' }, 'TIDAK', 'YA')
  lease('BOOKED', { status: 'DIPESAN', end_on: '2026-06-01' }, 'TIDAK')
  // It ends today, which still counts as 0 days left. The unreadable second answer does not
  // replace the earlier TIDAK.
  lease('DAMAGED', { end_on: '2026-05-10' }, 'TIDAK', '{"stay": "YA"')
  // The doubtful answer no longer matters once a following lease names this one as its previous.
  const renewed = lease('RENEWED', { end_on: '2026-06-01' }, 'MUNGKIN')
  addLease(store, renewed.unitId, { prev_lease_id: renewed.lease_id, start_on: '2026-06-02' })
  expect(leasesAtRisk(db).map(({ unitCode, daysLeft }) => [unitCode, daysLeft])).toEqual([
    ['DAMAGED', 0],
    ['OUT', 10],
    ['A60', 60],
  ])
  // Read anew at each call, because the mode is changed between the checks.
  const risk = () => core.rooms.detail(last.unitId).leavingRisk
  expect(risk()).toBe('Penghuni menjawab belum pasti memperpanjang. Kontrak habis 60 hari lagi.')
  expect(core.rooms.detail(renewed.unitId).leavingRisk).toBeUndefined()
  setKosMode(app.store(), 'SEDERHANA')
  expect(risk()).toBeUndefined()
})

// Averages 4.0, 3.9, 3.0 and 2.75: 4.0 raises nothing, 3.9 and 3.0 raise a plain alert, and 2.75,
// shown as 2,8, an urgent one. A single answer is enough.
test.each([
  [[4, 4], undefined],
  [
    [4, 4, 4, 4, 4, 4, 4, 4, 4, 3],
    { text: 'Nilai penghuni 30 hari 3,9 dari 5 (10 jawaban)', urgent: false },
  ],
  [[3], { text: 'Nilai penghuni 30 hari 3,0 dari 5 (1 jawaban)', urgent: false }],
  [[2, 3, 3, 3], { text: 'Nilai penghuni 30 hari 2,8 dari 5 (4 jawaban)', urgent: true }],
])('comfort of %j of five at the home: %j', async (scores, alert) => {
  setMoment('2026-05-20T03:00:00Z')
  const store = await testStore()
  addLease(store, addRoom(store))
  for (const comfort of scores) addFeedback(store, { comfort })
  const shown = () => store.core.kosHome.view().house?.comfort
  expect(shown()).toEqual(alert ? [{ kind: 'SATISFACTION', path: '/laporan', ...alert }] : [])
  // Staff see the same alert, but without the path to the report.
  signInAs(store, addStaff(store, 'PETUGAS'))
  expect(shown()?.map(({ path }) => path)).toEqual(alert ? [undefined] : [])
})
