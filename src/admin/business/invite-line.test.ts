/*
 * Follows the invite line through a test store: on by default, switched off by the owner, then
 * refused to an admin, with the stored setting and the audit row checked on the way.
 */
import { expect, test } from 'vitest'
import { activityLog, addStaff, signInAs, testStore } from '../../../test/store'
import { readSettingObject, writeSetting } from '../../store/settings'

test('only the owner switches the invite line, which is on until then', async () => {
  const store = await testStore()
  const { business } = store.core
  const shown = () => business.profile().inviteLine.shown
  const kos = readSettingObject(store.db, 'kos')
  expect(shown()).toBe(true)

  business.setInviteLine(false)
  expect(shown()).toBe(false)
  // The switch shares its setting with other values of `kos`, which must survive.
  expect(readSettingObject(store.db, 'kos')).toEqual({ ...kos, madeWith: false })
  // `null` tells that nothing was chosen before, which differs from a chosen `true`.
  expect(activityLog(store, { action: 'INVITE_SETTING' })).toMatchObject([
    {
      entity: 'settings',
      entity_id: 'kos',
      before: { show: null },
      after: { show: false },
    },
  ])

  signInAs(store, addStaff(store, 'ADMIN'))
  const onlyOwner = 'Hanya Pemilik yang bisa mengubah setelan ini.'
  expect(business.profile().inviteLine.locked).toBe(onlyOwner)
  expect(() => business.setInviteLine(true)).toThrow(onlyOwner)
  expect(shown()).toBe(false)

  // A stored value that is no boolean counts as on.
  writeSetting(store.db, 'kos', { madeWith: 'tidak' })
  expect(shown()).toBe(true)
})
