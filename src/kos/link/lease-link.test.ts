import { expect, test } from 'vitest'
import type { Fault } from '../../../test/cloud/stand-in'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { sharedStore, sync } from '../../../test/shared-store'
import { activityLog, addStaff, signInAs } from '../../../test/store'
import { findRow, updateRow } from '../../db/rows'
import { updateSyncSettings } from '../../store/sync-settings'
import { insertLeaseOccupant } from '../leases/lease-occupants'
import { welcomeWaText } from '../leases/welcome-text'
import { setStaffRights } from '../staff-jobs/staff-jobs'

const PUBLISH = 'PUT /api/v1/kos/link-docs/:id'

/**
 * Makes a lease with its holder and an added occupant, who is the customer of a second lease. It
 * syncs before returning, so tests begin with a cloud that knows these rows. `links` and `lease`
 * are functions so that each call reads the present state.
 */
async function leaseOfTwo() {
  const { cloud, first } = await sharedStore()
  const roomId = addRoom(first, { code: 'A1' })
  const { leaseId, customerId } = addBilledLease(
    first,
    roomId,
    { start_on: '2026-01-15' },
    { electricity: { mode: 'TERMASUK' } },
  )
  const other = addBilledLease(first, addRoom(first, { code: 'A2' }), { start_on: '2026-01-15' })
  const added = { leaseId, customerId: other.customerId, fromOn: '2026-01-15' }
  insertLeaseOccupant(first.db, { ...added, role: 'TAMBAHAN' })
  updateRow(first.db, 'customers', { phone: '081234567890' }, 'id = ?', [customerId])
  await sync(first)
  const links = () => first.core.leases.page(leaseId).links!
  const lease = () => findRow(first.db, 'kos_leases', leaseId)!
  return { cloud, phone: first, leaseId, links, lease }
}

test('each occupant has a link of their own, which a new one replaces', async () => {
  const { cloud, phone, links } = await leaseOfTwo()
  // The holder comes second in the list, marked `(penanggung)`. Both people have the same name, so
  // the position and the phone number tell them apart.
  const holder = () => links().occupants[1]!
  expect(links()).toMatchObject({
    syncNote: null,
    occupants: [{ title: 'Sari Wijaya' }, { title: 'Sari Wijaya (penanggung)' }],
  })
  const { id, link } = holder()
  const { url } = link!
  expect(url).toMatch(/^https:\/\/kos\.example\/c\/[-\w]{16}$/)
  expect(link).toMatchObject({
    phone: '081234567890',
    text: `Halo Sari Wijaya, ini tautan kamar Anda untuk melihat tagihan dan kuitansi: ${url}`,
  })

  // Read before the new code is made, to show that the row goes up by exactly one version.
  const { version } = findRow(phone.db, 'kos_lease_occupants', id)!
  const code = phone.core.leaseLinks.rotate(id)
  expect(holder().link?.url).toBe(`https://kos.example/c/${code}`)
  expect(findRow(phone.db, 'kos_lease_occupants', id)).toMatchObject({ version: version! + 1 })
  expect(activityLog(phone, { action: 'KOS_LINK_ROTATE', entityId: id })).toHaveLength(1)
  // The tenant's page depends on the cloud, so the new code has to arrive there and not just on
  // the phone.
  await sync(phone)
  expect(cloud.sync.log().row('kos_lease_occupants', id)?.data).toMatchObject({ track_code: code })

  // Without a network the links are still there; without sync they lead nowhere.
  cloud.fail('*', { breaks: 'before' })
  expect(holder().link).not.toBeNull()
  updateSyncSettings(phone.db, { enabled: false })
  expect(links().syncNote).toBe('Nyalakan sinkron dulu supaya tautan penghuni aktif.')
})

// Someone with the role `PETUGAS` still sees the links for sending, but has no agreement part.
// `rotate` throws at once while `publishAgreement` rejects, hence the two forms of the check.
test('who may not change settings or leases sends links, and no more', async () => {
  const { phone, leaseId, links } = await leaseOfTwo()
  signInAs(phone, addStaff(phone, 'PETUGAS'))
  const [occupant] = links().occupants
  expect(occupant?.link?.canRotate).toBe(false)
  expect(links().agreement).toBeNull()
  expect(() => phone.core.leaseLinks.rotate(occupant!.id)).toThrow('tidak memiliki akses')
  await expect(phone.core.leaseLinks.publishAgreement(leaseId)).rejects.toThrow(
    'tidak memiliki akses',
  )
})

test.each(['SATPAM', 'TEKNISI'])(
  'the page with the codes of parcels stays closed to %s',
  async (job) => {
    const { phone, leaseId, links } = await leaseOfTwo()
    // Two ways in which a link could get out: the data of the lease page and the welcome message.
    const shown = () => [
      JSON.stringify(phone.core.leases.page(leaseId)),
      welcomeWaText(phone.app.store(), leaseId),
    ]
    const { url } = links().occupants[1]!.link!
    // Checked first with the full rights, so that the absence further down comes from the job and
    // not from a text that never had the link.
    for (const text of shown()) expect(text).toContain(url)
    const userId = addStaff(phone, 'PETUGAS')
    setStaffRights(phone.app.store(), userId, { job })
    signInAs(phone, userId)
    expect(links()).toBeNull()
    for (const text of shown()) expect(text).not.toMatch(/\/c\/|tautan/i)
  },
)

