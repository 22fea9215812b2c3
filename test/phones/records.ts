/*
 * Makes random changes to rooms, room types, tenants, staff and inspection items, each with a way
 * to read the same value back. A field pairs a save with the SQL that finds its result, so what
 * set makes of a number has to be what stored shows. recordChange draws a field, one of its newest
 * rows and a number; in 15 of 100 cases it adds or removes a photo instead.
 */
import { newId } from '../../src/db/ids'
import type { LocalDb } from '../../src/db/local-db'
import { changeRow, findRow } from '../../src/db/rows'
import { erasedTenant } from '../../src/db/schema/erased'
import { changeInspectionItem } from '../../src/kos/inspections/change-item'
import { saveUnitType, unitTypeForm } from '../../src/kos/room-types/room-type-form'
import { typePhotoIds } from '../../src/kos/room-types/type-photos'
import { roomForm, saveUnit } from '../../src/kos/rooms/save-room'
import { saveTenant, tenantForm } from '../../src/kos/tenants/save-tenant'
import type { StoreService } from '../../src/store/store-service'
import type { House } from '../money/house'
import { type Change, GONE } from './last-set'

/** Of a row, what somebody sets, and as what it is stored. */
interface Field {
  /** Of which everybody changes the few newest, so that they get in each other's way. */
  rows: string
  /**
   * Needed when rows also holds a WHERE clause, because reading back by id takes the bare table
   * name.
   */
  table?: string
  stored: string
  set: (store: StoreService, id: string, value: number) => unknown
}

const ofRoom = (
  stored: string,
  typed: (value: number) => Partial<Parameters<typeof saveUnit>[2]>,
): Field => ({
  rows: 'kos_units',
  stored,
  // The form is filled from the row as it stands when this runs, and one value is replaced, so the
  // others are saved as this phone knows them.
  set: (store, id, value) =>
    saveUnit(store, id, { ...roomForm(store, id).values, ...typed(value) }),
})

const ofType = (months: 1 | 3): Field => ({
  rows: 'kos_unit_types',
  stored: `prices_json ->> '${months}'`,
  set(store, id, value) {
    const { values } = unitTypeForm(store, id)
    saveUnitType(store, { ...values, prices: { ...values.prices, [months]: value } }, id)
  },
})

/**
 * The text lies in the profile, but the place is the customer's row, which tells whether the
 * person is gone; hence the subquery.
 */
const ofTenant = (stored: string, name: 'nickname' | 'originCity' | 'note'): Field => ({
  rows: 'customers',
  stored: `(SELECT ${stored} FROM kos_tenant_profiles WHERE customer_id = customers.id)`,
  set: (store, id, value) =>
    saveTenant(store, { ...tenantForm(store, id).values, [name]: `Isi ${value}` }, id),
})

/** Somebody who carries none of the phones. */
const ofStaff = (stored: 'phone' | 'name' | 'pin_hash'): Field => ({
  rows: "users WHERE name = 'Budi' OR name LIKE 'Isi %'",
  table: 'users',
  stored,
  // Once the name has been set, Budi may be called Isi 42, so the rows above look for such names
  // as well.
  set: ({ db }, id, value) =>
    changeRow(db, 'users', findRow(db, 'users', id)!, { [stored]: `Isi ${value}` }),
})

const fields: Field[] = [
  ofRoom("features_json ->> 'priceDeltaIdr'", (value) => ({ specs: { priceDeltaIdr: value } })),
  ofRoom("electricity_json ->> 'price_per_kwh_idr'", (value) => ({
    electricity: { mode: 'SUBMETER', price_per_kwh_idr: value },
  })),
  ofRoom("meter_json ->> 'token_no'", (value) => ({ tokenNo: `${value}` })),
  ofRoom('code', (value) => ({ code: `K${value}` })),
  ofType(1),
  ofType(3),
  ofTenant('nickname', 'nickname'),
  ofTenant('origin_city', 'originCity'),
  ofTenant('note', 'note'),
  ofStaff('phone'),
  ofStaff('name'),
  ofStaff('pin_hash'),
  {
    rows: 'kos_inspection_items',
    stored: 'note',
    set: (store, id, value) => changeInspectionItem(store, id, { note: `Isi ${value}` }),
  },
]

const newest = ({ db, random }: House, rows: string) => {
  const found = db.select<{ id: string }>(
    `SELECT id FROM ${rows} ORDER BY created_at DESC, id LIMIT 3`,
  )
  return found.length > 0 ? random.oneOf(found).id : undefined
}

export function recordChange(house: House): Change | undefined {
  if (house.random.percent(15)) return photoChange(house)
  const { rows, table = rows, stored, set } = house.random.oneOf(fields)
  const id = newest(house, rows)
  if (!id) return undefined
  const value = house.random.from(1, 1_000_000)
  // Any one of these conditions makes the place gone, and then no value is expected there.
  const gone = ['deleted_at IS NOT NULL']
  // They became one with another, or their data was erased.
  if (table === 'customers') gone.push('merged_into IS NOT NULL', `name = '${erasedTenant}'`)
  return {
    place: {
      name: `${table} ${id}: ${stored}`,
      row: [table, id],
      read(db) {
        const row = db.selectOne<{ value: unknown; isGone: number }>(
          `SELECT ${stored} AS value, ${gone.join(' OR ')} AS isGone FROM ${table} WHERE id = ?`,
          [id],
        )
        // A row that is missing altogether gives undefined and not GONE, so a value that was set
        // in it counts as lost.
        return row?.isGone ? GONE : row?.value
      },
    },
    set: (store) => set(store, id, value),
  }
}

/** Each photo is a matter of its own: somebody adds it, and somebody else removes it. */
function photoChange(house: House): Change | undefined {
  const id = newest(house, 'kos_unit_types')
  if (!id) return undefined
  const photos = (db: LocalDb) => typePhotoIds(findRow(db, 'kos_unit_types', id)!)
  const present = photos(house.db)
  // Without a photo there is nothing to remove, so one is added; otherwise 70 of 100 changes add
  // one.
  const isNew = present.length === 0 || house.random.percent(70)
  const photo = isNew ? newId() : house.random.oneOf(present)
  return {
    place: {
      name: `photo ${photo}`,
      row: ['kos_unit_types', id],
      read: (db) => photos(db).includes(photo),
    },
    // Reads the list again, as it may have changed since planning. The photo is taken out first
    // and so never stands there twice: adding c to a, b gives a, b, c, and removing a leaves b.
    set({ db }) {
      const left = photos(db).filter((other) => other !== photo)
      const photo_ids_json = JSON.stringify(isNew ? [...left, photo] : left)
      changeRow(db, 'kos_unit_types', findRow(db, 'kos_unit_types', id)!, { photo_ids_json })
    },
  }
}
