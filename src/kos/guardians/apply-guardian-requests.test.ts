/*
 * Checks how requests that tenants and guardians made through their links turn into consents,
 * guardian states and guard tasks. Each test puts request rows into the database as a sync would,
 * runs `applyGuardianRequests` for some guardians and reads the result. Repeating matters
 * throughout: the same requests may be applied again, or on two phones, and must not change
 * anything twice. The helpers share `app`, `tenant` and `failures`, which are set anew before each
 * test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addGateTenant } from '../../../test/gate'
import { sentBy } from '../../../test/outbox'
import { sharedStore, sync } from '../../../test/shared-store'
import { type TestApp, testStore } from '../../../test/store'
import { appClock, isoUtc, setAppClock } from '../../db/clock'
import { findRow, insertRow } from '../../db/rows'
import type { NewRow, Row } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { changeSetting } from '../../store/settings'
import { applyGuardianRequests } from './apply-guardian-requests'
import { guardianConsentText } from './consent-text'
import { takeGuardTask } from './guard-task-actions'
import { tickGuardTasks } from './guard-task-alarm'
import { revokeGuardian } from './guardian-steps'

let app: TestApp
let tenant: ReturnType<typeof addGateTenant>
/**
 * `apply` collects errors here instead of throwing, so a test can count them.
 */
const failures: unknown[] = []

const setClock = (time: string) => setAppClock(() => new Date(`2027-03-05T${time}:00.000Z`))

beforeEach(async () => {
  // Store and tenant are made at 00:00 and the test runs at 03:00, so a request can lie between
  // the two.
  setClock('00:00')
  app = await testStore()
  tenant = addGateTenant(app, '101', { name: 'Ade Putra' })
  setClock('03:00')
  // Emptied in place, as the array is a constant.
  failures.length = 0
})
// Takes the fixed clock away again, so it can't leak into other tests.
afterEach(() => setAppClock(undefined))

/**
 * Adds a waiting guardian of the current tenant; fields passed in win over the defaults.
 */
function addGuardian(id: string, guardian: Partial<NewRow<'kos_guardians'>> = {}) {
  const { occupantId, leaseId } = tenant
  const { customer_id } = findRow(app.db, 'kos_leases', leaseId)!
  insertRow(app.db, 'kos_guardians', {
    id,
    occupant_id: occupantId,
    lease_id: leaseId,
    customer_id,
    relation: 'IBU',
    name: 'Ratna',
    status: 'MENUNGGU',
    created_at: '2026',
    updated_at: 'x',
    ...guardian,
  })
}

type Request = Partial<Row<'kos_guardian_requests'>> & { id: string; kind: string }

/** As it lies here after a pull; without a time it has just been asked. */
const ask = ({ at = isoUtc(appClock()), ...request }: Request) =>
  insertRow(app.db, 'kos_guardian_requests', {
    guardian_id: 'mother',
    occupant_id: tenant.occupantId,
    location_id: tenant.locationId,
    at,
    created_at: at,
    updated_at: at,
    ...request,
  })

/**
 * The ids are those of guardians, not of requests; without any it is `mother`, whom `ask` uses
 * too.
 */
const apply = (...ids: string[]) =>
  applyGuardianRequests(app.db, ids.length ? ids : ['mother'], (error) => failures.push(error))
const guardian = (id = 'mother') => findRow(app.db, 'kos_guardians', id)!
/**
 * A task's id is derived from its request's, so it can be found without a search and comes out
 * equal on every phone.
 */
const task = (requestId: string) =>
  findRow(app.db, 'kos_guard_tasks', sharedIds.guardTask(requestId))
const consents = () =>
  app.db.select<Row<'customer_consents'>>('SELECT * FROM customer_consents ORDER BY at')

