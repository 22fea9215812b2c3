/*
 * Gathers what a room's page shows about its meters: how electricity and water are paid for, what
 * was read last, and what the user may do. roomMeters works out the rules once for today and hands
 * them on to the row builders, so that the rows of one result agree with each other. unreadMeters
 * reuses that result and keeps only the meters that still lack a tenant's first value.
 */
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { shortDateText } from '../../values/days'
import { isBilledLater } from '../charges/lease-stays'
import { listMeterReadings, type MeterKind } from '../charges/meter-readings'
import { milliText } from '../charges/meter-usage'
import {
  meteredUtilities,
  type Utility,
  utilities,
  utilityRuleText,
} from '../settings/utility-rules'
import { metersNow } from './meters-now'
import { unitTokenState } from './prepaid-token'
import { type UnitMeterRules, unitMeterRules } from './unit-meter-rules'

export type RoomMeters = ReturnType<typeof roomMeters>

/** How a room pays for electricity and water, and what its meters showed last. */
export function roomMeters(store: StoreService, unitId: string) {
  const { db } = store
  const rules = unitMeterRules(db, unitId, businessToday(db))
  const { leaseId } = rules
  const canOperate = store.hasPermission('services.operate')
  // The token row and the meter rows depend on the modes in the rules. A room whose modes match
  // neither has a null token and an empty list of meters.
  return {
    /** Of whoever lives there. */
    leaseId,
    canOperate,
    ways: utilities.map((utility) => ({
      label: meteredUtilities[utility].label,
      text: utilityRuleText(utility, rules[utility]),
    })),
    token: rules.electricity.mode === 'TOKEN' ? tokenRow(db, unitId) : null,
    canRemind: canOperate && leaseId !== null,
    meters: utilities
      .filter((utility) => rules[utility].mode === meteredUtilities[utility].mode)
      .map((utility) => meterRow(db, unitId, rules, utility)),
    /** Whose way of paying may be changed; null: nobody's. */
    leaseToChange: store.hasPermission('services.manage') ? leaseId : null,
  }
}

function tokenRow(db: LocalDb, unitId: string) {
  const { meterNo, last } = unitTokenState(db, unitId)
  return {
    meterNo,
    leftText: last
      ? `Sisa ${milliText(last.valueMilli)} kWh (${shortDateText(last.takenOn)})`
      : 'Sisa kWh belum dicatat',
  }
}

function meterRow(db: LocalDb, unitId: string, rules: UnitMeterRules, utility: Utility) {
  const { meter, label, unit } = meteredUtilities[utility]
  const last = lastReadingOf(db, unitId, meter)
  const isUnread = needsOpeningValue(db, unitId, rules, meter)
  const opening = last ? 'awal penghuni baru' : 'awal saat penghuni masuk'
  // A lease that is billed later continues from its last billed value, so the hint asks for that
  // one instead of an opening value.
  const wanted = isBilledLater(rules.tenancy[0]) ? 'yang terakhir ditagih' : opening
  // Without any reading the meter counts as unread, whatever needsOpeningValue found.
  if (!last) {
    const title = `${label}: belum ada angka`
    return { meter, title, details: `Isi angka ${wanted}`, isUnread: true }
  }
  return {
    meter,
    title: `${label}: ${milliText(last.valueMilli)} ${unit}`,
    details: `Dicatat ${shortDateText(last.takenOn)}${isUnread ? ` · isi angka ${wanted}` : ''}`,
    isUnread,
  }
}

/** Those of which a tenant has no first value yet: what they use until then is never billed. */
export function unreadMeters(store: StoreService, unitId: string, leaseId: string) {
  const room = roomMeters(store, unitId)
  // The lease must still be the room's current one, or its tenant would be asked for another's
  // values. Without the permission the list is empty too, so empty does not prove that all was
  // read.
  return room.canOperate && room.leaseId === leaseId
    ? room.meters.filter(({ isUnread }) => isUnread)
    : []
}

/**
 * Takes the end of the list, so it relies on the order of listMeterReadings; undefined when there
 * are no readings.
 */
export const lastReadingOf = (db: LocalDb, unitId: string, meter: MeterKind) =>
  listMeterReadings(db, [unitId], meter).at(-1)

const needsOpeningValue = (
  db: LocalDb,
  unitId: string,
  rules: UnitMeterRules,
  meter: MeterKind,
): boolean => metersNow(db, [{ unitId, meter, rules }], businessToday(db))[0]!.isUnread
