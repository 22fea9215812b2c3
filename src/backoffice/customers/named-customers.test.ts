/*
 * Compares two lists of names: the columns ending in customer_id that the schema has, and those
 * sorted by hand under what a merge does with them. It looks at names alone and merges nothing, so
 * a column under the wrong heading still passes.
 */
import { expect, test } from 'vitest'
import { ownTables } from '../../db/schema/device'
import { contractTables } from '../../db/schema/tables'

/** What becomes of each column that names a customer when the customer's record is merged. */
const columns = {
  'moves to the main record while it is open': [
    ...['loyalty_vouchers.customer_id', 'receivables.customer_id'],
  ],
  // See mergedCustomerIds.
  'counts together with that of the main record': [
    ...['customer_consents.customer_id', 'customer_credits.customer_id'],
    ...['kos_identity_cloud.customer_id', 'kos_identity_docs.customer_id'],
    ...['kos_tenant_profiles.customer_id', 'loyalty_ledger.customer_id'],
  ],
  // Whose record is the main one.
  'names a tenant': [
    ...[
      'bill_invoices.customer_id',
      'bill_schedules.customer_id',
      'customer_reminders.customer_id',
    ],
    ...[
      'kos_gate_events.customer_id',
      'kos_guardians.customer_id',
      'kos_guest_stays.host_customer_id',
    ],
    ...['kos_lease_occupants.customer_id', 'kos_leases.customer_id', 'kos_packages.customer_id'],
  ],
  'tells what was at that time': [
    ...['customer_chain_fixes.customer_id', 'reward_redemptions.customer_id', 'sales.customer_id'],
  ],
}

// The ending also finds names such as host_customer_id. Both sides are sorted but keep their
// duplicates, so a new column that nobody has listed fails here, as does one that was dropped or
// is listed twice.
test('nothing that names a customer is lost when they are merged', () => {
  const naming = Object.entries({ ...contractTables, ...ownTables }).flatMap(
    ([table, { columns }]) =>
      Object.keys(columns)
        .filter((name) => name.endsWith('customer_id'))
        .map((name) => `${table}.${name}`),
  )
  expect(naming.sort()).toEqual(Object.values(columns).flat().sort())
})