test('what a tenant decides about a guardian is stored once, for that guardian alone', async () => {
  addGuardian('mother')
  addGuardian('aunt')
  ask({ id: 'yes', kind: 'SETUJU_WALI', note: 'Ade Putra', at: '2027-03-05T01:00:00.000Z' })
  ask({ id: 'off', kind: 'MATIKAN_PERMINTAAN', at: '2027-03-05T01:30:00.000Z' })
  // `nobody` has no row and must pass without a failure.
  apply('mother', 'aunt', 'nobody')
  const { textHash } = guardianConsentText(app.db, 'mother')
  const consent = sharedIds.guardianConsent('yes')
  // Both decisions have taken effect: the consent made the guardian active, the later one turned
  // requests off.
  expect(guardian()).toMatchObject({ status: 'AKTIF', requests_on: 0, consent_id: consent })
  expect(guardian('aunt')).toMatchObject({ status: 'MENUNGGU', version: 1 })
  // `at` is when the tenant agreed, 01:00, not when it was applied at 03:00.
  expect(consents()).toMatchObject([
    {
      id: consent,
      granted: 1,
      text_version: 'w1',
      text_hash: textHash,
      channel: 'LINK',
      signer_name: 'Ade Putra',
      guardian_name: 'Ratna',
      item_id: 'mother',
      at: '2027-03-05T01:00:00.000Z',
      customer_id: guardian().customer_id,
    },
  ])
  // Later than that of a phone that can't tell the text any more.
  expect(consents()[0]!.updated_at > consents()[0]!.at).toBe(true)
  // A second run finds everything done and sends nothing.
  expect(await sentBy(app.db, () => apply('mother', 'aunt'))).toEqual([])

  ask({ id: 'stop', kind: 'CABUT_WALI' })
  apply()
  // Version 3 means two writes after the insert: one for both earlier decisions, one for the
  // revocation. The old consent stays linked.
  expect(guardian()).toMatchObject({
    status: 'DICABUT',
    revoked_by: 'PENGHUNI',
    revoke_reason: 'DIMINTA_PENGHUNI',
    revoked_at: '2027-03-05T03:00:00.000Z',
    consent_id: consent,
    version: 3,
  })
  // The withdrawal is a row of its own, without a text hash; the consent given before is kept.
  expect(consents().slice(1)).toMatchObject([{ granted: 0, item_id: 'mother', text_hash: null }])
  expect(await sentBy(app.db, apply)).toEqual([])
  expect(failures).toEqual([])
})

test('what a guardian asks becomes a task of the guard, until the tenant has read it', () => {
  addGuardian('mother', { status: 'AKTIF' })
  const due_at = '2027-03-05T22:00:00.000Z'
  ask({ id: 'wake', kind: 'BANGUNKAN', due_at, note: 'Kereta jam 6' })
  // Has no due time, so the task is due when it was asked, at 03:00.
  ask({ id: 'call', kind: 'HUBUNGI', urgent: 1 })
  // Of a guardian whose row has not come yet.
  ask({ id: 'early', kind: 'HUBUNGI', guardian_id: 'father' })
  apply('mother', 'father')
  const { occupantId: occupant_id, unitId: unit_id, locationId: location_id } = tenant
  // A task with a due time also takes that time as its `created_at`, not the time of the request.
  expect(task('wake')).toMatchObject({
    occupant_id,
    unit_id,
    location_id,
    guardian_id: 'mother',
    request_id: 'wake',
    kind: 'BANGUNKAN',
    status: 'BARU',
    due_at,
    created_at: due_at,
    urgent: 0,
    note: 'Kereta jam 6',
  })
  expect(task('call')).toMatchObject({ due_at: '2027-03-05T03:00:00.000Z', urgent: 1 })
  // The task is made even though `father` has no row here.
  expect(task('early')).toMatchObject({ guardian_id: 'father', status: 'BARU' })

  // The note holds the id of the request that was read. The next one names a request that doesn't
  // exist, which changes nothing and is no failure.
  ask({ id: 'read', kind: 'DIBACA_PENGHUNI', note: 'call', at: '2027-03-05T03:05:00.000Z' })
  ask({ id: 'unknown', kind: 'DIBACA_PENGHUNI', note: 'other' })
  apply()
  const done = { status: 'SELESAI', result: 'DISAMPAIKAN', done_by: 'PENGHUNI' }
  expect(task('call')).toMatchObject({ ...done, done_at: '2027-03-05T03:05:00.000Z', version: 2 })
  // Applying the same reading again must leave the version at 2.
  apply()
  expect(task('call')?.version).toBe(2)
  expect(failures).toEqual([])
})

test('one request that cannot be followed holds up no other', () => {
  addGuardian('mother')
  // Its occupant doesn't exist, so the consent below can't be stored.
  addGuardian('lost', { occupant_id: 'gone' })
  ask({ id: 'no tenant', kind: 'SETUJU_WALI', guardian_id: 'lost' })
  ask({ id: 'no time', kind: 'HUBUNGI', at: 'soon' })
  ask({ id: 'odd time', kind: 'BANGUNKAN', due_at: 'tomorrow' })
  ask({ id: 'yes', kind: 'SETUJU_WALI', note: 'Ade' })
  apply('lost', 'mother')
  // These are `no tenant` and `no time`. An unreadable due time is no failure: that task falls
  // back to the time of asking.
  expect(failures).toHaveLength(2)
  expect(task('no time')).toBeUndefined()
  expect(task('odd time')).toMatchObject({ due_at: '2027-03-05T03:00:00.000Z' })
  expect(guardian().status).toBe('AKTIF')
  // The failed consent left nothing half done on the guardian.
  expect(guardian('lost')).toMatchObject({ status: 'MENUNGGU', consent_id: null })
})

