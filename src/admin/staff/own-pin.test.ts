/*
 * Tests changing one's own PIN together with signing in, since both check the present PIN against
 * one shared count of wrong guesses.
 */
import { expect, test } from 'vitest'
import { activityLog, ownerPin, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'

const wrong = 'Username atau PIN salah'
const locked = 'Terlalu banyak percobaan'

test('the new PIN signs in and the old one no longer does', async () => {
  const { core, db, ownerId } = await testStore()
  await expect(core.staff.changeOwnPin(ownerPin, '12345678x')).rejects.toThrow('PIN harus 4–8')
  // The spaces around both PINs are trimmed, so the sign-in below works with plain 98765.
  await core.staff.changeOwnPin(` ${ownerPin}`, ' 98765 ')
  await expect(core.signIn.signIn(ownerId, ownerPin)).rejects.toThrow(wrong)
  await core.signIn.signIn(ownerId, '98765')
  expect(activityLog({ db }, { action: 'CHANGE_PIN' })).toMatchObject([
    { user_id: ownerId, entity_id: ownerId },
  ])
})

test('guesses at the present PIN count together with those at sign-in', async () => {
  const start = Date.now()
  let seconds = 0
  // The clock moves only when `seconds` is set, so the lock can run out without waiting.
  setAppClock(() => new Date(start + seconds * 1000))
  const { core, ownerId } = await testStore()
  for (const guess of ['', '1111', '2222']) {
    await expect(core.staff.changeOwnPin(guess, '98765')).rejects.toThrow(wrong)
  }
  for (const guess of ['3333', '4444']) {
    await expect(core.signIn.signIn(ownerId, guess)).rejects.toThrow(wrong)
  }
  // Three guesses here and two at sign-in make five; after that even the right PIN is refused in
  // both places.
  await expect(core.staff.changeOwnPin(ownerPin, '98765')).rejects.toThrow(locked)
  await expect(core.signIn.signIn(ownerId, ownerPin)).rejects.toThrow(locked)
  // Half a minute and a second later the right PIN is accepted again.
  seconds = 31
  await core.staff.changeOwnPin(ownerPin, '98765')
})
