import { moduleCatalog } from '../../catalog/module-catalog'
import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { localDateInZone } from '../../store/business-zone'
import { HOUR } from '../../store/periodic-work'
import { daysBetween } from '../../values/days'
import { kosComfortSettings } from '../settings/comfort-settings'

const { comfortDefaults } = moduleCatalog.kos

export interface PackageSettings {
  /** After so many hours somebody should ask for their food. */
  foodWaitHours: number
  /** After so many hours food may be thrown away. */
  foodKeepHours: number
  /** After so many days other parcels count as old. */
  packageWaitDays: number
  /** Whether food has a pickup code, too. */
  foodCode: boolean
  /** Whether the house may pay couriers out of the drawer. */
  codAdvance: boolean
}

export function packageSettings(db: LocalDb): PackageSettings {
  const stored = kosComfortSettings(db)
  const whole = (key: 'foodWaitHours' | 'foodKeepHours' | 'packageWaitDays') => {
    const value = stored[key]
    return typeof value === 'number' ? Math.trunc(value) : comfortDefaults[key]
  }
  return {
    foodWaitHours: whole('foodWaitHours'),
    foodKeepHours: whole('foodKeepHours'),
    packageWaitDays: whole('packageWaitDays'),
    foodCode: stored.foodCode === true,
    codAdvance: stored.codAdvance === true,
  }
}

export const isFood = (kind: string) => kind === 'MAKANAN' || kind === 'MINUMAN'

/** A locked parcel still lies at the post. */
export const isWaiting = (status: string) => status === 'MENUNGGU' || status === 'TERKUNCI'

type WaitingParcel = Pick<Row<'kos_packages'>, 'created_at' | 'kind' | 'status'>

export function packageAgeState(
  { created_at, kind, status }: WaitingParcel,
  settings: Pick<PackageSettings, 'foodWaitHours' | 'foodKeepHours' | 'packageWaitDays'>,
  zone: string,
  now = nowIso(),
) {
  const [received, today] = [new Date(created_at), new Date(now)]
  const hours = (today.getTime() - received.getTime()) / HOUR
  const isWaitingFood = isFood(kind) && isWaiting(status)
  return {
    remind: isWaitingFood && hours >= settings.foodWaitHours,
    canDiscard: isWaitingFood && status === 'MENUNGGU' && hours >= settings.foodKeepHours,
    old:
      !isFood(kind) &&
      isWaiting(status) &&
      daysBetween(localDateInZone(received, zone), localDateInZone(today, zone)) >=
        settings.packageWaitDays,
  }
}
