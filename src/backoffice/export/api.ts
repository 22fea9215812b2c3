/*
 * Binds the full export and its permission question to the signed-in store for the UI.
 */
import { signedIn } from '../../store/calls'
import type { StoreService } from '../../store/store-service'
import { exportAllData } from './export-all-data'

export const dataExportApi = signedIn({
  isAllowed: (store: StoreService) => store.hasPermission('backup.manage'),
  all: exportAllData,
})
