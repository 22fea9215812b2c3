/*
 * Turns the stored rent settings into texts for a form, and what comes back into checked changes.
 * One table of ranges serves both ways: its keys name the number fields, its limits decide what
 * may be saved. Saving checks the permission, then the two rules, then the numbers, and hands
 * everything to saveUtilitySettings last, so a refused value leaves the settings untouched.
 */
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { effectiveKosSettings, kosDefaults } from './effective-settings'
import { buildingChoices } from './kos-settings'
import { saveUtilitySettings, type UtilityRule } from './utility-rules'

/**
 * Both limits are inclusive. Every month has a day 28, so a fixed due day in this range exists in
 * February too. The keys also make up RentNumber, and with it the fields of RentRules.
 */
const numbers = {
  fixedDay: { min: 1, max: 28, problem: 'Tanggal jatuh tempo 1 sampai 28' },
  draftDaysBefore: {
    min: 0,
    max: 15,
    problem: 'Draf dibuat 0 sampai 15 hari sebelum jatuh tempo',
  },
  graceDays: { min: 0, max: 31, problem: 'Masa tenggang 0 sampai 31 hari' },
  depositMonths: { min: 0, max: 999, problem: 'Saran deposit tidak valid' },
  bookingDays: { min: 0, max: 999, problem: 'Lama tanda jadi tidak valid' },
  noticeDays: { min: 0, max: 999, problem: 'Lama pemberitahuan tidak valid' },
}

type RentNumber = keyof typeof numbers
const rentNumbers = Object.keys(numbers) as RentNumber[]

/** Numbers are texts as people type them. */
export interface RentRules extends Record<RentNumber, string> {
  dueRule: string
  bookingRule: string
  electricity: UtilityRule
  water: UtilityRule
}

export interface RentRulesForm {
  values: RentRules
  canManage: boolean
  hasBuildings: boolean
}

/** What new leases and bills start from. */
export function rentRulesForm(store: StoreService): RentRulesForm {
  const settings = effectiveKosSettings(store.db)
  const defaults = kosDefaults()
  // A stored 0 is kept, since ?? falls back only on null or undefined: a grace of 0 days shows as
  // "0", not as the default.
  const texts = rentNumbers.map((name) => [name, String(settings[name] ?? defaults[name])])
  return {
    values: {
      ...(Object.fromEntries(texts) as Record<RentNumber, string>),
      dueRule: settings.dueRule ?? defaults.dueRule,
      bookingRule: settings.bookingRule ?? defaults.bookingRule,
      electricity: settings.electricity,
      water: settings.water,
    },
    canManage: store.hasPermission('settings.manage'),
    hasBuildings: buildingChoices(store.db).length > 0,
  }
}

export function saveRentRules(store: StoreService, typed: RentRules) {
  store.requirePermission('settings.manage')
  const { dueRule, bookingRule, electricity, water } = typed
  if (!['FOLLOW_START', 'FIXED_DAY'].includes(dueRule)) {
    throw new AppError('INVALID', 'Aturan jatuh tempo tidak valid')
  }
  if (!['POTONG_SEWA', 'JADI_DEPOSIT'].includes(bookingRule)) {
    throw new AppError('INVALID', 'Aturan tanda jadi tidak valid')
  }
  // The day is only shown where it counts: nobody can mend what they don't see. An emptied field
  // keeps the old value.
  const shown = rentNumbers
    .filter((name) => name !== 'fixedDay' || dueRule === 'FIXED_DAY')
    .filter((name) => typed[name].trim() !== '')
  const changes = {
    dueRule,
    bookingRule,
    electricity,
    water,
    ...Object.fromEntries(shown.map((name) => [name, checkedNumber(name, typed[name])])),
  }
  // A new electricity or water price must also reach the rooms that hold a copy of the old one, in
  // the same transaction as the settings.
  saveUtilitySettings(store, changes)
}

/**
 * Blank text has to be left out before this: Number('') is 0 and would pass wherever min is 0.
 * "7.5" and "abc" are refused as no integers, "29" for fixedDay as above its max.
 */
function checkedNumber(name: RentNumber, text: string) {
  const { min, max, problem } = numbers[name]
  const value = Number(text)
  if (!Number.isInteger(value) || value < min || value > max) {
    throw new AppError('INVALID', problem).at(name)
  }
  return value
}
