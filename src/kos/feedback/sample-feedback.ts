/*
 * Fills a store with three surveys tied to leases and one anonymous suggestion, each dated some
 * hours back. Surveys pick their lease by its position in the given list, so the order of that
 * list decides who says what.
 */
import { hoursAgo } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { currentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { loadKosLease } from '../tenancies/lease-records'

/** What tenants say on their own pages, as it arrives from there. */
export function seedSampleFeedback({ db }: StoreService, leaseIds: readonly string[]) {
  const add = (hours: number, kind: string, answers: object, leaseId?: string) =>
    hoursAgo(hours, () => {
      // Made inside the callback, so that the row's created_at, reused as the time of the answer,
      // is the moment hoursAgo sets.
      const row = newRow()
      insertRow(db, 'kos_feedback', {
        ...row,
        kind,
        at: row.created_at,
        answers_json: JSON.stringify(answers),
        ...(leaseId
          ? { lease_id: leaseId, unit_id: loadKosLease(db, leaseId).unit_id }
          : { anonymous: 1 }),
      })
    })
  // The highest position used is 5; with fewer than six ids, a survey without its lease would be
  // stored as anonymous.
  for (const { hours, lease, ...answers } of surveys) add(hours, 'SURVEI', answers, leaseIds[lease])
  const note = 'Tolong tambah jemuran di lantai 2.'
  add(21, 'SARAN', { note, locationId: currentLocationId(db) })
}

const surveys = [
  { hours: 26, lease: 0, comfort: 5, stay: 'YA' },
  { hours: 24, lease: 2, comfort: 4, stay: 'YA', note: 'Dapurnya bersih terus, terima kasih.' },
  { hours: 8, lease: 5, comfort: 4, stay: 'MUNGKIN', note: 'Wifi lantai 2 lambat kalau malam.' },
]
