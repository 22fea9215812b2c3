/*
 * Decides how the columns of a sheet start out paired for an import task, and stores the choice
 * that was made. A choice saved earlier goes before the automatic one, and then nobody has to map
 * columns first.
 */
import type { ImportSheet } from '../../data_io/import-sheet'
import type { StoreService } from '../../store/store-service'
import {
  autoChoice,
  buildPairing,
  type ChosenPairing,
  type ImportPairing,
  needsMapping,
} from './column-pairing'
import type { ImportTask } from './import-kinds'
import { loadSavedPairing, savePairing } from './saved-pairings'

export interface StartedPairing {
  pairing: ImportPairing
  choice: ChosenPairing
  /** Chosen for an earlier file with the same headers. */
  isRemembered: boolean
  /** Somebody has to look at the columns first. */
  mustMap: boolean
}

export function startPairing(
  store: StoreService,
  task: ImportTask,
  sheet: ImportSheet,
): StartedPairing {
  // Has to come first: the saved choice is looked up by this pairing, and autoChoice and
  // needsMapping work from it.
  const pairing = buildPairing(task, sheet, store.hasPermission('purchasing.view'))
  const saved = loadSavedPairing(store.db, pairing)
  return {
    pairing,
    choice: saved ?? autoChoice(pairing),
    isRemembered: saved !== undefined,
    mustMap: !saved && needsMapping(pairing),
  }
}

export const rememberPairing = (
  { db }: StoreService,
  pairing: ImportPairing,
  choice: ChosenPairing,
) => savePairing(db, pairing, choice)
