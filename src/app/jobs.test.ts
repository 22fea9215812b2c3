import { expect, test } from 'vitest'
import { addBilledLease } from '../../test/billed-leases'
import { addRoom } from '../../test/rooms'
import { addStaff, signInAs, testStore } from '../../test/store'
import { setAppClock } from '../db/clock'
import { jobs } from './jobs'

test('rooms and bills are brought up to date for who signs in, on a new day and every hour', async () => {
  const store = await testStore()
  const { app, db } = store
  const setClock = (time: string) => setAppClock(() => new Date(`2025-03-${time}:00.000Z`))
  setClock('20T03:00')
  const unitId = addRoom(store)
  addBilledLease(app, unitId, { start_on: '2025-03-15' })
  const refresh = jobs(app).at(-1)!
  const done = async () => {
    await refresh.run()
    const [room] = db.select<{ status: string }>('SELECT status FROM kos_units')
    const bills = db.select('SELECT id FROM bill_invoices').length
    db.execute("UPDATE kos_units SET status = 'KOSONG'")
    db.execute('DELETE FROM bill_invoices')
    return [room?.status, bills]
  }
  app.setUser(undefined)
  expect(await done()).toEqual(['TERISI', 0])
  signInAs(store, addStaff(store, 'PETUGAS'))
  expect(await done()).toEqual(['TERISI', 1])
  setClock('20T03:59')
  expect(await done()).toEqual(['KOSONG', 0])
  setClock('20T04:00')
  expect(await done()).toEqual(['TERISI', 1])
  // Midnight in Jakarta.
  setClock('20T16:59')
  await done()
  setClock('20T17:00')
  expect(await done()).toEqual(['TERISI', 1])
})
