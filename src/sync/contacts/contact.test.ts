/*
 * Checks which customer and staff rows become contacts and what is told of them. Each case changes
 * a few columns of one sound row, so a failure points to those columns.
 */
import { expect, test } from 'vitest'
import {
  type ContactRole,
  type CustomerRow,
  customerContact,
  type StaffRow,
  staffContact,
} from './contact'

const at = '2030-01-02T00:00:00.000Z'

/**
 * Sound, but with edge cases built in: a blank phone, a merge into itself and a `staffKasbon` that
 * is null. None of these may keep the customer from being told.
 */
const customer: CustomerRow = {
  id: 'c1',
  name: ' Rina ',
  phone: ' ',
  email: null,
  member_no: 'M-1',
  merged_into: 'c1',
  flags_json: '{"staffKasbon":null}',
  deleted_at: null,
  updated_at: at,
}

test('a customer is told as stored, blank texts as nothing', () => {
  expect(customerContact(customer)).toEqual({
    kind: 'CUSTOMER',
    localId: 'c1',
    name: ' Rina ',
    phone: null,
    email: null,
    memberNo: 'M-1',
    mergedInto: null,
    deleted: false,
    updatedAt: at,
  })
  expect(customerContact({ ...customer, merged_into: 'c2' })).toMatchObject({ mergedInto: 'c2' })
})

// In order: the walk-in customer, an id with a space, a time without its Z, and an account that
// belongs to staff.
test.each<Partial<CustomerRow>>([
  { id: 'customer-walk-in' },
  { id: 'c 1' },
  { updated_at: '2030-01-02T00:00:00.000' },
  { flags_json: '{"staffKasbon":{"userId":"u1"}}' },
])('%j is no contact', (row) => expect(customerContact({ ...customer, ...row })).toBeUndefined())

/**
 * The id 'gone' is left out on purpose; the cases use it for a role that no longer exists.
 */
const roles = new Map<string, ContactRole>([
  ['owner', { system_role: 'OWNER', position: null }],
  ['cashier', { system_role: 'CASHIER', position: 'MANAGER' }],
  ['chief', { system_role: null, position: 'MANAGER' }],
  ['boss', { system_role: null, position: 'OWNER' }],
])

/**
 * The locations hold a duplicate and an id with a space, so just one 'a' is left.
 */
const staff: StaffRow = {
  id: 'u1',
  name: 'Budi',
  phone: '0812',
  role_id: 'cashier',
  active: 1,
  courier: 0,
  location_ids_json: '["a","a","b c"]',
  location_roles_json: null,
  deleted_at: null,
  updated_at: at,
}

// Only the listed fields are compared. Of the three roles by location just 'a' counts: 'gone' is
// unknown and 'c d' is no valid id.
test.each<[Partial<StaffRow>, object]>([
  [{}, { role: 'CASHIER', locationRoles: null, locationIds: ['a'], active: true }],
  [
    { courier: 1, active: 0 },
    { role: 'CASHIER', active: false },
  ],
  [{ role_id: 'gone', courier: 1 }, { role: 'COURIER' }],
  [{ role_id: 'gone' }, { role: null }],
  [{ role_id: 'boss' }, { role: 'STAFF' }],
  [
    { location_roles_json: '{"a":"chief","b":"gone","c d":"owner"}' },
    { role: 'MANAGER', locationRoles: { a: 'MANAGER' } },
  ],
  [
    { role_id: 'owner', location_roles_json: '{"a":"chief"}' },
    { role: 'OWNER', locationRoles: null, locationIds: null },
  ],
])('a person of staff with %j is told with %j', (row, told) =>
  expect(staffContact({ ...staff, ...row }, roles)).toMatchObject(told),
)
