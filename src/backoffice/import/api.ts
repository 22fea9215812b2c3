/*
 * Gathers the calls of a data import, from offers and templates through pairing to the check in
 * portions and the save, in one object built by `signedIn`.
 */
import { signedIn } from '../../store/calls'
import type { StoreService } from '../../store/store-service'
import { importGuideColumns, importOffers } from './import-offers'
import { applyImport } from './import-planner'
import { importTemplate } from './import-template'
import { finishMigrationStep, migrationSteps } from './migration-steps'
import { checkNextRows, startImportCheck } from './running-check'
import { rememberPairing, startPairing } from './start-pairing'

export const dataImportApi = signedIn({
  // Comes on top of the right for the kind: customers also need `customers.contact`.
  isAllowed: (store: StoreService) => store.hasPermission('settings.manage'),
  offers: importOffers,
  columns: importGuideColumns,
  template: importTemplate,
  migration: migrationSteps,
  finishMigrationStep,
  pair: startPairing,
  rememberPairing,
  startCheck: startImportCheck,
  checkNextRows,
  apply: applyImport,
})
