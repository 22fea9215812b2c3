/*
 * Turns a floor plan or typed lines into a batch of rooms for one building. addRoomsChoices
 * supplies the patterns, the active types and the codes in use; addRooms takes the answer, lets
 * plannedRooms make pairs of code and floor, has checkCodes refuse a bad batch, and then inserts
 * the rows. The codes in use are read again inside the transaction, because the earlier list may
 * be out of date by then. Lookups, checks, inserts and the audit entry share that transaction, so
 * an error in a late step also undoes the earlier writes.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { buildingNameOf } from '../settings/kos-display-name'
import { buildingChoices, chosenBuildingId, enabledRentKinds } from '../settings/kos-settings'
import {
  type CodePattern,
  type FloorRoomsPlan,
  generateRoomCodes,
  type PlannedRoom,
} from './room-codes'
import {
  checkRoomCode,
  listUnitTypes,
  loadKosUnitType,
  otherUnitCodes,
  unitTypeOptions,
} from './room-records'

const { rentKinds, unitCodePatterns } = moduleCatalog.kos

export type AddRoomsChoices = ReturnType<typeof addRoomsChoices>

/** What the screen offers, and the codes that each building already has. */
export function addRoomsChoices(store: StoreService) {
  const { db } = store
  store.requirePermission('settings.manage')
  const locationId = chosenBuildingId(db)
  const buildings = buildingChoices(db)
  // Without buildings to choose from, the chosen one still gets its entry in usedCodes.
  const ids = buildings.length > 0 ? buildings.map(({ value }) => value) : [locationId]
  return {
    patterns: unitCodePatterns,
    types: unitTypeOptions(listUnitTypes(db, { activeOnly: true })),
    usedCodes: new Map(ids.map((id) => [id, otherUnitCodes(db, id)])),
    locationId,
    buildings,
  }
}

/**
 * The pattern decides which list counts: 'BEBAS' reads lines, the others read floors. A missing
 * list is taken as empty and ends in the refusal of an empty batch.
 */
export interface NewRooms {
  pattern: CodePattern | 'BEBAS'
  typeId: string
  floors?: readonly FloorRoomsPlan[]
  /** Typed codes: "A1", or "A1|2" for the second floor. */
  lines?: readonly string[]
  locationId?: string
}

/** All rooms of the batch or none; gives their ids. */
export function addRooms(store: StoreService, rooms: NewRooms): string[] {
  const { db } = store
  store.requirePermission('settings.manage')
  return db.transaction(() => {
    const location_id = rooms.locationId ?? resolveCurrentLocationId(db)
    const type = loadKosUnitType(db, rooms.typeId)
    const planned = plannedRooms(rooms)
    checkCodes(
      planned.map(({ code }) => code),
      otherUnitCodes(db, location_id),
    )
    const building = findRow(db, 'locations', location_id)
    // Adverts begin with its name.
    if (building) changeRow(db, 'locations', building, { name: buildingNameOf(db, building) })
    const rent_kind = defaultRoomRentKind(db)
    // MAX over an empty table gives null, so the first room gets 1. With 12 as the highest, three
    // new rooms get 13, 14 and 15. The query spans all buildings and deleted rooms too.
    const last = db.selectOne<{ sort: number | null }>('SELECT MAX(sort) AS sort FROM kos_units')
    const ids = planned.map(({ code, floor }, index) => {
      const row = newRow()
      insertRow(db, 'kos_units', {
        ...row,
        location_id,
        type_id: type.id,
        code,
        floor,
        rent_kind,
        sort: (last?.sort ?? 0) + index + 1,
      })
      return row.id
    })
    writeAudit(store, 'KOS_UNITS_ADD', 'kos_units', null, {
      codes: planned.map(({ code }) => code),
      typeId: type.id,
    })
    return ids
  })
}

function plannedRooms({ pattern, floors = [], lines = [] }: NewRooms): PlannedRoom[] {
  switch (pattern) {
    case 'BEBAS':
      // Blank lines are dropped, but "|2" stays and reaches checkRoomCode with an empty code.
      return lines.filter((line) => line.trim()).map(typedRoom)
    case 'PER_LANTAI':
    case 'PER_LANTAI_NOMOR':
    case 'HURUF':
    case 'URUT':
      return generateRoomCodes(pattern, floors)
    default:
      // Reached only by a value that the type rules out but that can still arrive at run time.
      throw new AppError('INVALID', 'Pola kode kamar tidak dikenal')
  }
}

/**
 * The first part is the code and the last the floor: "A1|2" gives floor 2, "A1|-1" gives 0, and
 * "A1" or "A1|x" gives 1.
 */
function typedRoom(line: string): PlannedRoom {
  const parts = line.split('|').map((part) => part.trim())
  const floor = parts.length > 1 ? (parts.at(-1) ?? '') : ''
  // A cellar counts as 0, as it does when the room is edited.
  const number = /^-?\d{1,3}$/.test(floor) ? Math.max(Number(floor), 0) : 1
  return { code: parts[0] ?? '', floor: number }
}

/**
 * The codes in used must be in upper case, since they are looked up that way.
 */
function checkCodes(codes: string[], used: ReadonlySet<string>) {
  if (codes.length === 0) throw new AppError('INVALID', 'Belum ada kamar yang ditambahkan')
  for (const code of codes) checkRoomCode(code, 'lines')
  const upper = codes.map((code) => code.toUpperCase())
  // A code repeats when its first place lies before its own: in a1, B2, A1 the third is found at
  // 0, which is less than 2, so the message names A1.
  const repeated = codes.find((_, index) => upper.indexOf(upper[index] ?? '') < index)
  if (repeated !== undefined) throw new AppError('INVALID', `Kode ${repeated} dobel`).at('lines')
  const taken = codes.filter((code) => used.has(code.toUpperCase()))
  if (taken.length > 0) {
    throw new AppError('INVALID', `Kode sudah ada di gedung ini: ${taken.join(', ')}`).at('lines')
  }
}

/** Follows the first kind of business that is switched on. */
function defaultRoomRentKind(db: LocalDb) {
  // With nothing switched on, first is undefined, no kind matches, and the rooms become 'KOS'.
  const [first] = enabledRentKinds(db)
  return rentKinds.find(({ code }) => code === first)?.rentKind ?? 'KOS'
}
