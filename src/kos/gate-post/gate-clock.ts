import { appClock, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { AppContext } from '../../store/app-context'
import { MINUTE } from '../../store/periodic-work'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { isText, readJsonObject } from '../../values/json'
import { gateConfig, gatePostLocationId, readGateDevice } from '../settings/gate-config'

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
  if (!readGateDevice(db).post) return
  const wasSet = followClock(db)
  if (!(wasSet || isCheckDue(db)) || !(await cloud.apiToken())) return
  const skew = await askSkew(app)
  if (skew === undefined) return
  clockSettings.set(db, clockSetting())
  db.writeMeta(clockKey, JSON.stringify({ skew, at: nowIso() }))
}

/** Every ten minutes. */
function isCheckDue(db: LocalDb) {
  const age = ageOfCheck(db)
  return !(age >= 0 && age < 10 * MINUTE)
}

function ageOfCheck(db: LocalDb) {
  const { at } = storedCheck(db)
  return isText(at) ? appClock().getTime() - Date.parse(at) : Number.NaN
}

const { clockWarnMinutes } = gateConfig.limits

export const isClockWrong = (skew: number) => Math.abs(skew) > clockWarnMinutes

/**
 * Somebody has set the clock since the last look. Until the cloud can be asked again, what it was
 * moved by counts: whoever puts the clock right must not be told to set it once more.
 */
function followClock(db: LocalDb): boolean {
  const skew = Math.abs(gateClockSkew(db))
  const setting = clockSetting()
  const before = clockSettings.get(db)
  const moved = before === undefined ? 0 : Math.round((setting - before) / MINUTE)
  if (moved !== 0 || before === undefined) clockSettings.set(db, setting)
  const left = Math.abs(skew - Math.abs(moved))
  // A phone that slept seems to be set forward, too: that counts only where it mends the clock.
  if (moved < 0 || (moved > 0 && isClockWrong(skew) && !isClockWrong(left))) {
    db.writeMeta(clockKey, JSON.stringify({ skew: left }))
  } else if (ageOfCheck(db) < 0 && isClockWrong(skew)) {
    // It was set back while the app was closed.
    db.writeMeta(clockKey, JSON.stringify({ skew: 0 }))
  }
  return moved !== 0
}

/** Stays the same until the clock is set. */
const clockSetting = () => appClock().getTime() - performance.now()

/** As they were at the last look. */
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
