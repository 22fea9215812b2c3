import { type CustomerView, getCustomer } from '../../backoffice/customers/customers'
import { mergedCustomerIds } from '../../backoffice/customers/merged-customers'
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { maskPhone } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { hasRoom } from '../tenancies/who-lives-there'
import { hasDataConsent } from './data-consent'

export type TenantProfile = Row<'kos_tenant_profiles'>

/** Of somebody who was entered twice, the profile may have stayed with the merged record. */
export const tenantProfile = (db: LocalDb, customerId: string) =>
  db.selectOne<TenantProfile>(
    `SELECT * FROM kos_tenant_profiles
     WHERE customer_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
     ORDER BY customer_id = ? DESC, updated_at DESC, id LIMIT 1`,
    [JSON.stringify(mergedCustomerIds(db, customerId)), customerId],
  )

export interface TenantLease
  extends Pick<
    Row<'kos_leases'>,
    'id' | 'unit_id' | 'status' | 'start_on' | 'end_on' | 'booked_until' | 'move_out_on'
  > {
  /** null: the lease itself is not on this phone. */
  number: string | null
  /** null: the room is not on this phone. */
  unit_code: string | null
  role: string
  /** The tenant lives there, or will; null: nobody knows. */
  has_room: 0 | 1 | null
  /** Until when the tenant is part of it; null: as long as it runs. */
  to_on: Day | null
}

/** All that screens show of one tenant. */
export interface TenantDetail {
  customer: CustomerView
  /** With the emergency phone masked where the customer's is. */
  profile: TenantProfile | undefined
  hasDataConsent: boolean
  /** Newest first. */
  leases: TenantLease[]
}

export function loadTenantDetail(store: StoreService, customerId: string): TenantDetail {
  const { db } = store
  const customer = getCustomer(store, customerId)
  const profile = tenantProfile(db, customerId)
  const emergencyPhone = profile?.emergency_phone
  return {
    customer,
    profile:
      profile && emergencyPhone && customer.contactHidden
        ? { ...profile, emergency_phone: maskPhone(emergencyPhone) }
        : profile,
    hasDataConsent: hasDataConsent(db, customerId),
    leases: db.select<TenantLease>(
      `SELECT o.lease_id AS id, l.number, l.unit_id, l.status, l.start_on, l.end_on, l.booked_until,
         l.move_out_on, u.code AS unit_code, o.role, o.to_on, ${hasRoom('?2')} AS has_room
       FROM kos_lease_occupants o
       LEFT JOIN kos_leases l ON l.id = o.lease_id
       LEFT JOIN kos_units u ON u.id = l.unit_id
       WHERE o.customer_id IN (SELECT value FROM json_each(?1)) AND o.deleted_at IS NULL
         AND l.deleted_at IS NULL
       ORDER BY COALESCE(l.start_on, l.created_at) DESC, l.id DESC`,
      [JSON.stringify(mergedCustomerIds(db, customerId)), businessToday(db)],
    ),
  }
}
