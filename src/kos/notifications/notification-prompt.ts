import { appClock, isoUtc } from '../../db/clock'
import { DAY, hasPassed } from '../../store/periodic-work'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'

const SNOOZE_KEY = 'notification_prompt_until'
const SNOOZE = 30 * DAY

/** Whether the home offers notifications: they only come to a phone that shares its store. */
export function isNotificationPromptDue({ db }: StoreService) {
  const until = Date.parse(db.readMeta(SNOOZE_KEY) ?? '')
  return loadSyncSettings(db).enabled && hasPassed(SNOOZE, until - SNOOZE)
}

export const snoozeNotificationPrompt = ({ db }: StoreService) =>
  db.writeMeta(SNOOZE_KEY, isoUtc(new Date(appClock().getTime() + SNOOZE)))
