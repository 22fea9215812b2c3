/*
 * Plays phone messages into an app wired to a pretend push service and a pretend cloud, and checks
 * which page a tap leads to. The push double goes into the store, and the core built on that store
 * hands its events on, so the tests speak to the app only through core calls, as the screens
 * would. A tap is handled in the background: the tests first poll until a message waits, then take
 * its page. The phone, store, core and cloud are shared variables, made anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cloudOfOwner } from '../../test/cloud/owner'
import { addBilledLease } from '../../test/leases'
import { testPush } from '../../test/push'
import { addRoom } from '../../test/rooms'
import { addStaff, signInAs, type TestApp, testStore } from '../../test/store'
import { setAppClock } from '../db/clock'
import { findRow } from '../db/rows'
import { sharedIds } from '../db/shared-ids'
import type { TicketList } from '../kos/tickets/ticket-list'
import type { PushData } from '../platform/push'
import { switchSyncOn } from '../sync/membership/switch-sync'
import { registerPushToken } from '../sync/push-token/register-push-token'
import { runSync } from '../sync/sync-run'
import { Core } from './core'

let phone: ReturnType<typeof testPush>['phone']
let store: TestApp & { ownerId: string }
let core: Core
let cloud: Awaited<ReturnType<typeof cloudOfOwner>>['cloud']

const ask = (method: string) => core.call('app', method, [])
/**
 * Polls, as the tap is taken up by a loop that the test can't await. The ids count from 1, so a
 * waiting message is truthy and null means none.
 */
const waiting = () => vi.waitFor(async () => expect(await ask('tappedMessage')).toBeTruthy())

/** The page that a tap leads to. */
async function tapped(data: PushData) {
  phone.tap(data)
  await waiting()
  const path = await ask('takeTappedPage')
  // Taking the page also removes the message, or the next tap in the same test would find this one
  // still waiting.
  expect(await ask('tappedMessage')).toBeNull()
  return path
}

beforeEach(async () => {
  const owner = await cloudOfOwner()
  cloud = owner.cloud
  const { phone: withMessages, push } = testPush()
  phone = withMessages
  store = await testStore({ network: cloud.network, push })
  await owner.connect(store)
  core = new Core(store.app, () => {})
})
// Work stops first, so that no job still runs when the pretend clock is taken away.
afterEach(async () => {
  await store.app.work.stop()
  setAppClock(undefined)
})

test('what a tenant reports on the link reaches the phone, and a tap opens it', async () => {
  const { app, db } = store
  const { leaseId } = addBilledLease(store, addRoom(store), { start_on: '2026-01-01' })
  db.execute("UPDATE kos_lease_occupants SET track_code = 'siti' WHERE lease_id = ?", [leaseId])
  await switchSyncOn(app.store(), 'H1')
  await runSync(app)
  await registerPushToken(app)

  const requestId = cloud.tenants.ask('siti', 'GANGGUAN', { category: 'AIR' })
  const [message] = cloud.phoneMessages.sent
  expect(message).toMatchObject({ type: 'kos_ticket' })
  // The cloud names a ticket that this phone doesn't have yet. It comes into being only when the
  // sync that the tap sets off has brought the tenant's request.
  expect(findRow(db, 'kos_tickets', message?.ticket_id)).toBeUndefined()
  // The ticket's id is derived from the request's id, so the page can be foretold before the
  // ticket exists.
  expect(await tapped(message!)).toBe(`/gangguan/${sharedIds.linkTicket(requestId)}`)
})

const tk = 'TK-20260301-0001'

