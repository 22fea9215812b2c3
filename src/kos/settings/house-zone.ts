import { appClock, phoneZone } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { isText } from '../../values/json'
import { saveKosSettings, storedKosSetting } from './kos-settings'

/** By which clock the house lives: its days, due dates and the guard post follow it. */
const houseZones = [
  { value: 'WIB', label: 'WIB · Sumatra, Jawa, Kalimantan Barat & Tengah' },
  { value: 'WITA', label: 'WITA · Bali, Nusa Tenggara, Sulawesi, Kalimantan lainnya' },
  { value: 'WIT', label: 'WIT · Maluku, Papua' },
]

const zonesByPlace: Record<string, string | undefined> = {
  'Asia/Jakarta': 'WIB',
  'Asia/Pontianak': 'WIB',
  'Asia/Makassar': 'WITA',
  'Asia/Ujung_Pandang': 'WITA',
  'Asia/Jayapura': 'WIT',
}

/**
 * A phone that was just added to a house knows nothing of it yet. What it wrote would be newer than
 * all that was ever set there.
 */
function isOpen(db: LocalDb) {
  const { enabled, cursor } = loadSyncSettings(db)
  return !isText(storedKosSetting(db).zone) && (!enabled || cursor > 0)
}

/** undefined: no building's province is known, or they lie in several zones. */
function zoneOfBuildings(db: LocalDb) {
  const places = db.select<{ timezone: string }>(
    `SELECT DISTINCT timezone FROM locations
     WHERE timezone > '' AND deleted_at IS NULL AND archived_at IS NULL`,
  )
  const [zone, ...others] = new Set(places.map(({ timezone }) => zonesByPlace[timezone]))
  return others.length === 0 ? zone : undefined
}

/** Once the province is known, nobody has to be asked. */
export function takeZoneOfBuildings(store: StoreService) {
  const zone = isOpen(store.db) ? zoneOfBuildings(store.db) : undefined
  if (zone) saveKosSettings(store, { zone })
}

/**
 * A new house stands where its owner is. Western time holds without being set, and leaves the word to
 * the province: many who live on Java have a house elsewhere.
 */
export function takeZoneOfPhone(store: StoreService) {
  const zone = zonesByPlace[phoneZone()]
  if (zone && zone !== 'WIB' && isOpen(store.db)) saveKosSettings(store, { zone })
}

/**
 * What the home asks an owner whose phone shows another hour than the house seems to have. None is
 * likely: the owner may only be on a journey.
 */
export function zoneQuestion({ db, session }: StoreService) {
  if (session.systemRole !== 'OWNER' || isPhoneOnWib()) return undefined
  if (!isOpen(db) || zoneOfBuildings(db)) return undefined
  return houseZones
}

function isPhoneOnWib() {
  const format = { timeZone: phoneZone(), timeZoneName: 'longOffset' } as const
  return new Intl.DateTimeFormat('en', format).format(appClock()).endsWith('GMT+07:00')
}

export function saveHouseZone(store: StoreService, zone: string) {
  if (!houseZones.some(({ value }) => value === zone)) {
    throw new AppError('INVALID', 'Pilih zona waktu')
  }
  saveKosSettings(store, { zone })
}
