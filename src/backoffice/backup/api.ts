/*
 * Gathers the calls about backups in one object. `page` takes the app context directly, while the
 * others go through `signedIn`.
 */
import type { AppContext } from '../../store/app-context'
import { signedIn } from '../../store/calls'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { exportAllData } from '../export/export-all'
import { openBackup } from './backup-files'
import { backupPage } from './backup-page'
import { makeBackup } from './make-backup'
import { restoreBackup, restoreQuestion } from './restore-backup'

export const backupsApi = {
  // The second argument is `isDemo`: the sample store is recognised by `app.own` being set.
  page: (app: AppContext) => backupPage(app.store(), app.own !== undefined),
  ...signedIn({
    make(store: StoreService) {
      store.requirePermission('backup.manage')
      return makeBackup(store)
    },
    /** For the share sheet. */
    async file(store: StoreService, name: string) {
      store.requirePermission('backup.manage')
      const file = await openBackup(store.phone.files, name)
      // A name that isn't formed like that of a copy ends here too, as openBackup answers
      // undefined for it.
      if (!file) throw new AppError('NOT_FOUND', 'File backup tidak ditemukan')
      return file
    },
    exportAll: exportAllData,
    restoreQuestion,
    restore: restoreBackup,
  }),
}
