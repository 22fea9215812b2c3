/*
 * Checks when a phone may start sharing its store, and what switching sync on and off does to its
 * settings, numbers and queue of rows to send. The main question is whether data already in the
 * cloud is the phone's own or another store's, because only a mix of two needs a yes and changes
 * document numbers. Each test starts with a phone that has a store and is connected to an owner
 * but doesn't sync yet. The outbox and the activity log serve as evidence of what was done.
 */
import { beforeEach, expect, test } from 'vitest'
import { cloudOfOwner } from '../../../test/cloud/owner'
import { addRoom } from '../../../test/rooms'
import { sell } from '../../../test/sales'
import { activityLog, restart, type TestApp, testStore } from '../../../test/store'
import { recordExpense } from '../../backoffice/accounts/expenses'
import { newRow } from '../../db/ids'
import { deleteByIds, insertRow } from '../../db/rows'
import { setSyncFlag, syncFlag } from '../../store/sync-flag'
import { loadSyncSettings, updateSyncSettings } from '../../store/sync-settings'
import { withDeviceCode } from '../document-codes'
import { pendingRowCount } from '../outbox'
import { runSync } from '../sync-run'
import { COPIED_AT, switchSyncOff, switchSyncOn } from './switch-sync'

let cloud: Awaited<ReturnType<typeof cloudOfOwner>>['cloud']
let phone: TestApp
/**
 * Without mayMerge the default of switchSyncOn holds, which is no. A test that calls this with a
 * code alone therefore also proves that nothing had to be agreed to.
 */
const switchOn = (code = 'H1', mayMerge?: boolean) =>
  switchSyncOn(phone.app.store(), code, mayMerge)
const switchOff = () => switchSyncOff(phone.app.store())

const REGISTER = 'POST /api/v1/sync/register'

beforeEach(async () => {
  const owner = await cloudOfOwner()
  cloud = owner.cloud
  phone = await testStore({ network: cloud.network })
  await owner.connect(phone)
})

/** Another phone of the owner was here before. */
const fillCloud = () => {
  // Written straight into the cloud, so the phone has neither sent nor read this row and it counts
  // as another store's.
  const at = '2026-01-01T00:00:00.000Z'
  cloud.sync.write('business_profile', {
    id: 'b1',
    name: 'Kos Lain',
    created_at: at,
    updated_at: at,
  })
}

test('switched on with a code, the phone has all its rows to send', async () => {
  await switchOn(' h2 ')
  expect(loadSyncSettings(phone.db)).toMatchObject({
    enabled: true,
    deviceId: 'dev-1',
    deviceCode: 'H2',
    deviceName: 'SM-A155F',
    cursor: 0,
  })
  // The phone hasn't synced before, yet its existing rows are queued, not just those that change
  // from now on.
  expect(pendingRowCount(phone.db)).toBeGreaterThan(20)
  const [entry] = activityLog(phone, { action: 'ENABLE' })
  expect(entry).toMatchObject({
    entity_id: 'dev-1',
    device_code: 'H2',
    note: null,
    before: { enabled: false },
    after: { enabled: true, deviceCode: 'H2', role: 'POS' },
  })
})

test('a code that cannot be one asks nobody, and one that is taken leaves sync off', async () => {
  // Too short, a character that isn't allowed, five characters where four are the limit, and
  // empty. The code is read before the device is registered, so the cloud gets no request.
  for (const code of ['H', 'H-1', 'HP001', '']) {
    await expect(switchOn(code)).rejects.toMatchObject({ code: 'VALIDATION' })
  }
  expect(cloud.receivedBy(REGISTER)).toEqual([])
  cloud.fail(REGISTER, { answer: { status: 409, json: { code: 'DEVICE_CODE_TAKEN' } } })
  await expect(switchOn()).rejects.toMatchObject({ code: 'DEVICE_CODE_TAKEN' })
  cloud.fail(REGISTER, { breaks: 'before' })
  // Nothing will be sent by itself before it is on.
  await expect(switchOn()).rejects.toThrow('Cek internet HP ini, lalu coba lagi.')
  cloud.fail(REGISTER, { answer: { text: '<html>' } })
  await expect(switchOn()).rejects.toMatchObject({ code: 'SYNC_ANSWER' })
  // Registration comes before the transaction that writes the settings, so none of these failures
  // leaves a trace in settings or queue.
  expect([loadSyncSettings(phone.db).enabled, pendingRowCount(phone.db)]).toEqual([false, 0])
})

