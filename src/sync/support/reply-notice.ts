import type { LocalDb } from '../../db/local-db'
import type { AppContext } from '../../store/app-context'

/** The number of the report that was answered. */
const notices = new WeakMap<LocalDb, string>()

export function announceReply(db: LocalDb, number: string) {
  notices.set(db, number)
  db.touch('support_reply')
}

/**
 * The report of which the user is to be told that the team has answered. Replies also come while
 * nobody is signed in, or somebody else: they wait for who may read them.
 */
export async function replyNotice({ db, session }: AppContext): Promise<string | null> {
  const number = notices.get(db)
  if (!number || !session) return null
  const { findTicket, hasUnread } = await import('./tickets')
  const ticket = findTicket(db, session, number)
  return ticket && hasUnread(db, ticket) ? number : null
}

export const replyNoticeShown = ({ db }: AppContext) => void notices.delete(db)
