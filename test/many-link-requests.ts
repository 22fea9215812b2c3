/*
 * Writes requests backwards from now, 75 minutes apart, and deals them out in turn to the active
 * leases; without such a lease the join yields no rows. A second statement then marks the kinds
 * that need no decision as settled.
 */
import { appClock, isoUtc } from '../src/db/clock'
import type { LocalDb } from '../src/db/local-db'

/**
 * What tenants sent over the years: transfers and wishes were decided on, of the rest the phone made
 * something long ago. A few of the newest still wait.
 */
export function fillWithLinkRequests(db: LocalDb, count: number) {
  // The shares are running totals, and the first one above n * 7 % 100 wins: n = 7 gives 49, which
  // is past 45 and so becomes GANGGUAN. As 7 and 100 have no common factor, a hundred successive
  // numbers hit each percent once. Number 0 is the newest; BUKTI and PERPANJANG below 40 stay
  // undecided.
  db.execute(
    `WITH RECURSIVE numbers(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM numbers WHERE n < ?1 - 1),
       kinds(place, kind, share) AS (VALUES (0, 'BUKTI', 45), (1, 'GANGGUAN', 60), (2, 'BERES', 72),
         (3, 'TAMU', 82), (4, 'SETUJU', 88), (5, 'KLAIM_PAKET', 92), (6, 'PERPANJANG', 100)),
       leases AS (SELECT id, row_number() OVER (ORDER BY id) AS place, count(*) OVER () AS total
         FROM kos_leases WHERE status = 'AKTIF'),
       requests AS (
         SELECT n, (SELECT kind FROM kinds WHERE n * 7 % 100 < share ORDER BY place LIMIT 1) AS kind,
           strftime('%Y-%m-%dT%H:%M:%fZ', ?2, '-' || (n * 75) || ' minutes') AS at
         FROM numbers)
     INSERT INTO kos_link_requests (id, lease_id, kind, payload_json, at, created_at, updated_at)
     SELECT lower(hex(randomblob(16))), l.id, kind,
       json_object('note', 'Dari halaman penghuni, tolong dicek ya', 'amount', 550000,
         'answer', iif(kind = 'SETUJU', 'SETUJU', NULL),
         'decision', iif(kind IN ('BUKTI', 'PERPANJANG') AND n >= 40, 'DONE', NULL)),
       at, at, at
     FROM requests r JOIN leases l ON l.place = r.n % l.total + 1`,
    [count, isoUtc(appClock())],
  )
  db.execute(
    `INSERT INTO kos_settled_requests (request_id)
     SELECT id FROM kos_link_requests WHERE kind NOT IN ('BUKTI', 'PERPANJANG')`,
  )
}
