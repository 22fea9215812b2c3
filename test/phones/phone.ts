import type { House } from '../money/house'
import { restart, signInAs } from '../store'

/** One of several phones of a house, with the person who carries it. */
export interface HousePhone {
  name: string
  house: House
  userId: string
  /** How far its clock is ahead of the right time. */
  aheadMs: number
}

const dead = new Error('The battery is empty')

/**
 * The battery dies after so many writes of the work, and the phone is started again: what was
 * committed is there, and nothing else.
 */
export async function dieDuring(
  { house, userId }: HousePhone,
  writes: number,
  work: () => Promise<unknown>,
) {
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
