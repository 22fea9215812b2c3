/*
 * Follows what tenants send from their page: it arrives by sync or is put straight into the
 * database, shows in the inbox, and leaves the count once somebody decides it. The tests cover the
 * pictures that come along, that a request can be decided a single time, and how each kind of
 * request is worded for the staff.
 */
import { expect, test } from 'vitest'
import { connectedStore } from '../../../test/cloud/connected-phones'
import { receiveRequest } from '../../../test/cloud/tenants'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, testStore } from '../../../test/store'
import { findRow, updateRow } from '../../db/rows'
import { switchSyncOn } from '../../sync/membership/switch-sync'
import { runSync } from '../../sync/sync-run'
import { countLinkInbox, listLinkInbox } from '../link/link-inbox'
import { decideLinkRequest, jsonMapOrEmpty, linkRequestFileIds } from './link-requests'

test('what a tenant sends on the page is there after the next pull, with its pictures', async () => {
  const phone = await connectedStore()
  const { app, db, cloud } = phone
  const { leaseId } = addBilledLease(phone, addRoom(phone), { start_on: '2026-12-01' })
  const track_code = db.selectOne('SELECT track_code FROM kos_lease_occupants')!
    .track_code as string
  // The first sync has to come before the tenant asks: it brings the lease to the cloud, where the
  // track code is looked up.
  await switchSyncOn(app.store(), 'H1')
  await runSync(app)

  const photos = [new Blob(['picture'], { type: 'image/png' })]
  const id = cloud.tenants.ask(
    track_code,
    'BUKTI',
    { invoiceId: 'i1', amount: 500_000 },
    { photos },
  )
  // Only this second run pulls the request, which until now exists in the cloud alone.
  await runSync(app)
  expect(listLinkInbox(db, true)).toMatchObject([
    { type: 'PROOF', request: { id, lease_id: leaseId }, details: { amount: 500_000 } },
  ])
  // The pull brings the ids of the pictures; the bytes are fetched from the cloud by id.
  const [fileId] = linkRequestFileIds(db, id)
  const picture = await app.cloud.getBytes(`/api/v1/kos/link-files/${fileId}`)
  expect(picture).toBeDefined()
})

test('a request is decided once, and keeps what the tenant wrote', async () => {
  const { app, db } = await testStore()
  const id = receiveRequest({ db }, { leaseId: null }, 'BUKTI', { invoiceId: 'i1', amount: 5 })
  const store = app.store()
  expect(countLinkInbox(db)).toBe(1)
  // The decision is merged into the tenant's payload: amount goes from 5 to 4, while invoiceId,
  // which the decision doesn't name, stays.
  decideLinkRequest(store, id, { decision: 'ACCEPTED', amount: 4 })
  const { payload_json, version } = findRow(db, 'kos_link_requests', id)!
  expect(jsonMapOrEmpty(payload_json)).toMatchObject({
    invoiceId: 'i1',
    amount: 4,
    decision: 'ACCEPTED',
    decided_by: store.session.userId,
  })
  // One decision is one change of the row, from version 1 to 2.
  expect(version).toBe(2)
  expect(countLinkInbox(db)).toBe(0)
  // Even another decision is refused, as the first may have been made on another phone.
  const again = () => decideLinkRequest(store, id, { decision: 'DONE' })
  expect(again).toThrow('Sudah diputuskan di HP lain')

  // A payload that can't be read counts as an empty map, so one damaged row doesn't take the whole
  // list down.
  updateRow(db, 'kos_link_requests', { payload_json: '{broken' }, 'id = ?', [id])
  expect(listLinkInbox(db, true)).toMatchObject([{ request: { id }, details: {} }])
})

test('the inbox says what tenants ask for until somebody has seen to it', async () => {
  const store = await testStore()
  const { core, db } = store
  const { leaseId } = addBilledLease(store, addRoom(store), { start_on: '2027-01-01' })
  const from = { leaseId }
  // Gives each request its own minute, so the order of the inbox is known.
  const minute = (n: number) => ({ at: `2027-03-05T03:0${n}:00.000Z` })
  // This one never appears in the summaries below.
  receiveRequest(store, from, 'BUKTI', { invoiceId: 'i1', amount: 5 }) // has its own page
  const siti = { ...minute(0), typedName: 'Siti' }
  // 0 months asks for a lease that runs on by the month, and a typed name is shown in place of the
  // holder's.
  const first = receiveRequest(store, from, 'PERPANJANG', { months: 0 }, siti)
  receiveRequest(store, from, 'PERPANJANG', { months: 3 }, minute(1))
  receiveRequest(store, from, 'KELUAR', { date: '2027-04-30' }, minute(2))
  receiveRequest(store, { leaseId: null }, 'TOKEN_HABIS', {}, minute(3))
  receiveRequest(store, from, 'KLAIM_PAKET', { awb: 'JNE1' }, minute(4))
  const question = { subject: 'HITUNG_KELUAR', note: 'Kok kurang?' } as const
  receiveRequest(store, from, 'SETUJU', question, minute(5))
  // The hash doesn't match the present contract text, so the summary says that an old version was
  // agreed to.
  const oldText = { subject: 'KONTRAK', answer: 'SETUJU', textHash: 'old' } as const
  receiveRequest(store, from, 'SETUJU', oldText, minute(6))
  const summaries = () => core.links.inbox().map(({ summary }) => summary)
  const all = [
    'Minta perpanjang bulanan',
    'Minta perpanjang 3 bulan',
    'Rencana keluar 30 Apr 2027',
    'Token hampir habis',
    'Paket saya tidak ada (resi JNE1)',
    'Pertanyaan hitung keluar',
    'Menyetujui perjanjian versi lama',
  ]
  expect(summaries()).toEqual(all)
  // Cuts off the last part after a dot, leaving room and name. A request without a lease has
  // neither, hence the dash and the empty name.
  const froms = core.links.inbox().map(({ from }) => from.replace(/ · [^·]*$/, ''))
  expect([froms[0], froms[1], froms[3]]).toEqual(['101 · Siti', '101 · Sari Wijaya', '- · '])

  core.links.markDone(first)
  expect(summaries()).toEqual(all.slice(1))
  expect(activityLog(store, { action: 'KOS_LINK_REQUEST_DONE' })).toHaveLength(1)
  expect(() => core.links.markDone(first)).toThrow('Sudah diputuskan di HP lain')
  signInAs(store, addStaff(store, 'GUDANG'))
  // The request is already done, yet the answer is about access: the right is checked before the
  // state. Neither refused try adds to the activity log.
  expect(() => core.links.markDone(first)).toThrow('tidak memiliki akses')
  expect(activityLog({ db }, { action: 'KOS_LINK_REQUEST_DONE' })).toHaveLength(1)
})