// A row without a third entry expects the same page for both people, as the default applies to
// undefined only; an explicit null stays and means that a caretaker gets no page. Ids that match
// nothing fall back to the list, while a value with a slash is escaped: a/b becomes a%2Fb.
test.each<[PushData, path: string | null, forCaretaker?: string | null]>([
  [{ type: 'kos_ticket_assigned', ticket_id: 42 }, '/gangguan'],
  [{ type: 'kos_gas', ticket_id: "' OR 1=1 --" }, '/gangguan'],
  [{ type: 'kos_ticket_due' }, '/gangguan?pilih=LATE'],
  [{ type: 'kos_emergency', announcement_id: 'gone' }, '/pengumuman'],
  [{ type: 'kos_proof' }, '/bukti-transfer', null],
  [{ type: 'kos_answer' }, '/permintaan'],
  [{ type: 'kos_request' }, '/permintaan'],
  [{ type: 'kos_account' }, '/pengaturan/tagihan', null],
  [{ type: 'kos_package' }, '/paket'],
  [{ type: 'kos_facility' }, '/fasilitas'],
  [{ type: 'kos_guest' }, '/tamu-tautan'],
  [{ type: 'kos_guard_task' }, '/pos-jaga/tugas', null],
  [{ type: 'kos_wali', occupant_id: 'a/b' }, '/wali/a%2Fb'],
  [{ type: 'kos_wali' }, null],
  [{ type: 'support_reply', number: tk }, `/bantuan/laporan/${tk}?baru=1`],
  [{ type: 'support_reply', number: 'TK-2026031-0001' }, null],
  [{ type: 'announcement' }, null],
  [{}, null],
])(
  '%j opens %s for the owner, and what they may see for a caretaker',
  async (data, path, forCaretaker = path) => {
    expect(await tapped(data)).toBe(path)
    // The same message is tapped again under another session, as the page is chosen for whoever is
    // signed in when it is taken.
    signInAs(store, addStaff(store, 'PETUGAS'))
    expect(await tapped(data)).toBe(forCaretaker)
  },
)

test('a tap waits for the sign-in, and opens in the store that is then open', async () => {
  const { app } = store
  app.setUser(undefined)
  phone.tap({ type: 'kos_guest' })
  // Replaces the first tap: one message is kept per phone, so the later page is the one that
  // opens.
  phone.tap({ type: 'kos_proof' })
  await waiting()
  // Without a session the message is left in place, so it is still there after the sign-in.
  expect(await ask('takeTappedPage')).toBeNull()
  signInAs(store, store.ownerId)
  expect(await ask('takeTappedPage')).toBe('/bukti-transfer')
  expect(await ask('takeTappedPage')).toBeNull()

  await ask('enterDemo')
  const { rows } = (await core.call('tickets', 'list', ['OPEN'])) as TicketList
  const ticket_id = rows[0]!.id
  // The id comes from the demo's own tickets, so the ticket opens while the demo is open. After
  // leaving, the phone's own store doesn't know it, and the same message leads to the list.
  expect(await tapped({ type: 'kos_ticket', ticket_id })).toBe(`/gangguan/${ticket_id}`)
  await ask('leaveDemo')
  expect(await tapped({ type: 'kos_ticket', ticket_id })).toBe('/gangguan')
})

test('a message in front of the user only fetches what is new', async () => {
  await switchSyncOn(store.app.store(), 'H1')
  await runSync(store.app)
  const pulls = () => cloud.receivedBy('GET /api/v1/sync/pull').length
  // Counted after a first sync, so that only pulls set off by the messages add to it.
  const before = pulls()
  phone.receive({ type: 'announcement' })
  phone.receive({ type: 'kos_wali' })
  phone.receive({ type: 'kos_guest' })
  await vi.waitFor(() => expect(pulls()).toBe(before + 1))
  // Only an opened message is kept for a page; one that is merely received never moves the user.
  expect(await ask('tappedMessage')).toBeNull()

  // A support reply takes another way than house news: it asks for the support tickets instead of
  // syncing.
  phone.receive({ type: 'support_reply', number: tk })
  const asked = () => cloud.receivedBy('GET /api/v1/support/tickets').length
  await vi.waitFor(() => expect(asked()).toBe(1))
})
