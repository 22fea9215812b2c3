/*
 * Reads and saves the `cash` settings. Saving lays the changes over the stored values and those
 * over the defaults, so a first save also writes every default.
 */
import type { LocalDb } from '../../db/local-db'
import { changeSetting, readSettingObject } from '../../store/settings'
import type { JsonObject } from '../../values/json'

const SETTING = 'cash'

const defaults = {
  mode: null,
  dayStartHour: 4,
  countCard: true,
  staffOfferAt: null,
  changedAt: null,
  changedBy: null,
}

export const cashSettings = (db: LocalDb) => readSettingObject(db, SETTING)

/** Before that hour the cash day of a daily drawer is still the day before. */
export function cashDayStartHour(db: LocalDb): number {
  const { dayStartHour: hour } = cashSettings(db)
  // Only whole numbers from 0 to 12 count; 13, 4.5 or the text '4' fall back to 4.
  const isHour = typeof hour === 'number' && Number.isInteger(hour) && hour >= 0 && hour <= 12
  return isHour ? hour : defaults.dayStartHour
}

export const saveCashSettings = (db: LocalDb, changes: JsonObject) =>
  void changeSetting(db, SETTING, { ...defaults, ...cashSettings(db), ...changes })
