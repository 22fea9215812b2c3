import type { LocalDb } from '../../db/local-db'
import type { AppContext } from '../../store/app-context'

interface ReplyNotice {
  /** Of the report. */
  number: string
  /** Who was signed in when it came. */
  userId: string
}

const notices = new WeakMap<LocalDb, ReplyNotice>()

export function announceReply(db: LocalDb, notice: ReplyNotice) {
  notices.set(db, notice)
  db.touch('support_reply')
}

/** The report of which the user is to be told that the team has answered. */
export function replyNotice({ db, session }: AppContext) {
  const notice = notices.get(db)
  return notice && notice.userId === session?.userId ? notice.number : null
}

export const replyNoticeShown = ({ db }: AppContext) => void notices.delete(db)
