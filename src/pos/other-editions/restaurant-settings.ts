/*
 * Reads the restaurant settings and provides the article as which a service charge is sold. The
 * article's id is kept in the shared setting; when there is none, or its row is gone, a new
 * article is made and its id saved. That save also checks the kitchen limits and moves the choice
 * to print tickets to this phone.
 */
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { findRow, insertRow } from '../../db/rows'
import { changeSetting, readSettingObject } from '../../store/settings'
import { AppError } from '../../values/app-error'
import { isText, type JsonObject } from '../../values/json'

export interface FnbSettings {
  serviceChargeBps: number
  /** Of this phone only. */
  printTickets: boolean
  /** What a service charge is sold as; null: none was sold yet. */
  serviceChargeVariantId: string | null
  kitchenWarnMinutes: number
  kitchenLateMinutes: number
}

/**
 * Drops decimals, so 7.9 becomes 7. Text, NaN and missing values give undefined, which lets the
 * next fallback apply.
 */
const number = (value: unknown) =>
  Number.isFinite(value) ? Math.trunc(value as number) : undefined
const flag = (value: unknown) => (typeof value === 'boolean' ? value : undefined)

export function readFnbSettings(db: LocalDb): FnbSettings {
  const [shared, device, pos] = ['fnb', 'fnb.device', 'pos'].map((key) =>
    readSettingObject(db, key),
  ) as [JsonObject, JsonObject, JsonObject]
  const { serviceChargeVariantId } = shared
  // A stored 0 or false counts as a choice, since ?? passes over only null and undefined: a shared
  // charge of 0 hides the one under `pos`.
  return {
    serviceChargeBps: number(shared.serviceChargeBps) ?? number(pos.serviceChargeBps) ?? 0,
    printTickets: flag(device.printTickets) ?? flag(shared.printTickets) ?? true,
    serviceChargeVariantId: isText(serviceChargeVariantId) ? serviceChargeVariantId : null,
    kitchenWarnMinutes: number(shared.kitchenWarnMinutes) ?? 10,
    kitchenLateMinutes: number(shared.kitchenLateMinutes) ?? 20,
  }
}

/** Each phone prints or not for itself: what the shared setting says of it moves to this phone. */
export function saveFnbServiceChargeVariant(
  db: LocalDb,
  serviceChargeVariantId: string,
): FnbSettings {
  return db.transaction(() => {
    const { kitchenWarnMinutes, kitchenLateMinutes } = readFnbSettings(db)
    if (kitchenWarnMinutes >= kitchenLateMinutes) {
      throw new AppError('INVALID', 'Batas merah harus lebih lama dari batas kuning')
    }
    const { printTickets } = readSettingObject(db, 'fnb')
    // undefined takes the key out of the shared setting; its value was read just before, as it
    // would be lost here.
    changeSetting(db, 'fnb', { serviceChargeVariantId, printTickets: undefined })
    if (printTickets !== undefined) {
      // The phone's own settings are spread last, so a choice already made on this phone wins over
      // the shared one.
      changeSetting(db, 'fnb.device', { printTickets, ...readSettingObject(db, 'fnb.device') })
    }
    return readFnbSettings(db)
  })
}

/** Archived, so that no list of goods shows it. */
export function ensureServiceChargeVariant(db: LocalDb): string {
  const known = findRow(db, 'item_variants', readFnbSettings(db).serviceChargeVariantId)
  if (known) return known.id
  // One transaction, so that a save refused for its kitchen limits leaves no article behind that
  // no setting names.
  return db.transaction(() => {
    const [item, variant] = [newRow(), newRow()]
    insertRow(db, 'items', {
      ...item,
      name: 'Biaya layanan (service charge)',
      item_type: 'NON_STOCKED',
      archived: true,
      taxable: true,
      station: 'NONE',
    })
    insertRow(db, 'item_variants', {
      ...variant,
      item_id: item.id,
      is_default: true,
      archived: true,
    })
    saveFnbServiceChargeVariant(db, variant.id)
    return variant.id
  })
}
