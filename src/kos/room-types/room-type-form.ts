/*
 * Reads a room type into the values of a form and writes such values back to kos_unit_types.
 * typedValues goes from the stored row to the form, and columnsOf goes from the form to columns. A
 * save runs the stored row through both, so that the typed columns can be compared with it and
 * only real differences are written. Checking, writing and the audit entry share one transaction,
 * and a refused input throws before anything is written.
 */
import { asOptions, moduleCatalog } from '../../catalog/module-catalog'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, insertRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { loadKosUnitType } from '../rooms/room-records'
import { isLivedIn } from '../rooms/room-uses'
import {
  type KosUnitType,
  type PricesByMonths,
  rentPeriods,
  roomFacilityCatalogue,
  unitTypePricesByMonths,
  unitTypeSpecs,
} from '../rooms/rooms'
import { enabledRentKinds } from '../settings/kos-settings'
import {
  changedRuleJson,
  ownUtilityRule,
  type UtilityRule,
  utilityRuleJson,
  withRoomPrices,
} from '../settings/utility-rules'
import { MAX_TYPE_PHOTOS, typePhotoIds } from './type-photos'

const { kos } = moduleCatalog

/** A room type as it is typed; what is left out is not known. */
export interface UnitTypeInput {
  /**
   * Trimmed before it is stored; must not be empty then, nor longer than 60 characters.
   */
  name: string
  /** 0 is no price of its own. */
  prices: PricesByMonths
  /** In metres, with a decimal comma. Both, or there is no size. */
  length?: string
  width?: string
  bed?: string | null
  /**
   * Stored as at least 1, also when it is left out or 0.
   */
  bedCount?: number
  window?: string | null
  bathroom?: string | null
  ac?: string | null
  /** Codes of the catalogue. */
  facilities?: string[]
  /** What else there is, one a line. */
  other?: string
  /** null: as the building has it. */
  electricity?: UtilityRule | null
  water?: UtilityRule | null
  active?: boolean
}

const newUnitType: Required<UnitTypeInput> = {
  name: '',
  prices: {},
  length: '',
  width: '',
  bed: 'SINGLE',
  bedCount: 1,
  window: 'ADA',
  bathroom: 'LUAR',
  ac: 'KIPAS',
  facilities: ['lemari', 'meja', 'kursi'],
  other: '',
  electricity: null,
  water: null,
  active: true,
}

const facilitiesIn = (group: string) =>
  asOptions(kos.facilities.filter((facility) => facility.group === group))

const choices = {
  periods: rentPeriods,
  bed: asOptions(kos.beds),
  window: asOptions(kos.windows),
  bathroom: asOptions(kos.bathrooms),
  ac: asOptions(kos.cooling),
  roomFacilities: facilitiesIn('ROOM'),
  bathroomFacilities: facilitiesIn('BATHROOM'),
}

/** What the form starts with; without an id for a new type. */
export function unitTypeForm(store: StoreService, id?: string) {
  // Loading the form needs no permission: without this one the values are still given, with
  // canManage and canAddPhoto false. Saving does demand it.
  const canManage = store.hasPermission('settings.manage')
  const type = id === undefined ? undefined : loadKosUnitType(store.db, id)
  const photoIds = type ? typePhotoIds(type) : []
  return {
    choices,
    canManage,
    isLivedIn: type !== undefined && roomStatusesOf(store.db, type).some(isLivedIn),
    values: type ? typedValues(type) : newUnitType,
    photoIds,
    canAddPhoto: canManage && photoIds.length < MAX_TYPE_PHOTOS,
  }
}

/**
 * Each status once, from the rooms of this type that are not deleted; enough to tell whether one
 * of them is lived in.
 */
const roomStatusesOf = (db: LocalDb, { id }: KosUnitType) =>
  db
    .select<{ status: string }>(
      'SELECT DISTINCT status FROM kos_units WHERE type_id = ? AND deleted_at IS NULL',
      [id],
    )
    .map(({ status }) => status)

