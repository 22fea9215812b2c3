/*
 * Gathers the occupants from five separate services as "room name" strings and fails the calling
 * test unless the five agree, so callers get one list to check.
 */
import { expect } from 'vitest'
import { inhabitedRooms } from '../src/kos/announcements/audience'
import { listGateTenants } from '../src/kos/gate/gate-tenants'
import { currentOccupants } from '../src/kos/parcels/recipients'
import { listRoomBoard } from '../src/kos/rooms/room-listing'
import { refreshUnitStatuses } from '../src/kos/rooms/room-status'
import { listResidents } from '../src/kos/tenants/residents'
import type { TestApp } from './store'

/** Who lives in each room today, "A1 Sari", as all lists have it; a booked room is nobody's yet. */
export function whoLivesHere({ app, db }: TestApp): string[] {
  const store = app.store()
  // Comes before the lists are read, because the board entry below filters on unit.status.
  refreshUnitStatuses(db)
  const occupants = new Map(
    currentOccupants(db).map(({ id, unitCode, name }) => [id, `${unitCode} ${name}`]),
  )
  // Announcements give only ids, so names come from the parcels map; an id missing there becomes
  // "A1 ?" and fails the comparison instead of vanishing.
  const lists = {
    parcels: [...occupants.values()],
    board: listRoomBoard(store).flatMap(({ unit, lease }) =>
      lease && unit.status !== 'DIPESAN' ? `${unit.code} ${lease.tenantName}` : [],
    ),
    gate: listGateTenants(store).map(({ unitCode, displayName }) => `${unitCode} ${displayName}`),
    rt: listResidents(store).map(({ roomCode, name }) => `${roomCode} ${name}`),
    announcements: inhabitedRooms(db).flatMap((room) =>
      room.occupants.map((id) => occupants.get(id) ?? `${room.code} ?`),
    ),
  }
  // Order is no difference, but a name listed twice is.
  const answers = Object.values(lists).map((list) => list.toSorted())
  for (const answer of answers) expect(answer, JSON.stringify(lists)).toEqual(answers[0])
  return answers[0]!
}
