import { entryInEffect, entryToGoBy, loadScheduleTerms } from '../../billing/terms/schedule-terms'
import { addScheduleTerms } from '../../billing/terms/schedules'
import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { isObject, readJsonObject } from '../../values/json'
import { cleanText } from '../../values/texts'
import { refreshLeaseInvoices } from '../billing/refresh-invoices'
import { insertMeterReading, lastReadingUntil } from '../charges/meter-readings'
import { type PhotoFile, saveKosPhoto } from '../photos/kos-photos'
import { loadKosUnit } from '../rooms/room-records'
import {
  meteredUtilities,
  type Utility,
  type UtilityRule,
  utilityRuleJson,
} from '../settings/utility-rules'
import { type KosLease, loadKosLease, loadRenewalOf } from '../tenancies/lease-records'
import type { RoomMeter } from './meter-round'
import { metersNow } from './meters-now'
import {
  checkAgainstLast,
  checkMeterNumbers,
  insertCheckedReading,
  type MeterValue,
} from './save-meter-reading'
import { unitMeterRules } from './unit-meter-rules'

export interface UtilityModeChange {
  leaseId: string
  utility: Utility
  /** From this day on the new way holds. */
  on: Day
  rule: UtilityRule
  /** What the meter shows on that day, where the room comes to one or leaves it. */
  reading: Omit<MeterValue, 'meter'> | null
  /** What is left on the prepaid meter. */
  tokenLeftMilli: number | null
  reason: string | null
}

/** Changes how a room pays for electricity or water while somebody lives there. */
export async function changeUtilityMode(
  store: StoreService,
  change: UtilityModeChange,
  photo?: Uint8Array | null,
): Promise<void> {
  const { needsReading } = checkChange(store, change, Boolean(photo?.length))
  await saveKosPhoto(store.phone.files, needsReading && photo ? [photo] : [], ([file]) =>
    store.db.transaction(() => writeUtilityModeChange(store, change, file)),
  )
}

const names = { electricity: 'listrik', water: 'air' }

/** The rule that a lease pays by on a day. */
export function leaseUtilityRule(
  db: LocalDb,
  { schedule_id }: Pick<KosLease, 'schedule_id'>,
  utility: Utility,
  day: Day,
): UtilityRule {
  const terms = schedule_id && entryToGoBy(loadScheduleTerms(db, schedule_id), day)
  const rule = terms ? terms.document[utility] : undefined
  return { mode: 'TERMASUK', ...(isObject(rule) && rule) }
}

function checkChange(store: StoreService, change: UtilityModeChange, hasPhoto: boolean) {
  const { db } = store
  const { leaseId, utility, on, reading } = change
  store.requirePermission('services.manage')
  if (!Object.hasOwn(names, utility)) throw new AppError('INVALID', 'Pilih listrik atau air')
  const lease = loadKosLease(db, leaseId)
  if (!lease.schedule_id) throw new AppError('INVALID', 'Kontrak ini belum punya jadwal tagihan')
  const old = leaseUtilityRule(db, lease, utility, on)
  const rule: UtilityRule = readJsonObject(utilityRuleJson(change.rule), 'rule')
  const metered = meteredUtilities[utility]
  const keys = ['mode', metered.price, 'fixed_idr', 'amount_idr', 'per'] as const
  if (keys.every((key) => old[key] === rule[key])) {
    throw new AppError('INVALID', `Cara ${names[utility]} tidak berubah`)
  }
  const isClosing = old.mode === metered.mode
  const needsReading = old.mode !== rule.mode && (isClosing || rule.mode === metered.mode)
  if (needsReading) {
    if (isClosing && isDisputed(db, lease.unit_id, metered.meter)) {
      throw new AppError('INVALID', 'Angka dua HP berbeda. Pilih dulu yang benar di Meteran')
    }
    if (!reading) throw new AppError('INVALID', 'Isi angka meteran pada hari ganti').at('reading')
    if (!hasPhoto) throw new AppError('INVALID', 'Foto meteran wajib saat ganti cara')
    // Every reading until then would count as taken before it.
    if (on > businessToday(db)) {
      throw new AppError('INVALID', 'Meteran dibaca pada hari ganti, paling lambat hari ini').at(
        'on',
      )
    }
  }
  return { lease, old, rule, isClosing, needsReading }
}

/** Nobody could choose any more once the room has left the meter, and the bill would wait forever. */
const isDisputed = (db: LocalDb, unitId: string, meter: RoomMeter) => {
  const today = businessToday(db)
  const rules = unitMeterRules(db, unitId, today)
  return metersNow(db, [{ unitId, meter, rules }], today)[0]!.isDisputed
}

function writeUtilityModeChange(
  store: StoreService,
  change: UtilityModeChange,
  photo: PhotoFile | undefined,
) {
  const { db } = store
  const { leaseId, utility, on, tokenLeftMilli } = change
  // Another phone's changes may have come while the picture was stored.
  const { lease, old, rule, isClosing, needsReading } = checkChange(store, change, Boolean(photo))
  const unit = loadKosUnit(db, lease.unit_id)
  const reason = cleanText(change.reason, 200)
  const leases = withRenewals(db, lease)
  keepFirstTerms(store, lease, on)
  for (const { id, schedule_id, start_on } of leases) {
    const from = id !== leaseId && start_on && start_on > on ? start_on : on
    const agree = (terms: object) => ({ ...terms, [utility]: rule })
    const termsReason = reason ?? `Ganti cara ${names[utility]}`
    if (schedule_id) addScheduleTerms(store, schedule_id, from, agree, termsReason)
  }
  const row = { unit, leaseId, context: 'GANTI_CARA', takenOn: on }
  if (needsReading && change.reading) {
    const { meter } = meteredUtilities[utility]
    const value = { ...change.reading, meter }
    checkMeterNumbers(value)
    // What a meter begins with may be anything; what it ends with is billed.
    const last = isClosing ? lastReadingUntil(db, unit.id, meter, on) : undefined
    checkAgainstLast(last, value)
    insertCheckedReading(store, value, last, row, photo)
  }
  if (tokenLeftMilli !== null) {
    const left = { meter: 'TOKEN_KWH', valueMilli: tokenLeftMilli } as const
    checkMeterNumbers(left)
    insertMeterReading(store, { ...row, ...left })
  }
  changeRow(db, 'kos_units', unit, { [`${utility}_json`]: JSON.stringify(rule) })
  writeAudit(
    store,
    'KOS_WAY_CHANGE',
    'kos_leases',
    leaseId,
    { [utility]: rule, on },
    {
      before: { [utility]: old },
      note: reason,
    },
  )
  for (const { id } of leases) refreshLeaseInvoices(store, id)
}

/**
 * Who has paid for months ahead goes by terms that hold only later. What changes before that would
 * count from the first day on, if nothing said what held until then.
 */
function keepFirstTerms(store: StoreService, { schedule_id, start_on }: KosLease, on: Day) {
  if (!schedule_id || !start_on || start_on >= on) return
  if (entryInEffect(loadScheduleTerms(store.db, schedule_id), on)) return
  addScheduleTerms(store, schedule_id, start_on, (terms) => terms, null)
}

/** A lease and those that already renew it, in which the tenant would otherwise fall back to the old way. */
function withRenewals(db: LocalDb, lease: KosLease): KosLease[] {
  const leases = [lease]
  let next = loadRenewalOf(db, lease.id)
  while (next && !leases.some(({ id }) => id === next?.id)) {
    leases.push(next)
    next = loadRenewalOf(db, next.id)
  }
  return leases
}
