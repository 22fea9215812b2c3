import { typedPhone, updateCustomerBasics } from '../../backoffice/customers/customer-basics'
import { createCustomer } from '../../backoffice/customers/customers'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, insertRow } from '../../db/rows'
import type { RowChanges } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { normalizeIdPhone, plainPhone } from '../../values/account-rules'
import { AppError } from '../../values/app-error'
import { dataConsentText, recordDataConsent } from './data-consent'
import { loadTenantDetail, type TenantProfile, tenantProfile } from './tenant-detail'

/** As typed; what is absent is not known. */
export interface TenantInput {
  name: string
  phone: string
  nickname?: string | null
  /** "L" or "P" */
  gender?: string | null
  originCity?: string | null
  campusOrWork?: string | null
  emergencyName?: string | null
  emergencyPhone?: string | null
  note?: string | null
}

export type TenantForm = ReturnType<typeof tenantForm>

/** Without an id, for somebody new. */
export function tenantForm(store: StoreService, customerId?: string) {
  const detail = customerId ? loadTenantDetail(store, customerId) : undefined
  const { customer, profile } = detail ?? {}
  return {
    canSave: store.hasPermission('customers.manage'),
    /** The numbers are masked, and only the emergency contact's can be replaced. */
    contactHidden: customer?.contactHidden ?? false,
    consentText: dataConsentText,
    values: {
      name: customer?.name ?? '',
      phone: customer?.phone ?? '',
      nickname: profile?.nickname ?? '',
      gender: profile?.gender ?? '',
      originCity: profile?.origin_city ?? '',
      campusOrWork: profile?.campus_or_work ?? '',
      emergencyName: profile?.emergency_name ?? '',
      emergencyPhone: profile?.emergency_phone ?? '',
      note: profile?.note ?? '',
    } satisfies TenantInput,
  }
}

/**
 * The one way in which a tenant is added or changed; gives the customer's id. An import has asked
 * nobody for their consent, and has looked for the number itself.
 */
export function saveTenant(
  store: StoreService,
  typed: TenantInput,
  customerId?: string,
  { isImported = false } = {},
): string {
  const { db } = store
  store.requirePermission('customers.manage')
  const name = typed.name.trim()
  const phone = plainPhone(typed.phone)
  const gender = typed.gender || null
  if (!name) throw new AppError('INVALID', 'Nama penghuni wajib diisi').at('name')
  // Who can't see the number of somebody known can't give one either.
  const keepsPhone = customerId && !store.hasPermission('customers.contact')
  if (!phone && !keepsPhone) {
    throw new AppError('INVALID', 'No. HP penghuni wajib diisi').at('phone')
  }
  if (gender !== null && gender !== 'L' && gender !== 'P') {
    throw new AppError('INVALID', 'Jenis kelamin tidak valid')
  }
  return db.transaction(() => {
    const known = customerId ? tenantProfile(db, customerId) : undefined
    const emergencyPhone = typedPhone(typed.emergencyPhone, known?.emergency_phone)
    const isNewNumber = emergencyPhone !== known?.emergency_phone
    if (emergencyPhone && isNewNumber && !normalizeIdPhone(emergencyPhone)) {
      throw new AppError('INVALID', 'No. HP kontak darurat tidak valid').at('emergencyPhone')
    }
    const id = customerId ?? createCustomer(store, { name, phone }, { isPhoneNew: isImported })
    const profile = {
      nickname: textOrNull(typed.nickname),
      gender,
      origin_city: textOrNull(typed.originCity),
      campus_or_work: textOrNull(typed.campusOrWork),
      emergency_name: textOrNull(typed.emergencyName),
      emergency_phone: emergencyPhone,
      note: textOrNull(typed.note),
    }
    const profileId = writeProfile(db, id, profile, known)
    if (profileId) {
      const after = { nickname: profile.nickname, gender }
      writeAudit(store, customerId ? 'UPDATE' : 'CREATE', 'kos_tenant_profiles', profileId, after)
    }
    // Last, as it makes one of those who were entered twice: the record that has a profile stays.
    if (customerId) updateCustomerBasics(store, customerId, { name, phone })
    if (!isImported) recordDataConsent(store, id, name)
    return id
  })
}

/** Gives the id of the profile, or nothing when it was like this already. */
export function writeProfile(
  db: LocalDb,
  customer_id: string,
  texts: RowChanges<'kos_tenant_profiles'>,
  known?: TenantProfile,
) {
  // Also a deleted one: a customer has one profile for ever, on all phones the same.
  const stored = db.selectOne<TenantProfile>(
    'SELECT * FROM kos_tenant_profiles WHERE customer_id = ?',
    [customer_id],
  )
  if (stored) {
    const isChanged = changeRow(db, 'kos_tenant_profiles', stored, { ...texts, deleted_at: null })
    return isChanged ? stored.id : undefined
  }
  const id = sharedIds.tenantProfile(customer_id)
  const reported = { rt_reported_at: known?.rt_reported_at ?? null }
  insertRow(db, 'kos_tenant_profiles', { ...newRow(), ...reported, ...texts, id, customer_id })
  return id
}

const textOrNull = (typed: string | null | undefined) => typed?.trim() || null
