/*
 * Tests signing in against a test store: the lock after wrong PINs, what a sign-in writes and sets
 * off, and who is offered or loses access. Most tests go through tryPin and compare its text. The
 * tests of the lock replace the app clock, so they move time by setting a number of seconds
 * instead of waiting.
 */
import { expect, test, vi } from 'vitest'
import {
  activityLog,
  addLocation,
  addStaff,
  ownerPin,
  restart,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow } from '../../db/rows'
import { hashPin } from '../../store/pin'
import { readSettingObject } from '../../store/settings'
import { setSyncFlag } from '../../store/sync-flag'
import { applyChanges } from '../../sync/apply-changes'

const wrong = 'Username atau PIN salah'
const locked = 'Terlalu banyak percobaan. Coba lagi dalam 30 detik.'

/**
 * Turns both outcomes into a text, "in" or the error's message, so a refused sign-in can be
 * compared without a try block.
 */
const tryPin = ({ core }: TestApp, userId: string, pin: string) =>
  core.signIn.signIn(userId, pin).then(
    () => 'in',
    (error) => error.message,
  )

test('the fifth wrong PIN and every later one lock the name for 30 seconds, also after a restart', async () => {
  const start = Date.now()
  let seconds = 0
  setAppClock(() => new Date(start + seconds * 1000))
  let store: TestApp
  const { ownerId, ...first } = await testStore()
  store = first
  for (let i = 0; i < 4; i++) expect(await tryPin(store, ownerId, '9999')).toBe(wrong)
  // A right PIN clears the count: after these four wrong ones it takes five more to lock.
  expect(await tryPin(store, ownerId, ownerPin)).toBe('in')
  for (let i = 0; i < 5; i++) expect(await tryPin(store, ownerId, '9999')).toBe(wrong)
  store = await restart(store)
  expect(await tryPin(store, ownerId, ownerPin)).toBe(locked)
  // One second past the lock a guess is judged again, but being wrong it locks the name at once
  // for another 30 seconds. At 62 seconds that lock is over too.
  seconds = 31
  expect(await tryPin(store, ownerId, '9999')).toBe(wrong)
  expect(await tryPin(store, ownerId, ownerPin)).toBe(locked)
  seconds = 62
  expect(await tryPin(store, ownerId, ownerPin)).toBe('in')
})

test('neither a clock that is set back nor guesses at other people open a lock', async () => {
  const start = Date.now()
  let seconds = 0
  setAppClock(() => new Date(start + seconds * 1000))
  const { ownerId, ...store } = await testStore()
  for (let i = 0; i < 5; i++) await tryPin(store, ownerId, '9999')
  // Makes 240 guesses at other names, half of them invented and half at staff who are active or
  // inactive in turn, to show that they don't push out the owner's lock.
  for (let i = 0; i < 120; i++) {
    await tryPin(store, `invented-${i}`, '9999')
    await tryPin(store, addStaff(store, 'PETUGAS', { active: i % 2 === 0 }), '9999')
  }
  expect(await tryPin(store, ownerId, ownerPin)).toBe(locked)
  // A day back, the lock still holds, and it lasts 30 seconds from the new time: closed after 29,
  // open after 31.
  seconds = -86_400
  expect(await tryPin(store, ownerId, ownerPin)).toBe(locked)
  seconds += 29
  expect(await tryPin(store, ownerId, ownerPin)).toBe(locked)
  seconds += 2
  expect(await tryPin(store, ownerId, ownerPin)).toBe('in')
})

test('the daily work for customers follows the first sign-in of a day', async () => {
  const store = await testStore()
  expect(await tryPin(store, store.ownerId, ownerPin)).toBe('in')
  // The work goes on after the sign-in has been answered, so the test polls until its setting
  // appears.
  await vi.waitFor(() => expect(readSettingObject(store.db, 'crm.daily')).toHaveProperty('lastRun'))
})

test('many guesses at once are no more than one after the other', async () => {
  const { ownerId, ...store } = await testStore()
  const answers = await Promise.all(
    Array.from({ length: 20 }, (_, i) => tryPin(store, ownerId, `${1000 + i}`)),
  )
  // Of 20 guesses started together only five are judged as wrong PINs; the other 15 must get a
  // different answer.
  expect(answers.filter((answer) => answer === wrong)).toHaveLength(5)
})

test('a person is signed in by their row, whatever the case of the user name', async () => {
  const store = await testStore()
  const id = addStaff(store, 'CASHIER', {
    name: 'Budi',
    username: 'Budi',
    pin_hash: await hashPin('4321'),
  })
  expect(await tryPin(store, id, '4321')).toBe('in')
  expect(store.app.session).toMatchObject({ name: 'Budi', systemRole: 'CASHIER' })
  expect(
    store.db.selectOne('SELECT last_login_at IS NULL AS never FROM users WHERE id = ?', [id]),
  ).toEqual({ never: 0 })
  expect(activityLog(store, { action: 'LOGIN' })).toMatchObject([{ user_id: id, entity_id: id }])
})

test.each([{ active: false }, { deleted_at: '2026-03-05T03:00:00.000Z' }])(
  'who may not sign in any more is signed out at once, also by another phone: %j',
  async (gone) => {
    const store = await testStore()
    const { core, db } = store
    const id = addStaff(store, 'PETUGAS')
    const other = addStaff(store, 'CASHIER')
    signInAs(store, id)
    setSyncFlag(db, 'enabled', true)
    // Plays a change from another phone: the person's present row with the new state laid over it,
    // dated far ahead so that it is newer than the local one.
    const pull = (userId: string) => {
      const data = {
        ...findRow(db, 'users', userId)!,
        ...gone,
        updated_at: '2099-01-01T00:00:00.000Z',
      }
      const change = { table: 'users', id: userId, op: 'UPSERT', deviceId: 'dev-9', data }
      applyChanges(db, [{ ...change, updatedAt: data.updated_at }], 'dev-5')
    }
    // The change to somebody else comes first, to show that it leaves the signed-in person alone.
    pull(other)
    expect(core.signIn.userId()).toBe(id)
    pull(id)
    expect(core.signIn.userId()).toBeNull()
    expect(() => core.kosHome.view()).toThrow('Silakan login')
  },
)

test('who works at other locations only is not offered, and told so after the right PIN', async () => {
  const store = await testStore()
  const elsewhere = addLocation(store)
  const pin_hash = await hashPin('4321')
  const id = addStaff(store, 'CASHIER', {
    location_ids_json: JSON.stringify([elsewhere]),
    pin_hash,
  })
  addStaff(store, 'CASHIER', { name: 'Gone', active: false })
  expect(store.core.signIn.users().map(({ name }) => name)).toEqual(['Sari Dewi'])
  // The reason is told only after the right PIN; a wrong one gets the usual answer, which gives
  // nothing away about the location.
  expect(await tryPin(store, id, '1111')).toBe(wrong)
  expect(await tryPin(store, id, '4321')).toBe(
    'Anda tidak ditugaskan di cabang "Toko Utama". Hubungi pemilik untuk mengatur cabang penempatan.',
  )
})
