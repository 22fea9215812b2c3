import type { LocalDb } from '../../db/local-db'
import { openShifts } from '../../pos/cash/open-shifts'
import type { AppContext } from '../../store/app-context'
import { type Actor, writeAudit } from '../../store/audit'
import { businessProfile } from '../../store/business-profile'
import { firstScreen } from '../../store/first-screen'
import { listLocations, requireLocation, resolveCurrentLocationId } from '../../store/locations'
import { loadSyncSettings, updateSyncSettings } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'

export const locationPicker = ({ db }: AppContext) => ({
  businessName: businessProfile(db).name,
  stores: listLocations(db, { activeOnly: true, storesOnly: true }),
})

/** The first choice asks nobody to sign in, so it is made only once. */
export function chooseLocation(app: AppContext, locationId: string) {
  if (firstScreen(app) !== 'branch') {
    throw new AppError('FORBIDDEN', 'Cabang HP ini sudah dipilih')
  }
  setDeviceLocation({ db: app.db }, locationId)
  app.setUser(undefined)
}

/** Signs out in any case: a person's role may differ by location, and it is read at the sign-in. */
export function moveDevice(app: AppContext, locationId: string) {
  const store = app.store()
  store.requirePermission('branches.manage')
  try {
    setDeviceLocation(store, locationId)
  } finally {
    app.setUser(undefined)
  }
}

export function setDeviceLocation(actor: Actor, locationId: string) {
  const { db } = actor
  db.transaction(() => {
    const { name, active } = requireLocation(db, locationId)
    if (active !== 1) throw new AppError('INVALID', `Lokasi "${name}" tidak aktif`)
    const before = { locationId: resolveCurrentLocationId(db) }
    if (before.locationId !== locationId && hasOpenShiftOnThisDevice(db)) {
      throw new AppError(
        'INVALID',
        'Tutup semua shift yang masih terbuka sebelum memindahkan lokasi perangkat.',
      )
    }
    updateSyncSettings(db, { locationId, branchChosen: true })
    writeAudit(actor, 'UPDATE', 'settings', 'sync.locationId', { locationId }, { before })
  })
}

export function hasOpenShiftOnThisDevice(db: LocalDb) {
  const { deviceCode } = loadSyncSettings(db)
  return openShifts(db).some(({ number }) => !deviceCode || isFromDevice(db, number, deviceCode))
}

/**
 * "CMH-H2-20261019-0001" tells the phone. A number from before its sync, "CMH-20261019-0001", is
 * this phone's when it has counted that far itself.
 */
function isFromDevice(db: LocalDb, number: string, deviceCode: string) {
  const parts = /^(.+)-(\d{4})(\d\d)(\d\d)-(\d+)$/.exec(number)
  if (!parts) return false
  const [, head = '', year, month, day, count] = parts
  if (head.endsWith(`-${deviceCode}`)) return true
  const counter = `${head}:${year}-${month}-${day}`
  const counted = db.selectOne('SELECT key FROM counters WHERE key IN (?, ?) AND value >= ?', [
    counter,
    `SFT|${counter}`, // at a location with a code
    Number(count),
  ])
  return counted !== undefined
}
