/*
 * Lists the active room types with their monthly price, and moves a set of rooms to one of them.
 * The change checks the type and all the rooms before its first write, inside one transaction that
 * also holds the audit entry.
 */
import { changeRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { rupiahText } from '../../values/money'
import { type UtilityRule, utilityRuleJson } from '../settings/utility-rules'
import { listUnitTypes, loadKosUnitType } from './room-records'
import { type KosUnit, unitTypePricesByMonths } from './rooms'

export const typeChoices = ({ db }: StoreService) =>
  listUnitTypes(db, { activeOnly: true }).map((type) => ({
    id: type.id,
    name: type.name,
    priceText: `${rupiahText(unitTypePricesByMonths(type)[1] ?? 0)}/bulan`,
  }))

/** Gives many rooms one type. Leases that run keep their own terms. */
export function bulkUpdateUnits(
  store: StoreService,
  unitIds: readonly string[],
  typeId: string,
  electricity?: UtilityRule,
) {
  const { db } = store
  store.requirePermission('settings.manage')
  db.transaction(() => {
    const type = loadKosUnitType(db, typeId)
    const units = db.select<KosUnit>(
      `SELECT * FROM kos_units
       WHERE deleted_at IS NULL AND id IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(unitIds)],
    )
    // Compared with the distinct ids, because a repeated id still gives one row: a, a, b must find
    // two. Fewer means that a room is unknown or deleted, and then none is changed.
    if (units.length < new Set(unitIds).size) throw notFound('Kamar')
    // Without an electricity rule the column is left out of the change, so each room keeps its
    // own.
    for (const unit of units) {
      changeRow(db, 'kos_units', unit, {
        type_id: type.id,
        ...(electricity && { electricity_json: utilityRuleJson(electricity) }),
      })
    }
    writeAudit(store, 'KOS_UNITS_BULK', 'kos_units', null, {
      units: unitIds,
      typeId,
      electricity: electricity?.mode ?? null,
      water: null,
    })
  })
}
