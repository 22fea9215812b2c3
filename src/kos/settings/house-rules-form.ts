/*
 * Turns the rules of a building into texts for a form, and typed texts back into rules for a
 * preview or for storage. Preview and save share collectHouseRules, so both read the typed text
 * the same way, except that an unreadable time is dropped by the preview and refused by the save.
 * Saving also renews the rule sentences for tenants' web pages, inside the same transaction.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isText } from '../../values/json'
import { saveBuildingSettings } from './building-settings'
import { effectiveKosSettings } from './effective-settings'
import { houseRuleLabels } from './house-rule-labels'
import { type HouseRules, houseRuleSentences, mergeHouseRules, withGateRule } from './house-rules'
import { buildingChoices, chosenBuildingId } from './kos-settings'
import { refreshLinkRules } from './link-rules'

const times = ['guestFrom', 'guestTo', 'gate'] as const
/**
 * Used when the typed number of nights is not plain digits; see numberOr.
 */
const nights = { overnightMaxRow: 3, overnightMaxMonth: 7 }
const petKinds: readonly string[] = moduleCatalog.kos.ruleOptions.petKinds.map(({ code }) => code)

type Time = (typeof times)[number]
type Typed = Time | keyof typeof nights | 'cookingTools' | 'extra'

/** Times, numbers of nights and lists are texts as people type them. */
export interface HouseRulesForm extends Omit<HouseRules, Typed>, Record<Typed, string> {
  /** Whether staff have a look at the guests that tenants announce. */
  needsApproval: boolean
}

/** Each building has its own rules. */
export function houseRulesForm(store: StoreService, chosen?: string) {
  const locationId = chosenBuildingId(store.db, chosen)
  const { rules, guest } = effectiveKosSettings(store.db, locationId)
  // Fills gaps with the defaults. A save sends all values back, so defaults shown in the form
  // become the building's own rules.
  const stored = mergeHouseRules(rules)
  const values: HouseRulesForm = {
    ...stored,
    guestFrom: stored.guestFrom ?? '',
    guestTo: stored.guestTo ?? '',
    gate: stored.gate ?? '',
    overnightMaxRow: String(stored.overnightMaxRow),
    overnightMaxMonth: String(stored.overnightMaxMonth),
    cookingTools: stored.cookingTools.join(', '),
    extra: stored.extra.join('\n'),
    needsApproval: guest?.needsApproval === true,
  }
  return {
    values,
    locationId,
    buildings: buildingChoices(store.db),
    canManage: store.hasPermission('settings.manage'),
  }
}

/** What tenants will read. A time that is still being typed counts as none. */
export function houseRulesPreview(store: StoreService, typed: HouseRulesForm, locationId: string) {
  const rules = collectHouseRules(typed)
  const sentences = withGateRule(store.db, houseRuleSentences(rules), locationId)
  return { labels: houseRuleLabels(rules), sentences }
}

export function saveHouseRules(store: StoreService, typed: HouseRulesForm, locationId: string) {
  store.requirePermission('settings.manage')
  // Must come before collecting: there an unreadable time such as "25.00" becomes null, which
  // would silently remove the rule. A blank time passes and means no rule.
  for (const name of times) {
    if (typed[name].trim() && !normaliseClockText(typed[name])) {
      throw new AppError('INVALID', 'Isi jam seperti 08.00 atau 21.30').at(name)
    }
  }
  store.db.transaction(() => {
    // Spreading the stored objects first keeps keys that the form does not carry.
    const { rules, guest } = effectiveKosSettings(store.db, locationId)
    saveBuildingSettings(store, locationId, {
      rules: { ...rules, ...collectHouseRules(typed) },
      guest: { ...guest, needsApproval: typed.needsApproval },
    })
    // Comes after the save, since it builds its sentences from the stored settings.
    refreshLinkRules(store)
  })
}

/**
 * needsApproval is split off because it is stored under guest, not among the rules.
 */
function collectHouseRules({ needsApproval, ...typed }: HouseRulesForm): HouseRules {
  return {
    ...typed,
    smokingArea: typed.smokingArea.trim() || 'luar kamar',
    petKinds: inUsualOrder(typed.petKinds),
    guestFrom: normaliseClockText(typed.guestFrom),
    guestTo: normaliseClockText(typed.guestTo),
    gate: normaliseClockText(typed.gate),
    overnightMaxRow: numberOr(nights.overnightMaxRow, typed.overnightMaxRow),
    overnightMaxMonth: numberOr(nights.overnightMaxMonth, typed.overnightMaxMonth),
    cookingTools: partsOf(typed.cookingTools, ','),
    extra: partsOf(typed.extra, '\n'),
  }
}

/** Kinds that only a newer phone knows stay, at the end. */
const inUsualOrder = (kinds: readonly string[]) => [
  ...petKinds.filter((kind) => kinds.includes(kind)),
  ...kinds.filter((kind) => !petKinds.includes(kind)),
]

/**
 * "5" gives 5 and "0" gives 0, while "", "-1" and "2.5" fall back to the usual number.
 */
const numberOr = (usual: number, typed: string) =>
  /^\d+$/.test(typed.trim()) ? Number(typed) : usual

/**
 * "ketel, , panci" gives ketel and panci; a blank text gives an empty list. Duplicates stay.
 */
const partsOf = (typed: string, separator: string) =>
  typed
    .split(separator)
    .map((part) => part.trim())
    .filter(Boolean)

/** "8.00" → "08:00"; null when it is no time of day. Number keys may only have a comma. */
export function normaliseClockText(typed: string): string | null {
  const [, hours, minutes] = /^(\d{1,2})[.:,](\d{2})$/.exec(typed.trim()) ?? []
  // Without a match hours is undefined, and comparisons with NaN are false, so that has to be
  // caught first. "24.00" fails, "23.59" passes.
  if (!isText(hours) || Number(hours) > 23 || Number(minutes) > 59) return null
  return `${hours.padStart(2, '0')}:${minutes}`
}
