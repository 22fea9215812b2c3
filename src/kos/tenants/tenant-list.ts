import type { StoreService } from '../../store/store-service'
import { leaseStatusLabel } from '../leases/lease-texts'
import { listTenants, type TenantFilter } from './tenant-search'

/** A tenant as a row of a list. */
export interface TenantRow {
  id: string
  roomCode: string | null
  title: string
  details: string
}

export interface TenantList {
  canAdd: boolean
  rows: TenantRow[]
  /** Who matches as well, but doesn't live here now. */
  others: number
}

export function tenantList(store: StoreService, filter: TenantFilter): TenantList {
  store.requirePermission('customers.view')
  const rows = listTenants(store, filter)
  const all = filter.onlyLiving ? listTenants(store, { ...filter, onlyLiving: false }) : rows
  return {
    canAdd: store.hasPermission('customers.manage'),
    rows: rows.map(({ id, name, nickname, roomCode, leaseStatus, phone }) => ({
      id,
      roomCode,
      title: nickname && nickname !== name ? `${name} (${nickname})` : name,
      details: joined(leaseStatus && leaseStatusLabel(leaseStatus), phone),
    })),
    others: all.length - rows.length,
  }
}

/** Everybody who could take a room. */
export function tenantChoices(store: StoreService, query: string): TenantRow[] {
  store.requirePermission('customers.view')
  return listTenants(store, { query }).map(({ id, name, roomCode, phone }) => ({
    id,
    roomCode,
    title: name,
    details: joined(roomCode && `Kamar ${roomCode}`, phone),
  }))
}

const joined = (...parts: (string | null)[]) => parts.filter(Boolean).join(' · ')
