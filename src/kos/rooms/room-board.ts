/*
 * Builds the whole room board in one go: every filter with its count, its floors and their tiles.
 * roomBoard reads the rows once through listRoomBoard, makes one tile for each, and then sends the
 * same pairs of row and tile through each filter and on to floorsOf. The filters test the row,
 * which knows more than the tile does. The order of floors and tiles comes from the listing and
 * isn't sorted again here, so it has to arrive by floor and code.
 */
import type { StoreService } from '../../store/store-service'
import { shortDateText } from '../../values/days'
import { kosFeatureOn } from '../settings/kos-settings'
import { listRoomBoard, type RoomBoardRow, roomStatusText, roomTone } from './room-listing'
import { isClosed } from './room-uses'
import { unitFloor } from './rooms'

/**
 * A room can match several filters, so the counts needn't add up to the number of rooms. The order
 * here is the order on the screen.
 */
const filters: { key: string; label: string; matches: (row: RoomBoardRow) => boolean }[] = [
  { key: 'ALL', label: 'Semua', matches: () => true },
  { key: 'KOSONG', label: 'Kosong', matches: ({ unit }) => unit.status === 'KOSONG' },
  { key: 'TELAT', label: 'Telat', matches: ({ lateDays }) => lateDays > 0 },
  {
    key: 'AKAN_KOSONG',
    label: 'Akan kosong',
    matches: ({ unit }) => unit.status === 'AKAN_KOSONG',
  },
  { key: 'DIPESAN', label: 'Dipesan', matches: ({ unit }) => unit.status === 'DIPESAN' },
  {
    key: 'PERBAIKAN',
    label: 'Perbaikan',
    // Takes in rooms out of use ('NONAKTIF') as well as those in repair.
    matches: ({ unit }) => isClosed(unit.status),
  },
  { key: 'AC', label: 'AC', matches: ({ specs }) => specs.ac === 'AC' },
  { key: 'KM_DALAM', label: 'KM dalam', matches: ({ specs }) => specs.bathroom === 'DALAM' },
  {
    key: 'JENDELA',
    label: 'Ada jendela',
    // Null means that nothing is known about a window, which is no reason to promise one.
    matches: ({ specs }) => specs.window !== null && specs.window !== 'TANPA',
  },
]

export interface RoomTile {
  id: string
  code: string
  /** "TELAT" when bills are late, whatever the status. */
  tone: string
  statusText: string
  tenantName: string | undefined
  /** "s/d 12 Jan" of a booking. */
  bookedText: string | undefined
  /** Only where several buildings may have a room of the same code. */
  buildingName: string | undefined
  hasAc: boolean
  hasBathroom: boolean
  /** For screen readers. */
  label: string
}

export interface BoardFloor {
  floor: number
  title: string
  subtitle: string
  tiles: RoomTile[]
}

export interface BoardFilter {
  key: string
  label: string
  floors: BoardFloor[]
}

export interface RoomBoard {
  canSetUp: boolean
  hasTimeline: boolean
  /**
   * True only when there are no rooms at all; a filter that matches nothing has empty floors
   * instead.
   */
  isEmpty: boolean
  /** What each filter leaves, so that choosing one takes no time. */
  filters: BoardFilter[]
}

export function roomBoard(store: StoreService): RoomBoard {
  const rows = listRoomBoard(store)
  // Counts the buildings of the rooms listed, so a second building without rooms doesn't put names
  // on the tiles.
  const severalBuildings = new Set(rows.map(({ unit }) => unit.location_id)).size > 1
  const rooms = rows.map((row) => ({ row, tile: roomTile(row, severalBuildings) }))
  return {
    canSetUp: store.hasPermission('settings.manage'),
    hasTimeline: kosFeatureOn(store.db, 'timeline'),
    isEmpty: rows.length === 0,
    filters: filters.map(({ key, label, matches }) => {
      const matching = rooms.filter(({ row }) => matches(row))
      return {
        key,
        label: key === 'ALL' ? label : `${label} ${matching.length}`,
        floors: floorsOf(matching),
      }
    }),
  }
}

function floorsOf(rooms: { row: RoomBoardRow; tile: RoomTile }[]): BoardFloor[] {
  // A Map keeps the order in which its keys first came, so the floors stay sorted as the rows
  // were. A floor without a matching room doesn't appear.
  const floors = new Map<number, { tiles: RoomTile[]; empty: number }>()
  for (const { row, tile } of rooms) {
    const floor = floors.get(unitFloor(row.unit)) ?? { tiles: [], empty: 0 }
    floors.set(unitFloor(row.unit), floor)
    floor.tiles.push(tile)
    if (row.unit.status === 'KOSONG') floor.empty += 1
  }
  return [...floors].map(([floor, { tiles, empty }]) => ({
    floor,
    title: `Lantai ${floor}`,
    subtitle: `${tiles.length} kamar · ${empty} kosong`,
    tiles,
  }))
}

function roomTile(row: RoomBoardRow, severalBuildings: boolean): RoomTile {
  const { unit, specs, lease, lateDays, buildingName } = row
  const statusText = roomStatusText(row)
  const building = severalBuildings ? (buildingName ?? undefined) : undefined
  // Needs both a booked room and a lease that is a booking, since untilOn of a running lease is
  // its end. '2027-03-05' is shown as "s/d 5 Mar": the year is cut off to save room on the tile.
  const bookedUntil = unit.status === 'DIPESAN' && lease?.isBooking && lease.untilOn
  return {
    id: unit.id,
    code: unit.code,
    tone: roomTone(row),
    statusText,
    tenantName: lease?.tenantName,
    bookedText: bookedUntil
      ? `s/d ${shortDateText(bookedUntil).replace(/ \d{4}$/, '')}`
      : undefined,
    buildingName: building,
    hasAc: specs.ac === 'AC',
    hasBathroom: specs.bathroom === 'DALAM',
    label: [
      `Kamar ${unit.code}`,
      building,
      lateDays > 0 ? `telat ${lateDays} hari` : statusText,
      lease?.tenantName,
    ]
      .filter(Boolean)
      .join(', '),
  }
}
