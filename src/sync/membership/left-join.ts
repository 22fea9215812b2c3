import type { AppContext } from '../../store/app-context'
import { setSyncFlag, syncFlag } from '../../store/sync-flag'
import { AppError } from '../../values/app-error'
import { joinProgress } from './join-store'
import { wipeLocalStore } from './wipe-store'

/**
 * Before the phone gets a store of its own: what an unfinished join has fetched would stand in its
 * way. One that is still on its way can't be left.
 */
export function dropLeftJoin({ db }: Pick<AppContext, 'db'>) {
  if (joinProgress({ db })) {
    throw new AppError('JOINING', 'Data kos lain sedang diunduh ke HP ini. Tunggu sampai selesai.')
  }
  if (!syncFlag(db, 'joining')) return
  wipeLocalStore(db)
  setSyncFlag(db, 'joining', false)
}
