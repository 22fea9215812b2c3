/*
 * Feeds pulled changes to applyChanges and retryUnapplied and checks what is left in the tables,
 * the outbox, the rows kept aside and the settings. A typical test writes the version of this
 * phone, empties the outbox as if all had been sent, and pulls another version whose minute
 * decides which is later. What the outbox holds afterwards tells whether the result goes back to
 * the cloud: nothing where one version stands as it came, one row where the result had to be dated
 * anew. Each test starts on a store of its own, so none depends on the order they run in.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { type TestApp, testStore } from '../../test/store'
import { newRow } from '../db/ids'
import { deleteByIds, insertRow, updateRow } from '../db/rows'
import type { NewRow } from '../db/schema/tables'
import { readSettingObject, writeSetting } from '../store/settings'
import { setSyncFlag, syncFlag } from '../store/sync-flag'
import { applyChanges, retryUnapplied } from './apply-changes'
import { pendingRowCount } from './outbox'
import { readNews } from './pulled-news'
import { syncStatus } from './sync-status'

let db: TestApp['db']

beforeEach(async () => {
  db = (await testStore()).db
  // The test on tables that are not shared needs this to be on: it checks that a pulled sync_flags
  // row cannot switch it off.
  setSyncFlag(db, 'enabled', true)
})

/**
 * Sorts between 'dev-1' and 'dev-9', so that a tie in time can be tried both ways.
 */
const OWN = 'dev-5'
/**
 * Minutes after 08:00 UTC on 1 January 2026. Date.UTC carries any surplus over, so at(9_999_999)
 * falls in January 2045. The texts have one fixed width and sort as the times do.
 */
const at = (minute: number) => new Date(Date.UTC(2026, 0, 1, 8, minute)).toISOString()

interface Sent {
  table?: string
  from?: string
  op?: string
  id?: string
}

const change = (
  row: object,
  { table = 'kos_units', from = 'dev-9', op = 'UPSERT', id }: Sent = {},
) => {
  // The time of the change is copied from its row, so the two agree. A row of settings has a key
  // but no id, and its change then goes without one.
  const { updated_at, ...rest } = row as { id?: string; updated_at?: string }
  // Without data a change counts as a deletion, so any op but UPSERT drops the row.
  const data = op === 'UPSERT' ? row : null
  return { table, id: id ?? rest.id, op, updatedAt: updated_at, deviceId: from, data }
}
const pull = (row: object, sent?: Sent) => applyChanges(db, [change(row, sent)], OWN)

const room = (minute: number, values: Partial<NewRow<'kos_units'>> = {}) => ({
  id: 'u1',
  location_id: 'l1',
  created_at: at(0),
  updated_at: at(minute),
  code: 'A1',
  ...values,
})
const roomHere = (id = 'u1') => db.selectOne('SELECT * FROM kos_units WHERE id = ?', [id])
/**
 * Stands for an upload that succeeded. After it, pendingRowCount counts only what the pull itself
 * puts in the queue.
 */
const sentAll = () => db.execute('DELETE FROM sync_outbox')

