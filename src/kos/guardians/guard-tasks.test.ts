/*
 * Checks guard tasks from the pure step rules up to the guard post's list, alarm and rights. The
 * first two tables call the rules directly with made-up tasks; the other tests insert rows into a
 * fresh store and go through app.core.guardians. The clock is fixed at 20:00 UTC before each test
 * and moved by hand. Texts on the cards show local time, seven hours later, so 20:00 reads as
 * 03.00.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addGateTenant } from '../../../test/gate'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newId } from '../../db/ids'
import { findRow, insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { saveKosSettings } from '../settings/kos-settings'
import { setStaffRights } from '../staff-jobs/staff-jobs'
import { applyGuardTaskAction, type GuardTask, guardTaskView } from './guard-task-steps'

let app: TestApp & { ownerId: string }
let tenant: ReturnType<typeof addGateTenant>

beforeEach(async () => {
  app = await testStore()
  tenant = addGateTenant(app, '101', { name: 'Ade Putra' })
  atClock('20:00')
})
// The clock is shared by the whole module, so a fixed time left in place would reach into later
// tests.
afterEach(() => setAppClock(undefined))

const day = (clock: string) => `2027-01-04T${clock}:00.000Z`
const atClock = (clock: string) => setAppClock(() => new Date(day(clock)))

/** As it arrives from the cloud or another phone; due at that time, in UTC. */
function addTask(due: string, task: Partial<NewRow<'kos_guard_tasks'>> = {}) {
  // The row gets version 1 on insert, which the version numbers expected below count from.
  const { occupantId: occupant_id, unitId: unit_id, locationId: location_id } = tenant
  const [id, at] = [newId(), day(due)]
  insertRow(app.db, 'kos_guard_tasks', {
    id,
    request_id: id,
    kind: 'BANGUNKAN',
    occupant_id,
    unit_id,
    location_id,
    due_at: at,
    created_at: at,
    updated_at: at,
    ...task,
  })
  return id
}
const stored = (id: string) => findRow(app.db, 'kos_guard_tasks', id)!
const { list, tick } = {
  list: () => app.core.guardians.tasks(),
  tick: () => app.core.guardians.tick()?.text ?? null,
}
const card = (id: string) => list().find((task) => task.id === id)!

// The rows stand on both sides of each limit: a wake-up escalates at 10 minutes late, shows the
// owner's number at 30 and expires at 60, while a call expires at 12 hours. The phase stays AKTIF
// on an expiring row because the view is taken of the task before the change is applied.
test.each([
  ['BANGUNKAN', '04:59', undefined, 'NANTI', false],
  ['BANGUNKAN', '05:09', undefined, 'AKTIF', false],
  ['BANGUNKAN', '05:10', 'NAIK', 'AKTIF', false],
  ['BANGUNKAN', '05:30', 'NAIK', 'AKTIF', true],
  ['BANGUNKAN', '06:00', 'TIDAK_TERJAWAB', 'AKTIF', true],
  ['HUBUNGI', '16:59', 'NAIK', 'AKTIF', true],
  ['HUBUNGI', '17:00', 'TIDAK_TERJAWAB', 'AKTIF', true],
])('%s due at 05:00 and untouched at %s: %s', (kind, now, effect, phase, ownerContact) => {
  // With due_at null the time comes from created_at, so the fallback in taskTime is tested too.
  const task = { kind, status: 'BARU', due_at: null, created_at: day('05:00') } as GuardTask
  expect(applyGuardTaskAction(task, { type: 'TICK' }, day(now)).effect).toBe(effect)
  expect(guardTaskView(task, day(now))).toEqual({ phase, ownerContact })
  // A task that somebody has taken no longer escalates, but it expires at the same minute as an
  // untouched one.
  const taken = applyGuardTaskAction({ ...task, status: 'DIKERJAKAN' }, { type: 'TICK' }, day(now))
  expect(taken.effect).toBe(effect === 'NAIK' ? undefined : effect)
})