test('a consent is kept without a hash where its text was changed before it arrived', () => {
  addGuardian('mother')
  ask({ id: 'yes', kind: 'SETUJU_WALI', note: 'Ade Putra', at: '2027-03-05T01:00:00.000Z' })
  // Changed at 03:00, after the consent of 01:00, so the text the tenant saw can't be told any
  // more.
  changeSetting(app.db, 'kos', { gate: { enabled: true, retentionDays: 30 } })
  apply()
  expect(consents()).toMatchObject([{ granted: 1, signer_name: 'Ade Putra', text_hash: null }])
  // Stays equal to `at`, where a consent with a hash gets a later time, as in the first test.
  expect(consents()[0]!.updated_at).toBe(consents()[0]!.at)
  expect(failures).toEqual([])
})

test('what was forgotten after 90 days is not asked of the guard again', () => {
  // 94 days before the test's clock. The missing guardian isn't what stops it, since `early` above
  // got its task without one.
  ask({ id: 'old', kind: 'HUBUNGI', at: '2026-12-01T03:00:00.000Z' })
  apply()
  expect(task('old')).toBeUndefined()
})

test('a request that reaches the guard post after its time still sounds, once', () => {
  // This tick at 03:00 comes after the due time of 02:15, yet before the request is here. It must
  // not make the later tick skip the task.
  expect(tickGuardTasks(app.app.store())).toBeNull()
  addGuardian('mother', { status: 'AKTIF' })
  const at = '2027-03-05T02:00:00.000Z'
  ask({ id: 'wake', kind: 'BANGUNKAN', at, due_at: '2027-03-05T02:15:00.000Z' })
  apply()
  expect(tickGuardTasks(app.app.store())?.text).toBe('Waktunya: Bangunkan Ade, 101')
  // The same task is due as before, but has already sounded.
  expect(tickGuardTasks(app.app.store())).toBeNull()
})

test('two phones make the same of a request, and what somebody did about it stays', async () => {
  const { cloud, first, join } = await sharedStore()
  // The helpers work on `app`, so they now act on the first phone.
  app = first
  tenant = addGateTenant(first, '101', { name: 'Ade Putra' })
  // The track code is what the cloud is asked by below.
  addGuardian('mother', { track_code: 'link', updated_at: '2027-03-05T02:00:00.000Z' })
  await sync(first)
  const second = await join()
  const both = <T>(read: (phone: TestApp) => T) => [read(first), read(second)]

  cloud.tenants.askAsGuardian('link', 'SETUJU_WALI', { note: 'Ade' })
  const callId = cloud.tenants.askAsGuardian('link', 'HUBUNGI')
  await sync(first)
  // The guard takes the task, and a manager stops the guardian, before the other phone hears of it.
  const taskId = sharedIds.guardTask(callId)
  // From here the first phone is ahead: the task is taken at 03:00 and the guardian revoked at
  // 03:01.
  takeGuardTask(first.app.store(), taskId)
  setClock('03:01')
  revokeGuardian(first.app.store(), 'mother', 'SALAH_ORANG')
  setClock('03:10')
  // The second phone now meets the same requests by itself. Its fresh task and renewed consent
  // must not undo what the first phone did.
  await sync(second)
  for (let round = 0; round < 3; round++) await sync(second, first)
  // Both phones keep the taken task instead of one falling back to BARU.
  expect(both(({ db }) => findRow(db, 'kos_guard_tasks', taskId)?.status)).toEqual([
    ...['DIKERJAKAN', 'DIKERJAKAN'],
  ])
  expect(both(({ db }) => findRow(db, 'kos_guardians', 'mother')?.status)).toEqual([
    ...['DICABUT', 'DICABUT'],
  ])
  // Once the phones agree, further syncs must add nothing to the log; a moving cursor would mean
  // they keep answering each other.
  const { cursor } = cloud.sync.log()
  await sync(first, second, first)
  expect(cloud.sync.log().cursor).toBe(cursor)
})
