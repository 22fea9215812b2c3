/*
 * Turns the hits of listTenants into rows with a title and a details line, once for a list screen
 * and once for choosing somebody for a room. Both ways require customers.view before they search.
 * The list drops those who don't live here after the search, not within it, so that it can also
 * say how many it left out.
 */
import type { StoreService } from '../../store/store-service'
import { leaseStatusLabel } from '../leases/lease-texts'
import { listTenants } from './tenant-search'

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

export interface TenantFilter {
  onlyLiving: boolean
  query: string
}

export function tenantList(store: StoreService, { onlyLiving, query }: TenantFilter): TenantList {
  store.requirePermission('customers.view')
  const all = listTenants(store, query)
  // Without onlyLiving everybody stays, and others comes to 0.
  const rows = all.filter(({ isHere }) => isHere || !onlyLiving)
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
  return listTenants(store, query).map(({ id, name, roomCode, phone }) => ({
    id,
    roomCode,
    title: name,
    details: joined(roomCode && `Kamar ${roomCode}`, phone),
  }))
}

/**
 * Empty and null parts drop out, so no separator is left dangling.
 */
const joined = (...parts: (string | null)[]) => parts.filter(Boolean).join(' · ')
