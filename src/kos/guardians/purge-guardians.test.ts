/*
 * Checks how guardians end with a lease, lose their personal data later, and how old requests and
 * tasks are cleared, against a fresh store with one gate tenant and a clock that stands still.
 * Rows are written straight into the tables, so a test can give them the age and status it needs;
 * then the step runs and the rows are read back. Where it matters what other phones hear, sentBy
 * collects the changes that the step would send.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addGateTenant } from '../../../test/gate'
import { sentBy } from '../../../test/outbox'
import { addLease } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { appClock, isoUtc, setAppClock } from '../../db/clock'
import { findRow, insertRow, updateRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { insertLeaseOccupant } from '../leases/lease-occupants'
import { endGuardiansOfEndedLeases } from './end-guardians'
import { loadGuardian } from './guardian-records'
import { anonymiseOldGuardians, purgeOldGuardTasks } from './purge-guardians'

const DAY = 24 * 60 * 60 * 1000

let app: TestApp
let tenant: ReturnType<typeof addGateTenant>

beforeEach(async () => {
  // With the clock fixed, the ages written here and the limits in the purge count from the same
  // instant: daysAgo(30) is 2027-05-02T03:00 in both, so 29 and 31 days fall clearly on either
  // side.
  setAppClock(() => new Date('2027-06-01T03:00:00.000Z'))
  app = await testStore()
  tenant = addGateTenant(app, '101')
})
// Takes the fixed time away again, so that it can't leak into what runs next.
afterEach(() => setAppClock(undefined))

const daysAgo = (days: number) => isoUtc(new Date(appClock().getTime() - days * DAY))
/**
 * Both stamps get the same age, because the purges fall back on updated_at for a guardian and on
 * created_at for a task when no more telling date is set.
 */
const stampsOf = (days: number) => ({ created_at: daysAgo(days), updated_at: daysAgo(days) })
const stored = (id: string) => findRow(app.db, 'kos_guardians', id)!

const addGuardian = (
  id: string,
  days: number,
  guardian: Partial<NewRow<'kos_guardians'>> & { status: string },
) =>
  insertRow(app.db, 'kos_guardians', {
    id,
    occupant_id: tenant.occupantId,
    lease_id: tenant.leaseId,
    relation: 'IBU',
    name: 'Ratna',
    phone: '0812',
    track_code: id,
    ...stampsOf(days),
    ...guardian,
  })

test('guardians end with the lease, once, and all phones hear of it', async () => {
  // The id equals the starting status, so stored('AKTIF') below is the row that began as AKTIF,
  // whatever it says by then.
  for (const status of ['AKTIF', 'MENUNGGU', 'DICABUT']) addGuardian(status, 1, { status })
  const end = () => endGuardiansOfEndedLeases(app.db)
  expect(end()).toBe(0)
  updateRow(app.db, 'kos_leases', { status: 'BATAL' }, 'id = ?', [tenant.leaseId])
  // Only the two guardians that had not ended yet are sent. DICABUT is already an end, so its row
  // keeps version 1 and its own status.
  expect(await sentBy(app.db, end)).toEqual(['kos_guardians UPSERT', 'kos_guardians UPSERT'])
  expect(stored('AKTIF')).toMatchObject({ status: 'SELESAI', version: 2 })
  expect(stored('MENUNGGU')).toMatchObject({ status: 'SELESAI', version: 2 })
  expect(stored('DICABUT')).toMatchObject({ status: 'DICABUT', version: 1 })
  expect(end()).toBe(0)
})

test('under a renewal the tenant keeps the guardians, their consent and their links', () => {
  const { customer_id, unit_id } = findRow(app.db, 'kos_leases', tenant.leaseId)!
  const renewal = addLease(app, unit_id, { prev_lease_id: tenant.leaseId, customer_id })
  const occupant = { leaseId: renewal, customerId: customer_id as string, fromOn: '2027-06-01' }
  // The renewal needs its own occupant row for the same customer, as a guardian hangs on an
  // occupant and not only on a lease.
  const occupant_id = insertLeaseOccupant(app.db, { ...occupant, role: 'PENANGGUNG' })
  addGuardian('mother', 40, { status: 'AKTIF', consent_id: 'consent' })
  addGuardian('stopped', 40, { status: 'AKTIF', phone: '0813' })
  addGuardian('aunt', 40, { status: 'AKTIF', phone: '0814' })
  addGuardian('uncle', 40, { status: 'MENUNGGU', phone: '0815' })
  // Noted on a phone that had not heard of them.
  for (const [id, phone] of [
    ['aunt again', '+62814'],
    ['uncle again', '0815'],
  ]) {
    // These two repeat a guardian of the old lease under the renewal. '+62814' and '0814' are one
    // phone in two spellings, so the match can't be on the plain text.
    addGuardian(id!, 1, { status: 'MENUNGGU', phone: phone!, occupant_id, lease_id: renewal })
  }
  // The row of this guardian stays AKTIF; only the request says that the tenant has stopped them.
  const request = { guardian_id: 'stopped', occupant_id: tenant.occupantId, kind: 'CABUT_WALI' }
  insertRow(app.db, 'kos_guardian_requests', {
    id: 'r',
    ...request,
    at: daysAgo(1),
    ...stampsOf(1),
  })

  updateRow(app.db, 'kos_leases', { status: 'SELESAI' }, 'id = ?', [tenant.leaseId])
  // The two that end are the doubles: 'aunt again', since the aunt moves over as AKTIF, and
  // 'uncle', since he was still MENUNGGU and the newer row can stand for him.
  expect(endGuardiansOfEndedLeases(app.db)).toBe(2)
  expect(stored('mother')).toMatchObject({
    status: 'AKTIF',
    occupant_id,
    lease_id: renewal,
    version: 2,
    consent_id: 'consent',
    track_code: 'mother',
  })
  const statusOf = (...ids: string[]) => ids.map((id) => stored(id).status)
  expect(statusOf('aunt', 'aunt again')).toEqual(['AKTIF', 'SELESAI'])
  expect(statusOf('uncle', 'uncle again')).toEqual(['SELESAI', 'MENUNGGU'])
  // What the tenant decided on the web page still holds.
  expect(loadGuardian(app.db, 'stopped').now.status).toBe('DICABUT')

  // No lease follows the renewal, so this time there is nowhere to move to and the mother ends
  // too.
  updateRow(app.db, 'kos_leases', { status: 'SELESAI' }, 'id = ?', [renewal])
  endGuardiansOfEndedLeases(app.db)
  expect(stored('mother').status).toBe('SELESAI')
})

