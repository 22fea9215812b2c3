import { appClock, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { AppContext } from '../../store/app-context'
import { MINUTE } from '../../store/periodic-work'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { isText, readJsonObject } from '../../values/json'
import { gatePostLocationId, readGateDevice } from '../gate/gate-config'

const clockKey = 'kos_gate_clock'

const storedCheck = (db: LocalDb) =>
  readJsonObject(db.readMeta(clockKey), `mobile_meta.${clockKey}`)

/** By so many minutes the clock of this phone was ahead of the server's, or behind. */
export function gateClockSkew(db: LocalDb) {
  const { skew } = storedCheck(db)
  return typeof skew === 'number' ? Math.trunc(skew) : 0
}

/** The gate book is written by the clock of the phone at the guard post: the cloud says if it is wrong. */
export async function checkGateClock(app: AppContext) {
  const { db, cloud } = app
  if (!readGateDevice(db).post || !isCheckDue(db) || !(await cloud.apiToken())) return
  const skew = await askSkew(app)
  if (skew === undefined) return
  clockSettings.set(db, clockSetting())
  db.writeMeta(clockKey, JSON.stringify({ skew, at: nowIso() }))
}

/** Every ten minutes, and as soon as somebody has set the clock. */
function isCheckDue(db: LocalDb) {
  const { at } = storedCheck(db)
  const age = isText(at) ? appClock().getTime() - Date.parse(at) : Number.NaN
  const isRecent = age >= 0 && age < 10 * MINUTE
  const before = clockSettings.get(db) ?? clockSetting()
  return !isRecent || Math.abs(clockSetting() - before) > MINUTE
}

/** Stays the same until the clock is set. */
const clockSetting = () => appClock().getTime() - performance.now()

/** As they were at the last check. */
const clockSettings = new WeakMap<LocalDb, number>()

/** undefined: the cloud can't be reached, or says nothing that can be used. */
async function askSkew({ db, cloud }: AppContext) {
  const body = {
    deviceNow: nowIso(),
    deviceCode: syncDeviceCode(db),
    locationId: gatePostLocationId(db),
  }
  try {
    const { skewMinutes } = await cloud.callJson('POST', '/api/v1/kos/gate/clock', {
      body,
      needsAnswer: 'any',
    })
    const skew = skewMinutes ?? 0
    return typeof skew === 'number' ? Math.trunc(skew) : undefined
  } catch (error) {
    if (error instanceof AppError) return undefined
    throw error
  }
}