// Three ways to fail: an error status, a broken connection, and a WiFi login page that answers in
// place of the cloud and isn't the expected JSON.
test.each<[string, Fault]>([
  ['refused', { answer: { status: 413, json: { code: 'TOO_LONG', message: 'Terlalu panjang' } } }],
  ['lost', { breaks: 'before' }],
  ['stopped by the WiFi', { answer: { text: '<html>Masuk ke WiFi</html>' } }],
])('an agreement that was %s leaves the one that tenants can read', async (_how, fault) => {
  const { cloud, phone, leaseId, lease } = await leaseOfTwo()
  const publish = () => phone.core.leaseLinks.publishAgreement(leaseId)
  await publish()
  const { terms_text_hash: hash, version } = lease()
  expect(cloud.linkPages.agreements.get(leaseId)).toMatchObject({
    title: expect.stringContaining('PERJANJIAN'),
    lines: expect.arrayContaining([expect.stringContaining('A1')]),
    textHash: hash,
  })
  // Publishing the same text again leaves the version alone, so the lease isn't synced for
  // nothing.
  await publish()
  expect(lease().version).toBe(version)

  // The deposit is part of the text, so this gives the agreement a new hash.
  updateRow(phone.db, 'kos_leases', { deposit_idr: 750_000 }, 'id = ?', [leaseId])
  cloud.fail(PUBLISH, fault)
  await expect(publish()).rejects.toThrow()
  // The lease keeps the old hash until the cloud has accepted the new text. Otherwise answers to
  // the text that tenants can still read would count as outdated.
  expect(lease().terms_text_hash).toBe(hash)
  await publish()
  expect(lease().terms_text_hash).not.toBe(hash)
  expect(cloud.linkPages.agreements.get(leaseId)?.textHash).toBe(lease().terms_text_hash)
})

// With sync off, the call stops before it sends or stores anything: the cloud has no agreement and
// the lease no hash.
test('nothing is published while no page could show it', async () => {
  const { cloud, phone, leaseId, lease } = await leaseOfTwo()
  updateSyncSettings(phone.db, { enabled: false })
  await expect(phone.core.leaseLinks.publishAgreement(leaseId)).rejects.toThrow(
    'Nyalakan sinkron dulu',
  )
  expect(cloud.linkPages.agreements.size).toBe(0)
  expect(lease().terms_text_hash).toBeNull()
})

// Takes a room check and a settlement through the app's own calls and looks for their marks in the
// cloud. An answer names such a mark as its `revision`.
test('what a tenant is asked to agree to gets to the cloud with the mark that the answer names', async () => {
  const { cloud, phone, leaseId } = await leaseOfTwo()
  const { inspections, leases, moveOuts } = phone.core
  const checkId = inspections.start('MASUK', leaseId)
  inspections.finish(checkId)
  expect(inspections.page(checkId).signing?.hasLink).toBe(true)
  inspections.sendToLink(checkId)
  // Gives the lease an end date before the settlement is started.
  leases.giveNotice(leaseId, '2027-01-31')
  const { choices, refundMethod } = moveOuts.start(leaseId)
  const moveOutId = moveOuts.save(leaseId, choices, refundMethod)
  moveOuts.markSent(leaseId)
  await sync(phone)

  const inCloud = (table: string, id: string) => cloud.sync.log().row(table, id)?.data
  const check = inCloud('kos_inspections', checkId)
  expect(check?.status).toBe('SELESAI')
  // 64 hexadecimal digits, the length of a 256-bit hash.
  expect(JSON.parse(String(check?.template_json)).linkHash).toMatch(/^[\da-f]{64}$/)
  const moveOut = inCloud('kos_moveouts', moveOutId)
  expect(moveOut?.status).toBe('DIKIRIM')
  expect(JSON.parse(String(moveOut?.lines_json)).hash).toMatch(/^[\da-f]{64}$/)

  updateSyncSettings(phone.db, { enabled: false })
  expect(inspections.page(checkId).signing?.hasLink).toBe(false)
})

// Each case changes a few columns of the lease. The channel is named for `LINK` alone, an ended
// lease shows its agreement but can't publish it, and a booked one shows no agreement part.
test.each([
  [{ agreed_at: null }, { text: 'Perjanjian belum disetujui.', canPublish: true }],
  [
    { agreed_at: '2026-01-05T09:00:00.000Z', agreed_channel: 'LINK' },
    { text: 'Perjanjian disetujui 5 Jan 2026 lewat tautan.', canPublish: true },
  ],
  [
    // Already the next day in Jakarta.
    { agreed_at: '2026-01-05T20:00:00.000Z', agreed_channel: 'PAPER', status: 'SELESAI' },
    { text: 'Perjanjian disetujui 6 Jan 2026.', canPublish: false },
  ],
  [{ status: 'DIPESAN' }, null],
])('a lease with %j says of its agreement %j', async (lease, agreement) => {
  const { phone, leaseId, links } = await leaseOfTwo()
  updateRow(phone.db, 'kos_leases', lease, 'id = ?', [leaseId])
  expect(links().agreement).toEqual(agreement)
})
