/*
 * Drives the closing of finished tickets through a test store under a clock that the test sets,
 * then reads the rows and logs back. One ticket is finished and a second stays open, to show what
 * a pass leaves alone. The clock is shared state, hence the reset after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { addRoom } from '../../../test/rooms'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow } from '../../db/rows'
import { autoCloseFinishedTickets } from './close-finished-tickets'
import { ticketLogRows } from './ticket-logs'

afterEach(() => setAppClock(undefined))

test('a repair that nobody complains of for three days is closed, once', async () => {
  const setClock = (time: string) => setAppClock(() => new Date(`2026-03-${time}:00.000Z`))
  setClock('05T03:00')
  const app = await testStore()
  const { tickets } = app.core
  const report = () => {
    const unitId = addRoom(app)
    return tickets.report({ unitId, area: 'KAMAR', category: 'AC', urgency: 'BIASA', note: '' }, [])
  }
  const [id, open] = [await report(), await report()]
  setClock('06T03:00')
  await tickets.changeStatus(id, 'SELESAI')
  const close = () => autoCloseFinishedTickets(app.app.store())
  // One minute short of three days after the repair was finished at 06T03:00.
  setClock('09T02:59')
  expect(await close()).toBe(0)

  setClock('10T03:00')
  signInAs(app, addStaff(app, 'GUDANG'))
  // The ticket is due by now, but this role may not operate services, so the pass gives 0 and
  // leaves it.
  expect(await close()).toBe(0)
  signInAs(app, addStaff(app, 'PETUGAS'))
  const { version } = findRow(app.db, 'kos_tickets', id)!
  expect(await close()).toBe(1)
  expect(await close()).toBe(0)
  const closed = { status: 'SELESAI_TANPA_KONFIRMASI', version: version! + 1 }
  expect(findRow(app.db, 'kos_tickets', id)).toMatchObject(closed)
  expect(findRow(app.db, 'kos_tickets', open)).toMatchObject({ status: 'DITERIMA' })
  const logs = ticketLogRows(app.db, id)
  expect(logs).toHaveLength(3)
  // The log bears the moment the ticket fell due, not 10T03:00, when the pass ran.
  expect(logs.at(-1)).toMatchObject({ from_status: 'SELESAI', at: '2026-03-09T03:00:00.000Z' })

  // Another phone closed it at the same time, and its version of the ticket came later.
  app.db.execute("UPDATE kos_tickets SET status = 'SELESAI' WHERE id = ?", [id])
  // The log id is made from the ticket and its closing time, so closing again adds no fourth row.
  expect(await close()).toBe(1)
  expect(ticketLogRows(app.db, id)).toHaveLength(3)
})
