/*
 * Counts how many rooms are lived in now and how many nights they were taken in a span of days,
 * for the whole house, by room type and by amenity. Leases are cut to the span and added up per
 * room, then joined with the rooms in use and their specs; the tables only sum those records. Both
 * ends of the span count, so a length is the days between plus one.
 */
import type { LocalDb } from '../../db/local-db'
import { type Day, daysBetween } from '../../values/days'
import { roundMoney } from '../../values/rounding'
import { isLivedIn } from '../rooms/room-uses'
import {
  compareNatural,
  type KosUnit,
  type KosUnitType,
  noTypeSpecs,
  type UnitSpecs,
  unitFeatures,
  unitSpecs,
  unitTypeSpecs,
} from '../rooms/rooms'
import { RUNNING } from '../tenancies/lease-statuses'
import type { ReportSpan } from './report-span'
import { percentText, type ReportTable } from './report-table'

interface RoomNights {
  unit: KosUnit
  nights: number
  typeName: string
  specs: UnitSpecs
}

/** How full the house is now, and how full it was in these days. */
export function occupancyTables(db: LocalDb, { from, to }: ReportSpan) {
  // From 1 to 31 March there are 30 days between; plus one makes 31.
  const days = daysBetween(from, to) + 1
  const rooms = roomsWithNights(db, from, to)
  // Goes by the status of the room, while the nights go by the leases, so the two need not agree.
  const filled = rooms.filter(({ unit }) => isLivedIn(unit.status)).length
  const occupied = rooms.reduce((sum, { nights }) => sum + nights, 0)
  const possible = days * rooms.length
  // With 3 rooms, 93 possible and 44 occupied nights this is 49 / 3, rounded to 16. Without rooms
  // it is 0, which avoids a division by zero.
  const vacantDays = rooms.length > 0 ? roundMoney((possible - occupied) / rooms.length) : 0
  const tables: ReportTable[] = [
    {
      title: 'Keterisian',
      headers: ['', 'Nilai'],
      rows: [
        ['Kamar terisi sekarang', `${filled} dari ${rooms.length}`],
        ['Malam terisi di rentang ini', percentText(occupied, possible)],
        ['Rata-rata hari kosong per kamar', `${vacantDays} hari`],
      ],
    },
    {
      title: 'Terisi per jenis kamar',
      headers: ['Jenis kamar', 'Kamar', 'Terisi'],
      rows: groupedRows(rooms, days, ({ typeName }) => [typeName]),
    },
    {
      title: 'Terisi per fasilitas',
      headers: ['Fasilitas', 'Kamar', 'Terisi'],
      rows: groupedRows(rooms, days, ({ specs }) => amenitiesOf(specs)),
    },
  ]
  return { filled, rooms: rooms.length, tables }
}

/** What people ask for when they look at a room. */
const amenitiesOf = ({ ac, bathroom, window }: UnitSpecs) => [
  ac === 'AC' ? 'AC' : 'Tanpa AC',
  ...(bathroom === 'DALAM' ? ['KM dalam'] : []),
  ...(window && window !== 'TANPA' ? ['Ada jendela'] : []),
]

/**
 * A room counts once in each group that groupsOf names, so the rows by amenity can add up to more
 * rooms than the house has. Groups stand in the order in which the sorted rooms first bring them
 * up.
 */
function groupedRows(
  rooms: readonly RoomNights[],
  days: number,
  groupsOf: (room: RoomNights) => string[],
) {
  const groups = new Map<string, { rooms: number; nights: number }>()
  for (const room of rooms) {
    for (const name of groupsOf(room)) {
      const group = groups.get(name) ?? { rooms: 0, nights: 0 }
      groups.set(name, { rooms: group.rooms + 1, nights: group.nights + room.nights })
    }
  }
  return [...groups].map(([name, group]) => [
    name,
    group.rooms,
    percentText(group.nights, days * group.rooms),
  ])
}

/** All rooms that are in use, by their codes. */
function roomsWithNights(db: LocalDb, from: Day, to: Day): RoomNights[] {
  const nights = occupiedNights(db, from, to)
  // A type that was deleted still tells what its rooms are like.
  const types = new Map(
    db
      .select<KosUnitType>('SELECT * FROM kos_unit_types')
      .map((type) => [
        type.id,
        { isDeleted: type.deleted_at !== null, specs: unitTypeSpecs(type) },
      ]),
  )
  // Ordered by id first because the sort is stable: rooms with the same code then keep a fixed
  // order.
  return db
    .select<KosUnit>(
      "SELECT * FROM kos_units WHERE deleted_at IS NULL AND status <> 'NONAKTIF' ORDER BY id",
    )
    .sort((a, b) => compareNatural(a.code, b.code))
    .map((unit) => {
      // A deleted type lends its specs but not its name, so its rooms are listed under Tanpa
      // jenis.
      const type = types.get(unit.type_id ?? '')
      return {
        unit,
        nights: nights.get(unit.id) ?? 0,
        typeName: type && !type.isDeleted ? type.specs.name : 'Tanpa jenis',
        specs: unitSpecs(type?.specs ?? noTypeSpecs, unitFeatures(unit)),
      }
    })
}

/** A room never has more nights than there are days, however many leases it has. */
function occupiedNights(db: LocalDb, from: Day, to: Day) {
  const nights = new Map<string, number>()
  // Cuts each lease to the span. The day of moving out wins over the agreed end, and a lease with
  // neither runs to the last day. From 20 February to 10 March becomes 1 to 10 March.
  const stays = db.select<{ unitId: string; first: Day; last: Day }>(
    `SELECT unit_id AS unitId, max(start_on, ?1) AS first,
       min(coalesce(move_out_on, end_on, ?2), ?2) AS last
     FROM kos_leases
     WHERE deleted_at IS NULL AND (status IN ${RUNNING} OR status = 'SELESAI')
       AND start_on <= ?2 AND coalesce(move_out_on, end_on, ?2) >= ?1`,
    [from, to],
  )
  for (const { unitId, first, last } of stays) {
    // A lease that starts on the 20th with a move-out on the 15th passes the query, and would take
    // nights away.
    if (last < first) continue
    const sum = (nights.get(unitId) ?? 0) + daysBetween(first, last) + 1
    // If one tenant leaves on 10 March and the next starts that day, both count it: 10 + 22 = 32,
    // cut to 31.
    nights.set(unitId, Math.min(sum, daysBetween(from, to) + 1))
  }
  return nights
}