test.each([
  ['BARU', 'AMBIL', undefined],
  ['SELESAI', 'AMBIL', 'SUDAH_SELESAI'],
  ['DIKERJAKAN', 'BATAL', undefined],
  ['TIDAK_TERJAWAB', 'BATAL', 'SUDAH_SELESAI'],
  ['TIDAK_TERJAWAB', 'HASIL', undefined],
  ['DIBATALKAN', 'HASIL', 'SUDAH_SELESAI'],
] as const)('a task %s and %s: %s', (status, type, error) => {
  const task = { kind: 'HUBUNGI', status, created_at: day('05:00') } as GuardTask
  // One action object serves all three types; steps that don't need by or result ignore them.
  // TIDAK_ADA is valid for this kind, so the errors expected here come from the status alone.
  const step = applyGuardTaskAction(task, { type, by: 'u1', result: 'TIDAK_ADA' }, day('05:30'))
  expect(step.error).toBe(error)
  // A refused step must bring no changes, and an accepted one at least one.
  expect(Object.keys(step.changes).length > 0).toBe(!error)
})

test('the guard takes a task, says what came of it, and each is recorded once', () => {
  const id = addTask('20:00', { urgent: 1, note: 'Ujian' })
  expect(card(id)).toMatchObject({
    title: 'Bangunkan Ade, 101',
    details: 'Diminta Wali (Lainnya) · jam 03.00',
    urgent: 'Penting, kabar keluarga',
    note: 'Catatan: Ujian',
    state: 'Sekarang',
    canTake: true,
    pause: null,
  })
  app.core.guardians.takeTask(id)
  // The second tap returns before the row or the audit is written: version 2 is the insert plus
  // one take.
  app.core.guardians.takeTask(id)
  expect(stored(id)).toMatchObject({ status: 'DIKERJAKAN', version: 2 })
  expect(card(id)).toMatchObject({ canTake: false, takenBy: 'Dikerjakan Sari Dewi' })
  const result = (code: string) => app.core.guardians.recordTaskResult(id, code)
  // DISAMPAIKAN is a known code, but not one for a wake-up, so it is refused while the task is
  // still open.
  expect(() => result('DISAMPAIKAN')).toThrow('Pilih hasil yang sesuai')
  result('DIBANGUNKAN')
  expect(() => result('DIBANGUNKAN')).toThrow('Tugas ini sudah selesai')
  expect(card(id)).toMatchObject({ state: 'Sudah dibangunkan 03.00', results: [] })
  // Version 3 shows that neither of the two refused results wrote to the row.
  expect(stored(id)).toMatchObject({ done_by: app.ownerId, version: 3 })
  expect(activityLog(app, { entityId: id })).toMatchObject([
    { action: 'KOS_GUARD_TASK_TAKE', after: { status: 'DIKERJAKAN', result: null } },
    { action: 'KOS_GUARD_TASK_RESULT', after: { status: 'SELESAI', result: 'DIBANGUNKAN' } },
  ])
})

test('what is due stands first, then what comes, then what was closed lately', () => {
  const closed = { status: 'SELESAI', kind: 'HUBUNGI', result: 'DISAMPAIKAN' }
  const byTenant = addTask('12:00', { ...closed, done_by: 'PENGHUNI' })
  const [later, now] = [addTask('21:00'), addTask('19:30')]
  // Two hours late for a wake-up, so past its 60 minutes: it is listed as unanswered, among the
  // closed tasks.
  const missed = addTask('18:00')
  // Thirteen hours back and missing from the expected list, while the one closed from 12:00 is
  // still shown.
  addTask('07:00', { ...closed, done_by: app.ownerId })
  addTask('20:00', { location_id: 'elsewhere' })
  expect(list().map(({ id, state }) => [id, state])).toEqual([
    [now, 'Sekarang'],
    [later, 'Nanti'],
    [missed, 'Tidak terjawab'],
    [byTenant, 'Ade sudah membaca dan akan menghubungi.'],
  ])
})

