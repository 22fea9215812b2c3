import { mergedCustomerIds } from '../../backoffice/customers/merged-customers'
import { isoUtc, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { businessToday, businessZone, startOfDayInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { type Day, monthsLater } from '../../values/days'
import { dropInvoicesAfter } from '../billing/dropped-bills'
import { lastCardDay } from '../identity/card-end-dates'
import { changedTemplate } from '../inspections/inspection-records'
import { refreshUnitStatus } from '../rooms/room-status'
import type { KosLease } from '../tenancies/lease-records'
import { OPEN } from '../tenancies/lease-statuses'
import { movedInAfter } from '../tenancies/who-lives-there'
import type { MoveOutCalc } from './compute-move-out'

/** A room can be let again at once, or after somebody has mended it. */
export type RoomAfter = 'KOSONG' | 'PERBAIKAN'

/** Ends all that runs with the lease, and says when pictures of the tenant and the room are removed. */
export function closeLease({ db }: StoreService, calc: MoveOutCalc, roomAfter: RoomAfter) {
  const { lease, tenancy, checkId, lastDay: day } = calc
  const today = businessToday(db)
  const leaseIds = [...new Set([...tenancy.map(({ leaseId }) => leaseId), lease.id])]
  for (const id of leaseIds) endLease(db, findRow(db, 'kos_leases', id)!, day)
  const people = peopleGone(db, leaseIds)
  // Who never lived there may sign anew at once.
  purgeIdentityDocs(db, people, calc.neverLivedThere ? today : day)
  forgetRtReports(db, people)
  purgeCheckPhotos(db, leaseIds)
  const check = findRow(db, 'kos_inspections', checkId)
  if (check) {
    const template_json = changedTemplate(check, { locked: true })
    changeRow(db, 'kos_inspections', check, { template_json })
  }
  const unit = findRow(db, 'kos_units', lease.unit_id)!
  // Settled late, it may be somebody else's room by now.
  const isLeft = !movedInAfter(db, lease.id, today)
  if (isLeft && (roomAfter === 'PERBAIKAN' || unit.status === 'PERBAIKAN')) {
    changeRow(db, 'kos_units', unit, { status: roomAfter })
  }
  refreshUnitStatus(db, lease.unit_id)
}

/** Also one that was renewed and whose last day nobody has closed yet. */
function endLease(db: LocalDb, lease: KosLease, day: Day) {
  const endsSooner = lease.end_on !== null && lease.end_on < day
  const ended = endsSooner ? { move_out_on: null } : { move_out_on: day }
  changeRow(db, 'kos_leases', lease, { status: 'SELESAI', ...ended })
  dropInvoicesAfter(db, lease.schedule_id, day)
  const schedule = findRow(db, 'bill_schedules', lease.schedule_id)
  if (schedule) changeRow(db, 'bill_schedules', schedule, { status: 'ENDED' })
  for (const table of ['kos_lease_occupants', 'kos_lease_vehicles'] as const) {
    const staying = db.select<Row<typeof table>>(
      `SELECT * FROM ${table} WHERE lease_id = ? AND deleted_at IS NULL
         AND coalesce(to_on, '9999') > ?`,
      [lease.id, day],
    )
    for (const row of staying) changeRow(db, table, row, { to_on: day })
  }
}

/** Everybody who lived there and has no other room, with the records merged into theirs. */
const peopleGone = (db: LocalDb, leaseIds: readonly string[]) =>
  db
    .select<{ id: string }>(
      `SELECT DISTINCT o.customer_id AS id FROM kos_lease_occupants o
     WHERE o.lease_id IN (SELECT value FROM json_each(?)) AND o.deleted_at IS NULL
       AND NOT EXISTS (SELECT 1 FROM kos_lease_occupants other
         JOIN kos_leases l ON l.id = other.lease_id
         WHERE other.customer_id = o.customer_id AND other.deleted_at IS NULL
           AND l.deleted_at IS NULL AND l.status IN ${OPEN})`,
      [JSON.stringify(leaseIds)],
    )
    .flatMap(({ id }) => mergedCustomerIds(db, id))

function purgeIdentityDocs(db: LocalDb, people: readonly string[], day: Day) {
  const purge_at = lastCardDay(db, day)
  const ofThem = 'customer_id IN (SELECT value FROM json_each(?))'
  updateRow(db, 'kos_identity_docs', { purge_at, updated_at: nowIso() }, ofThem, [
    JSON.stringify(people),
  ])
}

/** Whoever comes back is a new resident for the head of the neighbourhood. */
function forgetRtReports(db: LocalDb, people: readonly string[]) {
  const profiles = db.select<Row<'kos_tenant_profiles'>>(
    `SELECT * FROM kos_tenant_profiles
     WHERE customer_id IN (SELECT value FROM json_each(?)) AND rt_reported_at IS NOT NULL`,
    [JSON.stringify(people)],
  )
  for (const profile of profiles) {
    changeRow(db, 'kos_tenant_profiles', profile, { rt_reported_at: null })
  }
}

const CHECK_PHOTO_MONTHS = 12

/** Nobody argues about the state of the room after a year. */
function purgeCheckPhotos(db: LocalDb, leaseIds: readonly string[]) {
  const photos = db.select<Row<'kos_photos'>>(
    `SELECT p.* FROM kos_inspections k JOIN kos_inspection_items i ON i.inspection_id = k.id
       JOIN kos_photos p ON p.owner_type = 'INSPECTION_ITEM' AND p.owner_id = i.id
     WHERE k.lease_id IN (SELECT value FROM json_each(?)) AND p.purge_at IS NULL`,
    [JSON.stringify(leaseIds)],
  )
  const day = monthsLater(businessToday(db), CHECK_PHOTO_MONTHS)
  const purge_at = isoUtc(startOfDayInZone(day, businessZone(db)))
  for (const photo of photos) changeRow(db, 'kos_photos', photo, { purge_at })
}
