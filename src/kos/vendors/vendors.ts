/*
 * Reads and saves vendors in kos_vendors. The list leaves out inactive and deleted rows, and
 * saveVendor either changes a row or adds one, depending on whether an id is given, and returns
 * the id in both cases.
 */
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, insertRow, requireRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { cleanPublicText } from '../../values/texts'

/** Somebody who repairs things and has no app. */
export interface Vendor {
  id: string
  name: string
  phone: string | null
}

export const listActiveVendors = (db: LocalDb) =>
  db.select<Vendor>(
    `SELECT id, name, phone FROM kos_vendors
     WHERE active = 1 AND deleted_at IS NULL ORDER BY name, id`,
  )

export interface VendorInput {
  /** Without it somebody new. */
  id?: string
  name: string
  phone: string
}

/** What they can do is written elsewhere and stays. */
export function saveVendor(store: StoreService, { id, ...typed }: VendorInput): string {
  store.requirePermission('services.operate')
  const { db } = store
  const name = cleanPublicText(typed.name, 160)
  // The cleaned name is what counts, so blanks around a single letter do not make it long enough.
  if (!name || name.length < 2) {
    throw new AppError('INVALID', 'Nama teknisi wajib diisi').at('name')
  }
  // Since active is set on a change too, saving an inactive vendor brings them back into the list.
  const values = { name, phone: cleanPublicText(typed.phone, 40), active: 1 }
  if (id) {
    changeRow(db, 'kos_vendors', requireRow(db, 'kos_vendors', id, 'Teknisi'), values)
    return id
  }
  const row = newRow()
  insertRow(db, 'kos_vendors', { ...row, ...values, skills_json: '[]' })
  return row.id
}
