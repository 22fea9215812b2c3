import type { StoreService } from '../../store/store-service'
import { isText, type JsonObject } from '../../values/json'

const ADDRESS = '/api/v1/kos/slug'

export interface VacancyAddress {
  /** What stands at its end, as the owner chose it. */
  slug: string
  /** null: the page has no address yet. */
  url: string | null
}

/** Under which address the cloud shows the free rooms of the business. */
export const fetchVacancySlug = async ({ cloud }: StoreService): Promise<VacancyAddress> =>
  addressOf(await cloud.callJson('GET', ADDRESS, { needsAnswer: true }))

/** Another business may have it already: the cloud says so. */
export async function saveVacancySlug(store: StoreService, typed: string): Promise<VacancyAddress> {
  store.requirePermission('settings.manage')
  const slug = typed.trim().toLowerCase().replace(/\s+/g, '-')
  const answer = await store.cloud.callJson('PUT', ADDRESS, { body: { slug }, needsAnswer: true })
  return addressOf({ slug, ...answer })
}

const addressOf = ({ slug, url }: JsonObject): VacancyAddress => ({
  slug: isText(slug) ? slug : '',
  url: isText(url) && url ? url.replace(/\/+$/, '') : null,
})
