/*
 * Draws a setting of the house and a new text for it, and returns the write together with the
 * place where the value can be read back. A path names the stored setting first and then the keys
 * inside its object; the first part also gives the settings row, and all parts joined name the
 * place. So path and set of one entry have to mean the same value, or a change that was kept would
 * look lost.
 */
import type { LocalDb } from '../../src/db/local-db'
import { saveWaTexts } from '../../src/kos/messages/wa-texts'
import { saveBuildingSettings } from '../../src/kos/settings/building-settings'
import { updateComfortSettings } from '../../src/kos/settings/comfort-settings'
import { saveKosSettings } from '../../src/kos/settings/kos-settings'
import { setStaffRights } from '../../src/kos/staff-jobs/staff-jobs'
import { resolveCurrentLocationId } from '../../src/store/locations'
import { readSettingObject } from '../../src/store/settings'
import type { StoreService } from '../../src/store/store-service'
import type { House } from '../money/house'
import type { Change } from './last-set'

/** Where it stands, and how a person sets it. */
interface HouseSetting {
  path: (house: Pick<House, 'db' | 'people'>) => [setting: string, ...keys: string[]]
  set: (store: StoreService, value: string, house: House) => unknown
}

const inBuilding = (key: string): HouseSetting => ({
  path: ({ db }) => ['kos', 'buildings', resolveCurrentLocationId(db), key, 'note'],
  set: (store, note) =>
    saveBuildingSettings(store, resolveCurrentLocationId(store.db), { [key]: { note } }),
})

const settings: HouseSetting[] = [
  {
    path: () => ['kos', 'payInfo', 'account'],
    set: (store, account) => saveKosSettings(store, { payInfo: { bank: 'BCA', account } }),
  },
  ...['a', 'b', 'c'].map(
    (key): HouseSetting => ({
      path: () => ['kos', key],
      set: (store, value) => saveKosSettings(store, { [key]: value }),
    }),
  ),
  ...(['bill', 'receipt', 'token', 'booking', 'welcome'] as const).map(
    (key): HouseSetting => ({
      path: () => ['kos', 'waTexts', key],
      set: (store, text) => saveWaTexts(store, { [key]: text }),
    }),
  ),
  ...['vacancy', 'guest', 'gate'].map(inBuilding),
  {
    path: () => ['kos_comfort', 'guardPhone'],
    set: (store, guardPhone) => updateComfortSettings(store, { guardPhone }),
  },
  ...[1, 2].map(
    (at): HouseSetting => ({
      // Persons 1 and 2, since 0 is the owner, who is signed in while the change is made.
      path: ({ people }) => ['kos_comfort', 'staff', people[at]!, 'note'],
      set: (store, note, { people }) => setStaffRights(store, people[at]!, { note } as object),
    }),
  ),
]

/**
 * Goes down one key at a time and gives undefined as soon as one on the way is missing, so a
 * setting that nobody has made yet does not throw.
 */
function storedValue(db: LocalDb, [setting, ...keys]: string[]) {
  let value: unknown = readSettingObject(db, setting!)
  for (const key of keys) value = (value as Record<string, unknown> | undefined)?.[key]
  return value
}

export function settingChange(house: House): Change {
  const setting = house.random.oneOf(settings)
  // Drawn from a billion, so that two phones hardly ever set the same text and it stays clear
  // whose value stands.
  const value = `Isi ${house.random.below(1_000_000_000)}`
  const path = setting.path(house)
  return {
    place: {
      name: path.join('.'),
      row: ['settings', path[0]],
      read: (db) => storedValue(db, path),
    },
    set: (store) => setting.set(store, value, house),
  }
}
