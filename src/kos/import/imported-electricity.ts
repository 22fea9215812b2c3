import { ownUtilityRule, type UtilityRule } from '../settings/utility-rules'
import type { HouseNow } from './house-now'
import type { KosImportRow } from './import-row'

type Room = Parameters<HouseNow['utilityRuleOf']>[0]

/**
 * The rule that a room has of its own once its row is in: the way that the row names, with the price of today,
 * as "Aturan sewa" knows only one way for the whole house. null: it follows its type or the house. undefined:
 * it counts by kWh, and nobody has said what one costs.
 */
export function importedElectricity(
  { utilityRuleOf }: HouseNow,
  room: Room,
  mode: KosImportRow['electricity'],
): UtilityRule | null | undefined {
  const own = ownUtilityRule(room, 'electricity')
  const plain = { ...room, electricity_json: null }
  const shared = utilityRuleOf(plain, 'electricity')
  if ((mode ?? own?.mode ?? shared.mode) !== 'SUBMETER') return mode ? { ...own, mode } : own
  if (hasPrice(own)) return own
  if (hasPrice(shared)) return mode ? shared : null
  // The type pays in another way, and would go before the house.
  const ofHouse = utilityRuleOf({ ...plain, type_id: null }, 'electricity')
  return hasPrice(ofHouse) ? ofHouse : undefined
}

const hasPrice = (rule: UtilityRule | null) =>
  rule?.mode === 'SUBMETER' && Boolean(rule.price_per_kwh_idr)