export type UnitTypeForm = ReturnType<typeof unitTypeForm>

/**
 * The stored type as the form would hold it. Each field is filled, because saveUnitType also uses
 * the result as the untouched side of its comparison.
 */
function typedValues(type: KosUnitType): Required<UnitTypeInput> {
  const { sizeLabel, sizeM2x10: _, ...specs } = unitTypeSpecs(type)
  // Takes the two numbers from the label: "3,5 × 4 m" gives '3,5' and '4'. A label of another
  // form, or none, leaves both empty.
  const [, length = '', width = ''] = /^([\d,]+)\s*×\s*([\d,]+)/.exec(sizeLabel ?? '') ?? []
  const prices = unitTypePricesByMonths(type)
  // Each rent period gets an entry, with 0 where there is no price; columnsOf drops those zeros
  // again.
  return {
    ...specs,
    prices: Object.fromEntries(rentPeriods.map(({ months }) => [months, prices[months] ?? 0])),
    length,
    width,
    bedCount: specs.bedCount ?? 1,
    other: specs.other.join('\n'),
    electricity: ownUtilityRule(type, 'electricity'),
    water: ownUtilityRule(type, 'water'),
    active: type.active === 1,
  }
}

/** Adds a type, or changes the one with the id. Gives its id. */
export function saveUnitType(store: StoreService, input: UnitTypeInput, id?: string): string {
  store.requirePermission('settings.manage')
  const { db } = store
  // Trimmed and normalised before the check, but nothing is written until checkUnitType has passed
  // inside the transaction.
  const columns = columnsOf(input)
  const { electricity = null, water = null } = input
  const after = { name: columns.name, monthly: input.prices[1] }
  return db.transaction(() => {
    // Read inside the transaction, so the comparison and the update work from the same row.
    const type = id === undefined ? undefined : loadKosUnitType(db, id)
    const present = type && typedValues(type)
    checkUnitType(input, present)
    if (type && present) {
      // Both sides went through columnsOf, so a mere difference in notation is no change. A size
      // label that typedValues cannot read becomes null on both sides, is left out here, and so
      // survives a save that leaves the size empty. The two rules are compared separately, against
      // the stored type.
      const changes = {
        ...differences(columns, columnsOf(present)),
        electricity_json: changedRuleJson(type, 'electricity', electricity),
        water_json: changedRuleJson(type, 'water', water),
      }
      // The audit entry is written only if this gives something truthy, but the id is returned
      // either way.
      if (withRoomPrices(db, () => changeRow(db, 'kos_unit_types', type, changes))) {
        writeAudit(store, 'UPDATE', 'kos_unit_types', type.id, after)
      }
      return type.id
    }
    const row = newRow()
    insertRow(db, 'kos_unit_types', {
      ...row,
      ...columns,
      electricity_json: utilityRuleJson(electricity),
      water_json: utilityRuleJson(water),
      inspection_template_json: JSON.stringify(defaultInspectionRows(db)),
      sort: nextSort(db),
    })
    writeAudit(store, 'CREATE', 'kos_unit_types', row.id, after)
    return row.id
  })
}

/**
 * Puts a new type last: one above the highest sort, or 1 in an empty table, where MAX gives NULL.
 */
const nextSort = (db: LocalDb) =>
  db.selectOne<{ n: number }>('SELECT COALESCE(MAX(sort), 0) + 1 AS n FROM kos_unit_types')?.n ?? 1

/** What is looked at when somebody moves in or out, for the first kind of rent of the store. */
export function defaultInspectionRows(db: LocalDb): string[] {
  const templates: Record<string, string[] | undefined> = kos.inspectionTemplates
  // Falls back to the KOS template if no kind of rent is enabled, and to an empty list if the kind
  // has no template.
  return templates[enabledRentKinds(db)[0] ?? 'KOS'] ?? []
}

