import { onTestFinished, vi } from 'vitest'
import { setAppClock } from '../../src/db/clock'
import { newRow } from '../../src/db/ids'
import { insertRow } from '../../src/db/rows'
import type { Phone } from '../../src/platform/phone'
import { changeSetting } from '../../src/store/settings'
import { joinStore } from '../../src/sync/membership/join-store'
import { switchSyncOn } from '../../src/sync/membership/switch-sync'
import { newsFollowedUp, tellNews } from '../../src/sync/news-listeners'
import { pullChanges } from '../../src/sync/pull-changes'
import { pushChanges } from '../../src/sync/push-changes'
import { runSync } from '../../src/sync/sync-run'
import { cloudOfOwner } from '../cloud/owner'
import { emptyHouse, type House } from '../money/house'
import { addRoomType } from '../rooms'
import { addStaff, emptyApp, restart, signInAs, type TestApp, testStore } from '../store'

/** One of several phones of a house, with the person who carries it. */
export interface HousePhone {
  name: string
  house: House
  userId: string
  /** How far its clock is ahead of the right time. */
  aheadMs: number
}

const MINUTE = 60_000

/** A clock that each phone reads in its own way; SQLite looks at it, too. */
export function wrongClocks(start: string) {
  const clock = { now: Date.parse(start), aheadMs: 0 }
  const read = () => clock.now + clock.aheadMs
  setAppClock(() => new Date(read()))
  const spy = vi.spyOn(Date, 'now').mockImplementation(read)
  onTestFinished(() => spy.mockRestore())
  return clock
}

/** The phones of an owner, a manager and a cashier, who share an empty house. */
export async function threePhones(seed: number) {
  const { cloud, connect } = await cloudOfOwner()
  const first = await emptyHouse(seed, { network: cloud.network })
  changeSetting(first.db, 'kos', { gate: { enabled: true, guests: true } })
  insertRow(first.db, 'kos_vendors', { ...newRow(), name: 'Tukang' })
  addRoomType(first)
  addStaff(first, 'CASHIER', { name: 'Budi' })
  await connect(first)
  await switchSyncOn(first.app.store(), 'H1')
  // The second one is set up at once, while the first still sends.
  first.db.writeMeta('sync_push_rows', '40')
  cloud.fail('POST /api/v1/sync/push', { breaks: 'before' }, { about: '"kos_vendors"' })
  await runSync(first.app)
  const joined = async (code: string) => {
    const phone = await emptyApp({ network: cloud.network })
    await connect(phone)
    await joinStore(phone.app, code)
    return { ...first, ...phone }
  }
  const [owner, manager, cashier] = first.people as [string, string, string]
  const phones: HousePhone[] = [
    { name: 'H1', house: first, userId: owner, aheadMs: 0 },
    { name: 'H2', house: await joined('H2'), userId: manager, aheadMs: 7 * MINUTE },
    { name: 'H3', house: await joined('H3'), userId: cashier, aheadMs: -4 * MINUTE },
  ]
  for (const { house, userId } of phones) signInAs(house, userId)
  for (const phone of phones) await sync(phone)
  /** One more, while the others are at work. */
  const join = async () => {
    const phone = { name: 'H5', house: await joined('H5'), userId: manager, aheadMs: 2 * MINUTE }
    signInAs(phone.house, manager)
    phones.push(phone)
  }
  return { cloud, connect, phones, join }
}

export async function sync({ house }: HousePhone) {
  await runSync(house.app)
  await newsFollowedUp(house.db)
}

/** They get their line back together: each fetches before the others have sent. */
export async function syncAtOnce(phones: readonly HousePhone[], clock: { aheadMs: number }) {
  async function all(step: (house: House) => unknown) {
    for (const { house, aheadMs } of phones) {
      clock.aheadMs = aheadMs
      await step(house)
    }
  }
  for (let round = 0; round <= phones.length; round++) {
    await all(({ app }) => pullChanges(app))
    await all(({ app }) => pushChanges(app))
  }
  await all(({ db }) => {
    tellNews(db)
    return newsFollowedUp(db)
  })
}

type Connect = (phone: TestApp) => Promise<void>

/**
 * Gives what puts the copy back, with which the owner replaces all that the phone has heard and done
 * since; with `connect` on a new phone, as the old one is lost.
 */
export async function backUp({ house, userId }: HousePhone, ownerId: string) {
  signInAs(house, ownerId)
  const name = await house.core.backups.make()
  const copy = await house.core.backups.file(name)
  signInAs(house, userId)
  return async (connect?: Connect) => {
    signInAs(house, ownerId)
    const phone = connect ? await otherStore(house.app.phone) : house
    await phone.core.backups.restore(copy)
    Object.assign(house, await restart(phone))
    signInAs(house, ownerId)
    if (connect) {
      await connect(house)
      await house.core.sync.switchOn('H4', true)
    }
    signInAs(house, userId)
  }
}

/** As somebody sets it up who has a copy to put back. */
async function otherStore({ network }: Phone) {
  const phone = await testStore({ network })
  phone.db.execute("UPDATE business_profile SET id = 'toko-lain'")
  return phone
}

const dead = new Error('The battery is empty')

/**
 * The battery dies after so many writes of the work, and the phone is started again: what was
 * committed is there, and nothing else.
 */
export async function dieDuring(phone: HousePhone, writes: number, work: () => Promise<unknown>) {
  const { house, userId } = phone
  const { db } = house
  let left = writes
  const execute: typeof db.execute = (...write) => {
    if (left-- <= 0) throw dead
    Object.getPrototypeOf(db).execute.apply(db, write)
  }
  Object.assign(db, { execute })
  await work().catch((error) => {
    if (error !== dead) throw error
  })
  Object.assign(house, await restart(house))
  signInAs(house, userId)
}