test('who a guardian was is forgotten a month after the end', async () => {
  // revoked_at counts before updated_at: this row was touched yesterday but stopped 31 days ago,
  // so it is due. 'lately' is the reverse, untouched for 90 days but stopped only 29 days ago.
  addGuardian('stopped', 1, { status: 'DICABUT', revoked_at: daysAgo(31) })
  // Without revoked_at the age comes from updated_at, here 31 days.
  addGuardian('declined', 31, { status: 'DITOLAK' })
  addGuardian('lately', 90, { status: 'DICABUT', revoked_at: daysAgo(29) })
  addGuardian('active', 90, { status: 'AKTIF' })
  const forget = () => anonymiseOldGuardians(app.db)
  expect(await sentBy(app.db, forget)).toHaveLength(2)
  for (const id of ['stopped', 'declined']) {
    const forgotten = { name: 'Wali dihapus', phone: null, track_code: null, relation: 'IBU' }
    expect(stored(id)).toMatchObject({ ...forgotten, version: 2 })
  }
  for (const id of ['lately', 'active']) expect(stored(id).name).toBe('Ratna')
  // The erased name itself marks a row as done, so a second run skips it and sends nothing again.
  expect(forget()).toBe(0)
})

test('requests and tasks go after 90 days, but not what a tenant decided and no row says yet', async () => {
  const addRequest = (guardian_id: string, kind: string, days: number) => {
    const id = `${guardian_id} ${kind} ${days}`
    const at = daysAgo(days)
    insertRow(app.db, 'kos_guardian_requests', {
      id,
      guardian_id,
      kind,
      at,
      occupant_id: tenant.occupantId,
      ...stampsOf(days),
    })
  }
  // A task's age is taken from done_at, else due_at, else created_at; the spread comes last so
  // that a test can set the first two.
  const addTask = (id: string, task: Partial<NewRow<'kos_guard_tasks'>>, days = 100) =>
    insertRow(app.db, 'kos_guard_tasks', {
      id,
      request_id: id,
      kind: 'HUBUNGI',
      ...stampsOf(days),
      ...task,
    })
  addGuardian('watching', 100, { status: 'AKTIF' })
  addRequest('watching', 'SETUJU_WALI', 95)
  addRequest('watching', 'HUBUNGI', 89)
  addGuardian('stopped', 100, { status: 'AKTIF' })
  addRequest('stopped', 'CABUT_WALI', 95)
  addTask('open', { due_at: daysAgo(91) })
  // Due 91 days ago but done 89 days ago, so it stays, while 'open' with the same due date goes.
  addTask('done', { due_at: daysAgo(91), done_at: daysAgo(89) })
  addTask('new', {}, 89)

  const purge = () => purgeOldGuardTasks(app.db)
  // Nothing is sent, because each phone clears these tables by itself.
  expect(await sentBy(app.db, purge)).toEqual([])
  const ids = (table: string) =>
    app.db.select<{ id: string }>(`SELECT id FROM ${table} ORDER BY id`).map(({ id }) => id)
  // Both requests of 95 days are past the limit, yet the CABUT_WALI one stays: its guardian's row
  // still says AKTIF, and without the request the stop would be lost.
  expect(ids('kos_guardian_requests')).toEqual(['stopped CABUT_WALI 95', 'watching HUBUNGI 89'])
  expect(ids('kos_guard_tasks')).toEqual(['done', 'new'])
  expect(loadGuardian(app.db, 'stopped').now.status).toBe('DICABUT')

  // Once the row itself says DICABUT, the request tells nothing new and may go.
  updateRow(app.db, 'kos_guardians', { status: 'DICABUT' }, 'id = ?', ['stopped'])
  expect(purge()).toEqual({ requests: 1, tasks: 0 })
})