/** What the form does not understand of a column, it leaves as it was written. */
const differences = <Columns extends object>(typed: Columns, untouched: Columns) =>
  Object.fromEntries(
    Object.entries(typed).filter(([name, value]) => value !== untouched[name as keyof Columns]),
  ) as Partial<Columns>

const listedSpecs = ['bed', 'window', 'bathroom', 'ac'] as const

/** A choice that a newer version knows may stay, but not be made. */
function checkUnitType(input: UnitTypeInput, present?: UnitTypeInput) {
  // Throws, so the first fault found ends the check; the field, where given, is attached to the
  // error.
  const refuse = (message: string, field?: string) => {
    throw new AppError('INVALID', message).at(field)
  }
  const { name, prices } = input
  if (!name.trim()) refuse('Nama jenis kamar wajib diisi', 'name')
  if (name.trim().length > 60) refuse('Nama jenis kamar maksimal 60 karakter', 'name')
  // The price for one month is the one that is compulsory; the other periods may be 0 or missing.
  if (!prices[1] || prices[1] < 1) refuse('Isi harga sewa per bulan', 'prices')
  // Object keys are strings, so '3' is made a number before it is compared with the months of a
  // period.
  const isPeriod = (months: string) => rentPeriods.some((period) => period.months === +months)
  if (!Object.entries(prices).every(([months, price]) => isPeriod(months) && price >= 0)) {
    refuse('Harga per periode tidak valid', 'prices')
  }
  for (const list of listedSpecs) {
    const code = input[list]
    // An empty choice passes and is stored as null. An unknown code passes only if the stored type
    // already has the same one; a new type has no present, so there it is refused.
    if (!code || code === present?.[list]) continue
    if (!choices[list].some(({ value }) => value === code)) refuse(`Pilihan tidak dikenal: ${code}`)
  }
}

/**
 * Must give the same result for the same meaning, as differences compares its values with !==.
 * That is why prices and facilities are compared as JSON text and not as objects. Prices of 0 are
 * dropped, so a period without a price has no key.
 */
const columnsOf = (input: UnitTypeInput) => ({
  name: input.name.trim(),
  prices_json: JSON.stringify(
    Object.fromEntries(Object.entries(input.prices).filter(([, price]) => price > 0)),
  ),
  ...sizeColumns(input),
  bed: input.bed || null,
  window: input.window || null,
  bathroom: input.bathroom || null,
  ac: input.ac || null,
  bed_count: Math.max(input.bedCount ?? 1, 1),
  facilities_json: facilitiesJson(input),
  active: input.active ?? true,
})

function sizeColumns({ length = '', width = '' }: UnitTypeInput) {
  // '3,5' and '4' become 3.5 and 4, which gives the label "3,5 × 4 m" and round(3.5 × 4 × 10) =
  // 140 tenths of a square metre. Empty text gives 0 and other text NaN.
  const [long = 0, wide = 0] = [length, width].map((metres) => Number(metres.replace(',', '.')))
  // Written as a negated test so that NaN, too, ends in no size. One missing side clears both
  // columns.
  if (!(long > 0 && wide > 0)) return { size_label: null, size_m2_x10: null }
  return {
    size_label: `${long} × ${wide} m`.replaceAll('.', ','),
    size_m2_x10: Math.round(long * wide * 10),
  }
}

function facilitiesJson({ facilities = [], other = '' }: UnitTypeInput) {
  // Filtering the catalogue, not the input, gives a fixed order whatever order the chips were
  // tapped in, and drops codes that the catalogue lacks.
  const listed = roomFacilityCatalogue.filter((code) => facilities.includes(code))
  const free = other.split('\n').map((line) => line.trim())
  // Free lines follow the codes. The Set drops repeats, also a line that equals a chosen code, and
  // the filter drops blank lines.
  return JSON.stringify([...new Set([...listed, ...free])].filter(Boolean))
}
