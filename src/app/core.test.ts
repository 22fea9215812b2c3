import { expect, test } from 'vitest'
import { testStore } from '../../test/store'
import { AppError } from './app-error'
import { Core, errorLogSourceOf } from './core'
import { plainError, restoredError } from './error-transfer'

test('screens reach the functions of the core by name, and nothing else', async () => {
  const { app } = await testStore()
  const changes: string[][] = []
  const core = new Core(app, (names) => changes.push(names))
  expect(await core.call('app', 'firstScreen', [])).toBe('home')
  await expect(core.call('app', 'constructor', [])).rejects.toThrow('No such call')
  await core.call('signIn', 'signOut', [])
  expect(changes).toEqual([['session']])
  await expect(core.call('kosHome', 'view', [])).rejects.toThrow('Silakan login terlebih dahulu')
  expect(app.errorLog.recentSnapshot()).toEqual([])
  app.db.execute('DROP TABLE business_profile')
  await expect(core.call('app', 'firstScreen', [])).rejects.toThrow('no such table')
  expect(app.errorLog.recentSnapshot()).toMatchObject([{ source: 'core' }])
  await app.work.stop()
})

test('an error crosses to the page with its code and details', () => {
  const cross = (error: unknown) => restoredError(structuredClone(plainError(error)))
  const refused = cross(new AppError('PRINT_FAILED', 'Printer mati', 'kode 3'))
  expect(refused).toBeInstanceOf(AppError)
  expect(refused).toMatchObject({
    code: 'PRINT_FAILED',
    message: 'Printer mati',
    details: 'kode 3',
  })
  expect(String(cross(new TypeError('x')))).toBe('TypeError: x')
})

test.each([
  ['PRINT_OFF', undefined],
  ['SYNC_REQUIRED', undefined],
  ['VALIDATION', undefined],
  ['BT_OFF', 'printer'],
  ['PRINTER_OFFLINE', 'printer'],
  ['SYNC_UNREACHABLE', 'sync'],
])('an error %s is logged as %s', (code, source) => {
  expect(errorLogSourceOf(new AppError(code, ''))).toBe(source)
})
