/*
 * Tests the vacancy settings through the app's own calls: what the preview shows, how a building's
 * choices lie over those of the whole house, and how an address is claimed. The last test needs a
 * store connected to a test cloud, while the others do without.
 */
import { expect, test } from 'vitest'
import { connectedStore } from '../../../test/cloud/connected-phones'
import { addRoom, addRoomType } from '../../../test/rooms'
import { activityLog, addLocation, addStaff, signInAs, testStore } from '../../../test/store'
import { resolveCurrentLocationId } from '../../store/locations'
import { saveBuildingSettings } from '../settings/building-settings'
import { saveKosSettings, storedKosSetting } from '../settings/kos-settings'
import type { VacancySettings } from './vacancy-settings'

async function houseWithRooms() {
  const app = await testStore()
  const type_id = addRoomType(app, { prices_json: '{"1":900000}' })
  // Sorted as plain text, A10 would come before A2. The previews below expect the order of the
  // numbers.
  const ids = ['A1', 'A2', 'A10'].map((code) => addRoom(app, { code, type_id }))
  // A function and not a value, so each check reads the page anew after a change.
  return { app, ids, here: resolveCurrentLocationId(app.db), page: () => app.core.vacancy.page() }
}

test('what is switched or hidden shows in the preview at once', async () => {
  const { app, ids, here, page } = await houseWithRooms()
  const { vacancy } = app.core
  expect(page().preview).toBe('Standar: 3 kosong\nKamar: A1, A2, A10')
  // Each tap starts from what the one before has stored.
  for (const id of ids) vacancy.hideRoom(here, id, true)
  // A room type with all its rooms hidden drops out of the preview instead of showing zero.
  expect(page().preview).toBe('')
  vacancy.hideRoom(here, ids[1]!, false)
  expect(page().preview).toBe('Standar: 1 kosong\nKamar: A2')
  // Hidden rooms stay in this list, or nobody could bring them back.
  expect(page().rooms.map(({ isHidden }) => isHidden)).toEqual([true, false, true])
  // Only one key is sent. The preview still counts one room, so the hidden ones were kept.
  vacancy.saveSettings(here, { show_codes: false })
  expect(page().preview).toBe('Standar: 1 kosong')
  vacancy.saveSettings(here, { enabled: false })
  expect(page().preview).toBe('Halaman sedang dimatikan.')
  // The log holds the settings as they stand after the change, including choices from earlier
  // taps, with the room ids sorted.
  expect(activityLog(app, { action: 'KOS_VACANCY_SETTINGS' }).at(-1)).toMatchObject({
    entity_id: here,
    after: { enabled: false, show_codes: false, hidden_unit_ids: [ids[0], ids[2]].sort() },
  })
})

test('a building does as the whole house does, but for what it does its own way', async () => {
  const { app, here, page } = await houseWithRooms()
  const store = app.app.store()
  const there = addLocation(app)
  // The hidden rooms are a text here instead of a list, and the save further down must cope with
  // that.
  saveKosSettings(store, {
    vacancy: { show_price: false, show_soon: false, hidden_unit_ids: 'A1' },
  })
  // This building has rules but no vacancy settings yet. Saving the latter must keep the former,
  // and leave the other building alone.
  saveBuildingSettings(store, here, { rules: { quiet: '22:00' } })
  saveBuildingSettings(store, there, { vacancy: { enabled: false } })
  // The cast lets an unknown key past the types, to check that it isn't stored.
  const changes = { show_soon: true, colour: 'red' } as Partial<VacancySettings>
  app.core.vacancy.saveSettings(here, changes)
  // Three sources meet here: enabled is set by neither, show_price comes from the whole house and
  // show_soon from the building.
  expect(page().switches).toMatchObject({ enabled: true, show_price: false, show_soon: true })
  const { buildings } = storedKosSetting(app.db) as { buildings: Record<string, object> }
  expect(buildings[there]).toEqual({ vacancy: { enabled: false } })
  expect(buildings[here]).toMatchObject({ rules: { quiet: '22:00' } })
  expect(buildings[here]).not.toHaveProperty('vacancy.colour')

  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(page().canManage).toBe(false)
  expect(() => app.core.vacancy.saveSettings(here, { enabled: false })).toThrow('akses')
})

test('an address is taken as people type it, unless somebody has it', async () => {
  const { cloud, core } = await connectedStore()
  expect(await core.vacancy.address()).toEqual({ slug: '', url: null })
  const melati = { slug: 'kos-melati', url: 'https://kos.example/k/kos-melati' }
  // Outer spaces go, capitals become small and the space between becomes a hyphen.
  expect(await core.vacancy.saveAddress('  Kos Melati ')).toEqual(melati)
  // Gives the name to another store first. After the refusal the old address must still stand.
  cloud.linkPages.slugs.set('another store', 'kos-mawar')
  await expect(core.vacancy.saveAddress('kos-mawar')).rejects.toThrow('sudah dipakai')
  expect(await core.vacancy.address()).toEqual(melati)
})
