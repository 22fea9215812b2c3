import { moduleCatalog } from '../catalog/module-catalog'
import { isObject, type JsonObject } from '../values/json'

const { kos } = moduleCatalog
const { electricity, water } = kos.defaults

/** As pages store it along with what somebody has set there. */
const usualRules: JsonObject = {
  ...kos.defaults,
  electricity: { mode: electricity },
  water: { mode: water },
  rules: kos.defaultRules,
  guest: { needsApproval: kos.guestDefaults.needsApproval },
  vacancy: kos.vacancyDefaults,
  gate: kos.gate.defaults,
}

/** What holds where nobody has set anything; `stored` names the buildings. */
export function usualSettings(key: unknown, stored: unknown): JsonObject {
  if (key === kos.comfortSetting) return kos.comfortDefaults
  if (key !== kos.setting) return {}
  const buildings = isObject(stored) && isObject(stored.buildings) ? stored.buildings : {}
  return {
    ...usualRules,
    buildings: Object.fromEntries(Object.keys(buildings).map((id) => [id, usualRules])),
  }
}
