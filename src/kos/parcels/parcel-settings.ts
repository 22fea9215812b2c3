/*
 * Feeds the screen for parcel and survey settings and stores what is chosen there. parcelSettings
 * merges the package settings with the survey's into numbers and switches, and builds a list of
 * choices for each number. Saving goes two ways: limits and switches through the comfort settings,
 * parcels as a whole through the house settings.
 */
import type { StoreService } from '../../store/store-service'
import type { JsonObject } from '../../values/json'
import { surveySetting, updateComfortSettings } from '../settings/comfort-settings'
import { kosFeatureOn, kosMode, saveKosSettings } from '../settings/kos-settings'
import { packageSettings } from './parcel-age'

/**
 * The usual choices only. A stored value outside them is added in numeric order: a foodWaitHours
 * of 5 gives 1, 2, 3, 4, 5, 6.
 */
const numberChoices = {
  foodWaitHours: [1, 2, 3, 4, 6],
  foodKeepHours: [6, 12, 24, 48],
  packageWaitDays: [1, 2, 3, 5, 7],
  surveyEveryMonths: [1, 2, 3, 6, 12],
}

type NumberSetting = keyof typeof numberChoices
type SwitchSetting = 'foodCode' | 'codAdvance' | 'survey'

export type ParcelSettings = ReturnType<typeof parcelSettings>

export function parcelSettings(store: StoreService) {
  const { db } = store
  // What remains after the two switches are taken out must cover every limit in NumberSetting
  // except the survey's.
  const { foodCode, codAdvance, ...limits } = packageSettings(db)
  const survey = surveySetting(db)
  const numbers: Record<NumberSetting, number> = {
    ...limits,
    surveyEveryMonths: survey.everyMonths,
  }
  return {
    canManage: store.hasPermission('settings.manage'),
    /** Only in the simple mode, where parcels can be left out. */
    packagesOn: kosMode(db) === 'SEDERHANA' ? kosFeatureOn(db, 'packages') : undefined,
    numbers,
    switches: { foodCode, codAdvance, survey: survey.on } satisfies Record<SwitchSetting, boolean>,
    choices: Object.fromEntries(
      Object.entries(numberChoices).map(([key, usual]) => [
        key,
        choicesWith(usual, numbers[key as NumberSetting]),
      ]),
    ) as Record<NumberSetting, { value: string; label: string }[]>,
  }
}

/** Another device may have stored something else, which holds until somebody chooses anew. */
const choicesWith = (usual: readonly number[], stored: number) =>
  [...new Set([...usual, stored])]
    .sort((a, b) => a - b)
    .map((value) => ({ value: String(value), label: String(value) }))

export const saveParcelSetting = (
  store: StoreService,
  changes: Partial<Record<NumberSetting, number> & Record<SwitchSetting, boolean>>,
) => updateComfortSettings(store, changes satisfies JsonObject)

/** In the simple mode of the house. */
export const switchPackages = (store: StoreService, packagesOn: boolean) =>
  void saveKosSettings(store, { packagesOn })
