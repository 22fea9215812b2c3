/*
 * Tests that old gate events are deleted by the limits of their building, and that changes made
 * under runWhileApplying are not sent to other devices. Each test gets a fresh store and a fixed
 * clock, from which daysAgo counts back. Rows are written straight into the table, so a test can
 * set up ages, corrections and time formats as it needs them.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addGateTenant } from '../../../test/gate'
import { sentBy } from '../../../test/outbox'
import { addLocation, type TestApp, testStore } from '../../../test/store'
import { appClock, isoUtc, setAppClock } from '../../db/clock'
import { insertRow } from '../../db/rows'
import { runWhileApplying, syncFlag } from '../../store/sync-flag'
import { saveKosSettings } from '../settings/kos-settings'
import { gatePresenceAt } from './gate-presence'
import { purgeOldGateEvents } from './purge-gate-events'

const DAY = 24 * 60 * 60 * 1000

let app: TestApp

beforeEach(async () => {
  setAppClock(() => new Date('2027-06-01T03:00:00.000Z'))
  app = await testStore()
})
afterEach(() => setAppClock(undefined))

const daysAgo = (days: number) => isoUtc(new Date(appClock().getTime() - days * DAY))
/**
 * Sorted by id, so the expected lists are alphabetical and say nothing about age.
 */
const left = () =>
  app.db.select<{ id: string }>('SELECT id FROM kos_gate_events ORDER BY id').map(({ id }) => id)

interface OldEvent {
  at?: string
  fixOf?: string
  occupantId?: string
}

/**
 * A given `at` wins over the number of days, which is why such calls pass 0. With fixOf the row
 * becomes a correction of the kind BATAL.
 */
function addEvent(id: string, locationId: string | null, days: number, event: OldEvent = {}) {
  const { at = daysAgo(days), fixOf = null, occupantId = null } = event
  insertRow(app.db, 'kos_gate_events', {
    id,
    location_id: locationId,
    occupant_id: occupantId,
    direction: 'KELUAR',
    subject: 'PENGHUNI',
    fix_of: fixOf,
    fix_kind: fixOf ? 'BATAL' : null,
    happened_at: at,
    at,
    created_at: at,
    updated_at: at,
  })
}

test('each building forgets its movements in its own time, with their corrections, on this phone only', async () => {
  const [long, odd] = [addLocation(app), addLocation(app)]
  // Three limits are at work: 180 days for `long`, 30 for events without a building, and for `odd`
  // something other than its 45, since 89 days stay there and 91 go.
  saveKosSettings(app.app.store(), {
    gate: { retentionDays: 30 },
    buildings: {
      [long]: { gate: { retentionDays: 180 } },
      [odd]: { gate: { retentionDays: 45 } },
    },
  })
  addEvent('long', long, 100)
  // By its own time it is 400 days old, but it stays because the movement it corrects is only 100
  // days old.
  addEvent('long-fix', long, 400, { fixOf: 'long' }) // by a phone whose battery had been empty
  addEvent('long-old', long, 181)
  addEvent('odd', odd, 89)
  addEvent('odd-old', odd, 91)
  addEvent('odd-old-fix', odd, 1, { fixOf: 'odd-old' })
  // Both corrections are a day old and still go: the chain is followed from the old movement
  // through its correction to the correction of that.
  addEvent('odd-old-fix-fix', odd, 1, { fixOf: 'odd-old-fix' })
  addEvent('nowhere', null, 29)
  addEvent('nowhere-old', null, 31)
  // Half an hour before and after the limit, as another device writes times.
  addEvent('zone', null, 0, { at: '2027-05-02T10:30:00+07:00' })
  // The limit is 2027-05-02T03:00Z, 30 days back. This time is 02:30Z and goes, the one above is
  // 03:30Z and stays, though as texts both would come after the limit.
  addEvent('zone-old', null, 0, { at: '2027-05-02T09:30:00+07:00' })
  // The empty list shows that the deletions are not queued for other devices.
  expect(await sentBy(app.db, () => purgeOldGateEvents(app.db))).toEqual([])
  expect(left()).toEqual(['long', 'long-fix', 'nowhere', 'odd', 'zone'])
  expect(await purgeOldGateEvents(app.db)).toBe(0)
})

test('more than fit into one step go, and nobody stays on record for longer than tenants were told', async () => {
  const { occupantId, locationId } = addGateTenant(app, '101')
  app.db.transaction(() => {
    // With 500 events to a step, 1,100 take three steps that delete: 500, 500 and 100.
    for (let n = 0; n < 1_100; n++) addEvent(`old-${n}`, locationId, 91, { occupantId })
  })
  const isKnown = () => gatePresenceAt(app.db, locationId).people.has(occupantId)
  expect(isKnown()).toBe(true)
  expect(await purgeOldGateEvents(app.db)).toBe(1_100)
  // The deleted events included the tenant's last movement, so the presence no longer knows this
  // person.
  expect(isKnown()).toBe(false)
})

test('what fails while nothing is sent leaves no trace, and later changes are sent again', async () => {
  const { db } = app
  addEvent('one', null, 1)
  const fail = () =>
    runWhileApplying(db, () => {
      db.execute('DELETE FROM kos_gate_events')
      throw new Error('Full')
    })
  // The error comes through to the caller, and the deletion before it is rolled back, so "one" is
  // still there.
  expect(fail).toThrow('Full')
  expect(left()).toEqual(['one'])
  const sent = await sentBy(db, () => {
    runWhileApplying(db, () => addEvent('two', null, 1))
    addEvent('three', null, 1)
  })
  // One change is sent, that of "three"; "two" was written while the flag was set.
  expect(sent).toEqual(['kos_gate_events UPSERT'])
  expect(syncFlag(db, 'applying')).toBe(false)
})
