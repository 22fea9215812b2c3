/*
 * Checks where gate settings are kept and who may change them: for the whole business with one
 * building, for each building with several, and on the phone itself for its post. Every test
 * starts with a new store and its current location as home.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  activityLog,
  addLocation,
  addStaff,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { currentLocationId } from '../../store/locations'
import { isGateEnabled, readGateDevice } from '../settings/gate-config'
import { houseRuleLines } from '../settings/house-rules'
import { storedKosSetting } from '../settings/kos-settings'

let app: TestApp
let home: string

beforeEach(async () => {
  app = await testStore()
  home = currentLocationId(app.db) as string
})

const stored = () => storedKosSetting(app.db)
const lastRule = () => houseRuleLines(app.db).at(-1)

test('the only building sets the book up for the whole business, and tenants are told', () => {
  const { gate } = app.core
  expect(gate.settings()).toMatchObject({ buildings: [], ruleSentence: undefined })
  gate.saveSettings({ enabled: true }, home)
  // Each save carries only part of the settings; the earlier enabled has to survive this one.
  gate.saveSettings({ retentionDays: 60 }, home)
  expect(stored()).toMatchObject({ gate: { enabled: true, retentionDays: 60 } })
  // With a single building nothing is stored under buildings.
  expect(stored().buildings).toBeUndefined()
  expect(lastRule()).toMatch(/^Kos mencatat jam keluar dan masuk .* disimpan 60 hari\.$/)
  expect(stored().linkRules).toEqual({ [home]: houseRuleLines(app.db) })
  const { values } = app.core.settings.houseRules()
  expect(app.core.settings.houseRulesPreview(values, home)).toMatchObject({
    sentences: houseRuleLines(app.db),
  })
  expect(() => gate.saveSettings({ retentionDays: 45 }, home)).toThrow('Pilih masa simpan')
  gate.saveSettings({ enabled: false }, home)
  // Once the book is off, its sentence is gone and the rule about guests is the last again.
  expect(lastRule()).toMatch(/^Tamu boleh menginap/)
})

test('each of several buildings has its own book, also once it is the last one', () => {
  const { gate } = app.core
  const barat = addLocation(app, { name: 'Barat' })
  gate.saveSettings({ enabled: true }, barat)
  expect([home, barat].map((id) => isGateEnabled(app.db, id))).toEqual([false, true])
  expect(gate.settings(barat)).toMatchObject({ locationId: barat, settings: { enabled: true } })
  expect(activityLog(app, { action: 'KOS_GATE_SETTINGS' })).toMatchObject([
    { entity: 'settings', entity_id: barat, after: { enabled: true } },
  ])

  // Barat is now the only active building, but its settings were stored for it alone. Saving has
  // to reach those, and settings() without an id has to find them.
  app.db.execute("UPDATE locations SET archived_at = '2027-01-01' WHERE id = ?", [home])
  gate.saveSettings({ enabled: false }, barat)
  expect(gate.settings().settings.enabled).toBe(false)
  expect(isGateEnabled(app.db, barat)).toBe(false)
})

test('a phone keeps the name of its post and what a newer version added', () => {
  const { gate } = app.core
  app.db.writeMeta('kos_gate_device', '{"newer":1}')
  // A space and 40 letters go in; 30 letters without the space are kept.
  gate.setPost({ postName: ` ${'x'.repeat(40)}` })
  // Leaves out the name, which must not be lost by that.
  gate.setPost({ post: true, locationId: home })
  expect(readGateDevice(app.db)).toEqual({ post: true, locationId: home, postName: 'x'.repeat(30) })
  // A blank name gives way to the default, and the unknown key is still in the stored text.
  gate.setPost({ postName: ' ' })
  expect(readGateDevice(app.db).postName).toBe('Pos depan')
  expect(app.db.readMeta('kos_gate_device')).toContain('"newer":1')
})

test('staff set up their post, not the book', () => {
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(app.core.gate.settings()).toMatchObject({ canManage: false, canSetPost: true })
  expect(() => app.core.gate.saveSettings({ enabled: true }, home)).toThrow('tidak memiliki akses')
  app.core.gate.setPost({ post: true })
})
