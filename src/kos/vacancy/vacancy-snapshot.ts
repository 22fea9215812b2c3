/*
 * Works out what a building's public page shows from its settings, the day, the room types and the
 * rooms with their open leases, without reading from the database itself. vacancySnapshot first
 * settles whether there is a page at all, then gives each room that may be shown a vacancy through
 * vacancyStateOf and takes the list and the counts from that one result. For a room that somebody
 * is leaving, vacancyFreeFrom finds the day. Days are compared as text, which works because they
 * are written year first, as in 2026-03-01.
 */
import { addDays, type Day } from '../../values/days'
import { isTaken } from '../rooms/room-uses'
import { compareFloorThenCode } from '../rooms/rooms'
import type { KosLease } from '../tenancies/lease-records'
import type { VacancySettings } from './vacancy-settings'

export type OpenLease = Pick<KosLease, 'status' | 'start_on' | 'end_on' | 'move_out_on'>

export interface VacancyRoom {
  id: string
  code: string
  floor: number
  /**
   * A room with null here can still be listed and counted in the totals, but it falls under no
   * type.
   */
  typeId: string | null
  status: string
  leases: readonly OpenLease[]
}

export interface VacancyType {
  id: string
  name: string
  isActive: boolean
  /**
   * Below 1 means that there is no monthly price.
   */
  monthlyIdr: number
  photoIds: readonly string[]
}

export type VacancySnapshot = ReturnType<typeof vacancySnapshot>

/** What the public page of a building shows. */
export function vacancySnapshot(
  settings: VacancySettings,
  today: Day,
  types: readonly VacancyType[],
  rooms: readonly VacancyRoom[],
) {
  const activeTypes = types.filter(({ isActive }) => isActive)
  if (!settings.enabled) return { visible: false, reason: 'OFF' } as const
  // One active type with a price is enough. This holds even when show_price is off and no price
  // would be shown.
  if (!activeTypes.some(({ monthlyIdr }) => monthlyIdr >= 1)) {
    return { visible: false, reason: 'NO_PRICE' } as const
  }
  // Rooms dropped here are missing from the occupancy as well as from the list. The filter makes a
  // new array, so sorting leaves the caller's rooms as they were.
  const shown = rooms
    .filter(({ id, status }) => status !== 'NONAKTIF' && !settings.hidden_unit_ids.includes(id))
    .sort(compareFloorThenCode)
    .map((room) => ({ ...room, vacancy: vacancyStateOf(room, settings, today) }))
  return {
    visible: true,
    reason: null,
    rooms: settings.show_codes
      ? shown.flatMap(({ id, code, floor, typeId, vacancy }) =>
          vacancy ? { id, code, floor, typeId, ...vacancy } : [],
        )
      : [],
    types: activeTypes.flatMap(({ id, name, monthlyIdr, photoIds }) => {
      // A type without rooms to show is left out, while one whose rooms are all taken stays, with
      // 0 now.
      const ofType = shown.filter(({ typeId }) => typeId === id)
      if (ofType.length === 0) return []
      const price = settings.show_price && monthlyIdr >= 1 ? monthlyIdr : null
      return { id, name, price, ...countVacant(ofType), photos: photoIds }
    }),
    totals: countVacant(shown),
    occupancy: settings.show_occupancy
      ? {
          occupied: shown.filter(({ status }) => isTaken(status)).length,
          total: shown.length,
        }
      : null,
  } as const
}

interface Vacancy {
  /** Free now, or soon. */
  state: 'KOSONG' | 'SEGERA'
  /** The first free day; null: it is free already. */
  from: Day | null
}

const countVacant = (rooms: readonly { vacancy: Vacancy | null }[]) => ({
  now: rooms.filter(({ vacancy }) => vacancy?.state === 'KOSONG').length,
  soon: rooms.filter(({ vacancy }) => vacancy?.state === 'SEGERA').length,
})

/** null: nobody can have the room. */
export function vacancyStateOf(
  { status, leases }: Pick<VacancyRoom, 'status' | 'leases'>,
  { show_soon }: Pick<VacancySettings, 'show_soon'>,
  today: Day,
): Vacancy | null {
  // This must come before the look at the status: a room can be KOSONG today and yet be booked
  // from 1 April.
  if (leases.some((lease) => isToCome(lease, today))) return null
  if (status === 'KOSONG') return { state: 'KOSONG', from: null }
  const isLeaving = leases.some((lease) => lease.status === 'AKAN_KELUAR')
  if (status !== 'AKAN_KOSONG' || !show_soon || !isLeaving) return null
  const from = vacancyFreeFrom(leases, today)
  // A free day equal to today means that the last day has passed while the status still has
  // somebody in the room, so no day is promised.
  return from && from > today ? { state: 'SEGERA', from } : null
}

/** Booked, or signed for a later day. A renewal that was taken back ends before it begins. */
const isToCome = ({ status, start_on, move_out_on }: OpenLease, today: Day) =>
  status === 'DIPESAN' ||
  (start_on !== null && start_on > today && (move_out_on === null || move_out_on >= start_on))

/** The first day on which nobody has the room any more; null: there is none yet. */
export function vacancyFreeFrom(leases: readonly OpenLease[], today: Day): Day | null {
  let free = today
  const inOrder = [...leases].sort((a, b) => ((a.start_on ?? '') < (b.start_on ?? '') ? -1 : 1))
  for (const { start_on, end_on, move_out_on } of inOrder) {
    // The room is free before this lease begins, so the answer is found. Later leases start no
    // earlier and are passed over in the same way.
    if (start_on && free < start_on) continue
    // A move-out day goes before the end of the lease, whether it is earlier or later.
    const lastDay = move_out_on ?? end_on
    if (!lastDay) return null
    // The last day still belongs to the tenant: 31 March gives 1 April. A lease that ended before
    // today does not pull the day back.
    if (lastDay >= free) free = addDays(lastDay, 1)
  }
  return free
}
