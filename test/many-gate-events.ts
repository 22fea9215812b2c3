/*
 * Fills the gate log through two INSERT ... SELECT statements, so no row passes through
 * JavaScript. The first gives each active lease a vehicle, the second crosses a series of six-hour
 * turns with the occupants of those leases. The vehicles come first because the events refer to
 * them by an id built from the lease.
 */
import { appClock, isoUtc } from '../src/db/clock'
import type { LocalDb } from '../src/db/local-db'

const DAY = 24 * 60 * 60 * 1000

/**
 * The last days of a house whose tenants leave and come home twice a day, every other one on a
 * motorbike, and have visitors now and then. Written by SQL alone: there may be 150,000 rows.
 */
export function fillWithGateEvents(db: LocalDb, days: number) {
  const now = isoUtc(appClock())
  const start = isoUtc(new Date(appClock().getTime() - days * DAY))
  db.transaction(() => {
    db.execute(
      `INSERT INTO kos_lease_vehicles (id, lease_id, plate, created_at, updated_at)
       SELECT 'vehicle-' || id, id, 'D ' || number, ?, ? FROM kos_leases WHERE status = 'AKTIF'`,
      [now, now],
    )
    // Even turns are departures and odd ones returns, so days = 1 gives out, in, out, in. The
    // shift of n * 97 % 300 minutes stays under six hours, which keeps each tenant's moves in
    // order and the last one before now. Guests do the reverse: they enter on an even turn, and
    // their exit names the event of turn - 1.
    db.execute(
      `WITH RECURSIVE
         turns(turn) AS (SELECT 0 UNION ALL SELECT turn + 1 FROM turns WHERE turn < ? * 4 - 1),
         tenants AS MATERIALIZED (
           SELECT row_number() OVER (ORDER BY o.id) AS n, o.id AS occupant_id, o.customer_id,
             l.id AS lease_id, l.unit_id, u.location_id
           FROM kos_lease_occupants o JOIN kos_leases l ON l.id = o.lease_id AND l.status = 'AKTIF'
           JOIN kos_units u ON u.id = l.unit_id),
         moves AS MATERIALIZED (
           SELECT tenants.*, turn, turn % 2 AS isReturn, printf('%04d-%03d', turn, n) AS id,
             strftime('%Y-%m-%dT%H:%M:%fZ', ?, (turn * 6) || ' hours', (n * 97 % 300) || ' minutes') AS time
           FROM turns JOIN tenants)
       INSERT INTO kos_gate_events (id, location_id, occupant_id, customer_id, lease_id, unit_id,
         vehicle_id, guest_of_event_id, direction, subject, happened_at, at, created_at, updated_at)
       SELECT id, location_id, occupant_id, customer_id, lease_id, unit_id,
         iif(n % 2, 'vehicle-' || lease_id, NULL), NULL, iif(isReturn, 'MASUK', 'KELUAR'),
         'PENGHUNI', time AS happened_at, time, time, time
       FROM moves
       UNION ALL
       SELECT 'guest-' || id, location_id, NULL, NULL, lease_id, unit_id,
         NULL, iif(isReturn, printf('guest-%04d-%03d', turn - 1, n), NULL),
         iif(isReturn, 'KELUAR', 'MASUK'), 'TAMU', time, time, time, time
       FROM moves WHERE n % 24 = 0
       ORDER BY happened_at`,
      [days, start],
    )
  })
}
