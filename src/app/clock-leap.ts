import type { LocalDb } from '../db/local-db'
import { businessToday } from '../store/business-zone'
import { addDays } from '../values/days'

const SEEN = 'clock_day'
const LEAPT = 'clock_leap'
const MOST_DAYS_AWAY = 31

/**
 * Whether the date is safe to delete by for good. After a leap of more than a month the app was closed
 * for long, or the clock is wrong, often only for seconds: the next day tells.
 */
export function isClockTrusted(db: LocalDb) {
  const today = businessToday(db)
  const seen = db.readMeta(SEEN) || today
  const leapt = db.readMeta(LEAPT)
  const isTrusted = today <= addDays(seen, MOST_DAYS_AWAY) || (!!leapt && leapt < today)
  if (isTrusted) db.writeMeta(SEEN, today)
  db.writeMeta(LEAPT, isTrusted ? '' : today)
  return isTrusted
}