describe('of two versions of a row', () => {
  // The numbers are minutes for at(). The device matters only where they are equal: 'dev-9' beats
  // 'dev-5', 'dev-1' loses to it. A change with the own device id goes by its time like the
  // others, which is how a restored backup gets back what it lacks.
  test.each([
    ['the later one', { here: 1, sent: 2, from: 'dev-1' }, true],
    ['the later one, when it is here', { here: 2, sent: 1, from: 'dev-9' }, false],
    ['at the same time that of the greater device', { here: 1, sent: 1, from: 'dev-9' }, true],
    [
      'at the same time that of the greater device, here',
      { here: 1, sent: 1, from: 'dev-1' },
      false,
    ],
    ['one that is dated years ahead', { here: 1, sent: 9_999_999, from: 'dev-1' }, true],
    ['an own one that a restored backup lacks', { here: 1, sent: 2, from: OWN }, true],
    ['what was changed here since', { here: 2, sent: 1, from: OWN }, false],
  ])('stands %s', (_name, { here, sent, from }, isTaken) => {
    insertRow(db, 'kos_units', room(here, { code: 'di sini' }))
    sentAll()
    pull(room(sent, { code: 'dari sana' }), { from })
    expect(roomHere()?.code).toBe(isTaken ? 'dari sana' : 'di sini')
    // One of the two versions stands unaltered, so there is nothing the cloud would have to learn.
    expect(pendingRowCount(db)).toBe(0)
  })

  // Minute 4 against 5 is refused, minute 6 removes the row, even though the row was never sent.
  test('a deletion counts like any change', () => {
    insertRow(db, 'kos_units', room(5))
    pull(room(4), { op: 'DELETE' })
    expect(roomHere()).toBeDefined()
    pull(room(6), { op: 'DELETE' })
    expect(roomHere()).toBeUndefined()
  })

  // Built by hand, since change() cannot make these. Each is dated minute 9, later than the row,
  // so its time alone would not keep it from removing the row.
  test.each([
    ['without its data', { op: 'UPSERT', data: null }],
    ['of an unknown kind', { op: 'MERGE', data: room(9) }],
    ['without a kind', { data: room(9) }],
  ])('a change %s deletes nothing', (_name, damaged) => {
    insertRow(db, 'kos_units', room(1))
    const sent = { table: 'kos_units', id: 'u1', updatedAt: at(9), deviceId: 'dev-9', ...damaged }
    applyChanges(db, [sent], OWN)
    expect(roomHere()).toMatchObject(room(1))
  })

  test('a change without a readable time replaces nothing that waits to be sent', () => {
    insertRow(db, 'kos_units', room(1, { code: 'di sini' }))
    // Date.parse gives NaN for this time. While the row waits in the outbox, meet() turns such a
    // change down; once the outbox is empty that check no longer applies and the same change is
    // taken.
    const undated = () => pull({ ...room(0, { code: 'dari sana' }), updated_at: 'kemarin' })
    undated()
    expect(roomHere()?.code).toBe('di sini')
    sentAll()
    undated()
    expect(roomHere()?.code).toBe('dari sana')
  })

  test('damaged values hold up nothing that comes with them', () => {
    // The last moment a Date can hold. The row 'gone' has a deletion waiting that may have to be
    // dated after it, and one millisecond more would be an invalid date.
    const end = '+275760-09-13T00:00:00.000Z'
    insertRow(db, 'kos_units', room(1, { id: 'gone' }))
    deleteByIds(db, 'kos_units', ['gone'])
    // String() of this throws a TypeError: its toString is no function, and the inherited valueOf
    // returns the object itself.
    const object = { toString: 1 }
    const damaged = [
      change({ ...room(2), id: 'gone', updated_at: end }),
      change({ ...room(2), id: object }),
      change({ id: 'p1', invoice_id: object, updated_at: at(1) }, { table: 'bill_invoice_lines' }),
      change(room(2), { table: object as never }),
    ]
    // The sound change comes last, so it arrives only if none of the damaged ones ended the loop.
    applyChanges(db, [...damaged, change(room(2))], OWN)
    expect(db.select('SELECT id FROM kos_units')).toEqual([{ id: 'u1' }])
  })

  test('what was deleted here and not sent yet stays deleted, for the cloud, too', () => {
    insertRow(db, 'kos_units', room(1))
    deleteByIds(db, 'kos_units', ['u1'])
    const later = room(9_999_999)
    pull(later)
    expect(roomHere()).toBeUndefined()
    // The deletion was queued with the present time, but the cloud takes only what is later than
    // its row. So arrive() moves the entry to after 2045 besides refusing the row.
    const { op, at: queuedAt } = db.selectOne('SELECT op, at FROM sync_outbox ORDER BY id DESC')!
    expect(op).toBe('DELETE')
    expect(String(queuedAt) > later.updated_at).toBe(true)
  })
})

