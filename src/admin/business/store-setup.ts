/*
 * Turns a database without a business profile into a working store. The typed form is cleaned and
 * checked first; the caller then hashes the PIN and passes the clean form with that hash to the
 * creation step. Creation writes the rows in one transaction and gives back the owner's id. The
 * acceptance of the terms is logged under that id and reads the stored profile, so it must come
 * after creation.
 */
import { accessCatalog, catalogRoles } from '../../catalog/access-catalog'
import { moduleCatalog } from '../../catalog/module-catalog'
import { nowIso } from '../../db/clock'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { businessProfile } from '../../store/business-profile'
import { hasBusinessProfile } from '../../store/first-screen'
import { requirePinFormat } from '../../store/pin'
import { writeSetting } from '../../store/settings'
import { plainPhone } from '../../values/account-rules'
import { AppError } from '../../values/app-error'
import { appIdentity, privacyUrl, termsUrl } from '../../values/identity'
import { checkStaffPhone, requireUsername } from '../staff/typed-account'
import { applyBusinessPreset } from './business-preset'

export interface NewStore {
  name: string
  address: string
  phone: string
  ownerName: string
  username: string
  pin: string
  ownerPhone: string
}

/** Checks what was typed, before the PIN is hashed; gives it back clean. */
export function checkNewStore(typed: NewStore): NewStore {
  // The cleaning comes before the checks, so a name of spaces only counts as empty and " Sari " is
  // checked and kept as the username "sari". The PIN is passed on exactly as typed.
  const store = {
    ...typed,
    name: typed.name.trim(),
    address: typed.address.trim(),
    phone: plainPhone(typed.phone),
    ownerName: typed.ownerName.trim(),
    username: typed.username.trim().toLowerCase(),
  }
  if (!store.name) throw new AppError('VALIDATION', 'Nama usaha wajib diisi')
  if (!store.ownerName) throw new AppError('VALIDATION', 'Nama pemilik wajib diisi')
  requireUsername(store.username)
  requirePinFormat(store.pin)
  // An owner's phone that yields no value becomes '' here, and `createStore` writes that as null.
  return { ...store, ownerPhone: checkStaffPhone(store.ownerPhone) ?? '' }
}

/** Turns an empty database into a working store; gives the owner's user id. */
export function createStore(db: LocalDb, store: NewStore, pinHash: string): string {
  return db.transaction(() => {
    // Checked inside the transaction and before the first insert, so a second setup stops without
    // adding rows.
    if (hasBusinessProfile(db)) throw new AppError('ALREADY_SETUP', 'Aplikasi sudah dikonfigurasi')
    const { setup } = moduleCatalog
    const { fixedRoleIds, allPermissions } = accessCatalog
    const { businessType } = appIdentity
    // Empty address and phone are stored as null. The same object goes into the audit entry, so
    // both hold the same values.
    const profile = {
      name: store.name,
      address: store.address || null,
      phone: store.phone || null,
    }
    insertRow(db, 'business_profile', {
      ...newRow(),
      ...profile,
      business_type: businessType,
      receipt_footer: setup.receiptFooter,
    })
    insertRow(db, 'locations', { ...newRow(), name: setup.locationName, is_default: true })
    // Maps each role code to the id it was stored under. The owner's row below takes its `role_id`
    // from here, so the roles must be inserted first.
    const roleIds = new Map(
      catalogRoles.map(({ code, label, permissions }) => {
        const row = newRow()
        // A code listed in `fixedRoleIds` keeps that id; another code gets the fresh one. In the
        // insert, `id` stands after `...row` so that it wins.
        const id = (fixedRoleIds as Record<string, string>)[code] ?? row.id
        insertRow(db, 'roles', {
          ...row,
          id,
          name: label,
          system_role: code,
          position: code,
          permissions_json: JSON.stringify(permissions),
        })
        return [code, id]
      }),
    )
    // Kept in a variable because the audit entry and the return value need the same id.
    const owner = newRow()
    insertRow(db, 'users', {
      ...owner,
      name: store.ownerName,
      username: store.username,
      pin_hash: pinHash,
      role_id: roleIds.get('OWNER') as string,
      phone: store.ownerPhone || null,
    })
    for (const unit of setup.units) insertRow(db, 'units', { ...newRow(), ...unit })
    for (const name of setup.categories) insertRow(db, 'categories', { ...newRow(), name })
    // `is_default` stands after the spread, so it is true for each starting account whatever its
    // catalog entry holds.
    for (const account of setup.cashAccounts) {
      insertRow(db, 'cash_accounts', { ...newRow(), ...account, is_default: true })
    }
    writeSetting(db, 'permissions.known', allPermissions)
    // Nobody is signed in yet, so the entry gets a session made from the new owner's id.
    writeAudit(
      { db, session: { userId: owner.id } },
      'SETUP_INITIALIZE',
      'business_profile',
      null,
      { ...profile, businessType, taxRateBps: 0, taxInclusive: true, receiptFooter: null },
    )
    applyBusinessPreset(db)
    return owner.id
  })
}

/** The owner agreed on the form; it belongs in the transaction that creates the store. */
export function recordTermsAcceptance(db: LocalDb, ownerId: string, device: string) {
  // Read once, so that `acceptedAt` in the details and the `at` of the entry are the same moment.
  const at = nowIso()
  writeAudit(
    { db, session: { userId: ownerId } },
    'ACCEPT_TERMS',
    'business_profile',
    businessProfile(db).id,
    {
      version: 'syarat:2026-10-24;privasi:2026-10-25',
      terms: termsUrl,
      privacy: privacyUrl,
      acceptedAt: at,
      device,
    },
    {
      at,
      note: 'Saya sudah membaca dan menyetujui Syarat Layanan dan Kebijakan Privasi Dravio',
    },
  )
}
