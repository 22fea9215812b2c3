/*
 * Checks the comfort settings, the emergency form, its photos and the announcement templates
 * against a test store. Saved values are read back both as stored and through `loadEmergencyInfo`,
 * because defaults and the hidden owner number make the two differ.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { moduleCatalog } from '../../catalog/module-catalog'
import { findRow } from '../../db/rows'
import { writeSetting } from '../../store/settings'
import { kosPhotoPath } from '../photos/kos-photos'
import {
  kosComfortSettings,
  storedComfortSetting,
  surveySetting,
  updateComfortSettings,
} from './comfort-settings'
import { fillEmergencyTemplate, loadEmergencyInfo } from './emergency-info'

const { comfortDefaults, emergencyNumbers } = moduleCatalog.kos

// Without this the fixed date of the last test could carry over into a test added after it.
afterEach(() => {
  vi.useRealTimers()
})

test('lays what was saved over the defaults, one level deep', async () => {
  const { app, db } = await testStore()
  // An array and a number are both no settings object, so the defaults show alone.
  for (const damaged of [[1], 7]) {
    writeSetting(db, 'kos_comfort', damaged)
    expect(kosComfortSettings(db)).toEqual(comfortDefaults)
  }
  expect(surveySetting(db)).toEqual({ on: true, everyMonths: 3 })
  updateComfortSettings(app.store(), { foodCode: true, staff: { a: {}, b: {} }, survey: null })
  // `staff` is replaced whole, so `a` and `b` are gone while `foodCode` and `survey` stay.
  updateComfortSettings(app.store(), { staff: { c: {} } })
  expect(storedComfortSetting(db)).toEqual({ foodCode: true, staff: { c: {} }, survey: null })
  // Only false turns the survey off; null leaves it on.
  expect(surveySetting(db).on).toBe(true)
  updateComfortSettings(app.store(), { survey: false, surveyEveryMonths: 6 })
  expect(surveySetting(db)).toEqual({ on: false, everyMonths: 6 })
})

test('keeps texts and phone numbers clean and short, and the numbers that others set', async () => {
  const store = await testStore()
  const { core, db } = store
  expect(loadEmergencyInfo(db)).toMatchObject({
    assembly: '',
    photos: { assembly: null, apar: null, firstAid: null },
    numbers: emergencyNumbers,
    guardPhone: '',
    ownerPhone: null,
  })
  // The form has no field for these numbers or for `foodCode`, so the save has to carry them over.
  const numbers = [{ label: 'RT', number: '0812' }]
  writeSetting(db, 'kos_comfort', { emergency: { numbers }, foodCode: true })
  const typed = {
    ...core.settings.emergencyInfo().values,
    assembly: ` <b>${'x'.repeat(400)}`,
    guardPhone: ' <0812\u20113456\u200e> ',
    ownerPhone: '9'.repeat(400),
  }
  core.settings.saveEmergencyInfo(typed)
  // Without its angle brackets the text is one b and 400 x, 401 characters, and is cut to 300. The
  // owner's number is saved but reads as null until `showOwnerPhone` is true.
  expect(loadEmergencyInfo(db)).toMatchObject({
    assembly: `b${'x'.repeat(299)}`,
    numbers,
    guardPhone: '0812-3456',
    ownerPhone: null,
  })
  expect(storedComfortSetting(db)).toMatchObject({ foodCode: true, ownerPhone: '9'.repeat(300) })
  core.settings.saveEmergencyInfo({ ...typed, ownerPhone: '0813', showOwnerPhone: true })
  expect(loadEmergencyInfo(db).ownerPhone).toBe('0813')

  signInAs(store, addStaff(store, 'CASHIER'))
  expect(() => core.settings.saveEmergencyInfo(typed)).toThrow('tidak memiliki akses')
})

test('a new photo takes the place of the one before; a failed one does not', async () => {
  const { app, core, db } = await testStore()
  const jpeg = new Uint8Array([0xff, 0xd8, 0xff, 0xda, 0, 2, 1, 0xff, 0xd9])
  const add = core.settings.addEmergencyPhoto
  const apar = await add('apar', jpeg)
  const first = await add('assembly', jpeg)
  const second = await add('assembly', jpeg)
  // Neither this failure nor the next may touch the photo that is already in place.
  await expect(add('assembly', new Uint8Array())).rejects.toThrow('Foto kosong')
  // `exits` is a text key without a photo; the cast gets it past the type check.
  await expect(add('exits' as 'apar', jpeg)).rejects.toThrow('Foto tidak dikenal')

  expect(loadEmergencyInfo(db).photos).toEqual({ apar, assembly: second })
  expect(findRow(db, 'kos_photos', first)?.deleted_at).toBeTruthy()
  expect(findRow(db, 'kos_photos', second)).toMatchObject({
    owner_type: 'EMERGENCY_INFO',
    owner_id: 'assembly',
    kind: 'assembly',
    cloud: 1,
    show_on_link: 1,
    purge_at: null,
    deleted_at: null,
  })
  // The replaced photo keeps its row, marked deleted, but its file is gone.
  const files = [first, second].map((id) => app.phone.files.read(kosPhotoPath(id)))
  expect((await Promise.all(files)).map(Boolean)).toEqual([false, true])
  // The order follows `photoKeys`, not the order in which the photos were added.
  expect(core.settings.emergencyInfo().withPhoto).toEqual(['assembly', 'apar'])
})

test('fills an announcement with what is known', async () => {
  const { core, db } = await testStore()
  // Only `Date` is faked; real timers keep running.
  vi.useFakeTimers({ now: new Date(2027, 0, 5, 7, 5), toFake: ['Date'] })
  const water = fillEmergencyTemplate(db, 'AIR_MATI').body
  expect(water).toContain('07.05')
  expect(water).not.toContain('{')
  expect(fillEmergencyTemplate(db, 'KEBAKARAN')).toMatchObject({
    level: 'DARURAT',
    body: expect.stringContaining('kumpul di titik kumpul.'),
  })
  const { values } = core.settings.emergencyInfo()
  // `$&` has a special meaning in the replacement text of `String.replace`, so this checks that it
  // comes through as typed.
  core.settings.saveEmergencyInfo({ ...values, assembly: 'lapangan $& depan' })
  expect(fillEmergencyTemplate(db, 'KEBAKARAN').body).toContain('kumpul di lapangan $& depan.')
  expect(() => fillEmergencyTemplate(db, 'BANJIR_BANDANG')).toThrow('Templat tidak ditemukan')
})