describe('names from outside', () => {
  test('columns that this version lacks are kept aside and never reach SQL', () => {
    const odd = '"; DROP TABLE kos_units; --'
    pull({ ...room(1), [odd]: 'x', facade: { colour: 'blue' } })
    expect(roomHere()).toMatchObject({ code: 'A1' })
    expect(db.selectOne('SELECT row_id, data_json FROM sync_row_extras')).toEqual({
      row_id: 'u1',
      data_json: JSON.stringify({ [odd]: 'x', facade: { colour: 'blue' } }),
    })
    // A version without unknown columns also clears those kept from the one before; otherwise they
    // would outlive the row they came with.
    pull(room(2))
    expect(db.selectOne('SELECT * FROM sync_row_extras')).toBeUndefined()
  })

  test('what only a newer version knows stands as it changed it, beside what was changed here', () => {
    pull({ ...room(1), facade: 'blue' })
    updateRow(db, 'kos_units', { code: 'A2', updated_at: at(9), version: 2 }, 'id = ?', ['u1'])
    // Dated 5 against 9 here, but both versions started from minute 1. So floor comes from there
    // and code from here. The facade turns red although its version is the earlier one, because a
    // column unknown here cannot have been changed here.
    pull({ ...room(5, { floor: 3, version: 2 }), facade: 'red' })
    expect(roomHere()).toMatchObject({ code: 'A2', floor: 3 })
    expect(db.select('SELECT data_json FROM sync_row_extras')).toEqual([
      { data_json: '{"facade":"red"}' },
    ])
  })

  test('tables and settings that are not shared are left alone', () => {
    const before = db.select('SELECT * FROM settings')
    const setting = (key: string) => ({ key, value_json: '{"enabled":false}', updated_at: at(0) })
    pull(setting('sync'), { table: 'settings' })
    pull({ key: 'enabled', value: '0' }, { table: 'sync_flags' })
    pull({ id: 'x' }, { table: 'kos_units" --' })
    // readChange is called outside the try of applyOrKeep, so if it threw on one of these, the
    // whole page would fail.
    applyChanges(db, [null, 3, {}, { table: 'kos_units', op: 'UPSERT', data: {} }], OWN)
    expect(db.select('SELECT * FROM settings')).toEqual(before)
    expect(syncFlag(db, 'enabled')).toBe(true)
  })
})

test('a row that breaks a rule waits until it can be taken over, and holds up no other', () => {
  const user = (id: string, username: string) => ({
    ...newRow(),
    id,
    name: username,
    username,
    pin_hash: '-',
    role_id: 'r1',
    updated_at: at(1),
  })
  insertRow(db, 'users', user('budi-1', 'budi'))
  sentAll()
  applyChanges(db, [change(user('budi-2', 'budi'), { table: 'users' }), change(room(1))], OWN)
  expect(roomHere()).toBeDefined()
  // The name is still taken, so the change is kept aside again, under the same table and id.
  retryUnapplied(db, OWN)
  expect(syncStatus(db).unapplied).toMatchObject([{ table: 'users', rowId: 'budi-2' }])
  // Frees the name and counts as a write. Without one since the last try, retryUnapplied would
  // return at once.
  updateRow(db, 'users', { username: 'budi.s' }, 'id = ?', ['budi-1'])
  retryUnapplied(db, OWN)
  expect(syncStatus(db).unapplied).toEqual([])
  expect(db.selectOne('SELECT username FROM users WHERE id = ?', ['budi-2'])).toBeDefined()
})

