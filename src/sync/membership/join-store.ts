import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { ApiStatusError } from '../../platform/http-transport'
import type { AppContext } from '../../store/app-context'
import { writeAudit } from '../../store/audit'
import { isStoreSetUp } from '../../store/first-screen'
import { currentLocationId } from '../../store/locations'
import { SECOND } from '../../store/periodic-work'
import { setSyncFlag } from '../../store/sync-flag'
import { resetSyncSettings, updateSyncSettings } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { pullChanges } from '../pull-changes'
import { registerAgain, registerDevice } from '../sync-call'
import { readDeviceCode } from './device-code'
import { wipeLocalStore } from './wipe-store'

export type JoinPhase = 'registering' | 'pulling' | 'finishing'

export interface JoinProgress {
  phase: JoinPhase
  /** Rows that came so far. */
  received: number
}

export interface JoinedStore {
  name: string
  received: number
}

/** How long to wait before a page that failed is asked for again. */
const pauses = [1, 3, 10, 30].map((seconds) => seconds * SECOND)

const joins = new WeakMap<LocalDb, JoinProgress>()

/** undefined: no store is being joined. */
export const joinProgress = ({ db }: Pick<AppContext, 'db'>) => joins.get(db)

/**
 * Fetches the whole store that the owner's other phones share, and shares it from here on. A phone on
 * which this fails is as empty as before.
 */
export async function joinStore(app: AppContext, typedCode: string): Promise<JoinedStore> {
  const { db } = app
  if (isStoreSetUp(db)) throw new AppError('ALREADY_SETUP', 'Aplikasi sudah dikonfigurasi')
  if (joins.has(db)) throw new AppError('JOINING', 'Data kos sedang diunduh')
  const deviceCode = readDeviceCode(typedCode, 'H2')
  const show = (progress: JoinProgress) => {
    joins.set(db, progress)
    db.touch('joining')
  }
  try {
    show({ phase: 'registering', received: 0 })
    return await fetchStore(app, deviceCode, show)
  } catch (error) {
    db.transaction(() => {
      wipeLocalStore(db)
      setSyncFlag(db, 'joining', false)
    })
    if (error instanceof AppError) throw error
    throw new AppError('JOIN_FAILED', `Gagal bergabung ke toko: ${error}`)
  } finally {
    joins.delete(db)
    db.touch('joining')
  }
}

async function fetchStore(
  app: AppContext,
  typedCode: string,
  show: (progress: JoinProgress) => void,
): Promise<JoinedStore> {
  const { db, device } = app
  // Also what an earlier try left, which the phone did not survive.
  db.transaction(() => {
    wipeLocalStore(db)
    setSyncFlag(db, 'joining', true)
  })
  const asked = { deviceCode: typedCode, deviceName: device.model, role: 'POS', locationId: null }
  const { deviceId, deviceCode } = await registerDevice(app, asked)
  resetSyncSettings(db, { ...asked, deviceId, deviceCode })

  const received = await pullAll(app, (rows) => show({ phase: 'pulling', received: rows }))
  show({ phase: 'finishing', received })
  const name = finish(db, { deviceId, deviceCode, received })
  // The cloud now learns where this phone works; the next run would tell it as well.
  await registerAgain(app).catch(() => {})
  return { name, received }
}

/** A page that failed is asked for again: nobody wants to begin anew after half an hour. */
async function pullAll(app: AppContext, onRows: (received: number) => void) {
  let received = 0
  let failures = 0
  for (;;) {
    const before = received
    try {
      onRows(received)
      await pullChanges(app, {
        maxPages: Number.POSITIVE_INFINITY,
        onPage({ rows }) {
          failures = 0
          received = before + rows
          onRows(received)
        },
      })
      return received
    } catch (error) {
      const pause = pauses[failures++]
      if (!mayPass(error) || pause === undefined) throw error
      await new Promise((resolve) => setTimeout(resolve, pause))
    }
  }
}

const mayPass = (error: unknown) =>
  error instanceof ApiStatusError
    ? error.status >= 500 || error.status === 429
    : error instanceof AppError

function finish(
  db: LocalDb,
  { deviceId, deviceCode, received }: { deviceId: string; deviceCode: string; received: number },
) {
  return db.transaction(() => {
    const profile = db.selectOne<{ name: string }>(
      'SELECT name FROM business_profile ORDER BY created_at, id LIMIT 1',
    )
    if (!profile) {
      throw new AppError(
        'NO_STORE_DATA',
        'Belum ada data toko di server; buat toko di perangkat utama dulu.',
      )
    }
    const locationId = currentLocationId(db) ?? null
    updateSyncSettings(db, { enabled: true, locationId, lastPullAt: nowIso(), lastError: null })
    setSyncFlag(db, 'enabled', true)
    setSyncFlag(db, 'joining', false)
    const after = { deviceCode, role: 'POS', locationId, received }
    writeAudit({ db }, 'JOIN_STORE', 'sync', deviceId, after)
    return profile.name
  })
}
