import { nowIso } from '../../db/clock'
import { stableIdFromText } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow, updateRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { listMeterReadings, type MeterReading, unitMeterNumber } from '../charges/meter-readings'
import { holderName, loadLeaseBundle } from '../leases/lease-bundle'
import { billingWaTemplate, fillWaTemplate } from '../messages/wa-templates'
import { loadKosUnit } from '../rooms/room-records'
import { loadKosLease } from '../tenancies/lease-records'
import { unitMeterRules } from './unit-meter-rules'

export interface TokenMeterState {
  /** Of the prepaid meter, as it stands in the lease or else in the room; empty: not noted. */
  meterNo: string
  /** What was left on it when somebody looked last. */
  last: MeterReading | undefined
  leaseId: string | null
}

export function unitTokenState(db: LocalDb, unitId: string): TokenMeterState {
  const unit = loadKosUnit(db, unitId)
  const { electricity, leaseId } = unitMeterRules(db, unitId, businessToday(db))
  return {
    meterNo: electricity.meter_no || unitMeterNumber(unit, 'TOKEN_KWH'),
    last: listMeterReadings(db, [unitId], 'TOKEN_KWH').at(-1),
    leaseId,
  }
}

/** What a tenant is told whose electricity runs out, and the number to write to. */
export function tokenReminder(store: StoreService, unitId: string) {
  store.requirePermission('services.operate')
  const { db } = store
  const { meterNo, leaseId } = unitTokenState(db, unitId)
  const bundle = leaseId ? loadLeaseBundle(store, leaseId) : undefined
  const text = fillWaTemplate(billingWaTemplate(db, 'token'), {
    nama: bundle ? holderName(bundle) : '',
    kamar: loadKosUnit(db, unitId).code,
    nomor_meter: meterNo || '-',
  })
  return { text, phone: bundle?.occupants[0]?.phone ?? null }
}

/** Once a day for each lease, on whatever phone: a second reminder takes the place of the first. */
export function recordTokenReminder(store: StoreService, unitId: string, message: string) {
  store.requirePermission('services.operate')
  const { db, session } = store
  const { leaseId } = unitTokenState(db, unitId)
  if (!leaseId) throw new AppError('INVALID', 'Kamar ini kosong')
  const { customer_id } = loadKosLease(db, leaseId)
  const today = businessToday(db)
  const id = stableIdFromText(`kos-token|${leaseId}|${today}`)
  const now = nowIso()
  const reminder = {
    customer_id,
    kind: 'KOS_TOKEN',
    due_at: today,
    message,
    status: 'SENT',
    ref_type: 'kos_lease',
    ref_id: leaseId,
    sent_at: now,
    channel: 'WHATSAPP',
    user_id: session.userId,
    updated_at: now,
  }
  db.transaction(() => {
    if (db.selectOne('SELECT id FROM customer_reminders WHERE id = ?', [id])) {
      updateRow(db, 'customer_reminders', reminder, 'id = ?', [id])
    } else insertRow(db, 'customer_reminders', { id, ...reminder, created_at: now })
  })
}
