import { isDamagedDatabase, type LocalDb } from '../../db/local-db'
import { AppError } from '../../values/app-error'

/** What SQLite says of a database with a damaged page, where most may still be read. */
export const dataDamaged = (error: unknown) =>
  new AppError(
    'PAGE_DAMAGED',
    'Sebagian data di HP ini rusak. Pemilik bisa memulihkannya dari backup di Pengaturan → Cadangan.',
    String(error),
  )

/** Looks at each page: only for who has a reason to ask. */
export function isDamaged(db: LocalDb) {
  try {
    const found = db.selectOne<{ integrity_check: string }>('PRAGMA integrity_check(1)')
    return found?.integrity_check !== 'ok'
  } catch (error) {
    if (isDamagedDatabase(error)) return true
    throw error
  }
}

export const isDataDamaged = (error: unknown) =>
  error instanceof AppError && error.code === 'PAGE_DAMAGED'

// Not stored: a note could be lost with a page, and would come along with a copy.
const known = new WeakSet<LocalDb>()

/** The daily copy has found it; so it does soon after each start. */
export const isKnownDamaged = (db: LocalDb) => known.has(db)

export function tellDamage(db: LocalDb) {
  known.add(db)
  db.touch('damage')
}

/** What a damaged database can't give or take is done without. */
export function unlessDamaged(work: () => void, otherwise = () => {}) {
  try {
    work()
  } catch (error) {
    if (!isDamagedDatabase(error)) throw error
    otherwise()
  }
}