describe('a value that no screen could reckon with', () => {
  const bill = (minute: number, values: object) => ({
    id: 'i1',
    schedule_id: 's1',
    customer_id: 'c1',
    app: 'KOS',
    number: 'A1-2601',
    period: '2026-01',
    period_from: '2026-01-05',
    period_to: '2026-02-04',
    due_on: '2026-01-05',
    created_at: at(0),
    updated_at: at(minute),
    ...values,
  })
  const billHere = () => db.selectOne('SELECT due_on, subtotal_idr FROM bill_invoices')

  // One bad column is enough to hold back the whole row. 2 ** 60 is a whole number, but above 2 **
  // 53 - 1 JavaScript no longer counts exactly.
  test.each<[string, object]>([
    ['a day that is none', { due_on: '2026-02-30' }],
    ['a day with its time', { due_on: '2026-01-05T00:00:00.000Z' }],
    ['a time that is none', { issued_at: 'kemarin' }],
    ['a number beyond counting', { subtotal_idr: 2 ** 60 }],
    ['a text for a number', { subtotal_idr: 'sejuta' }],
    ['an object for a number', { subtotal_idr: {} }],
  ])('keeps its row aside until that is mended: %s', (_name, damage) => {
    const table = 'bill_invoices'
    // Tried first as a new row and at minute 3 as an update, since writeRow checks the values
    // before either statement. The refused update leaves the row of minute 2 whole, with its 5.
    pull(bill(1, damage), { table })
    expect(billHere()).toBeUndefined()
    pull(bill(2, { subtotal_idr: 5 }), { table })
    pull(bill(3, damage), { table })
    expect(billHere()).toEqual({ due_on: '2026-01-05', subtotal_idr: 5 })
    retryUnapplied(db, OWN)
    expect(syncStatus(db).unapplied).toMatchObject([{ table, rowId: 'i1' }])
    // A later version that can be written also removes the one that waited, so a retry cannot
    // bring the damage back.
    pull(bill(4, { subtotal_idr: 6 }), { table })
    expect(billHere()).toEqual({ due_on: '2026-01-05', subtotal_idr: 6 })
    expect(syncStatus(db).unapplied).toEqual([])
  })

  // Values that look odd but must pass, or rows would wait for nothing. An unreadable text is
  // refused in issued_at above, yet accepted here in updated_at.
  test.each<[string, string, object]>([
    ['a number as text', 'bill_invoices', bill(1, { subtotal_idr: '5000' })],
    ['half a rupiah', 'bill_invoices', bill(1, { subtotal_idr: 2.5 })],
    ['a truth value', 'kos_units', room(1, { sort: true })],
    ['a day for a time', 'bill_invoices', bill(1, { issued_at: '2026-01-05' })],
    ['an empty text for no time', 'bill_invoices', bill(1, { issued_at: '' })],
    ['a change nobody can date', 'bill_invoices', { ...bill(1, {}), updated_at: 'kemarin' }],
    [
      'the version of a contract',
      'kos_leases',
      { ...room(1), number: 'K-1', unit_id: 'u1', customer_id: 'c1', terms_version: 'k1' },
    ],
  ])('is none of what others rightly write: %s', (_name, table, row) => {
    pull(row, { table })
    expect(syncStatus(db).unapplied).toEqual([])
    // Shows that the row was really written and not just dropped without a trace.
    expect(db.select(`SELECT id FROM ${table}`)).toHaveLength(1)
  })

  test('leaves the row that came with it before as it is', () => {
    // writeRow doesn't check a value that equals the one here. Otherwise this due_on would block
    // every later change of the row, such as the new subtotal.
    insertRow(db, 'bill_invoices', bill(1, { due_on: 'besok' }))
    sentAll()
    pull(bill(2, { due_on: 'besok', subtotal_idr: 7 }), { table: 'bill_invoices' })
    expect(billHere()).toEqual({ due_on: 'besok', subtotal_idr: 7 })
  })
})

test('a page that fails changes nothing', () => {
  const broken = change(room(2, { id: 'u2' }))
  // Enumerable, so that whoever goes through the columns of the row reads it and meets the error.
  // That is neither an UnreadableRow nor a broken constraint, so it is not kept aside but ends the
  // page.
  Object.defineProperty(broken.data, 'code', {
    enumerable: true,
    get() {
      throw new Error('unreadable')
    },
  })
  // The sound change comes first, so its absence afterwards shows that what was already written is
  // undone.
  expect(() => applyChanges(db, [change(room(1)), broken], OWN)).toThrow('unreadable')
  expect(roomHere()).toBeUndefined()
  expect(syncFlag(db, 'applying')).toBe(false)
  expect(readNews(db)).toBeUndefined()
})

