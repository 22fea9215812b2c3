/*
 * Turns the stored 'care' setting into an object of a fixed shape. readCareSettings fetches it
 * from the local database and passes it to normalizeCareSettings, which accepts unknown input and
 * checks it field by field against the codes and limits of the directory catalog.
 */
import { directoryCatalog } from '../../catalog/directory-catalog'
import type { LocalDb } from '../../db/local-db'
import { readSettingObject } from '../../store/settings'
import {
  categoriesIn,
  chosenOf,
  isSwitch,
  isWholeNumber,
  objectIn,
  oneOfCodes,
  shortTexts,
  wholeNumber,
} from './service-settings'

const { serviceTypes, maxLevels, maxDepositBps, lateToleranceMax, lateToleranceDefault } =
  directoryCatalog.care
const codes = serviceTypes.map(({ code }) => code)

/** Of a store for hair, skin and the like, which a phone may have joined. */
export const readCareSettings = (db: LocalDb) =>
  normalizeCareSettings(readSettingObject(db, 'care'))

/**
 * Levels that aren't an array count as an empty list, and only the first maxLevels are kept. Staff
 * may book only if exactly `true` is stored: 1 or "true" counts as no.
 */
export function normalizeCareSettings(value: unknown) {
  const stored = objectIn(value)
  return {
    serviceTypes: chosenOf(stored.serviceTypes, codes),
    levels: shortTexts(Array.isArray(stored.levels) ? stored.levels : [], 30).slice(0, maxLevels),
    categories: categoriesIn(stored.categories, codes, {
      // null passes as a value of its own beside the four kinds; undefined doesn't.
      resourceKind: (kind) =>
        kind === null || ['ROOM', 'BED', 'CHAIR', 'TABLE'].some((known) => known === kind),
      healthNote: isSwitch,
      consent: isSwitch,
      colorFormula: isSwitch,
      photos: isSwitch,
      depositBps: (bps) => isWholeNumber(bps, 0, maxDepositBps),
      event: isSwitch,
      team: isSwitch,
      walkIn: isSwitch,
      homeVisit: isSwitch,
      levelPrice: isSwitch,
    }),
    lateToleranceMin: wholeNumber(
      stored.lateToleranceMin,
      0,
      lateToleranceMax,
      lateToleranceDefault,
    ),
    staffMayBook: stored.staffMayBook === true,
    home: oneOfCodes(stored.home, ['AUTO', 'QUEUE', 'APPOINTMENTS'], 'AUTO'),
  }
}
