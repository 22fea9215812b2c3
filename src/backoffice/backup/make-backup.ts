import { nowIso } from '../../db/clock'
import { flushFile } from '../../db/flush-file'
import type { AppContext } from '../../store/app-context'
import { isStoreSetUp } from '../../store/first-screen'
import { answerTaps, DAY, hasPassed } from '../../store/periodic-work'
import type { OpenStore } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { type BackupTag, backupName, backupPath, removeOldBackups } from './backup-files'
import { finishInThread, whenFree } from './copy-thread'
import { DRAFT } from './copy-work'
import { dataDamaged, isDamaged, isDataDamaged, isKnownDamaged, tellDamage } from './damage'

type Copied = Pick<OpenStore, 'db' | 'phone'>

const LAST = 'lastBackupAt'
const STEP_MS = 8
const PAGES_AT_ONCE = 16

interface BackupOptions {
  tag?: BackupTag
  /** How many copies stay on the phone, with this one and whatever they were made for. */
  keep?: number
}

/**
 * Copies the whole database into one file, while people go on working; gives its name. Of a damaged one
 * there is no copy.
 */
export const makeBackup = (store: Copied, options?: BackupOptions) =>
  whenFree(async () => {
    try {
      return await copyToFile(store, options)
    } catch (error) {
      // It comes from another thread, without SQLite's code.
      throw isDamaged(store.db) ? dataDamaged(error) : error
    }
  })

async function copyToFile(store: Copied, { tag, keep = 14 }: BackupOptions = {}) {
  const { db, phone } = store
  const name = backupName(tag)
  await fillDraft(store)
  const check = await finishInThread(phone, backupPath(name))
  if (!check.ok) throw new AppError('BACKUP_FAILED', `File backup rusak: ${check.reason}`)
  await removeOldBackups(phone.files, { newest: name, keep })
  db.writeMeta(LAST, nowIso())
  return name
}

async function fillDraft({ db, phone }: Copied) {
  const copies = await phone.copies()
  try {
    copies.remove(DRAFT)
    const draft = copies.open(DRAFT)
    try {
      // Half a draft is of no use, and what it keeps in memory would be written all at the end.
      draft.db.exec(
        'PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF; PRAGMA cache_size = -1000',
      )
      const copy = db.startCopy(draft)
      try {
        for (let isDone = false; !isDone; ) {
          const until = performance.now() + STEP_MS
          while (!isDone && performance.now() < until) isDone = copy.step(PAGES_AT_ONCE)
          flushFile(draft)
          await answerTaps()
        }
      } finally {
        copy.end()
      }
    } finally {
      draft.db.close()
    }
  } finally {
    copies.leave()
  }
}

/** undefined: there was none yet. */
export function lastBackupAt({ db }: Pick<Copied, 'db'>) {
  const at = db.readMeta(LAST)
  return at && !Number.isNaN(Date.parse(at)) ? at : undefined
}

/**
 * Once a day, whoever is signed in. A failure is only noted: the next try comes by itself, unless the
 * database is damaged, which no try mends.
 */
export async function autoBackup(app: AppContext) {
  const { db, errorLog } = app
  if (app.own || isKnownDamaged(db) || !isStoreSetUp(db)) return
  if (!hasPassed(DAY, Date.parse(lastBackupAt(app) ?? ''))) return
  try {
    await makeBackup(app, { tag: 'auto' })
  } catch (error) {
    errorLog.record(error, 'backup')
    if (isDataDamaged(error)) tellDamage(db)
  }
}
