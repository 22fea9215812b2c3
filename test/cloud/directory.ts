/*
 * Takes the outlets that phones publish, keeps the last state of each location in memory and
 * answers with the address it gets in the directory. A call has to pass the token check and then
 * the two switches that tests can set. Outlets are stored before the answer is made, because an
 * address depends on the other names in the map.
 */
import type { Accounts } from './accounts'
import { type CloudCalls, Refusal } from './stand-in'

/**
 * Without a `profile` the outlet is answered as hidden, yet it stays in the map.
 */
interface Outlet {
  locationId: string
  updatedAt: string
  listed: boolean
  profile?: Record<string, string | number | null>
  prices?: { itemId: string; name: string; price: number }[]
}

/**
 * "Kos Melati, No. 8" → "kos-melati-no-8"
 */
const slugOf = (text: unknown) =>
  String(text ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')

/** The public directory, as phones without sync fill it. */
export class Directory {
  /** By location, as last told. */
  readonly outlets = new Map<string, Outlet>()
  /** The store is synced: what phones tell of it is not taken. */
  usesSync = false
  isStoreDeleted = false
  readonly calls: CloudCalls

  constructor(accounts: Accounts) {
    this.calls = {
      'POST /api/v1/devices/public-profile': (call) => {
        accounts.deviceOf(call)
        if (this.usesSync) throw new Refusal(409, 'USE_SYNC', 'Toko ini memakai sinkronisasi.')
        if (this.isStoreDeleted) throw new Refusal(410, 'STORE_DELETED', 'Toko ini sudah dihapus.')
        const outlets = call.body.outlets as Outlet[]
        // The whole batch goes in before any answer is worked out, so two outlets of the same name
        // sent together both get a suffix.
        for (const outlet of outlets) this.outlets.set(outlet.locationId, outlet)
        return { results: outlets.map((outlet) => this.#resultOf(outlet)) }
      },
    }
  }

  #resultOf({ locationId, profile }: Outlet) {
    if (!profile) return { locationId, status: 'HIDDEN', stateReason: null }
    const name = slugOf(profile.public_name || profile.name)
    // Names are compared as slugs, so a difference in case or punctuation alone still clashes.
    // "melati" at a location whose id ends in "a1b2" then becomes "melati-a1b2".
    const isTaken = [...this.outlets.values()].some(
      (other) =>
        other.locationId !== locationId &&
        slugOf(other.profile?.public_name || other.profile?.name) === name,
    )
    return {
      locationId,
      state: 'LISTED',
      citySlug: slugOf(profile.city_name),
      slug: isTaken ? `${name}-${locationId.slice(-4)}` : name,
      warnings: profile.opening_hours_json ? [] : ['Jam buka belum diisi.'],
    }
  }
}