test('two stores are mixed only after a yes, and then no number stands twice', async () => {
  fillCloud()
  // Sold before the phone has a code, so the number has none in it. Another store could have given
  // the same one.
  const sale = sell(phone)
  const expense = recordExpense(phone.app.store(), { amount: 5000, category: 'Air' })
  // The note quotes the number of the sale, to show that texts which mention a number change along
  // with it.
  insertRow(phone.db, 'reward_redemptions', {
    ...newRow(),
    number: 'RDM-20260315-0001',
    note: sale.number,
    at: '',
    points: 10,
    customer_id: 'c1',
    reward_id: 'r1',
    reward_name: 'Kopi',
    type: 'ITEM',
  })
  await expect(switchOn('H3')).rejects.toMatchObject({ code: 'TENANT_HAS_DATA' })
  // The refusal is thrown inside the transaction and before the numbers are touched, so the phone
  // is left as it was.
  expect([loadSyncSettings(phone.db).enabled, pendingRowCount(phone.db)]).toEqual([false, 0])

  // After the yes the code goes in behind the prefix: INV- becomes INV-H3-, and the rest of the
  // number stays.
  await switchOn('H3', true)
  const numberOf = (table: string, id: string) =>
    phone.db.selectOne<{ number: string }>(`SELECT number FROM ${table} WHERE id = ?`, [id])?.number
  expect(numberOf('sales', sale.saleId)).toBe(sale.number.replace('INV-', 'INV-H3-'))
  expect(phone.db.select('SELECT number, note FROM reward_redemptions')).toEqual([
    { number: 'RDM-H3-20260315-0001', note: numberOf('sales', sale.saleId) },
  ])
  const expenseNumber = expense.number.replace('EXP-', 'EXP-H3-')
  expect(numberOf('expenses', expense.id)).toBe(expenseNumber)
  // The cash movement carries the expense's number in its reason, which has to go on matching the
  // expense.
  expect(phone.db.select('SELECT reason FROM cash_movements')).toEqual([
    { reason: `${expenseNumber} · Air` },
  ])
  const [entry] = activityLog(phone, { action: 'ENABLE' })
  expect(entry?.note).toMatch('digabung')
})

test('whose first sending was cut off has its own data in the cloud, and is asked nothing', async () => {
  const sale = sell(phone)
  await switchOn()
  // Cut often enough that the whole run fails. The phone then can't rely on its own cursor to know
  // the store in the cloud and has to recognise its rows there.
  const mend = cloud.fail('POST /api/v1/sync/push', { breaks: 'after' }, { times: 99 })
  await runSync(phone.app)
  switchOff()
  mend()
  // The new code shows that recognition doesn't depend on the old one. The sale keeps its number
  // without H5, because the numbers of one's own store stay as they are.
  await switchOn('H5')
  await runSync(phone.app)
  expect(cloud.sync.log().rows('sales')).toMatchObject([{ number: sale.number }])
  expect(activityLog(phone, { action: 'ENABLE' })).toMatchObject([{ note: null }, { note: null }])

  // A copy may have gone on counting beside the phone that it was made on.
  switchOff()
  // Cursor 0 takes away the proof that the phone has read this store. The note about a copy then
  // outweighs finding its own rows in the cloud, so a yes is needed after all.
  updateSyncSettings(phone.db, { cursor: 0 })
  phone.db.writeMeta(COPIED_AT, '2026-01-01T00:00:00.000Z')
  await expect(switchOn()).rejects.toMatchObject({ code: 'TENANT_HAS_DATA' })
})

// The code goes between prefix and digits, also in the middle of a sentence, and KS0012 gains the
// dashes it lacked. Numbers that already hold a code stay unchanged, so codes don't pile up when
// the function runs again.
test.each([
  ['INV-20260315-0001', 'INV-H2-20260315-0001'],
  ['Void JKT-20260315-0001 (CASH)', 'Void JKT-H2-20260315-0001 (CASH)'],
  ['KS0012', 'KS-H2-0012'],
  ['G-0001', 'G-H2-0001'],
  ['INV-H1-20260315-0001', 'INV-H1-20260315-0001'], // from a phone that had a code
  ['KS-H1-0012, P-H1-0001', 'KS-H1-0012, P-H1-0001'],
  ['G-7KQ2', 'G-7KQ2'], // from the tenants' link
])('%s becomes %s', (text, changed) => expect(withDeviceCode(text, 'H2')).toBe(changed))

test('what was deleted for good before or while sync was off goes out when it is on again', async () => {
  const gone = [newRow(), newRow()] as const
  for (const row of gone) {
    insertRow(phone.db, 'kos_guard_tasks', { ...row, kind: 'BANGUNKAN', request_id: row.id })
  }
  await switchOn()
  // One row is deleted while sync is on and the other after it was switched off, as both deletions
  // have to reach the cloud.
  deleteByIds(phone.db, 'kos_guard_tasks', [gone[0].id])
  const roomId = addRoom(phone)
  switchOff()
  expect(activityLog(phone, { action: 'DISABLE' })).toHaveLength(1)
  // Switching off forgets the queued room but keeps the deletion. A living row can be queued again
  // from its table, whereas a deleted one has left nothing there to find.
  expect(pendingRowCount(phone.db)).toBe(1)
  deleteByIds(phone.db, 'kos_guard_tasks', [gone[1].id])

  fillCloud()
  // A cursor above 0 under the same device id marks the store as known, so the foreign profile in
  // the cloud raises no question.
  updateSyncSettings(phone.db, { cursor: 1 })
  // It read this store before, so there is nothing to ask.
  await switchOn()
  const queued = phone.db.select<{ row_id: string; op: string }>(
    'SELECT row_id, op FROM sync_outbox',
  )
  for (const { id } of gone) expect(queued).toContainEqual({ row_id: id, op: 'DELETE' })
  expect(queued).toContainEqual({ row_id: roomId, op: 'UPSERT' })
  // The same device id keeps its cursor. Under another id it would go back to 0.
  expect(loadSyncSettings(phone.db).cursor).toBe(1)
})

test('a phone that died while it took over rows queues its own again after the start', async () => {
  await switchOn()
  // The flag imitates an app that was killed while it applied rows. The code that set it can't
  // clear it any more, so the start has to.
  setSyncFlag(phone.db, 'applying', true)
  phone = await restart(phone)
  expect(syncFlag(phone.db, 'applying')).toBe(false)
})
