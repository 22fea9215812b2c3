/*
 * Plays two phones that record events for the same gas facility while out of touch, then syncs
 * them and expects one shared result. Each step builds on the stock and status left by the step
 * before, so their order matters. The moments are set by hand, because the order of the events
 * decides what the facility ends up as.
 */
import { afterEach, expect, test } from 'vitest'
import { setMoment } from '../../../test/bills'
import { sharedStore, sync } from '../../../test/shared-store'
import type { TestApp } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { changeRow, findRow } from '../../db/rows'
import { resolveCurrentLocationId } from '../../store/locations'
import { addFacilitiesFromTemplates } from './add-facilities'
import { saveFacilityCostRule } from './change-facility'
import { type FacilityEvent, recordFacilityEvent } from './facility-events'

// Keeps a moment set here from reaching other tests.
afterEach(() => setAppClock(undefined))

/**
 * Names no facility in its query, so it relies on the test adding just one.
 */
const gasOf = ({ db }: TestApp) => {
  const { status, stock } = db.selectOne<{ status: string; stock: string }>(
    'SELECT status, stock_json AS stock FROM kos_facilities',
  )!
  return [status, JSON.parse(stock)]
}

test('what two phones bought and swapped counts together, and what is broken stays so', async () => {
  const { cloud, first, join } = await sharedStore()
  setMoment('2026-02-27T03:00:00Z')
  const location = resolveCurrentLocationId(first.db)
  const [gas = ''] = addFacilitiesFromTemplates(first.app.store(), ['GAS'], location)
  await sync(first, first)
  const second = await join()
  expect(gasOf(second)).toEqual(['NORMAL', { inUse: 1, spare: 2 }])
  const record = ({ app }: TestApp, event: string, quantity?: number) =>
    recordFacilityEvent(app.store(), gas, { event, ...(quantity && { quantity }) } as FacilityEvent)
  const agree = async () => {
    for (let round = 0; round < 3; round++) await sync(first, second)
    expect(gasOf(second)).toEqual(gasOf(first))
    const { cursor } = cloud.sync.log()
    for (let round = 0; round < 2; round++) await sync(first, second)
    // Once both phones agree, more rounds must write nothing new to the log; otherwise the phones
    // would keep answering each other's corrections.
    expect(cloud.sync.log().cursor).toBe(cursor)
    return gasOf(first)
  }

  // Starts from spare 2: the first phone goes to 5, then 4, while the second, unaware of that,
  // goes from 2 to 6. Replayed together it is 2 + 3 - 1 + 4 = 8.
  record(first, 'BUY', 3)
  record(first, 'SWAP')
  setMoment('2026-02-27T03:01:00Z')
  record(second, 'BUY', 4)
  expect(await agree()).toEqual(['NORMAL', { inUse: 1, spare: 8 }])

  record(first, 'BROKEN')
  setMoment('2026-02-27T03:05:00Z')
  // The second phone has not heard of BROKEN and writes the same row later, still as NORMAL. The
  // recorded event must win over that newer row.
  saveFacilityCostRule(second.app.store(), gas, { costRule: 'PATUNGAN' })
  expect(await agree()).toEqual(['RUSAK', { inUse: 1, spare: 8 }])

  // As another device may say that knows no such events.
  const needsCheck = { status: 'PERLU_CEK' }
  // No check tells of PERLU_CEK, so isTold is false and the status stays, though the last event is
  // BROKEN.
  changeRow(second.db, 'kos_facilities', findRow(second.db, 'kos_facilities', gas)!, needsCheck)
  expect(await agree()).toEqual(['PERLU_CEK', { inUse: 1, spare: 8 }])

  // The clock of the one is behind.
  setMoment('2026-02-27T02:55:00Z')
  // Recorded at an earlier clock time than BROKEN, yet it must count as the later event.
  record(second, 'FIXED')
  expect(await agree()).toEqual(['NORMAL', { inUse: 1, spare: 8 }])
})
