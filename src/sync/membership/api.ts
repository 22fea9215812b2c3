/*
 * Offers the join itself and a view of what stands before it: whether the owner still has to sign
 * in or confirm the e-mail, and how far a running join is.
 */
import type { AppContext } from '../../store/app-context'
import { ownerSessionOf } from '../owner-account/owner-session'
import { joinProgress, joinStore } from './join-store'

export const joiningApi = {
  view: joinView,
  join: joinStore,
}

/** What has to come first, and how far the phone is. */
async function joinView(app: AppContext) {
  const progress = joinProgress(app)
  if (!(await app.cloud.needsToken())) return { owner: 'READY', progress } as const
  const session = await ownerSessionOf(app).load()
  const isWaiting = session !== undefined && !session.emailConfirmed
  return { owner: isWaiting ? 'UNCONFIRMED' : 'SIGNED_OUT', progress } as const
}
