import { expect, test } from 'vitest'
import type { StandInCloud } from '../../../test/cloud/cloud'
import { newOwner, storeWithCloud } from '../../../test/cloud/connected-phones'
import { addRoom } from '../../../test/rooms'
import { sharedStore, sync } from '../../../test/shared-store'
import type { TestApp } from '../../../test/store'
import { loadSyncSettings } from '../../store/sync-settings'

const other = { ...newOwner, phone: '0813 9876 5432', email: 'budi@kos.example' }

/** The phone's token has run out, and the cloud gives no new one for it. */
async function disown(cloud: StandInCloud, phone: TestApp) {
  cloud.accounts.expireTokens()
  cloud.fail('POST /api/v1/devices/token', { answer: { status: 401, json: {} } })
  await sync(phone)
}

const roomCodes = ({ db }: TestApp) =>
  db.select<{ code: string }>('SELECT code FROM kos_units').map(({ code }) => code)

// leadsToOwnStore can say no in two ways: the code of this phone is taken in the other house, or
// the phone is registered there and finds a store that is not its own.
test.each([['H1'], ['H7']])(
  'a phone in step with its house is not taken over by another owner, whose phone is %s',
  async (code) => {
    const { cloud, first } = await sharedStore()
    const neighbour = await storeWithCloud(cloud)
    neighbour.db.execute("UPDATE business_profile SET id = 'tetangga'")
    await neighbour.core.ownerAccount.register(other)
    cloud.accounts.confirm()
    await neighbour.core.ownerAccount.refresh()
    addRoom(neighbour, { code: 'Tetangga' })
    await neighbour.core.sync.switchOn(code, false)
    await sync(neighbour)

    await disown(cloud, first)
    // Added after the token is gone, so this row still waits to be sent and would show up at the
    // neighbour's if the houses mixed.
    addRoom(first, { code: 'Melati' })
    const before = loadSyncSettings(first.db)
    const { signIn, view } = first.core.ownerAccount
    await expect(signIn(other.email, other.password)).rejects.toThrow('usaha lain')
    expect(await view()).toMatchObject({ account: undefined, isConnected: false })
    // The refused attempt must not leave the neighbour's deviceId or deviceCode in the settings.
    expect(loadSyncSettings(first.db)).toEqual(before)
    await sync(first, neighbour)
    expect([roomCodes(first), roomCodes(neighbour)]).toEqual([['Melati'], ['Tetangga']])

    expect(await signIn(newOwner.email, newOwner.password)).toMatchObject({ linksWork: true })
    await sync(first)
    expect(cloud.sync.log().rows('kos_units')).toMatchObject([{ code: 'Melati' }])
  },
)
