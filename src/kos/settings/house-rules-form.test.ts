/*
 * Follows the house rules form from typed text to stored setting. The tests take the values the
 * form gives, change a few, save them for a building and look at what `storedKosSetting` or the
 * form holds afterwards. Times, limits and lists are typed as text, so much of the checking is
 * about how that text is read.
 */
import { expect, test } from 'vitest'
import { addLocation, addStaff, signInAs, testStore } from '../../../test/store'
import { currentLocationId } from '../../store/locations'
import { changeSetting } from '../../store/settings'
import { normaliseClockText } from './house-rules-form'
import { storedKosSetting } from './kos-settings'

test('saves the rules of the building as typed, and keeps what it does not show', async () => {
  const { core, db } = await testStore()
  const here = currentLocationId(db) as string
  const guest = { payMode: 'LATER', needsApproval: false }
  const other = { rules: { pets: 'YES' } }
  // `quiet`, `payMode`, `vacancy` and the building `other` are not typed below and have to come
  // through the save unchanged.
  changeSetting(db, 'kos', {
    buildings: { [here]: { rules: { quiet: '22:00' }, guest, vacancy: { on: true } }, other },
  })
  const { values } = core.settings.houseRules()
  // Blank fields end in different ways: `smokingArea` becomes `luar kamar` and `overnightMaxMonth`
  // becomes 7. Pet kinds are stored as kucing, ikan, not in the order typed, and the empty entry
  // between two commas is dropped.
  const typed = {
    ...values,
    smokingArea: ' ',
    pets: 'SOME' as const,
    petKinds: ['ikan', 'kucing'],
    guestFrom: '8.00',
    guestTo: '21,30',
    overnightMaxRow: '2',
    overnightMaxMonth: '',
    cooking: 'SOME' as const,
    cookingTools: 'rice cooker,, ketel ',
    extra: 'Sandal di rak\n\n Jaga kebersihan ',
    needsApproval: true,
  }
  // The preview works on typed values before they are saved, and already shows 8.00 as 08.00.
  expect(core.settings.houseRulesPreview(typed, here)).toMatchObject({
    labels: 'Campur · Tanpa rokok · Hewan tertentu boleh · Tamu boleh menginap',
    sentences: expect.arrayContaining(['Jam bertamu 08.00 sampai 21.30.', 'Sandal di rak.']),
  })
  core.settings.saveHouseRules(typed, here)
  expect(storedKosSetting(db).buildings).toEqual({
    [here]: {
      rules: expect.objectContaining({
        quiet: '22:00',
        smokingArea: 'luar kamar',
        petKinds: ['kucing', 'ikan'],
        guestFrom: '08:00',
        guestTo: '21:30',
        gate: null,
        overnightMaxRow: 2,
        overnightMaxMonth: 7,
        cookingTools: ['rice cooker', 'ketel'],
        extra: ['Sandal di rak', 'Jaga kebersihan'],
      }),
      guest: { payMode: 'LATER', needsApproval: true },
      vacancy: { on: true },
    },
    other,
  })
  expect(core.settings.houseRules().values).toMatchObject({ guestTo: '21:30', needsApproval: true })
})

test('each of two buildings has its own rules', async () => {
  const store = await testStore()
  const { settings } = store.core
  const there = addLocation(store, { name: 'Melati 2' })
  const { values, buildings } = settings.houseRules()
  expect(buildings).toMatchObject([{}, { value: there, label: 'Melati 2' }])
  settings.saveHouseRules({ ...values, gender: 'WANITA' }, there)
  // Without a building the form shows the current one, which has to keep its own value.
  const gender = (building?: string) => settings.houseRules(building).values.gender
  expect([gender(), gender(there)]).toEqual(['CAMPUR', 'WANITA'])
})

test.each(['guestFrom', 'guestTo', 'gate'])('refuses a wrong time in %s', async (field) => {
  const { core, db } = await testStore()
  const { values, locationId } = core.settings.houseRules()
  // An hour without minutes, a single minute digit, hours past 23 and a plain word are all
  // refused.
  for (const time of ['8', '8.0', '99:99', '24.00', 'malam']) {
    expect(() => core.settings.saveHouseRules({ ...values, [field]: time }, locationId)).toThrow(
      expect.objectContaining({ message: 'Isi jam seperti 08.00 atau 21.30', field }),
    )
  }
  // A refused form does not leave even an empty entry for the building.
  expect(storedKosSetting(db).buildings).toBeUndefined()
})

test('a time of day reads the same however it is typed', () => {
  // An empty field means that no time is set, so it gives null rather than an error.
  expect(['8.00', ' 08:00', '23,59', ''].map(normaliseClockText)).toEqual([
    '08:00',
    '08:00',
    '23:59',
    null,
  ])
})

test('staff only look at the rules', async () => {
  const store = await testStore()
  signInAs(store, addStaff(store, 'CASHIER'))
  const { values, locationId, canManage } = store.core.settings.houseRules()
  expect(canManage).toBe(false)
  // `canManage` only tells the caller what to offer; the save has to refuse by itself.
  expect(() => store.core.settings.saveHouseRules(values, locationId)).toThrow(
    'tidak memiliki akses',
  )
})
