/*
 * Tests how customers are created, found by phone and shown. Phone lookup has to see through
 * different spellings without mixing up similar numbers, and the same lookup guards against
 * duplicates on creation. The last test takes rights away from a cashier step by step to check
 * masking and refusals.
 */
import { beforeEach, expect, test } from 'vitest'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { updateRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { createCustomer, findCustomerByPhone, getCustomer } from './customers'

let app: TestApp
let store: StoreService

beforeEach(async () => {
  app = await testStore()
  store = app.app.store()
})

const add = (name: string, phone: string | null = null) => createCustomer(store, { name, phone })

test.each([
  ['0812-3456-7890', '+62 812 3456 7890'],
  ['0812-3456-7890', '8123456 7890'],
  ['62 (812) 34567890 istri', '081234567890'],
  ['(021) 555-123', '021555123'],
])('the customer with %s is found by %s', (stored, typed) => {
  const id = add('Rina', stored)
  // Differs from Rina's mobile number in the last digit only, so a lookup that compares too
  // loosely would show up here.
  add('Budi', '0812-3456-7899')
  expect(findCustomerByPhone(store, typed)).toMatchObject({ id, phone: stored })
  // One digit more is another number, even though it begins with the stored one.
  expect(findCustomerByPhone(store, `${typed}1`)).toBeUndefined()
  expect(findCustomerByPhone(store, typed, { exceptId: id })).toBeUndefined()
  expect(() => add('Tono', typed)).toThrow('Nomor telepon sudah dipakai pelanggan "Rina"')
})

test('a number is free again when its customer was removed or merged; a short one always is', () => {
  // A number this short yields no search key, so the duplicate check finds nobody and both records
  // are accepted.
  add('Darurat', '112')
  add('Darurat', '112')
  const removed = add('Rina', '081234567890')
  updateRow(app.db, 'customers', { deleted_at: '2026-01-01' }, 'id = ?', [removed])
  // Works only because the lookup skips deleted rows; the third creation below likewise needs it
  // to skip merged ones.
  const merged = add('Rina', '081234567890')
  updateRow(app.db, 'customers', { merged_into: 'x' }, 'id = ?', [merged])
  add('Rina', '081234567890')
  expect(() => getCustomer(store, removed)).toThrow('Pelanggan tidak ditemukan')
})

test('a new customer has a name of sensible length', () => {
  expect(() => add('   ')).toThrow('Nama pelanggan wajib diisi')
  expect(() => add('x'.repeat(121))).toThrow('Nama pelanggan maksimal 120 karakter')
  // Trimming comes before measuring: 122 characters are typed and 120 are kept. The blank phone is
  // stored as null.
  const id = add(` ${'x'.repeat(120)} `, ' ')
  expect(getCustomer(store, id)).toMatchObject({ name: 'x'.repeat(120), phone: null })
})

test('who may not see contacts sees them masked, and so does the activity log', () => {
  const id = add('Rina', '081234567890')
  updateRow(app.db, 'customers', { address: 'Jl. Mawar 1' }, 'id = ?', [id])
  expect(getCustomer(store, id)).toMatchObject({ address: 'Jl. Mawar 1', contactHidden: false })
  // The log holds the masked number even though the person who created the customer may see
  // contacts.
  expect(activityLog(app, { entityId: id })).toMatchObject([{ after: { phone: '0812•••••890' } }])

  const role = app.db.selectOne<{ id: string }>(
    "SELECT id FROM roles WHERE system_role = 'CASHIER'",
  )!
  // Replaces the role's whole list of rights, so a call without arguments leaves none. Each change
  // is followed by a new sign-in and a newly requested store.
  const changeRights = (...keys: string[]) =>
    updateRow(app.db, 'roles', { permissions_json: JSON.stringify(keys) }, 'id = ?', [role.id])
  const cashier = addStaff(app, 'CASHIER')
  changeRights('customers.view')
  signInAs(app, cashier)
  expect(getCustomer(app.app.store(), id)).toMatchObject({
    phone: '0812•••••890',
    address: '•••',
    contactHidden: true,
  })
  expect(() => createCustomer(app.app.store(), { name: 'A', phone: null })).toThrow('akses')
  changeRights()
  signInAs(app, cashier)
  expect(() => getCustomer(app.app.store(), id)).toThrow('akses')
})
