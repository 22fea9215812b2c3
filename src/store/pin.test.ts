/*
 * Checks the two steps of a PIN check by user name: the slow comparison first, then a function
 * that reads the person again when the approval is used. A refusal in either step is the very
 * error that the caller passed in.
 */
import { expect, test } from 'vitest'
import { addStaff, ownerPin, testStore } from '../../test/store'
import { AppError } from '../values/app-error'
import { checkPinByName, hashPin } from './pin'

const refused = new AppError('APPROVAL_INVALID', 'Username atau PIN supervisor salah')

test('a person who stands by is found by user name, and again in the transaction', async () => {
  const { db, ownerId } = await testStore()
  const check = (username: string, pin: string) => checkPinByName(db, username, pin, refused)
  // Spaces and capitals are removed before the lookup.
  const approver = await check(' SARI ', ownerPin)
  expect(db.transaction(() => approver().id)).toBe(ownerId)
  await expect(check('sari', '9999')).rejects.toBe(refused)
  await expect(check('nobody', ownerPin)).rejects.toBe(refused)
})

test.each([
  ['deactivated', 'active = 0'],
  ['deleted', "deleted_at = '2026'"],
  ['given another PIN', "pin_hash = 'other'"],
])('who was %s while the PIN was checked approves nothing', async (_, change) => {
  const store = await testStore()
  addStaff(store, 'SUPERVISOR', { username: 'budi', pin_hash: await hashPin('4321') })
  const approver = await checkPinByName(store.db, 'budi', '4321', refused)
  store.db.execute(`UPDATE users SET ${change} WHERE username = 'budi'`)
  // The PIN was right, but the second read compares hash, active and deletion anew.
  expect(approver).toThrow(refused)
})
