/*
 * Loads a room for its edit form, saves the form and deletes rooms, each only with the
 * settings.manage permission. A room's features are stored as differences from its type, so a save
 * first works out the full description under the present type, applies the changes, and then takes
 * the differences from the chosen type. Keys that this code doesn't know are carried along. Each
 * write shares a transaction with its audit entry, so neither is kept without the other.
 */
import { asOptions, moduleCatalog } from '../../catalog/module-catalog'
import { nowIso } from '../../db/clock'
import { changeRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { readJsonObject } from '../../values/json'
import { capitalizeFirst } from '../../values/letter-case'
import { changedRuleJson, ownUtilityRule, type UtilityRule } from '../settings/utility-rules'
import {
  checkRoomCode,
  listUnitTypes,
  loadKosUnit,
  loadKosUnitType,
  otherUnitCodes,
  unitTypeOptions,
  unitTypeProfileForUnit,
} from './room-records'
import { isLivedIn } from './room-uses'
import {
  hasDamagedData,
  type KosUnit,
  noTypeSpecs,
  roomFacilityCatalogue,
  type UnitFeatures,
  type UnitSpecs,
  type UnitTypeSpecs,
  unitFloor,
  unitTypeSpecs,
  unknownFeatures,
} from './rooms'

const { kos } = moduleCatalog

/**
 * Serves both as the choices of the form and as the list that a save checks against, so a value
 * added here is accepted at once.
 */
const genderRules = [
  { value: 'PUTRA', label: 'Khusus pria' },
  { value: 'PUTRI', label: 'Khusus wanita' },
  { value: 'CAMPUR', label: 'Campur' },
  { value: 'PASUTRI', label: 'Boleh pasutri' },
]

/**
 * The empty values differ in meaning: for the type null keeps what is stored, while for the gender
 * rule and the utility rules it clears the room's own setting. A save therefore cannot take the
 * type off a room.
 */
export interface RoomInput {
  code: string
  floor: number
  /** null: as it is. */
  typeId: string | null
  /** null: as the building has it. */
  genderRule: string | null
  /** undefined: as it is. */
  rentKind?: string
  /** What was changed of the room's description. */
  specs?: Partial<UnitSpecs>
  /** null: as the type has it. */
  electricity: UtilityRule | null
  water: UtilityRule | null
  /**
   * Blank removes the stored number.
   */
  tokenNo: string
}

export type RoomForm = ReturnType<typeof roomForm>

/**
 * Gives the values in the shape that saveUnit takes back, so saving them untouched changes
 * nothing. The specs are the resolved ones, type and room together, and not just what the room
 * itself stores.
 */
export function roomForm(store: StoreService, unitId: string) {
  const { db } = store
  store.requirePermission('settings.manage')
  const unit = loadKosUnit(db, unitId)
  const { ac, window, facilities, priceDeltaIdr } = unitTypeProfileForUnit(db, unit)
  return {
    code: unit.code,
    isUnused: unit.status === 'NONAKTIF',
    isLivedIn: isLivedIn(unit.status),
    values: {
      code: unit.code,
      floor: unitFloor(unit),
      typeId: unit.type_id,
      genderRule: unit.gender_rule as RoomInput['genderRule'],
      rentKind: unit.rent_kind,
      specs: { ac, window, facilities, priceDeltaIdr },
      electricity: ownUtilityRule(unit, 'electricity'),
      water: ownUtilityRule(unit, 'water'),
      tokenNo: String(meterNumbers(unit).token_no ?? ''),
    },
    choices: {
      type: unitTypeOptions(listUnitTypes(db)),
      genderRule: genderRules,
      ac: asOptions(kos.cooling),
      window: asOptions(kos.windows),
      facilities: asOptions(kos.facilities).map(({ value, label }) => ({
        value,
        label: capitalizeFirst(label),
      })),
    },
  }
}

export function saveUnit(store: StoreService, unitId: string, input: RoomInput) {
  const { db } = store
  store.requirePermission('settings.manage')
  db.transaction(() => {
    const unit = loadKosUnit(db, unitId)
    const code = input.code.trim()
    checkRoomCode(code)
    // A room without a location is checked against the codes of the current location.
    const building = unit.location_id ?? resolveCurrentLocationId(db)
    // Codes are compared in upper case but stored as typed, so b1 blocks B1. The room itself is
    // left out, which lets A1 become a1.
    if (otherUnitCodes(db, building, unitId).has(code.toUpperCase())) {
      throw new AppError('INVALID', `Kode ${code} sudah ada di gedung ini`).at('code')
    }
    const { genderRule } = input
    if (genderRule !== null && !genderRules.some(({ value }) => value === genderRule)) {
      throw new AppError('INVALID', 'Jenis kamar putra/putri tidak dikenal')
    }
    const typeId = input.typeId ?? unit.type_id
    const type = typeId ? unitTypeSpecs(loadKosUnitType(db, typeId)) : noTypeSpecs
    // Resolved with the type the room has now, not the one chosen in the form. That is what keeps
    // the room's description the same when only its type changes.
    const present = unitTypeProfileForUnit(db, unit)
    const wanted = { ...present, ...input.specs }
    // Features are rewritten only for a real change, since a rebuild could reorder the keys and
    // count as an edit by itself. Another type forces a rewrite because the differences must be
    // taken anew, and so does damaged data.
    const isAsStored =
      typeId === unit.type_id && sameValue(wanted, present) && !hasDamagedData(unit)
    const floor = Math.max(input.floor, 0)
    // Only the columns named here can change. The meter numbers start from the stored ones, so
    // that saving the token number doesn't drop the others. Unknown features are spread first, so
    // a known key wins over them.
    const isChanged = changeRow(db, 'kos_units', unit, {
      code,
      floor,
      type_id: typeId,
      gender_rule: genderRule,
      electricity_json: changedRuleJson(unit, 'electricity', input.electricity),
      water_json: changedRuleJson(unit, 'water', input.water),
      meter_json: filledJson({
        ...meterNumbers(unit),
        token_no: input.tokenNo.trim() || undefined,
      }),
      ...(input.rentKind && { rent_kind: input.rentKind }),
      ...(input.specs &&
        !isAsStored && {
          features_json: filledJson({
            ...unknownFeatures(unit),
            ...unitFeatureOverrides(type, wanted),
          }),
        }),
    })
    // Saving an untouched form leaves no audit entry.
    if (!isChanged) return
    writeAudit(
      store,
      'UPDATE',
      'kos_units',
      unitId,
      { code, floor, typeId },
      { before: { code: unit.code, floor: unitFloor(unit), typeId: unit.type_id } },
    )
  })
}

/** Other numbers than the prepaid meter's are written with the readings of those meters. */
const meterNumbers = (unit: KosUnit) => readJsonObject(unit.meter_json, 'kos_units.meter_json')

/**
 * JSON.stringify drops keys that are undefined, which is how a blank token number disappears. An
 * object with nothing left becomes null, so an empty column has one form only.
 */
function filledJson(value: object) {
  const text = JSON.stringify(value)
  return text === '{}' ? null : text
}

/**
 * Compares by JSON text, so the order of keys and list items counts. Key order is no trouble in
 * saveUnit, because wanted is spread from present and keeps its order.
 */
const sameValue = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

/**
 * The order here is the order of the keys in the stored text. Facilities are absent because they
 * are kept as additions and removals.
 */
const ownKeys = [
  'sizeM2x10',
  'sizeLabel',
  'bed',
  'bedCount',
  'window',
  'bathroom',
  'ac',
  'other',
  'priceDeltaIdr',
] as const

/** What a room keeps of its own: only where it differs from its type. */
export function unitFeatureOverrides(type: UnitTypeSpecs, wanted: UnitSpecs): UnitFeatures {
  // A type has no price difference of its own, so 0 is the value that needs no storing.
  const plain: UnitSpecs = { ...type, priceDeltaIdr: 0 }
  // A null is never stored. Where the type has a value, a room cannot override it with null and
  // shows the type's value again.
  const differs = (key: (typeof ownKeys)[number]) =>
    wanted[key] !== null && !sameValue(wanted[key], plain[key])
  // Gives what the first has and the second lacks, in catalogue order whatever order the chips
  // were tapped in. With meja in the type and tv, wifi wanted, one call gives tv and wifi and the
  // swapped call gives meja. Codes outside the catalogue are left out.
  const catalogued = (has: UnitTypeSpecs, lacks: UnitTypeSpecs) =>
    roomFacilityCatalogue.filter(
      (code) => has.facilities.includes(code) && !lacks.facilities.includes(code),
    )
  const facilitiesAdd = catalogued(wanted, type)
  const facilitiesRemove = catalogued(type, wanted)
  return {
    ...Object.fromEntries(ownKeys.filter(differs).map((key) => [key, wanted[key]])),
    ...(facilitiesAdd.length > 0 && { facilitiesAdd }),
    ...(facilitiesRemove.length > 0 && { facilitiesRemove }),
  }
}

/** Only a room that never had a lease: the others stay for the books, out of use. */
export function deleteUnit(store: StoreService, unitId: string) {
  const { db } = store
  store.requirePermission('settings.manage')
  db.transaction(() => {
    const unit = loadKosUnit(db, unitId)
    // The status of the lease isn't looked at, so a cancelled or ended one blocks the deletion
    // too. Only leases that are themselves marked deleted don't count.
    const lease = db.selectOne(
      'SELECT 1 FROM kos_leases WHERE unit_id = ? AND deleted_at IS NULL LIMIT 1',
      [unitId],
    )
    if (lease) {
      throw new AppError(
        'INVALID',
        `Kamar ${unit.code} punya riwayat kontrak. Ubah statusnya ke Tidak dipakai.`,
      )
    }
    // The row stays and is only marked as deleted, after which its code is free for another room.
    changeRow(db, 'kos_units', unit, { deleted_at: nowIso() })
    writeAudit(store, 'DELETE', 'kos_units', unitId, null, { before: { code: unit.code } })
  })
}
