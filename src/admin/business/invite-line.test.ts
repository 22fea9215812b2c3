import { expect, test } from 'vitest'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { readSettingObject, writeSetting } from '../../store/settings'

test('only the owner switches the invite line, which is on until then', async () => {
  const store = await testStore()
  const { profile } = store.core
  const shown = () => profile.view().inviteLine.shown
  const kos = readSettingObject(store.db, 'kos')
  expect(shown()).toBe(true)

  profile.setInviteLine(false)
  expect(shown()).toBe(false)
  expect(readSettingObject(store.db, 'kos')).toEqual({ ...kos, madeWith: false })
  expect(
    store.db.select(
      "SELECT entity, entity_id, before_json, after_json FROM audit_logs WHERE action = 'INVITE_SETTING'",
    ),
  ).toEqual([
    {
      entity: 'settings',
      entity_id: 'kos',
      before_json: '{"show":null}',
      after_json: '{"show":false}',
    },
  ])

  signInAs(store, addStaff(store, 'ADMIN'))
  const onlyOwner = 'Hanya Pemilik yang bisa mengubah setelan ini.'
  expect(profile.view().inviteLine.locked).toBe(onlyOwner)
  expect(() => profile.setInviteLine(true)).toThrow(onlyOwner)
  expect(shown()).toBe(false)

  writeSetting(store.db, 'kos', { madeWith: 'tidak' })
  expect(shown()).toBe(true)
})
