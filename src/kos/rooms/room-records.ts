import type { LocalDb } from '../../db/local-db'
import { findRow, requireRow } from '../../db/rows'
import { AppError } from '../../values/app-error'
import {
  type KosUnit,
  type KosUnitType,
  noTypeSpecs,
  type UnitSpecs,
  unitFeatures,
  unitSpecs,
  unitTypeSpecs,
} from './rooms'

export const loadKosUnit = (db: LocalDb, id: string) => requireRow(db, 'kos_units', id, 'Kamar')

export const loadKosUnitType = (db: LocalDb, id: string) =>
  requireRow(db, 'kos_unit_types', id, 'Jenis kamar')

/** undefined: the room has none, or it was deleted on another phone. */
export function typeOfUnit(db: LocalDb, { type_id }: KosUnit): KosUnitType | undefined {
  const type = findRow(db, 'kos_unit_types', type_id)
  return type?.deleted_at ? undefined : type
}

/** With a building, its own types and those of every building. */
export const listUnitTypes = (
  db: LocalDb,
  { activeOnly = false, locationId }: { activeOnly?: boolean; locationId?: string } = {},
) =>
  db.select<KosUnitType>(
    `SELECT * FROM kos_unit_types WHERE deleted_at IS NULL ${activeOnly ? 'AND active = 1' : ''}
       ${locationId === undefined ? '' : 'AND (location_id = ? OR location_id IS NULL)'}
     ORDER BY sort, name, id`,
    locationId === undefined ? [] : [locationId],
  )

export const unitTypeOptions = (types: KosUnitType[]) =>
  types.map(({ id, name }) => ({ value: id, label: name }))

/** A type that was deleted elsewhere still tells what its rooms are like. */
export function unitTypeProfileForUnit(db: LocalDb, unit: KosUnit): UnitSpecs {
  const type = findRow(db, 'kos_unit_types', unit.type_id)
  return unitSpecs(type ? unitTypeSpecs(type) : noTypeSpecs, unitFeatures(unit))
}

/** The codes of a building in upper case, so that "a1" and "A1" are one. */
export const otherUnitCodes = (db: LocalDb, locationId: string, exceptId = '') =>
  new Set(
    db
      .select<{ code: string }>(
        'SELECT code FROM kos_units WHERE location_id = ? AND deleted_at IS NULL AND id <> ?',
        [locationId, exceptId],
      )
      .map(({ code }) => code.toUpperCase()),
  )

export function checkRoomCode(code: string, field = 'code') {
  if (!code) throw new AppError('INVALID', 'Kode kamar wajib diisi').at(field)
  if (code.length > 20) throw new AppError('INVALID', 'Kode kamar maksimal 20 karakter').at(field)
}
