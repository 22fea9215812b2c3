/*
 * Runs the app's background jobs by hand under a pretend clock and checks when they act, what they
 * leave alone and how they bear failures. Jobs are picked by their place at the end of the list:
 * the last one refreshes rooms and bills, the one before it removes old data. Adding a job at the
 * end therefore breaks these tests. Time zones matter, as a business day starts at 17:00 UTC.
 */
import { expect, test, vi } from 'vitest'
import { addRunningLease } from '../../test/billed-leases'
import { addRoom } from '../../test/rooms'
import { addStaff, signInAs, testStore } from '../../test/store'
import { setAppClock } from '../db/clock'
import { findRow, insertRow } from '../db/rows'
import { jobs } from './jobs'

test('rooms and bills are brought up to date for who signs in, on a new day and every hour', async () => {
  const store = await testStore()
  const { app, db } = store
  const setClock = (time: string) => setAppClock(() => new Date(`2025-03-${time}:00.000Z`))
  setClock('20T03:00')
  const unitId = addRoom(store)
  addRunningLease(app, unitId, { start_on: '2025-03-15' })
  const refresh = jobs(app).at(-1)!
  // Reads the result, then spoils it: the room is set to KOSONG and the bills are deleted. The
  // next call thus shows whether the pass ran again, as KOSONG with 0 bills means that it did not.
  const done = async () => {
    await refresh.run()
    const [room] = db.select<{ status: string }>('SELECT status FROM kos_units')
    const bills = db.select('SELECT id FROM bill_invoices').length
    db.execute("UPDATE kos_units SET status = 'KOSONG'")
    db.execute('DELETE FROM bill_invoices')
    return [room?.status, bills]
  }
  app.setUser(undefined)
  // With nobody signed in the rooms are refreshed, but no bills are made.
  expect(await done()).toEqual(['TERISI', 0])
  signInAs(store, addStaff(store, 'PETUGAS'))
  // The clock stands still; the other user alone makes the pass due.
  expect(await done()).toEqual(['TERISI', 1])
  setClock('20T03:59')
  // 59 minutes after the last pass nothing is due; at 04:00 the full hour has gone by.
  expect(await done()).toEqual(['KOSONG', 0])
  setClock('20T04:00')
  expect(await done()).toEqual(['TERISI', 1])
  // Midnight in Jakarta.
  setClock('20T16:59')
  // Sets the last pass to 23:59 in Jakarta. The next one comes a minute later, so only the new day
  // can be its cause.
  await done()
  setClock('20T17:00')
  expect(await done()).toEqual(['TERISI', 1])
})

test('who signs in while the first pass ends finds the bills of the day at once', async () => {
  const store = await testStore()
  const { app, db, ownerId } = store
  setAppClock(() => new Date('2025-03-20T03:00:00.000Z'))
  addRunningLease(app, addRoom(store), { start_on: '2025-03-15' })
  app.setUser(undefined)
  const refresh = jobs(app).at(-1)!
  // Noted by the last step. Bills were left out, as nobody was there.
  const last = 'mobile_meta.customer_auto_merge_cursor'
  // Signs the owner in while the pass is still running, after the bills were skipped.
  const stop = db.onChange((names) => names.has(last) && signInAs(store, ownerId))
  app.work.add(refresh)
  app.work.start()
  await app.work.run(refresh)
  stop()
  // Nothing here runs the job a second time: the sign-in itself must lead to another pass, without
  // waiting for the hour.
  await vi.waitFor(() => expect(db.select('SELECT id FROM bill_invoices')).toHaveLength(1))
  await app.work.stop()
})

test('a clock that leaps by months deletes nothing before it shows a later day, too', async () => {
  const store = await testStore()
  const { app, db } = store
  const stamps = { created_at: '2025-03-01T00:00:00.000Z', updated_at: '2025-03-01T00:00:00.000Z' }
  insertRow(db, 'kos_gate_cards', { id: 'card', code: 'x', revoked_at: '2025-03-01', ...stamps })
  const removal = jobs(app).at(-2)!
  const isKeptOn = async (day: string) => {
    setAppClock(() => new Date(`${day}T03:00:00.000Z`))
    await removal.run()
    return findRow(db, 'kos_gate_cards', 'card')?.deleted_at === null
  }
  const kept: boolean[] = []
  // The first leap to 2031 is not believed, nor is the second after the clock went back. Only when
  // 2031-01-02 follows 2031-01-01 does the card go.
  for (const day of ['2025-03-20', '2031-01-01', '2025-03-20', '2031-01-01', '2031-01-02']) {
    kept.push(await isKeptOn(day))
  }
  expect(kept).toEqual([true, true, true, true, false])
})

test('what fails is logged and holds up nothing else', async () => {
  setAppClock(() => new Date('2025-03-20T03:00:00.000Z'))
  const store = await testStore()
  const { app, db } = store
  const unitId = addRoom(store)
  const { id: leaseId } = addRunningLease(app, unitId, { start_on: '2025-03-15' })
  const stamps = { created_at: '2024-01-01T00:00:00.000Z', updated_at: '2024-01-01T00:00:00.000Z' }
  insertRow(db, 'kos_guardians', {
    id: 'guardian',
    occupant_id: 'x',
    lease_id: leaseId,
    relation: 'IBU',
    name: 'Ratna',
    status: 'DICABUT',
    ...stamps,
  })
  insertRow(db, 'kos_gate_cards', { id: 'card', code: 'x', revoked_at: '2024-01-01', ...stamps })
  // Makes the passes that need these tables throw, in the midst of others that still have work to
  // do.
  db.execute('DROP TABLE kos_guard_tasks; DROP TABLE kos_gate_events')
  // An error that escaped a job would end the test here, so failures have to be caught and logged
  // further in.
  for (const { run } of jobs(app)) await run()
  expect(findRow(db, 'kos_guardians', 'guardian')).toMatchObject({ name: 'Wali dihapus' })
  expect(findRow(db, 'kos_gate_cards', 'card')).toMatchObject({ deleted_at: expect.any(String) })
  const sources = app.errorLog.recentSnapshot().map(({ source }) => source)
  expect(sources).toEqual(expect.arrayContaining(['gate book', 'guard tasks']))
})
