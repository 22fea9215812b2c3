import type { LocalDb } from '../../src/db/local-db'
import type { PhoneNote } from '../../src/db/schema/phone-notes'
import { saveWaTexts } from '../../src/kos/messages/wa-texts'
import { saveBuildingSettings } from '../../src/kos/settings/building-settings'
import { updateComfortSettings } from '../../src/kos/settings/comfort-settings'
import { saveKosSettings } from '../../src/kos/settings/kos-settings'
import { setStaffRights } from '../../src/kos/staff-jobs/staff-jobs'
import { resolveCurrentLocationId } from '../../src/store/locations'
import { readSettingObject } from '../../src/store/settings'
import type { StoreService } from '../../src/store/store-service'
import { type House, type Operation, personOf } from '../money/house'
import { signInAs } from '../store'

/** Where it stands, and how a person sets it to something that nobody had set before. */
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
      path: ({ people }) => ['kos_comfort', 'staff', people[at]!, 'note'],
      set: (store, note, { people }) => setStaffRights(store, people[at]!, { note } as object),
    }),
  ),
]

function storedValue(db: LocalDb, [setting, ...keys]: string[]) {
  let value: unknown = readSettingObject(db, setting!)
  for (const key of keys) value = (value as Record<string, unknown> | undefined)?.[key]
  return value
}

const isUnsent = (db: LocalDb, key: string) =>
  !db
    .readMeta(`sync_base.${key}` as PhoneNote)
    ?.startsWith(
      `[{"updatedAt":"${db.selectOne<{ at: string }>('SELECT updated_at AS at FROM settings WHERE key = ?', [key])?.at}`,
    )

/**
 * Of each setting, what people set last. On phones that had not heard of each other there may be
 * several, of which one has to stand.
 */
export function houseSettings() {
  const last = new Map(settings.map((setting) => [setting, new Set<unknown>()]))
  const changed: Operation = {
    name: 'house setting changed',
    plan(house) {
      const { db, random } = house
      const setting = random.oneOf(settings)
      const value = `Isi ${random.below(1_000_000_000)}`
      const known = storedValue(db, setting.path(house))
      return {
        run() {
          // Only the owner may, and borrows the phone.
          const person = personOf(house)
          signInAs(house, house.people[0]!)
          setting.set(house.app.store(), value, house)
          signInAs(house, person)
          const standing = last.get(setting)!
          standing.delete(known)
          standing.add(value)
        },
      }
    },
  }
  const lost = (house: House) =>
    [...last].flatMap(([setting, standing]) => {
      const path = setting.path(house)
      const value = storedValue(house.db, path)
      return standing.size === 0 || standing.has(value)
        ? []
        : `${path.join('.')}: ${value} for ${[...standing].join(' or ')}`
    })
  /** What an old copy had still to send may have been replaced since: nobody can tell. */
  const restored = (house: House) => {
    for (const [setting, standing] of last) {
      const path = setting.path(house)
      if (isUnsent(house.db, path[0])) standing.add(storedValue(house.db, path))
    }
  }
  return { changed, lost, restored }
}
