/*
 * Checks how tenants are saved, merged, listed and searched, against a store built anew for each
 * test. The tests write through saveTenant and read back through the form, detail and list
 * functions or straight from the tables. All helpers share the one `app`, so they look at it when
 * they are called. moveIn and merge write bare rows, which gives states such as an ended lease or
 * a merged customer without the steps that lead there.
 */
import { beforeEach, expect, test } from 'vitest'
import { addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { createCustomer } from '../../backoffice/customers/customers'
import type { PermissionKey } from '../../catalog/access-catalog'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { businessToday } from '../../store/business-zone'
import { addDays, type Day } from '../../values/days'
import { tenantForNewLease } from '../leases/tenant-for-lease'
import { saveTenant, type TenantInput, tenantForm } from './save-tenant'
import { loadTenantDetail } from './tenant-detail'
import { tenantChoices, tenantList } from './tenant-list'
import { listTenants } from './tenant-search'

let app: TestApp
/**
 * Asked for anew on each use: `app` is unset while the module loads, and a test may sign somebody
 * else in halfway.
 */
const store = () => app.app.store()

beforeEach(async () => {
  app = await testStore()
})

const sari = { name: 'Sari Wijaya', phone: '0812-3456-7890' }
const add = (name: string, phone: string, more: Partial<TenantInput> = {}) =>
  saveTenant(store(), { name, phone, ...more })

/**
 * Has no filter on deleted_at, so that a deleted profile can be seen coming back.
 */
const profiles = () =>
  app.db.select<Row<'kos_tenant_profiles'>>('SELECT * FROM kos_tenant_profiles')
const consents = () => app.db.select<Row<'customer_consents'>>('SELECT * FROM customer_consents')

/** Somebody whose role allows only these of the customer rights. */
function signInWith(...permissions: PermissionKey[]) {
  const role = app.db.selectOne<{ id: string }>(
    "SELECT id FROM roles WHERE system_role = 'CASHIER'",
  )!
  const staff = addStaff(app, 'CASHIER')
  // Replaces the whole list of the role, so a second call in one test starts over from its own
  // arguments.
  updateRow(app.db, 'roles', { permissions_json: JSON.stringify(permissions) }, 'id = ?', [role.id])
  signInAs(app, staff)
}

/** Puts somebody into a room, without what a real lease brings. */
function moveIn(
  customer_id: string,
  code: string,
  { status = 'AKTIF', to_on = null }: { status?: string; to_on?: Day | null } = {},
) {
  const lease = newRow()
  const unit_id = addRoom(app, { code })
  insertRow(app.db, 'kos_leases', { ...lease, number: code, unit_id, customer_id, status })
  // Without a to_on the stay has no end, and the tenant counts as living there for as long as the
  // lease says so.
  insertRow(app.db, 'kos_lease_occupants', { ...newRow(), lease_id: lease.id, customer_id, to_on })
  return lease.id
}

/**
 * Moves nothing else: profile, occupants and leases keep pointing at the merged record, which is
 * the state the queries have to cope with.
 */
const merge = (from: string, into: string) =>
  updateRow(app.db, 'customers', { merged_into: into }, 'id = ?', [from])

/**
 * Keeps the order of the list, so comparisons with it check the sorting too.
 */
const names = (query?: string) => listTenants(store(), query).map(({ name }) => name)

test('a new tenant is a customer with a profile and one consent', () => {
  // The blanks around the values are on purpose: they are trimmed, and a nickname of blanks alone
  // is stored as null.
  const typed = { nickname: '  ', gender: 'P', emergencyPhone: ' 0813 1111 2222 ', note: ' Vegan ' }
  const id = add(' Sari Wijaya ', '0812-3456-7890', typed)
  expect(loadTenantDetail(store(), id)).toMatchObject({
    customer: sari,
    profile: { nickname: null, gender: 'P', emergency_phone: '0813 1111 2222', note: 'Vegan' },
    hasDataConsent: true,
    leases: [],
  })
  const consent = { customer_id: id, signer_name: 'Sari Wijaya', text_version: 'k1', granted: 1 }
  expect(consents()).toMatchObject([{ ...consent, kind: 'KOS_DATA', channel: 'IN_STORE' }])
  expect(consents()[0]?.text_hash).toMatch(/^[0-9a-f]{64}$/)

  // With the id this is a change: the one profile goes to version 2, and the consent isn't noted a
  // second time.
  saveTenant(store(), { ...sari, ...typed, nickname: 'Sari' }, id)
  expect(profiles()).toMatchObject([{ nickname: 'Sari', version: 2 }])
  expect(consents()).toHaveLength(1)
  expect(activityLog(app, { entity: 'kos_tenant_profiles' })).toMatchObject([
    { action: 'CREATE', after: { nickname: null, gender: 'P' } },
    { action: 'UPDATE', after: { nickname: 'Sari', gender: 'P' } },
  ])
})

// The last column is the form field that the error points to; the one about gender points to none.
// The name of 121 characters is one over the limit.
test.each<[Partial<TenantInput>, string, string | undefined]>([
  [{ name: ' ' }, 'Nama penghuni wajib diisi', 'name'],
  [{ name: 'x'.repeat(121) }, 'Nama pelanggan maksimal 120 karakter', 'name'],
  [{ phone: ' ' }, 'No. HP penghuni wajib diisi', 'phone'],
  [{ gender: 'X' }, 'Jenis kelamin tidak valid', undefined],
  [{ emergencyPhone: '12345' }, 'No. HP kontak darurat tidak valid', 'emergencyPhone'],
])('a tenant with %j is refused, and nothing is written', (wrong, message, field) => {
  const refusal = expect.objectContaining({ message, field })
  expect(() => saveTenant(store(), { ...sari, ...wrong })).toThrow(refusal)
  // Gender and emergency number belong to the profile, yet the customer isn't written either: a
  // save goes through whole or not at all.
  expect(app.db.select('SELECT id FROM customers')).toEqual([])
})

test('saving what is there already writes nothing', () => {
  const id = add('Sari Wijaya', '0812-3456-7890', {
    nickname: 'Sari',
    emergencyPhone: '081311112222',
  })
  const before = [findRow(app.db, 'customers', id), profiles(), consents(), activityLog(app)]
  // Sends back just what the form would show, so a value that changes on its way through the form
  // would appear as a write.
  saveTenant(store(), tenantForm(store(), id).values, id)
  expect([findRow(app.db, 'customers', id), profiles(), consents(), activityLog(app)]).toEqual(
    before,
  )
})

test('a masked number that nobody touched stays, and a typed one replaces it', () => {
  const id = add('Sari Wijaya', '0812-3456-7890', { emergencyPhone: '081311112222' })
  // Reads the rows themselves, since the form would give masked numbers.
  const phones = () => [findRow(app.db, 'customers', id)?.phone, profiles()[0]?.emergency_phone]
  signInWith('customers.view', 'customers.manage')
  const { values, contactHidden } = tenantForm(store(), id)
  expect(contactHidden).toBe(true)
  // The first four and last three characters stay and the rest become dots, hyphens too: 14
  // characters give seven dots, 12 give five.
  expect([values.phone, values.emergencyPhone]).toEqual(['0812•••••••890', '0813•••••222'])

  saveTenant(store(), { ...values, name: 'Sari W.', nickname: 'Sari' }, id)
  expect(phones()).toEqual(['0812-3456-7890', '081311112222'])
  // This mask ends in 333 where the form showed 222, so it isn't the untouched one, and as a
  // number it is invalid.
  expect(() => saveTenant(store(), { ...values, emergencyPhone: '0813•••••333' }, id)).toThrow(
    'No. HP kontak darurat tidak valid',
  )
  // Without customers.contact a typed phone of the customer is left out, while the emergency
  // number on the profile is replaced.
  saveTenant(store(), { ...values, phone: '0899999999', emergencyPhone: '0815 5555 6666' }, id)
  expect(phones()).toEqual(['0812-3456-7890', '0815 5555 6666'])

  // Who was given the right while the form was open.
  signInWith('customers.view', 'customers.manage', 'customers.contact')
  // values.phone still holds the mask from before. It has to count as untouched for somebody with
  // the right as well, or dots would end up as the number.
  saveTenant(store(), { ...values, emergencyPhone: '' }, id)
  expect(phones()).toEqual(['0812-3456-7890', null])
})

test("somebody else's number is refused with their name, in the form and for a lease", () => {
  const id = add('Sari Wijaya', '0812-3456-7890')
  const budi = add('Budi', '0813-1111-2222')
  const refusal = 'Nomor telepon sudah dipakai pelanggan "Sari Wijaya"'
  // Numbers are compared in one normal form, so +62 812 3456 7890, 081234567890 and 0812-3456-7890
  // are the same.
  expect(() => add('Tono', '+62 812 3456 7890')).toThrow(refusal)
  expect(() => saveTenant(store(), { name: 'Budi', phone: '081234567890' }, budi)).toThrow(refusal)

  const forLease = (name: string | null, phone: string | null, customerId: string | null = null) =>
    tenantForNewLease(store(), { customerId, name, phone })
  expect(() => forLease('Tono', '081234567890')).toThrow(refusal)
  // The same number under the same name, whatever its capitals and blanks, is taken for the same
  // person, and no second customer is made.
  expect(forLease(' sari  WIJAYA', '081234567890')).toBe(id)
  expect(forLease(null, null, budi)).toBe(budi)
  expect(() => forLease(' ', '0812')).toThrow('Isi nama penghuni')
  expect(() => forLease('Tono', ' ')).toThrow('Isi no. HP penghuni')
  // None of the refused attempts left a customer behind.
  expect(names()).toEqual(['Budi', 'Sari Wijaya'])
  expect(findRow(app.db, 'customers', forLease('Tono', '0814-1111-2222'))?.name).toBe('Tono')
})

test('merged records and the walk-in customer stay as they are', () => {
  const [old, merged] = [add('Sari', '081234567890'), add('Sari W.', '081311112222')]
  merge(merged, old)
  const walkIn = 'customer-walk-in'
  // The id comes after the spread because it has to replace the one from newRow.
  insertRow(app.db, 'customers', { ...newRow(), id: walkIn, name: 'Pelanggan umum' })
  const save = (id: string) => saveTenant(store(), { name: 'Tono', phone: '081511112222' }, id)
  expect(() => save(merged)).toThrow('ubah data pelanggan utamanya')
  expect(() => save(walkIn)).toThrow('Pelanggan umum dipakai bersama')
  expect(() => save('gone')).toThrow('Pelanggan tidak ditemukan')
  // The merged record is hidden behind the main one, and the walk-in customer has neither profile
  // nor lease, so neither is listed.
  expect(names()).toEqual(['Sari'])
})

test('who was entered twice keeps room and profile, whichever record is left', () => {
  // The record that is left starts with no phone, profile or room; all of that hangs on the one
  // merged into it.
  const guest = createCustomer(store(), { name: 'Sari', phone: null })
  const tenant = add('Sari', '081234567890', { nickname: 'Ayi', emergencyPhone: '081311112222' })
  moveIn(tenant, 'A12')
  updateRow(app.db, 'kos_tenant_profiles', { rt_reported_at: '2026-01-02' }, '1 = 1', [])
  merge(tenant, guest)
  expect(listTenants(store())).toMatchObject([{ id: guest, roomCode: 'A12' }])
  const detail = loadTenantDetail(store(), guest)
  expect(detail).toMatchObject({ profile: { nickname: 'Ayi' }, hasDataConsent: true })
  expect(detail.leases).toMatchObject([{ unit_code: 'A12', role: 'PENANGGUNG' }])

  const { values } = tenantForm(store(), guest)
  // The number belongs to the merged record, which is the same person now, so it isn't refused as
  // somebody else's.
  saveTenant(store(), { ...values, phone: '081234567890', nickname: 'Sari' }, guest)
  // The guest now has a profile of their own, and it has taken over what the merged one held, also
  // rt_reported_at.
  expect(profiles().find(({ customer_id }) => customer_id === guest)).toMatchObject({
    nickname: 'Sari',
    emergency_phone: '081311112222',
    rt_reported_at: '2026-01-02',
  })
})

test('a profile deleted on another phone comes back with the next save', () => {
  const id = add('Sari', '081234567890')
  // A time far ahead stands for a phone whose change is newer than the clock here; the save has to
  // go beyond it.
  const deleted = { deleted_at: '2099-01-01', updated_at: '2099-01-01T00:00:00.000Z', version: 7 }
  updateRow(app.db, 'kos_tenant_profiles', deleted, '1 = 1', [])
  expect(names()).toEqual([])
  saveTenant(store(), { name: 'Sari', phone: '081234567890', nickname: 'Ayi' }, id)
  // The same row is revived, not a second one added, and its version goes on from 7 to 8.
  expect(profiles()).toMatchObject([{ nickname: 'Ayi', deleted_at: null, version: 8 }])
  expect(profiles()[0]!.updated_at > deleted.updated_at).toBe(true) // or that phone would win
  expect(names()).toEqual(['Sari'])
})

test('a consent that two phones noted counts once, and a withdrawn one not at all', () => {
  const id = add('Sari', '081234567890')
  // The same consent under another id, as when two phones noted it before they exchanged data.
  insertRow(app.db, 'customer_consents', { ...consents()[0]!, id: 'other-phone' })
  saveTenant(store(), { name: 'Sari', phone: '081234567890', nickname: 'Ayi' }, id)
  expect(consents()).toHaveLength(2)
  updateRow(app.db, 'customer_consents', { granted: 0 }, '1 = 1', [])
  expect(loadTenantDetail(store(), id).hasDataConsent).toBe(false)
})

test('the list says who lives where, and what else matches', () => {
  // The same day that the search reckons with; the date of the machine could differ from it around
  // midnight.
  const today = businessToday(app.db)
  const [tono, budi, ayu, eka] = [
    add('Tono', '081200000001'),
    add('budi', '081200000002', { nickname: 'Bud' }),
    add('Ayu', '081200000003', { nickname: 'Ayu' }),
    add('Eka', '081200000004'),
  ]
  // Citra has no profile and is listed for her lease alone; Tamu has neither and must not appear.
  const occupant = createCustomer(store(), { name: 'Citra', phone: null })
  createCustomer(store(), { name: 'Tamu', phone: null })
  // The last day still counts as living there, the day after no longer: Ayu, who left yesterday,
  // has an open lease but no room.
  moveIn(occupant, '101', { to_on: today })
  // Booked before the move into 102 is written, so the order of the rows can't be what makes 102
  // the room shown.
  moveIn(budi, '103', { status: 'DIPESAN' })
  moveIn(budi, '102')
  moveIn(ayu, '104', { to_on: addDays(today, -1) })
  moveIn(eka, '105', { status: 'SELESAI' })

  const rows = tenantList(store(), { onlyLiving: false, query: '' }).rows
  // Those with a room come first, each group by name regardless of capitals: budi before Citra,
  // then Ayu, Eka and Tono. Eka's lease is over, so no status is shown.
  expect(rows.map(({ roomCode, title, details }) => [roomCode, title, details])).toEqual([
    ['102', 'budi (Bud)', 'Aktif · 081200000002'],
    ['101', 'Citra', 'Aktif'],
    [null, 'Ayu', 'Aktif · 081200000003'],
    [null, 'Eka', '081200000004'],
    [null, 'Tono', '081200000001'],
  ])
  expect(tenantList(store(), { onlyLiving: true, query: '' })).toMatchObject({
    rows: [{ title: 'budi (Bud)' }, { title: 'Citra' }],
    others: 3,
  })
  // Who left the room early is still found by it.
  expect(tenantList(store(), { onlyLiving: true, query: '104' }).rows).toMatchObject([{ id: ayu }])
  expect(tenantChoices(store(), 'bud')).toMatchObject([
    { id: budi, details: 'Kamar 102 · 081200000002' },
  ])
  expect(tenantChoices(store(), 'tono')).toMatchObject([{ id: tono }])

  signInWith('customers.view')
  // The search compares the stored number, so the digits find budi although the row shows them
  // masked.
  expect(tenantList(store(), { onlyLiving: true, query: '00000002' })).toMatchObject({
    canAdd: false,
    rows: [{ details: 'Aktif · 0812•••••002' }],
  })
  signInWith('services.operate')
  expect(() => tenantList(store(), { onlyLiving: true, query: '' })).toThrow('akses')
  expect(() => tenantChoices(store(), '')).toThrow('akses')
})

// Text is looked for literally, so % and _ are no wildcards. "3456-78" is searched as 345678, "-"
// leaves no digit and so no number to look for, and "a1" is only a part of room A12, which has to
// be given whole.
test.each<[string, string[]]>([
  [' JOSE ', ['José Ñúñez']],
  ['nunez', ['José Ñúñez']],
  ['nuraini', ["Nur'aini"]],
  ['NUR’', ["Nur'aini"]],
  ['ucok', ['100% Asli_']], // by nickname
  ['%', ['100% Asli_']],
  ['_', ['100% Asli_']],
  ['a12', ['José Ñúñez']], // by room
  ['a1', []],
  ['3456-78', ["Nur'aini"]],
  ['0812 3456', ["Nur'aini"]],
  ['+62812-34', ["Nur'aini"]],
  ['62', ['José Ñúñez']], // a part of the number, not everybody's country code
  ['-', []],
])('searching "%s" finds %j', (query, found) => {
  // Only this number has 62 within it, in 0062. If the country code counted, the search for "62"
  // would find Nur'aini too.
  moveIn(add('José Ñúñez', '+62 811 0062 111'), 'A12')
  add("Nur'aini", '+62 812-3456-7890')
  add('100% Asli_', '0813 9999 9999', { nickname: 'Ucok' })
  expect(names(query)).toEqual(found)
})
