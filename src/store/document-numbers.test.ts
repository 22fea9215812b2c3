/*
 * Takes numbers in sequence and checks both their text and their count, including after a rollback
 * and after the counters are lost.
 */
import { expect, test } from 'vitest'
import { testStore } from '../../test/store'
import { insertRow } from '../db/rows'
import { nextDocumentNumber } from './document-numbers'
import { updateSyncSettings } from './sync-settings'

test('document numbers carry location, phone and day, and count by kind', async () => {
  const store = await testStore()
  const { db } = store
  const at = new Date('2026-03-14T18:00:00Z') // the 15th on the phone
  const next = (prefix: string, scope?: string) =>
    nextDocumentNumber(db, prefix, 'expenses', { at, ...(scope && { scope }) })
  // Each prefix has its own count, so EXP starts at 0001 after two RFD numbers.
  expect([next('RFD'), next('RFD'), next('EXP')]).toEqual([
    'RFD-20260315-0001',
    'RFD-20260315-0002',
    'EXP-20260315-0001',
  ])
  updateSyncSettings(db, { enabled: true, deviceCode: 'H1' })
  expect(next('RFD')).toBe('RFD-H1-20260315-0001')
  // The location code is trimmed, put in capitals and takes the place of the prefix.
  db.execute("UPDATE locations SET code = ' jkt '")
  expect([next('EXP'), next('SFT'), next('WO'), next('LDR'), next('X', 'INV')]).toEqual([
    'JKT-H1-20260315-0001',
    'JKT-H1-20260315-0001',
    'JKT-H1-20260315-0001',
    'JKT-H1-20260315-0002',
    'JKT-H1-20260315-0001',
  ])
  expect(() =>
    db.transaction(() => {
      next('EXP')
      throw new Error('undone')
    }),
  ).toThrow()
  // The rollback gave back the 0002 taken inside it, so no gap is left.
  expect(next('EXP')).toBe('JKT-H1-20260315-0002')
})

test('a number that a document has already is never given again', async () => {
  const { db } = await testStore()
  const at = new Date('2026-03-15T08:00:00Z')
  const next = () =>
    db.transaction(() => {
      // The number and the row that carries it belong to one transaction, so neither is kept
      // without the other.
      const number = nextDocumentNumber(db, 'EXP', 'expenses', { at })
      const now = at.toISOString()
      const stamps = { at: now, created_at: now, updated_at: now }
      insertRow(db, 'expenses', { id: number, number, category: 'Gas', amount: 1, ...stamps })
      return number
    })
  const numbers = [next(), next(), next()]
  // Without counters only the stored expenses tell that 0003 was reached, and the next must be
  // 0004.
  db.execute('DELETE FROM counters') // as on a phone that joined again
  expect([...numbers, next()].map((number) => number.slice(-4))).toEqual([
    '0001',
    '0002',
    '0003',
    '0004',
  ])
})
