import { appClock, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { AppContext } from '../../store/app-context'
import { HOUR, MINUTE, SECOND } from '../../store/periodic-work'
import { readSettingObject, writeSetting } from '../../store/settings'

/** The maker's cloud sends WhatsApp messages for the house. The setting never leaves this phone. */
const SETTING = 'whatsapp.relay'

export const RELAY_TIMEOUT = 20 * SECOND

export const isRelayOn = (db: LocalDb) => readSettingObject(db, SETTING).enabled === true

export const saveRelayStatus = (db: LocalDb, status: { enabled: boolean; available: boolean }) =>
  writeSetting(db, SETTING, { ...status, checkedAt: nowIso() })

interface Check {
  at: number
  /** Until the next one. */
  pause: number
}

const checks = new WeakMap<LocalDb, Check>()

/** Asks after each start and then now and then; after a failure soon again. */
export async function checkRelay({ db, cloud }: AppContext) {
  const now = appClock().getTime()
  const last = checks.get(db)
  if (last && now >= last.at && now - last.at < last.pause) return
  checks.set(db, { at: now, pause: MINUTE })
  const { enabled, available } = await cloud.callJson('GET', '/api/v1/devices/whatsapp', {
    timeoutMs: RELAY_TIMEOUT,
    needsAnswer: true,
  })
  const isAvailable = available === true
  saveRelayStatus(db, { enabled: enabled === true && isAvailable, available: isAvailable })
  checks.set(db, { at: now, pause: 6 * HOUR })
}
