/*
 * Works out what the backup page shows, with the time and the sizes already as text.
 */
import type { StoreService } from '../../store/store-service'
import { dayTimeText } from '../../values/days'
import { listBackups } from './backup-files'
import { lastBackupAt } from './make-backup'

export interface BackupPage {
  /** The sample store is neither copied nor replaced. */
  isDemo: boolean
  mayManage: boolean
  /** "12 Mar 14.30" */
  last: string | undefined
  files: { name: string; size: string }[]
}

export async function backupPage(store: StoreService, isDemo: boolean): Promise<BackupPage> {
  const mayManage = store.hasPermission('backup.manage')
  // Without the permission, or in the sample store, the list stays empty and the folder isn't
  // read.
  const files = mayManage && !isDemo ? await listBackups(store.phone.files) : []
  const last = lastBackupAt(store)
  // Sizes are rounded to whole KB: 1,600 bytes read "2 KB", 500 bytes "0 KB".
  return {
    isDemo,
    mayManage,
    last: last && dayTimeText(last),
    files: files.map(({ name, size }) => ({ name, size: `${Math.round(size / 1024)} KB` })),
  }
}
