/*
 * Covers the path of a tenant's request from the cloud into the inbox, and the decision that takes
 * it out again. The first test uses a phone with sync to check that the request and its picture
 * can be reached; the second works on a local store and checks that a decision is final and leaves
 * the sent fields in place.
 */
import { expect, test } from 'vitest'
import { connectedStore } from '../../../test/cloud/connected-phones'
import { receiveRequest } from '../../../test/cloud/tenants'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { testStore } from '../../../test/store'
import { findRow, updateRow } from '../../db/rows'
import { switchSyncOn } from '../../sync/membership/switch-sync'
import { runSync } from '../../sync/sync-run'
import { countLinkInbox, listLinkInbox } from './link-inbox'
import { decideLinkRequest, jsonMapOrEmpty, linkRequestFileIds } from './link-requests'

test('what a tenant sends on the page is there after the next pull, with its pictures', async () => {
  const phone = await connectedStore()
  const { app, db, cloud } = phone
  const { leaseId } = addBilledLease(phone, addRoom(phone), { start_on: '2026-12-01' })
  const track_code = db.selectOne('SELECT track_code FROM kos_lease_occupants')!
    .track_code as string
  await switchSyncOn(app.store(), 'H1')
  // The lease goes up before the tenant asks, since the request is sent under the track code of
  // its occupant.
  await runSync(app)

  const photos = [new Blob(['picture'], { type: 'image/png' })]
  const id = cloud.tenants.ask(
    track_code,
    'BUKTI',
    { invoiceId: 'i1', amount: 500_000 },
    { photos },
  )
  await runSync(app)
  expect(listLinkInbox(db, true)).toMatchObject([
    { type: 'PROOF', request: { id, lease_id: leaseId }, details: { amount: 500_000 } },
  ])
  const [fileId] = linkRequestFileIds(db, id)
  const picture = await app.cloud.getBytes(`/api/v1/kos/link-files/${fileId}`)
  expect(picture).toBeDefined()
})

test('a request is decided once, and keeps what the tenant wrote', async () => {
  const { app, db } = await testStore()
  const id = receiveRequest({ db }, { leaseId: null }, 'BUKTI', { invoiceId: 'i1', amount: 5 })
  const store = app.store()
  expect(countLinkInbox(db)).toBe(1)
  decideLinkRequest(store, id, { decision: 'ACCEPTED', amount: 4 })
  const { payload_json, version } = findRow(db, 'kos_link_requests', id)!
  // The decision is merged into the payload: the decided amount 4 replaces the 5 that was sent,
  // while invoiceId stays.
  expect(jsonMapOrEmpty(payload_json)).toMatchObject({
    ...{ invoiceId: 'i1', amount: 4, decision: 'ACCEPTED', decided_by: store.session.userId },
  })
  expect(version).toBe(2)
  expect(countLinkInbox(db)).toBe(0)
  const again = () => decideLinkRequest(store, id, { decision: 'DONE' })
  expect(again).toThrow('Sudah diputuskan di HP lain')

  // Breaking the JSON loses the decision with it, so the request is listed as waiting again, with
  // empty details instead of an error.
  updateRow(db, 'kos_link_requests', { payload_json: '{broken' }, 'id = ?', [id])
  expect(listLinkInbox(db, true)).toMatchObject([{ request: { id }, details: {} }])
})
