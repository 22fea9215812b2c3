import type { LocalDb } from '../src/db/local-db'

/** People who have been guests or bought something, each with their own number. */
export const fillWithCustomers = (db: LocalDb, count: number) =>
  db.execute(
    `WITH RECURSIVE one(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM one WHERE n < ?)
     INSERT INTO customers (id, name, phone, created_at, updated_at)
     SELECT 'customer-' || n, 'Pelanggan ' || n,
       printf('08%02d-%04d-%04d', 11 + n % 80, n / 10000 + 1000, n % 10000), at, at
     FROM one, (SELECT '2026-01-01T00:00:00.000Z' AS at)`,
    [count],
  )