describe('what a phone that has not heard of it cannot undo', () => {
  const invoice = (minute: number, status: string): NewRow<'bill_invoices'> => ({
    id: 'i1',
    schedule_id: 's1',
    app: 'KOS',
    customer_id: 'c1',
    location_id: 'l1',
    period: '2026-01',
    period_from: '2026-01-01',
    period_to: '2026-01-31',
    number: 'T-1',
    due_on: '2026-01-01',
    status,
    issued_at: status === 'DRAFT' ? null : at(minute),
    created_at: at(0),
    updated_at: at(minute),
  })
  const line = (minute: number, version: number, amount_idr: number, id = 'l1') => ({
    id,
    invoice_id: 'i1',
    kind: 'RENT',
    code: 'RENT',
    label: 'Sewa',
    source: 'AUTO',
    amount_idr,
    version,
    created_at: at(0),
    updated_at: at(minute),
  })
  const invoiceHere = () => db.selectOne('SELECT status, updated_at FROM bill_invoices')
  const lines = () =>
    db.select('SELECT id, amount_idr, deleted_at FROM bill_invoice_lines ORDER BY id')

  test('a bill that was issued is no draft again, and goes back to the cloud', () => {
    insertRow(db, 'bill_invoices', invoice(1, 'ISSUED'))
    sentAll()
    pull(invoice(5, 'DRAFT'), { table: 'bill_invoices' })
    // One millisecond after the later of the two versions, 08:05:00.001, so that the issued bill
    // also beats the draft in the cloud.
    const after5 = new Date(Date.parse(at(5)) + 1).toISOString()
    expect(invoiceHere()).toEqual({ status: 'ISSUED', updated_at: after5 })
    expect(pendingRowCount(db)).toBe(1)
  })

  test('a draft that is later here gives way to the bill that another phone issued', () => {
    insertRow(db, 'bill_invoices', invoice(5, 'DRAFT'))
    sentAll()
    // The status outweighs the time, 1 against 5. The bill is dated anew and queued, or the later
    // draft would stand elsewhere.
    pull(invoice(1, 'ISSUED'), { table: 'bill_invoices' })
    expect(invoiceHere()).toMatchObject({ status: 'ISSUED' })
    expect(pendingRowCount(db)).toBe(1)
  })

  test('its lines stay those that were issued', () => {
    insertRow(db, 'bill_invoices', invoice(1, 'ISSUED'))
    insertRow(db, 'bill_invoice_lines', line(1, 2, 900_000))
    // Later by its time, but version 1 against the 2 here, so the 900_000 stay.
    pull(line(5, 1, 700_000), { table: 'bill_invoice_lines' })
    // A new AUTO line of version 1, while the issued bill already has a line above version 1:
    // isPlannedTooLate holds, and the line is stored as deleted and queued. The MANUAL line after
    // it is exempt and stays.
    pull(line(5, 1, 50_000, 'l2'), { table: 'bill_invoice_lines' })
    pull({ ...line(5, 1, 20_000, 'l3'), source: 'MANUAL' }, { table: 'bill_invoice_lines' })
    expect(lines()).toEqual([
      { id: 'l1', amount_idr: 900_000, deleted_at: null },
      { id: 'l2', amount_idr: 50_000, deleted_at: expect.any(String) },
      { id: 'l3', amount_idr: 20_000, deleted_at: null },
    ])
  })

  test('a sale that was cancelled stays so', () => {
    const sale = (minute: number, status: string) => ({
      id: 's1',
      number: 'S-1',
      idempotency_key: 's1',
      at: at(0),
      status,
      created_at: at(0),
      updated_at: at(minute),
    })
    insertRow(db, 'sales', sale(1, 'VOIDED'))
    sentAll()
    pull(sale(5, 'COMPLETED'), { table: 'sales' })
    expect(db.selectOne('SELECT status FROM sales')).toEqual({ status: 'VOIDED' })
    expect(pendingRowCount(db)).toBe(1)
  })

  test.each([
    ['kos_guard_tasks', 'SELESAI', 'TIDAK_TERJAWAB'],
    ['kos_guard_tasks', 'DIKERJAKAN', 'BARU'],
    ['kos_guest_stays', 'BATAL', 'MENGINAP'],
  ])('in %s what is %s is not %s again', (table, further, other) => {
    const row = (minute: number, status: string) => ({
      id: 'x1',
      status,
      created_at: at(0),
      updated_at: at(minute),
      ...(table === 'kos_guard_tasks'
        ? { request_id: 'r1', kind: 'BANGUNKAN' }
        : {
            unit_id: 'u1',
            number: 'T-1',
            guest_name: 'Budi',
            from_on: '2026-03-05',
            to_on: '2026-03-06',
          }),
    })
    pull(row(1, further), { table })
    pull(row(5, other), { table })
    expect(db.select(`SELECT status FROM ${table}`)).toEqual([{ status: further }])
    expect(pendingRowCount(db)).toBe(1)
    // Sets only the status back. Since the last pull the row is dated just after minute 5, so the
    // next one, of minute 3, is earlier and must win by its status alone.
    db.execute(`UPDATE ${table} SET status = ?`, [other])
    pull(row(3, further), { table })
    expect(db.select(`SELECT status FROM ${table}`)).toEqual([{ status: further }])
  })

  test('of several profiles of the business the oldest stands', () => {
    const profile = (id: string, created_at: string) => ({
      id,
      name: id,
      created_at,
      updated_at: at(1),
    })
    const names = () => db.select('SELECT name FROM business_profile')
    pull(profile('newer', '2099-01-01T00:00:00.000Z'), { table: 'business_profile' })
    expect(names()).toEqual([{ name: 'Kos Melati' }])
    // Old enough to replace the profile here, but it cannot be written without a name. arrive()
    // deletes the others only after writing, so the phone keeps the profile it has.
    const nameless = { ...profile('damaged', '2001-01-01T00:00:00.000Z'), name: null }
    pull(nameless, { table: 'business_profile' })
    expect(names()).toEqual([{ name: 'Kos Melati' }])
    pull(profile('older', '2001-01-01T00:00:00.000Z'), { table: 'business_profile' })
    expect(names()).toEqual([{ name: 'older' }])
  })
})

