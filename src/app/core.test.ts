/*
 * Checks what passes through the core's one entrance: which names it finds, which errors it
 * reports or rewords, and what is left after a failure. The tests with a Core call it by strings,
 * as the page does. The others look at the device's name across a restart and at errors on their
 * way to the page.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../test/phone'
import { emptyApp, newStore, restart, testStore } from '../../test/store'
import { MissingFieldsError } from '../directory/listing/listing-rules'
import type { Device } from '../platform/device'
import { AppError } from '../values/app-error'
import { plainError, restoredError } from '../values/error-transfer'
import { Core } from './core'

test('screens reach the functions of the core by name, and nothing else', async () => {
  const { app } = await testStore()
  const changes: string[][] = []
  const core = new Core(app, (names) => changes.push(names))
  expect(await core.call('app', 'firstScreen', [])).toBe('home')
  // Every object inherits a `constructor`, so a plain lookup would find one; findCall accepts own
  // keys only.
  await expect(core.call('app', 'constructor', [])).rejects.toThrow('No such call')
  await core.call('signIn', 'signOut', [])
  expect(changes).toEqual([['session']])
  await expect(core.call('kosHome', 'view', [])).rejects.toThrow('Silakan login terlebih dahulu')
  // The unknown name fails before the reporting starts, and the refusal for want of a sign-in is
  // reported but leaves no entry.
  expect(app.errorLog.recentSnapshot()).toEqual([])
  // A missing table counts neither as full storage nor as damage, so the error comes through
  // unchanged and is logged.
  app.db.execute('DROP TABLE business_profile')
  await expect(core.call('app', 'firstScreen', [])).rejects.toThrow('no such table')
  expect(app.errorLog.recentSnapshot()).toMatchObject([{ source: 'core' }])
  await app.work.stop()
})

test('a phone that tells nothing of itself gets a name that stays', async () => {
  const device: Device = { ...testPhone().device, info: () => Promise.reject(new Error('denied')) }
  const first = await emptyApp({ device })
  expect(first.app.device).toMatchObject({
    id: expect.stringMatching(/^KD(-[0-9A-F]{4}){4}$/),
    model: 'Android',
  })
  // The made-up id has to be found again after the restart, not drawn anew.
  expect((await restart(first)).app.device).toEqual(first.app.device)
})

test('an error crosses to the page whole', () => {
  // structuredClone stands for the crossing: it does not keep a class like AppError, hence the
  // plain form before it and the restoring after it.
  const cross = (error: unknown) => restoredError(structuredClone(plainError(error)))
  const refused = cross(new AppError('PRINT_FAILED', 'Printer mati', 'kode 3').at('printer'))
  expect(refused).toBeInstanceOf(AppError)
  expect(refused).toMatchObject({
    code: 'PRINT_FAILED',
    message: 'Printer mati',
    details: 'kode 3',
    field: 'printer',
  })
  const missing = [{ field: 'group', code: 'REQUIRED', message: 'Pilih kategori usaha' }] as const
  expect(cross(new MissingFieldsError(missing))).toMatchObject({
    code: 'VALIDATION',
    problems: { group: 'Pilih kategori usaha' },
  })
  expect(String(cross(new TypeError('x')))).toBe('TypeError: x')
})

test('a full phone is told in plain words, and nothing is half done', async () => {
  const { app, db } = await emptyApp()
  const { page_count } = db.selectOne<{ page_count: number }>('PRAGMA page_count')!
  // The database may not grow beyond its present pages, so the long address below, 100,000
  // characters, finds no room.
  db.execute(`PRAGMA max_page_count = ${page_count}`)
  const core = new Core(app, () => {})
  const store = { ...newStore, address: 'x'.repeat(100_000) }
  await expect(core.call('signIn', 'createStore', [store, 'LENGKAP'])).rejects.toThrow(
    'Penyimpanan HP mungkin penuh',
  )
  // Still `welcome`: the failed call left no half-made store behind.
  expect(await core.call('app', 'firstScreen', [])).toBe('welcome')
  await app.work.stop()
})