test('every task rings once on this phone, also one that came late, and is given up in time', () => {
  const wakeUp = addTask('21:00')
  expect(tick()).toBeNull()
  atClock('21:01')
  expect(tick()).toBe('Waktunya: Bangunkan Ade, 101')
  // Arrives when its time is 16 minutes past. The wake-up has rung already, so only this one is
  // left to ring for.
  const late = addTask('20:45', { kind: 'HUBUNGI' })
  expect(tick()).toBe('Waktunya: Minta Ade menghubungi Wali, 101')
  // Both are due, but neither may ring: one is in somebody's hands and the other belongs to
  // another location.
  addTask('20:50', { status: 'DIKERJAKAN' })
  addTask('20:50', { location_id: 'elsewhere' })
  expect(tick()).toBeNull()
  // Ringing is remembered in the phone's own metadata, so the task row isn't touched.
  expect(stored(wakeUp).version).toBe(1)

  // The wake-up is now 60 minutes late and is given up. The call is 75 minutes late, far from its
  // 12 hours, and stays open without ringing again.
  atClock('22:00')
  expect(tick()).toBeNull()
  expect(stored(wakeUp)).toMatchObject({
    status: 'TIDAK_TERJAWAB',
    done_at: day('22:00'),
    version: 2,
  })
  expect(stored(late).status).toBe('BARU')
  // A task that was given up still accepts a result. Nobody had taken it, so whoever reports is
  // also noted as the taker.
  app.core.guardians.recordTaskResult(wakeUp, 'TIDAK_ADA')
  expect(stored(wakeUp)).toMatchObject({ status: 'SELESAI', taken_by: app.ownerId })
})

test('the requests of a guardian rest for a day', () => {
  const { values } = app.core.guardians.form(tenant.occupantId)
  const mother = { ...values, name: 'Ratna', phone: '081200000001' }
  const { id: guardian_id } = app.core.guardians.add(tenant.occupantId, mother)
  app.core.guardians.recordConsent(guardian_id, 'Ade')
  const task = card(addTask('20:00', { guardian_id, kind: 'HUBUNGI' }))
  expect(task.title).toBe('Minta Ade menghubungi Ratna, 101')
  expect(task.pause?.reasons).toHaveLength(3)
  expect(() => app.core.guardians.pauseRequests(guardian_id, 'BOSAN')).toThrow('Pilih alasan')
  app.core.guardians.pauseRequests(guardian_id, 'TERLALU_SERING')
  // Exactly 24 hours after the fixed clock. Version 3 counts the insert, the consent and the
  // pause; the unknown reason before it added nothing.
  const until = '2027-01-05T20:00:00.000Z'
  expect(findRow(app.db, 'kos_guardians', guardian_id)).toMatchObject({
    paused_until: until,
    version: 3,
  })
  expect(activityLog(app, { action: 'KOS_GUARDIAN_PAUSE' })).toMatchObject([
    { entity_id: guardian_id, after: { reason: 'TERLALU_SERING', until } },
  ])
  expect(app.core.guardians.list(tenant.occupantId).guardians[0]?.status).toBe(
    'Bisa melihat jam keluar-masuk sejak 5 Jan. Permintaan dijeda sampai 6 Jan 03.00.',
  )
})

test('who may not work at the guard post neither rings, gives up nor does anything', () => {
  const guard = addStaff(app, 'PETUGAS')
  // Long past its limit, so a tick by somebody with the right would close it. That it stays BARU
  // shows that the right is checked before tasks are given up.
  const id = addTask('18:00')
  const waiting = addTask('20:00')
  setStaffRights(app.app.store(), guard, { job: 'SATPAM', gate: false })
  signInAs(app, guard)
  expect(tick()).toBeNull()
  expect(stored(id).status).toBe('BARU')
  expect(card(waiting)).toMatchObject({ canTake: false, results: [], pause: null })
  expect(() => app.core.guardians.takeTask(waiting)).toThrow('Izin Pos jaga belum dinyalakan')

  signInAs(app, app.ownerId)
  setStaffRights(app.app.store(), guard, { gate: true })
  signInAs(app, guard)
  // The older task is given up in this same tick, so only the one due at 20:00 rings; being due
  // this very minute is enough.
  expect(tick()).toBe('Waktunya: Bangunkan Ade, 101')
  signInAs(app, app.ownerId)
  // The guard's own right is still on; switching the gate off in the settings is enough to refuse
  // the action.
  saveKosSettings(app.app.store(), { gate: { enabled: false } })
  signInAs(app, guard)
  expect(() => app.core.guardians.takeTask(waiting)).toThrow('Izin Pos jaga belum dinyalakan')
})
