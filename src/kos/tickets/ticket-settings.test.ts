/*
 * Checks that response targets survive the way from stored minutes to typed hours and back, and
 * that a refused save changes nothing.
 */
import { expect, test } from 'vitest'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { storedComfortSetting, updateComfortSettings } from '../settings/comfort-settings'

test('targets are typed in hours, and those that nobody touched keep their minutes', async () => {
  const app = await testStore()
  const { settings, saveSettings } = app.core.tickets
  const stored = () => storedComfortSetting(app.db)
  expect(settings()).toEqual({
    hours: { BIASA: '72', PENTING: '24', DARURAT: '1' },
    categoriesOff: [],
  })

  // 100 minutes are 1.666… hours and show as 1.7, which read back would be 102. The save below
  // must still keep 100.
  updateComfortSettings(app.app.store(), { responseMinutes: { PENTING: 100 }, foodWaitHours: 5 })
  const { hours } = settings()
  expect(hours.PENTING).toBe('1.7')
  // A comma works as the decimal sign, so 0,5 hours become 30 minutes. Saving tickets must leave
  // foodWaitHours alone.
  saveSettings({ hours: { ...hours, DARURAT: '0,5' }, categoriesOff: ['WIFI', 'GAS'] })
  expect(stored()).toEqual({
    responseMinutes: { BIASA: 4320, PENTING: 100, DARURAT: 30 },
    categoriesOff: ['GAS', 'WIFI'],
    foodWaitHours: 5,
  })

  const before = stored()
  // 0,004 hours are 0.24 of a minute: more than zero, yet too short, so it gets its own message.
  for (const [typed, problem] of [
    ['', 'lebih dari 0 jam'],
    ['0', 'lebih dari 0 jam'],
    ['-1', 'lebih dari 0 jam'],
    ['dua', 'lebih dari 0 jam'],
    ['0,004', 'paling singkat 1 menit'],
  ] as const) {
    const save = () => saveSettings({ hours: { ...hours, BIASA: typed }, categoriesOff: [] })
    expect(save).toThrow(problem)
  }
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(() => saveSettings({ hours, categoriesOff: [] })).toThrow('tidak memiliki akses')
  expect(stored()).toEqual(before)
})
