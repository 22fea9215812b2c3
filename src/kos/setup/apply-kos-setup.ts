/*
 * Turns the answers of the setup form into stored settings, the details of one building, a room
 * type and its rooms. kosSetupForm gives the values to start with. applyKosSetup checks the name,
 * the due rule and the day first, then runs the savers in one transaction, where a refusal by any
 * of them undoes the others. The type is saved before the rooms because they need its id.
 */
import { upgradeKosPengelola } from '../../admin/staff/role-upgrades'
import { changeRow } from '../../db/rows'
import {
  currentLocationSummary,
  requireLocation,
  resolveCurrentLocationId,
} from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { saveUnitType } from '../room-types/room-type-form'
import { addRooms } from '../rooms/add-rooms'
import type { CodePattern, FloorRoomsPlan } from '../rooms/room-codes'
import { buildingNameOf } from '../settings/kos-display-name'
import { enabledRentKinds, rentKindChoices, saveRentKinds } from '../settings/kos-settings'
import { saveUtilitySettings, type UtilityRule } from '../settings/utility-rules'

export interface KosSetupPlan {
  rentKinds: string[]
  buildingName: string
  /** Empty: the stored one stays. */
  address: string
  pattern: CodePattern
  floors: FloorRoomsPlan[]
  typeName: string
  monthlyPrice: number
  electricity: UtilityRule
  water: UtilityRule
  dueRule: string
  fixedDay: number
}

/** What the form of a new house starts with. */
export function kosSetupForm(store: StoreService) {
  store.requirePermission('settings.manage')
  const { db } = store
  return {
    rentKindChoices,
    rentKinds: enabledRentKinds(db),
    buildingName: buildingNameOf(db, currentLocationSummary(db)),
  }
}

export type KosSetupForm = ReturnType<typeof kosSetupForm>

/** The whole house or nothing; gives the ids of its rooms. */
export function applyKosSetup(store: StoreService, plan: KosSetupPlan): string[] {
  const { db } = store
  upgradeKosPengelola(db)
  store.requirePermission('settings.manage')
  const { electricity, water, dueRule, fixedDay } = plan
  const name = plan.buildingName.trim()
  if (!name) throw new AppError('INVALID', 'Isi nama gedung').at('buildingName')
  if (dueRule !== 'FOLLOW_START' && dueRule !== 'FIXED_DAY') {
    throw new AppError('INVALID', 'Aturan jatuh tempo tidak valid')
  }
  // Every month has a day 28, February too. isInteger also refuses NaN and fractions. The day is
  // checked under FOLLOW_START as well, so a plan needs a valid one even where the rule does not
  // use it.
  if (!(Number.isInteger(fixedDay) && fixedDay >= 1 && fixedDay <= 28)) {
    throw new AppError('INVALID', 'Tanggal jatuh tempo 1 sampai 28')
  }
  return db.transaction(() => {
    saveRentKinds(store, plan.rentKinds)
    const building = requireLocation(db, resolveCurrentLocationId(db))
    changeRow(db, 'locations', building, { name, address: plan.address.trim() || undefined })
    saveUtilitySettings(store, { electricity, water, dueRule, fixedDay })
    // The key 1 stands for one month: a price of 2_000_000 is stored as {"1":2000000}.
    const typeId = saveUnitType(store, { name: plan.typeName, prices: { 1: plan.monthlyPrice } })
    const { pattern, floors } = plan
    return addRooms(store, { pattern, typeId, floors, locationId: building.id })
  })
}
