import type { StoreService } from '../../store/store-service'
import { houseRuleLines } from './house-rules'
import { listActiveLocations, saveKosSettings, storedKosSetting } from './kos-settings'

/** The rules of each building as tenants read them on their own web pages. */
export function refreshLinkRules(store: StoreService) {
  const { db } = store
  const linkRules = Object.fromEntries(
    listActiveLocations(db).map(({ id }) => [id, houseRuleLines(db, { location_id: id })]),
  )
  // A needless change would travel to every phone.
  if (JSON.stringify(linkRules) === JSON.stringify(storedKosSetting(db).linkRules)) return
  saveKosSettings(store, { linkRules })
}