describe('the settings of the kos', () => {
  const setting = (minute: number, value: object) => ({
    key: 'kos',
    value_json: JSON.stringify(value),
    updated_at: at(minute),
  })
  const pullSetting = (minute: number, value: object) =>
    pull(setting(minute, value), { table: 'settings' })

  beforeEach(() => {
    db.execute("DELETE FROM settings WHERE key = 'kos'")
    // A deletion still waiting in the outbox would make arrive() refuse the setting pulled next.
    sentAll()
    // The version both phones start from. What differs from it on one side counts as changed
    // there.
    pullSetting(9_000_000, { rules: 'lama', lateFee: 1, wifi: 'a' })
    sentAll()
  })

  // One minute before and one after the local change at 9_000_003. rules changed only here and
  // lateFee only there, so both changes stay either way. wifi changed on both sides, and the later
  // one wins: 'b' against minute 2, 'c' against minute 4.
  test.each([9_000_002, 9_000_004])('keep what both phones changed (%i)', (minute) => {
    writeSetting(db, 'kos', { rules: 'baru', lateFee: 1, wifi: 'b' }, at(9_000_003))
    pullSetting(minute, { lateFee: 2, wifi: 'c', rules: 'lama' })
    const wifi = minute > 9_000_003 ? 'c' : 'b'
    expect(readSettingObject(db, 'kos')).toEqual({ rules: 'baru', lateFee: 2, wifi })
    expect(pendingRowCount(db)).toBe(1)
  })

  test('are kept for each building, and a bank with its account', () => {
    const kos = (rules: string, guest: number, bank: string, account: string) => ({
      buildings: { l1: { rules }, l2: { guest } },
      payInfo: { bank, account },
    })
    pullSetting(9_000_001, kos('lama', 1, 'BCA', '1'))
    writeSetting(db, 'kos', kos('baru', 1, 'BCA', '2'), at(9_000_002))
    pullSetting(9_000_003, kos('lama', 2, 'BRI', '1'))
    // Each building is merged by itself: 'baru' from here, guest 2 from there. The bank and its
    // account go together, so the later BRI brings its account '1'; joining it with the '2' from
    // here would name an account nobody entered.
    expect(readSettingObject(db, 'kos')).toEqual(kos('baru', 2, 'BRI', '1'))
  })

  test('outlive a damaged version, for the other phones, too', () => {
    // JSON that breaks off, dated later than what is here. The settings here stand and are queued,
    // so that the damaged version doesn't stay in the cloud.
    const damaged = { ...setting(9_000_005, {}), value_json: '{"rules":' }
    pull(damaged, { table: 'settings' })
    expect(readSettingObject(db, 'kos')).toMatchObject({ rules: 'lama', wifi: 'a' })
    expect(pendingRowCount(db)).toBe(1)
  })

  test('follow another phone where nothing was changed here, and send nothing back', () => {
    // rules and wifi are missing from this version and were not changed here, so they go. The
    // result is exactly what was sent, and nothing is queued.
    pullSetting(9_000_002, { lateFee: 2 })
    expect(readSettingObject(db, 'kos')).toEqual({ lateFee: 2 })
    expect(pendingRowCount(db)).toBe(0)
  })
})
