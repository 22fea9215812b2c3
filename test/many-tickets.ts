/*
 * Spreads tickets over the rooms in turn and gives each a log that matches its status. Open
 * tickets take the numbers from G-0001, the finished ones continue after them. `addTicket` derives
 * the rest from the running index and the time of the report.
 */
import { appClock, isoUtc } from '../src/db/clock'
import { newRow } from '../src/db/ids'
import type { LocalDb } from '../src/db/local-db'
import { insertRow } from '../src/db/rows'

const HOUR = 60 * 60 * 1000
const categories = ['LAMPU', 'AC', 'AIR', 'PINTU', 'WIFI', 'KEBERSIHAN']
/**
 * BIASA stands twice to get half of the tickets. The index is shifted by two bits before the
 * lookup, so the urgency changes every four tickets and is not tied to the status, which also
 * repeats every four.
 */
const urgencies = ['BIASA', 'BIASA', 'PENTING', 'DARURAT']

/** What each status has been through. */
const histories = {
  DITERIMA: ['DITERIMA'],
  DIKERJAKAN: ['DITERIMA', 'DIKERJAKAN'],
  SELESAI: ['DITERIMA', 'DIKERJAKAN', 'SELESAI'],
  DIBUKA_LAGI: ['DITERIMA', 'SELESAI', 'DIBUKA_LAGI'],
  BERES: ['DITERIMA', 'DIKERJAKAN', 'SELESAI', 'BERES'],
}

const openStatuses = ['DITERIMA', 'DIKERJAKAN', 'SELESAI', 'DIBUKA_LAGI'] as const

/** For a house that has rooms: open tickets of the last days, and before them one an hour that is done. */
export function fillWithTickets(db: LocalDb, { open, done }: { open: number; done: number }) {
  const rooms = db.select<{ id: string; location_id: string | null }>(
    'SELECT id, location_id FROM kos_units ORDER BY code',
  )
  const now = appClock().getTime()
  db.transaction(() => {
    for (let index = 0; index < open; index++) {
      // Ages run from 0 to 99 hours and start again. As 100 is a multiple of four, the second
      // status is at least 1 hour old, the third 2 and the fourth 3, so no log entry lies in the
      // future.
      addTicket(index, openStatuses[index % openStatuses.length]!, now - (index % 100) * HOUR)
    }
    for (let index = 0; index < done; index++) {
      addTicket(open + index, 'BERES', now - (100 + index) * HOUR)
    }
  })

  function addTicket(index: number, status: keyof typeof histories, reportedAt: number) {
    const created_at = isoUtc(new Date(reportedAt))
    const stamps = { created_at, updated_at: created_at }
    const { id } = newRow()
    // Without rooms the index is NaN and the room undefined, so both ids become null.
    const room = rooms[index % rooms.length]
    insertRow(db, 'kos_tickets', {
      ...stamps,
      id,
      number: `G-${String(index + 1).padStart(4, '0')}`,
      unit_id: room?.id ?? null,
      location_id: room?.location_id ?? null,
      area: 'KAMAR',
      category: categories[index % categories.length]!,
      urgency: urgencies[(index >> 2) % urgencies.length]!,
      status,
      rating: status === 'BERES' ? 4 : null,
      internal_note: 'Sudah tiga hari begini, mohon dicek',
    })
    // Step 0 has no earlier status and gets null; each later step follows an hour after the one
    // before.
    histories[status].forEach((to_status, step, all) => {
      insertRow(db, 'kos_ticket_logs', {
        ...stamps,
        id: newRow().id,
        ticket_id: id,
        from_status: all[step - 1] ?? null,
        to_status,
        at: isoUtc(new Date(reportedAt + step * HOUR)),
      })
    })
  }
}
