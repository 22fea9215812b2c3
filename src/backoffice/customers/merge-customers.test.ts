/*
 * Tests the automatic merging of customers who share a phone number: who stays as the main record,
 * which details and open items move to it, and when a merge is undone or repaired. Records are
 * inserted directly with chosen dates, then a pass is run and the links, balances and log are
 * compared. Links point from the merged record to the main one through `merged_into`, and ledger
 * entries stay where they were booked. Several tests then change the links by hand, to stand for
 * what other devices may have written.
 */
import { beforeEach, expect, test } from 'vitest'
import { addRow, addTables } from '../../../test/other-editions'
import { addLease, addRoom } from '../../../test/rooms'
import { activityLog, type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { saveTenant, writeProfile } from '../../kos/tenants/save-tenant'
import { listTenants } from '../../kos/tenants/tenant-search'
import { customerCreditBalance, postCustomerCredit } from './customer-credit'
import { customerPointsBalance, postLoyaltyPoints } from './loyalty-points'
import { autoMergeCustomersByPhone, mergeCustomersQuietly } from './merge-customers'
import { mergedCustomerIds } from './merged-customers'

const PHONE = '0812-3456-7890'
let app: TestApp

beforeEach(async () => {
  app = await testStore()
})

/** `day` of January 2026, on which they were entered and last changed. */
function add(id: string, day: number, customer: Partial<NewRow<'customers'>> = {}) {
  // Created and last changed get the same moment, so `day` settles both who is oldest, and by
  // default stays, and whose name and number are newest.
  const at = `2026-01-${String(day).padStart(2, '0')}T00:00:00.000Z`
  const row = { id, name: id, phone: PHONE, created_at: at, updated_at: at }
  insertRow(app.db, 'customers', { ...row, ...customer })
}

const customer = (id: string) => findRow(app.db, 'customers', id)!
/**
 * A full pass looks at everybody; without `full` only recent changes are considered, which some
 * tests below rely on.
 */
const mergeAll = () => autoMergeCustomersByPhone(app.db, { full: true })
const heads = (...ids: string[]) => ids.map((id) => customer(id).merged_into)
/**
 * Writes only the tenant profile and starts no merge, so the test decides when the next pass sees
 * the new tenant.
 */
const makeTenant = (id: string) => writeProfile(app.db, id, { nickname: id })
const mergesLogged = () => activityLog(app, { action: 'MERGE_CUSTOMER_AUTO' })

test('three spellings of a number are one person with one balance', () => {
  add('Rina', 2)
  add('Rina A.', 3, { phone: '+62 812 34567890', email: 'rina@example.com' })
  add('Bu Rina', 4, { phone: '81234567890' })
  // Numbers too short or masked can't tell who somebody is. Each pair here is spelled alike and
  // still must not merge, which is why the pass below counts only 2.
  add('Short', 1, { phone: '12345' })
  add('Short too', 1, { phone: '12345' })
  add('Masked', 1, { phone: '0812•••••••890' })
  add('Masked too', 1, { phone: '0812•••••••890' })
  const store = app.app.store()
  for (const customerId of ['Rina', 'Rina A.', 'Bu Rina']) {
    // Booked before the merge, so the entries lie on three different ids. Afterwards each id has
    // to give the sum of all of them: 3 × 100 credit and 3 × 5 points.
    postCustomerCredit(store, { customerId, amount: 100, kind: 'TOPUP', note: null })
    postLoyaltyPoints(store, { customerId, points: 5, kind: 'ADJUST', refType: 'x', note: '' })
  }
  expect(mergeAll()).toEqual({ merged: 2, repaired: 0 })
  expect(heads('Rina', 'Rina A.', 'Bu Rina')).toEqual([null, 'Rina', 'Rina'])
  for (const id of ['Rina', 'Rina A.', 'Bu Rina']) {
    expect(customerCreditBalance(app.db, id)).toBe(300)
    expect(customerPointsBalance(app.db, id)).toBe(15)
  }
  // The oldest record keeps its id but takes the name and number of the newest, from day 4. The
  // email comes from the middle one, the only one that has any.
  expect(customer('Rina')).toMatchObject({
    name: 'Bu Rina',
    phone: '81234567890',
    email: 'rina@example.com',
    points: 15,
  })
  expect(mergesLogged()).toHaveLength(2)
  // Each merged record gets its own entry, without a user because the pass acts by itself. `moved`
  // is empty: credit and points are not rewritten, but summed over the merged ids when read.
  expect(activityLog(app, { entityId: 'Rina A.' })).toMatchObject([
    {
      action: 'MERGE_CUSTOMER_AUTO',
      user_id: null,
      before: { name: 'Rina A.' },
      after: {
        mergedInto: 'Rina',
        mainName: 'Bu Rina',
        updated: ['email', 'name', 'phone'],
        moved: {},
      },
      note: 'Digabung otomatis ke Bu Rina (no. HP sama)',
    },
  ])
  expect(activityLog(app, { action: 'UPDATE', entityId: 'Rina' })).toMatchObject([
    {
      before: { name: 'Rina', email: null },
      after: { name: 'Bu Rina' },
      note: 'Nama sebelumnya: Rina',
    },
  ])

  // A pass with nothing left to do must not write a single row, not even one with the same values.
  const written = app.db.writtenRows()
  expect(mergeAll()).toEqual({ merged: 0, repaired: 0 })
  expect(app.db.writtenRows()).toBe(written)
})

test('the main record fills its gaps, and the member number changes hands', () => {
  const of = (tier: string | null, member_no: string | null, credit_limit: number) => ({
    tier,
    member_no,
    credit_limit,
    customer_group: tier,
  })
  // Null, a blank member number and a limit of 0 all count as gaps. `second` fills the tier with
  // GOLD; it has no member number and no limit, so M1 and 500 come from `third`.
  add('main', 1, { ...of(null, ' ', 0), marketing_consent: 1 })
  add('second', 2, { ...of('GOLD', null, 0), marketing_consent: 1 })
  // The newest record has a blank name, so the main one is named after `second`. It is also
  // entered without marketing consent, and the merged person ends up with 0 although the other two
  // had agreed.
  add('third', 3, { ...of('SILVER', 'M1', 500), member_since: '2020-01-01', name: ' ' })
  mergeAll()
  expect(customer('main')).toMatchObject({
    tier: 'GOLD',
    customer_group: 'GOLD',
    credit_limit: 500,
    name: 'second',
    member_no: 'M1',
    member_since: '2020-01-01',
    marketing_consent: 0,
    version: 2,
  })
  // The merged record gives up M1, so the number stands on one record only.
  expect(customer('third').member_no).toBeNull()
})

test('tenants who share a number stay apart, and of a tenant and a customer the tenant stays', () => {
  add('customer', 1)
  add('tenant', 2)
  makeTenant('tenant')
  mergeAll()
  // By age `customer` would have stayed; the tenant profile outweighs the earlier date.
  expect(heads('customer', 'tenant')).toEqual(['tenant', null])
  expect(listTenants(app.app.store()).map(({ id }) => id)).toEqual(['tenant'])

  add('husband', 3)
  makeTenant('husband')
  // Whose the new record is can't be told.
  add('another', 4)
  expect(mergeAll()).toEqual({ merged: 0, repaired: 0 })
  expect(heads('tenant', 'husband', 'another')).toEqual([null, null, null])
})

test('a customer who is saved as a tenant keeps their record, though they were entered twice', () => {
  add('older', 1)
  add('younger', 2)
  // No pass is called here: saving the tenant merges by itself, and by then the profile must
  // already count, or the older record would win.
  saveTenant(app.app.store(), { name: 'Rina', phone: PHONE }, 'younger')
  expect(heads('older', 'younger')).toEqual(['younger', null])
})

test('who turns out to be a tenant after a merge gets their own record back, once', () => {
  add('older', 1)
  add('younger', 2)
  mergeAll()
  makeTenant('younger')
  // The link is turned round: `older` now points at `younger`. This counts as a repair and not as
  // a merge.
  expect(mergeAll()).toEqual({ merged: 0, repaired: 1 })
  expect(heads('older', 'younger')).toEqual(['younger', null])

  // Another device may see it in another way: it has its way, or both would go on for ever.
  updateRow(app.db, 'customers', { merged_into: null }, "id = 'older'", [])
  updateRow(app.db, 'customers', { merged_into: 'older' }, "id = 'younger'", [])
  expect(mergeAll()).toEqual({ merged: 0, repaired: 0 })
})

test('tenants who were merged before their leases were known part under their own names', () => {
  add('Budi', 1, { address: 'Jl. Melati 2' })
  makeTenant('Budi')
  add('Siti', 2, { address: 'Jl. Mawar 1', notes: 'Kamar depan' })
  mergeAll()
  // Siti's record is the newer one, so its name and notes have gone to Budi's, which stayed as the
  // main record. Parting has to take both back.
  expect(customer('Budi')).toMatchObject({ name: 'Siti', notes: 'Kamar depan' })
  // Changed after the merge, so this address is Budi's own and must survive the parting, while the
  // name and notes return to what they were.
  updateRow(app.db, 'customers', { address: 'Jl. Kenanga 3' }, "id = 'Budi'", [])
  const leaseId = addLease(app, addRoom(app), { customer_id: 'Budi' })
  const deposit = { amount: 500, kind: 'DEPOSIT', note: null, refType: 'kos_deposit' } as const
  // The deposit refers to Budi's lease, so it is clear whose money it is and the two can still
  // part: 500 stays with Budi and 0 with Siti.
  postCustomerCredit(app.app.store(), { ...deposit, customerId: 'Budi', refId: leaseId })
  makeTenant('Siti')
  mergeAll()
  expect(heads('Budi', 'Siti')).toEqual([null, null])
  expect(customer('Budi')).toMatchObject({ name: 'Budi', address: 'Jl. Kenanga 3', notes: null })
  expect(customer('Siti')).toMatchObject({ name: 'Siti', address: 'Jl. Mawar 1' })
  expect(['Budi', 'Siti'].map((id) => customerCreditBalance(app.db, id))).toEqual([500, 0])
})

test('tenants whose money was mixed stay one', () => {
  add('Budi', 1)
  makeTenant('Budi')
  add('Siti', 2)
  mergeAll()
  // Posted for Siti but booked on Budi, the main record by then. Unlike a deposit with a lease,
  // nothing in the entry tells whose it is, so the pass leaves the two together.
  const credit = { customerId: 'Siti', amount: 500, kind: 'TOPUP', note: null } as const
  postCustomerCredit(app.app.store(), credit)
  makeTenant('Siti')
  expect(mergeAll()).toEqual({ merged: 0, repaired: 0 })
  expect(heads('Budi', 'Siti')).toEqual([null, 'Budi'])
})

test('open debts move to the main record, also those that come after the merge', () => {
  const owe = (id: string, customer_id: string, status = 'OPEN') =>
    insertRow(app.db, 'receivables', { ...newRow(), id, customer_id, at: '2026', status })
  const debtorOf = (id: string) =>
    app.db.selectOne<{ customer_id: string; updated_at: string }>(
      'SELECT customer_id, updated_at FROM receivables WHERE id = ?',
      [id],
    )!
  add('main', 1)
  add('twin', 2)
  owe('open', 'twin')
  owe('paid', 'twin', 'PAID')
  const before = debtorOf('open').updated_at
  mergeAll()
  // Only the open debt is moved and counted; the paid one stays with `twin`, as the list of
  // debtors below confirms.
  expect(mergesLogged()).toMatchObject([{ after: { moved: { openReceivables: 1 } } }])
  owe('late', 'twin')
  // Not a full pass: a debt that is booked on an already merged customer has to be found by the
  // ordinary one, too.
  autoMergeCustomersByPhone(app.db)
  expect(['open', 'paid', 'late'].map((id) => debtorOf(id).customer_id)).toEqual([
    ...['main', 'twin', 'main'],
  ])
  // What another phone did to the debt a moment later is news; the move is not.
  expect(Date.parse(debtorOf('open').updated_at) - Date.parse(before)).toBe(1)
})

test('in other kinds of business all that is going on moves, too', async () => {
  await addTables(app.db, 'fnb_orders', 'laundry_quota_txns')
  // The table as added lacks these two columns, which the rows below fill in.
  for (const column of ['status', 'updated_at']) {
    app.db.execute(`ALTER TABLE fnb_orders ADD COLUMN ${column}`)
  }
  add('main', 1)
  add('twin', 2)
  const row = { customer_id: 'twin', updated_at: '2026' }
  addRow(app.db, 'fnb_orders', { ...row, id: 'open', status: 'OPEN' } as never)
  addRow(app.db, 'fnb_orders', { ...row, id: 'paid', status: 'PAID' } as never)
  const grant = { ...row, kind: 'GRANT', qty_milli: 1000, expires_at: '9999' }
  addRow(app.db, 'laundry_quota_txns', { ...grant, id: 'full' })
  addRow(app.db, 'laundry_quota_txns', { ...grant, id: 'used up' })
  // Uses up its grant completely: 1000 - 1000 leaves 0. So only `full` moves, and the count of
  // grants is 1 and not 2.
  addRow(app.db, 'laundry_quota_txns', {
    ...row,
    kind: 'USE',
    qty_milli: -1000,
    grant_id: 'used up',
    id: 'use',
  })
  mergeAll()
  expect(mergesLogged()).toMatchObject([{ after: { moved: { fnbOrders: 1, quotaGrants: 1 } } }])
})

test('whoever was merged before follows, and long chains get short', () => {
  add('main', 1)
  add('middle', 2)
  // Has no phone, so it can reach `main` only through its link to `middle`. After the pass it
  // points straight at `main`.
  add('last', 3, { merged_into: 'middle', phone: null })
  mergeAll()
  expect(heads('main', 'middle', 'last')).toEqual([null, 'main', 'main'])
  expect(mergesLogged()).toMatchObject([{ after: { moved: { mergedBefore: 1 } } }])

  // As after two phones merged on their own.
  updateRow(app.db, 'customers', { merged_into: 'middle' }, "id = 'last'", [])
  expect(mergeAll()).toEqual({ merged: 0, repaired: 1 })
  // Begins with the main record, followed by those that point straight at it. A record still
  // linked to `middle` would be left out, and its credit and points with it.
  expect(mergedCustomerIds(app.db, 'last')).toEqual(['main', 'middle', 'last'])
  const fixes = app.db.select(
    'SELECT reason, old_merged_into, new_merged_into FROM customer_chain_fixes',
  )
  expect(fixes).toEqual([
    { reason: 'MERGE_REPOINT', old_merged_into: 'middle', new_merged_into: 'main' },
  ])
})

test('two who were merged into each other are one person again', () => {
  // Each points at the other, so neither is a main record. The pass has to break the circle, and
  // the older one becomes the main record.
  add('older', 1, { merged_into: 'younger' })
  add('younger', 2, { merged_into: 'older' })
  mergeAll()
  expect(heads('older', 'younger')).toEqual([null, 'older'])
})

test('repairs are forgotten after 90 days, on this phone only', () => {
  const fix = { customer_id: 'x', new_merged_into: 'y', reason: 'CHAIN_FIX' }
  insertRow(app.db, 'customer_chain_fixes', { ...fix, id: 'old', at: '2020-01-01T00:00:00.000Z' })
  insertRow(app.db, 'customer_chain_fixes', { ...fix, id: 'new', at: newRow().created_at })
  // Empties the outbox after the inserts, so whatever is in it at the end could only come from the
  // pass. Forgetting old repairs must not be sent to other devices.
  app.db.execute('DELETE FROM sync_outbox')
  mergeAll()
  expect(app.db.select('SELECT id FROM customer_chain_fixes')).toEqual([{ id: 'new' }])
  expect(app.db.select('SELECT row_id FROM sync_outbox')).toEqual([])
})

test('between full passes only who was changed or named is looked at; a failure holds up nothing', () => {
  mergeAll()
  add('main', 2)
  add('twin', 3)
  expect(autoMergeCustomersByPhone(app.db)).toEqual({ merged: 1, repaired: 0 })
  // As from a phone that was away for long.
  updateRow(app.db, 'customers', { merged_into: null }, "id = 'twin'", [])
  expect(autoMergeCustomersByPhone(app.db)).toEqual({ merged: 0, repaired: 0 })
  // The ordinary pass just missed `twin`; naming the id makes sure that it is looked at.
  mergeCustomersQuietly(app.db, ['twin'])
  expect(heads('twin')).toEqual(['main'])

  // Makes each update of a customer fail, while inserts still work: `third` can be added, but not
  // linked to `main`. The transaction around the quiet merge must still go through, with `third`
  // left unmerged.
  app.db.execute(
    "CREATE TRIGGER broken BEFORE UPDATE ON customers BEGIN SELECT raise(ABORT, 'x'); END",
  )
  add('third', 4)
  app.db.transaction(() => mergeCustomersQuietly(app.db, ['third']))
  expect(heads('third')).toEqual([null])
})
