/*
 * Stores sample requests as if tenants had sent them. The seeding function writes one request for
 * each of three leases, and addRequest does the insert for it and for the sample proof of a
 * transfer. The calls are wrapped in hoursAgo with 20, 7 and 3, so the requests are made from the
 * oldest to the newest.
 */
import { hoursAgo } from '../../db/clock'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays } from '../../values/days'
import type { JsonObject } from '../../values/json'
import type { LinkRequestKind } from '../link-requests/link-requests'

/** As they arrive from the pages of tenants: one wants to stay on, one to leave, one has a question. */
export function seedSampleRequests(
  { db }: StoreService,
  [staying, leaving, asking]: readonly string[],
) {
  // Worked out before the hoursAgo callback runs, so the 40 days count from the business day of
  // today: 1 March gives 10 April.
  const date = addDays(businessToday(db), 40)
  hoursAgo(20, () => addRequest(db, staying!, 'PERPANJANG', { months: 6 }))
  hoursAgo(7, () => addRequest(db, leaving!, 'KELUAR', { date, note: 'Pindah kerja ke Jakarta' }))
  hoursAgo(3, () =>
    addRequest(db, asking!, 'SETUJU', {
      subject: 'KONTRAK',
      note: 'Apakah boleh bawa dispenser sendiri?',
    }),
  )
}

export function addRequest(
  db: LocalDb,
  lease_id: string,
  kind: LinkRequestKind,
  payload: JsonObject,
) {
  const row = newRow()
  // The occupant who was added first speaks for the lease, with the id to break a tie. A lease
  // without occupants still gets its request, with null for both the occupant and the typed name.
  const occupant = db.selectOne<{ id: string; name: string }>(
    `SELECT o.id, c.name FROM kos_lease_occupants o JOIN customers c ON c.id = o.customer_id
     WHERE o.lease_id = ? ORDER BY o.created_at, o.id LIMIT 1`,
    [lease_id],
  )
  insertRow(db, 'kos_link_requests', {
    ...row,
    lease_id,
    occupant_id: occupant?.id ?? null,
    typed_name: occupant?.name ?? null,
    kind,
    payload_json: JSON.stringify(payload),
    at: row.created_at,
  })
}
