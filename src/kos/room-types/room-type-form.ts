import { asOptions, moduleCatalog } from '../../catalog/module-catalog'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, insertRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { loadKosUnitType } from '../rooms/room-records'
import {
  type KosUnitType,
  type PricesByMonths,
  rentPeriods,
  roomFacilityCatalogue,
  unitTypePricesByMonths,
  unitTypeSpecs,
} from '../rooms/rooms'
import { enabledRentKinds } from '../settings/kos-settings'
import { ownUtilityRule, type UtilityRule, utilityRuleJson } from '../settings/utility-rules'
import { MAX_TYPE_PHOTOS, typePhotoIds } from './type-photos'

const { kos } = moduleCatalog

/** A room type as it is typed; what is left out is not known. */
export interface UnitTypeInput {
  name: string
  /** 0 is no price of its own. */
  prices: PricesByMonths
  /** In metres, with a decimal comma. Both, or there is no size. */
  length?: string
  width?: string
  bed?: string | null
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
  const canManage = store.hasPermission('settings.manage')
  const type = id === undefined ? undefined : loadKosUnitType(store.db, id)
  const photoIds = type ? typePhotoIds(type) : []
  return {
    choices,
    canManage,
    values: type ? typedValues(type) : newUnitType,
    photoIds,
    canAddPhoto: canManage && photoIds.length < MAX_TYPE_PHOTOS,
  }
}

export type UnitTypeForm = ReturnType<typeof unitTypeForm>

function typedValues(type: KosUnitType): Required<UnitTypeInput> {
  const { sizeLabel, sizeM2x10: _, ...specs } = unitTypeSpecs(type)
  const [, length = '', width = ''] = /^([\d,]+)\s*×\s*([\d,]+)/.exec(sizeLabel ?? '') ?? []
  const prices = unitTypePricesByMonths(type)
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
  const columns = columnsOf(input)
  const after = { name: columns.name, monthly: input.prices[1] }
  return db.transaction(() => {
    if (id !== undefined) {
      if (changeRow(db, 'kos_unit_types', loadKosUnitType(db, id), columns)) {
        writeAudit(store, 'UPDATE', 'kos_unit_types', id, after)
      }
      return id
    }
    const row = newRow()
    insertRow(db, 'kos_unit_types', {
      ...row,
      ...columns,
      inspection_template_json: JSON.stringify(defaultInspectionRows(db)),
      sort: nextSort(db),
    })
    writeAudit(store, 'CREATE', 'kos_unit_types', row.id, after)
    return row.id
  })
}

const nextSort = (db: LocalDb) =>
  db.selectOne<{ n: number }>('SELECT COALESCE(MAX(sort), 0) + 1 AS n FROM kos_unit_types')?.n ?? 1

/** What is looked at when somebody moves in or out, for the first kind of rent of the store. */
export function defaultInspectionRows(db: LocalDb): string[] {
  const templates: Record<string, string[] | undefined> = kos.inspectionTemplates
  return templates[enabledRentKinds(db)[0] ?? 'KOS'] ?? []
}

function columnsOf(input: UnitTypeInput) {
  const name = input.name.trim()
  if (!name) throw new AppError('INVALID', 'Nama jenis kamar wajib diisi')
  if (name.length > 60) throw new AppError('INVALID', 'Nama jenis kamar maksimal 60 karakter')
  return {
    name,
    prices_json: pricesJson(input.prices),
    ...sizeColumns(input),
    bed: known('bed', input.bed),
    window: known('window', input.window),
    bathroom: known('bathroom', input.bathroom),
    ac: known('ac', input.ac),
    bed_count: Math.max(input.bedCount ?? 1, 1),
    facilities_json: facilitiesJson(input),
    electricity_json: utilityRuleJson(input.electricity ?? null),
    water_json: utilityRuleJson(input.water ?? null),
    active: input.active ?? true,
  }
}

function pricesJson(prices: PricesByMonths) {
  if (!prices[1] || prices[1] < 1) throw new AppError('INVALID', 'Isi harga sewa per bulan')
  const entries = Object.entries(prices)
  const isPeriod = (months: string) => rentPeriods.some((period) => period.months === +months)
  if (!entries.every(([months, price]) => isPeriod(months) && price >= 0)) {
    throw new AppError('INVALID', 'Harga per periode tidak valid')
  }
  return JSON.stringify(Object.fromEntries(entries.filter(([, price]) => price > 0)))
}

function known(list: 'bed' | 'window' | 'bathroom' | 'ac', code: string | null | undefined) {
  if (!code) return null
  if (!choices[list].some(({ value }) => value === code)) {
    throw new AppError('INVALID', `Pilihan tidak dikenal: ${code}`)
  }
  return code
}

function sizeColumns({ length = '', width = '' }: UnitTypeInput) {
  const [long = 0, wide = 0] = [length, width].map((metres) => Number(metres.replace(',', '.')))
  if (!(long > 0 && wide > 0)) return { size_label: null, size_m2_x10: null }
  return {
    size_label: `${long} × ${wide} m`.replaceAll('.', ','),
    size_m2_x10: Math.round(long * wide * 10),
  }
}

function facilitiesJson({ facilities = [], other = '' }: UnitTypeInput) {
  const listed = roomFacilityCatalogue.filter((code) => facilities.includes(code))
  const free = other.split('\n').map((line) => line.trim())
  return JSON.stringify([...new Set([...listed, ...free])].filter(Boolean))
}
