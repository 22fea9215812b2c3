import { expect, test } from 'vitest'
import { sell } from '../../test/sales'
import { sharedStore, sync } from '../../test/shared-store'
import { testStore } from '../../test/store'
import { updateSyncSettings } from '../store/sync-settings'
import { applyChanges } from './apply-changes'

test('after an old backup, a number that was given again goes back to its first sale', async () => {
  const phone = await testStore()
  const { db } = phone
  updateSyncSettings(db, { enabled: true, deviceCode: 'H1' })
  const [lost, later, next] = [sell(phone), sell(phone), sell(phone)].map(({ saleId }) =>
    db.selectOne<{ id: string; number: string }>('SELECT * FROM sales WHERE id = ?', [saleId]),
  ) as [{ id: string; number: string }, { id: string; number: string }, { number: string }]
  db.execute('DELETE FROM sales WHERE id = ?', [lost.id])
  db.execute('UPDATE sales SET number = ? WHERE id = ?', [lost.number, later.id])
  db.execute('DELETE FROM sync_outbox')
  const sent = { table: 'sales', id: lost.id, op: 'UPSERT', updatedAt: '2026-01-01T00:00:00.000Z' }
  applyChanges(db, [{ ...sent, deviceId: 'dev-2', data: lost }], 'dev-1')
  const numbers = db
    .select<{ number: string }>('SELECT number FROM sales ORDER BY number')
    .map(({ number }) => number)
  // The one in between is free now.
  expect(numbers).toEqual([lost.number, later.number, next.number])
  expect(db.selectOne('SELECT number FROM sales WHERE id = ?', [later.id])).toEqual({
    number: later.number,
  })
  expect(db.select('SELECT table_name, row_id FROM sync_outbox')).toEqual([
    { table_name: 'sales', row_id: later.id },
  ])
})

test('phones that sold while sync was switched off on both have all sales in the end', async () => {
  const { first, join } = await sharedStore()
  const second = await join()
  const phones = [first, second]
  for (const { core } of phones) core.sync.switchOff()
  const numbers = phones.map((phone) => sell(phone).number).sort()
  for (const [at, { core }] of phones.entries()) await core.sync.switchOn(`H${at + 1}`, false)
  await sync(first, second, first)
  for (const { db } of phones) {
    const sales = db.select<{ number: string }>('SELECT number FROM sales ORDER BY number')
    expect(sales.map(({ number }) => number)).toEqual(numbers)
  }
})
