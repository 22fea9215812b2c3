/*
 * Keeps agreements by lease and one slug for each store in memory. Every call asks the accounts
 * for the calling phone first, so an unknown or expired token is refused before anything is read
 * or changed.
 */
import type { Accounts } from './accounts'
import { type CloudCalls, Refusal } from './stand-in'

/** What tenants' pages show beside the shared rows, and where a store's free rooms stand. */
export class LinkPages {
  /** The agreement to be read, by lease. */
  readonly agreements = new Map<string, Record<string, unknown>>()
  /** By store. */
  readonly slugs = new Map<string, string>()
  readonly calls: CloudCalls

  constructor(accounts: Accounts) {
    this.calls = {
      'PUT /api/v1/kos/link-docs/:id': (call) => {
        accounts.deviceOf(call)
        this.agreements.set(call.params.id!, call.body)
      },
      'GET /api/v1/kos/slug': (call) => {
        const slug = this.slugs.get(accounts.deviceOf(call).storeId)
        // An empty object means that the store has no slug yet.
        return slug === undefined ? {} : { slug, url: urlOf(slug) }
      },
      'PUT /api/v1/kos/slug': (call) => {
        const { storeId } = accounts.deviceOf(call)
        const slug = String(call.body.slug)
        if (!/^[a-z\d-]+$/.test(slug)) {
          throw new Refusal(400, 'SLUG_INVALID', 'Pakai huruf kecil, angka, dan tanda hubung.')
        }
        // A store's own slug does not count as taken, so sending it again succeeds. A new slug
        // replaces the old one, which other stores can then take.
        if ([...this.slugs].some(([other, taken]) => taken === slug && other !== storeId)) {
          throw new Refusal(409, 'SLUG_TAKEN', 'Alamat ini sudah dipakai kos lain.')
        }
        this.slugs.set(storeId, slug)
        return { url: urlOf(slug) }
      },
    }
  }
}

const urlOf = (slug: string) => `https://kos.example/k/${slug}`
