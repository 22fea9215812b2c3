import { moduleCatalog } from '../../catalog/module-catalog'
import type { StoreService } from '../../store/store-service'
import { enabledRentKinds, kosMode, rentKindChoices } from '../settings/kos-settings'
import { hiddenFeatureLeftovers } from './hidden-features'

/** Everybody may see how the house is run; who may not change it finds it locked. */
export function kosModeChoices(store: StoreService) {
  const enabled = enabledRentKinds(store.db)
  return {
    canManage: store.hasPermission('settings.manage'),
    modes: moduleCatalog.kos.modes,
    mode: kosMode(store.db),
    rentKinds: rentKindChoices.map((kind) => ({ ...kind, on: enabled.includes(kind.code) })),
    /** What is still open of features that the mode hides. */
    leftovers: hiddenFeatureLeftovers(store.db).length,
  }
}
