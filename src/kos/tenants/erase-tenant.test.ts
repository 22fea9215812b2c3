/*
 * Erases tenants in a test store and then reads the tables, the picture files and the activity
 * log. Before each test one customer is saved with a finished lease on which they live, a state
 * that erasing accepts, so a test adds only what it is about. Rows planted through add carry a
 * stamp far ahead of the clock, against which erasing has to win. Calls go through app.core as
 * whoever is signed in, so signInAs decides which role and permission checks are met.
 */
import { beforeEach, expect, test } from 'vitest'
import { addLease, addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import type { NewRow, Row, TableName } from '../../db/schema/tables'
import { insertLeaseOccupant } from '../leases/lease-occupants'
import { checkTenantErasable } from './erase-refusal'
import { saveTenant } from './save-tenant'

let app: Awaited<ReturnType<typeof testStore>>
let customerId: string
let leaseId: string
let occupantId: string

beforeEach(async () => {
  app = await testStore()
  customerId = saveTenant(app.app.store(), {
    name: 'Sari Wijaya',
    phone: '0812-3456-7890',
    nickname: 'Ayi',
    emergencyPhone: '081311112222',
  })
  leaseId = leaseOf(customerId)
  occupantId = liveIn(leaseId, customerId)
})

const leaseOf = (customer_id: string, status = 'SELESAI') =>
  addLease(app, addRoom(app), { customer_id, status }, { name: 'Orang lain' })

const liveIn = (lease: string, customer: string, role: 'PENANGGUNG' | 'TAMBAHAN' = 'PENANGGUNG') =>
  insertLeaseOccupant(app.db, { leaseId: lease, customerId: customer, role, fromOn: '2026-01-05' })

type New<T extends TableName> = Omit<NewRow<T>, 'id' | 'created_at' | 'updated_at'>

/** A row that another phone, whose clock is ahead, has written. */
const LATER = '2099-01-01T00:00:00.000Z'
/**
 * row is spread last, so a column given there beats the default stamp; credit uses this to blank
 * updated_at. The id that comes back is the one made here, for linking rows to each other.
 */
function add<T extends TableName>(table: T, row: New<T>): string {
  const stamps = { ...newRow(), updated_at: LATER }
  insertRow(app.db, table, { ...stamps, ...row } as never)
  return stamps.id
}

const rows = <T extends TableName>(table: T) =>
  app.db.select<Row<T>>(`SELECT * FROM "${table}" ORDER BY created_at, id`)

const erase = (reason = 'Diminta', id = customerId) => app.core.tenants.erase(id, reason)

/** Every text of the database that still holds one of these words, but for the activity log. */
function tracesOf(words: string[]) {
  // The table names come from the database itself, so a new table is searched without being listed
  // here. The search heeds case, which is why SARI is looked for beside Sari W.
  const tables = app.db.select<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT IN ('audit_logs', 'users')",
  )
  return tables.flatMap(({ name }) =>
    app.db
      .select(`SELECT * FROM "${name}"`)
      // A random id may have any digits.
      .map((row) => JSON.stringify(row).replace(/[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}/g, ''))
      .filter((text) => words.some((word) => text.includes(word)))
      .map((text) => `${name}: ${text}`),
  )
}

test('nothing tells any more who somebody was, and what they paid is still there', async () => {
  // Entered twice, and merged twice: the oldest record still has the first name they gave.
  const [old, oldest] = ['0814', '0815'].map((start) =>
    saveTenant(app.app.store(), { name: 'Sari W. Wijaya', phone: `${start}55556666` }),
  ) as [string, string]
  // With both updates the chain runs from oldest to old to customerId. Erasing has to follow it
  // over two steps, or the name, number and lease of the oldest record would be missed.
  updateRow(app.db, 'customers', { merged_into: customerId }, 'id = ?', [old])
  updateRow(app.db, 'customers', { merged_into: old }, 'id = ?', [oldest])
  const oldLease = leaseOf(oldest)

  const lease = { lease_id: leaseId }
  const moment = { at: LATER }
  const vehicle_id = add('kos_lease_vehicles', { ...lease, plate: 'B 1234 SARI' })
  add('kos_lease_vehicles', { lease_id: oldLease, plate: 'B 77 SARI' })
  add('kos_gate_cards', { vehicle_id, code: 'DK1.x' })
  add('kos_guest_stays', {
    ...lease,
    unit_id: 'u',
    number: 'T1',
    guest_name: 'Tamu Sari Wijaya',
    from_on: '2026-02-01',
    to_on: '2026-02-02',
  })
  add('kos_prospects', { ...lease, name: 'Sari Wijaya', phone: '081234567890' })
  const guardian = { occupant_id: occupantId, name: 'Ibu Sari Wijaya', relation: 'IBU' }
  add('kos_guardians', { ...guardian, status: 'AKTIF', track_code: 'a' })
  add('kos_guardians', { ...guardian, status: 'DITOLAK', track_code: 'b' })
  const request = { guardian_id: 'g', occupant_id: occupantId, ...moment }
  add('kos_guardian_requests', { ...request, kind: 'HUBUNGI', note: 'Telepon Sari Wijaya' })
  add('kos_guardian_requests', { ...request, kind: 'DIBACA_PENGHUNI', note: 'request-1' })
  add('kos_guard_tasks', {
    request_id: 'r',
    occupant_id: occupantId,
    kind: 'HUBUNGI',
    note: 'Sari Wijaya',
  })
  add('kos_identity_cloud', { customer_id: customerId, nik_enc: 'Sari Wijaya' })
  add('kos_link_requests', { ...moment, occupant_id: occupantId, kind: 'BUKTI', typed_name: 'Ayi' })
  add('customer_reminders', { customer_id: customerId, kind: 'KOS_BILL', message: 'Halo Ayi' })
  // This is 0812-3456-7890 in another form. Messages are matched by normalised number, so it goes
  // and the next one stays; that works only while the customer's own number is still stored.
  add('outgoing_messages', { channel: 'WHATSAPP_CLOUD', to: '6281234567890', body: 'Halo Ayi' })
  add('outgoing_messages', { channel: 'WHATSAPP_CLOUD', to: '6285500000000', body: 'Halo Budi' })
  const lines = { sentence: 'Kembalikan Rp100.000 ke Sari Wijaya.', hash: 'h', later: 1 }
  add('kos_moveouts', { ...lease, lines_json: JSON.stringify(lines) })
  const parcel = { number: 'P1', recipient_name: 'Sari Wijaya', claim_note: 'Paket Ayi' }
  const package_id = add('kos_packages', { customer_id: customerId, ...parcel })
  const detail_json = JSON.stringify({ kind: 'BARANG', recipientName: 'Sari Wijaya' })
  add('kos_package_logs', { package_id, event: 'MASUK', at: LATER, detail_json })
  const agreement = { subject: 'KONTRAK', channel: 'LINK', signer_name: 'Sari Wijaya' }
  add('kos_lease_agreements', { ...lease, ...moment, ...agreement, ip_hash: 'x' })

  const vehicles = rows('kos_lease_vehicles').map(({ id }) => id)
  // 34567890 finds 081234567890 and 6281234567890, 3456-7890 the number as typed, 55556666 both
  // merged records, and 1111 the emergency number 081311112222.
  const words = ['Sari W', 'SARI', 'Ayi', '34567890', '3456-7890', '55556666', '1111']
  // Without this, an empty result after erasing would prove nothing, as the search might have
  // missed the planted texts all along.
  expect(tracesOf(words).length).toBeGreaterThan(20)
  await erase(' Diminta ')

  expect(tracesOf(words)).toEqual([])
  expect(rows('customers').map(({ name }) => name)).toContain('Penghuni dihapus')
  expect(findRow(app.db, 'kos_leases', leaseId)).toMatchObject({ customer_id: customerId })
  expect(rows('outgoing_messages')).toMatchObject([{ body: 'Halo Budi' }])
  expect(JSON.parse(rows('kos_moveouts')[0]!.lines_json!)).toEqual({
    ...lines,
    sentence: 'Kembalikan Rp100.000 ke Penghuni dihapus.',
  })
  // Both guardians lose their name, but only the active one is revoked. The one who was turned
  // down keeps that status and an empty revoked_by.
  expect(rows('kos_guardians')).toMatchObject([
    { name: 'Wali dihapus', status: 'DICABUT', revoked_by: 'HAPUS_DATA', requests_on: 0 },
    { name: 'Wali dihapus', status: 'DITOLAK', revoked_by: null, requests_on: 0 },
  ])
  expect(rows('kos_guardian_requests').map(({ note }) => note)).toEqual([null, 'request-1'])
  expect(rows('kos_package_logs')).toMatchObject([{ detail_json: '{"kind":"BARANG"}' }])
  expect(rows('kos_gate_cards')).toMatchObject([{ revoke_reason: 'KELUAR_KOS' }])
  // The log gets the trimmed reason only. With before and after null it can't become the place
  // where the erased name lives on.
  expect(activityLog(app, { action: 'ERASE' })).toMatchObject([
    { entity: 'customers', entity_id: customerId, note: 'Diminta', before: null, after: null },
  ])

  // Each is newer than what the other phones have, or they would bring it back.
  for (const table of [
    ...(['kos_lease_vehicles', 'kos_gate_cards', 'kos_guest_stays', 'kos_prospects'] as const),
    ...(['kos_guardians', 'kos_guard_tasks', 'kos_identity_cloud', 'kos_moveouts'] as const),
    ...(['kos_packages', 'kos_lease_agreements', 'kos_link_requests'] as const),
  ]) {
    for (const row of rows(table)) {
      // The current time is far behind LATER and would lose against the stored stamp, so the new
      // stamp has to be pushed past it. ISO stamps of one form compare correctly as text. An
      // untouched row has version 1, so 2 means that it was written exactly once.
      expect([table, row.version, row.updated_at! > LATER]).toEqual([table, 2, true])
    }
  }
  expect(rows('customer_reminders')[0]!.updated_at > LATER).toBe(true)
  // saveTenant records a consent at each call, so the customer and the two merged records have one
  // each, and all three must have been rewritten.
  expect(rows('customer_consents').map(({ version }) => version)).toEqual([2, 2, 2])
  expect(rows('kos_lease_vehicles').map(({ id }) => id)).toEqual(vehicles)
})

test('pictures go with their files, once the rows are gone for sure', async () => {
  const inspection_id = add('kos_inspections', { lease_id: leaseId, unit_id: 'u', kind: 'MASUK' })
  const item = { inspection_id, code: 'kasur', label: 'Kasur', note: 'Noda kopi' }
  const itemId = add('kos_inspection_items', { ...item, photo_ids_json: '["x"]', qty: 1 })
  const signed = { lease_id: leaseId, subject: 'CEK_MASUK', channel: 'IN_STORE', at: LATER }
  const agreementId = add('kos_lease_agreements', signed)
  const packageId = add('kos_packages', { customer_id: customerId, number: 'P1', photo_id: 'x' })
  const { files } = app.app.phone
  // The first five hang on the tenant or their lease and cover each way in which erasePhotos finds
  // a picture; SIGNATURE and HITUNG_KELUAR share one agreement. The last two belong to nobody who
  // is erased and must stay.
  const owners = [
    ['INSPECTION_ITEM', itemId],
    ['SIGNATURE', agreementId],
    ['HITUNG_KELUAR', agreementId],
    ['LEASE_DOC', leaseId],
    ['PACKAGE', packageId],
    ['METER', 'reading'],
    ['LEASE_DOC', 'other-lease'],
  ] as const
  for (const [owner_type, owner_id] of owners) {
    // The file is named after the id of its row. Erasing works out the path from that id, so a
    // file under another name would be left behind.
    await files.write(`kos_photos/${add('kos_photos', { owner_type, owner_id })}.jpg`, picture)
  }
  const card = { ...newRow(), customer_id: customerId, captured_at: LATER }
  insertRow(app.db, 'kos_identity_docs', { ...card, photo_file_enc: 'kos_ktp/card.bin' })
  await files.write('kos_ktp/card.bin', picture)

  const allFiles = async () => [
    ...(await files.list('kos_photos')),
    ...(await files.list('kos_ktp')),
  ]
  // The card may only be deleted by who may see it, and the rest doesn't go without it.
  signInAs(app, withoutCards())
  // The role ADMIN and customers.manage let this person past the first checks, so the refusal
  // comes from the card, inside the transaction. Files are removed only after the commit, so both
  // rows and files must still equal this snapshot.
  const before = [rows('customers'), rows('kos_photos'), await allFiles()]
  await expect(erase()).rejects.toThrow('Anda tidak memiliki akses')
  expect([rows('customers'), rows('kos_photos'), await allFiles()]).toEqual(before)

  signInAs(app, app.ownerId)
  await erase()
  // Photo rows stay and are only marked with deleted_at, so they have to be filtered here, whereas
  // the identity rows below are really gone.
  const kept = rows('kos_photos').filter(({ deleted_at }) => !deleted_at)
  expect(kept.map(({ owner_id }) => owner_id)).toEqual(['reading', 'other-lease'])
  expect((await allFiles()).map(({ name }) => name)).toEqual(kept.map(({ id }) => `${id}.jpg`))
  expect(rows('kos_identity_docs')).toEqual([])
  expect(activityLog(app, { action: 'KTP_DELETE' })).toMatchObject([{ entity_id: customerId }])
  expect(rows('kos_inspection_items')).toMatchObject([{ note: null, photo_ids_json: null, qty: 1 }])
})

const picture = Uint8Array.from([1])

function withoutCards() {
  const admin = rows('roles').find(({ system_role }) => system_role === 'ADMIN')!
  const permissions_json = JSON.stringify(['customers.view', 'customers.manage'])
  updateRow(app.db, 'roles', { permissions_json }, 'id = ?', [admin.id])
  return addStaff(app, 'ADMIN')
}

test('who was taken off the lease of others leaves them their room check', async () => {
  const running = leaseOf('x', 'AKTIF')
  const occupant = liveIn(running, customerId, 'TAMBAHAN')
  // A place that is marked as deleted no longer counts as living there; otherwise the running
  // lease would make erase refuse.
  updateRow(app.db, 'kos_lease_occupants', { deleted_at: LATER }, 'id = ?', [occupant])
  const inspection_id = add('kos_inspections', { lease_id: running, unit_id: 'u', kind: 'MASUK' })
  add('kos_inspection_items', { inspection_id, code: 'kasur', label: 'Kasur', note: 'Noda kopi' })
  await erase()
  expect(rows('kos_inspection_items')).toMatchObject([{ note: 'Noda kopi', version: 1 }])
})

test('who lived with somebody takes along only what is their own', async () => {
  const friend = saveTenant(app.app.store(), { name: 'Budi', phone: '081500001111' })
  const friendId = liveIn(leaseId, friend, 'TAMBAHAN')
  add('kos_lease_vehicles', { lease_id: leaseId, plate: 'B 1 A' })
  const event = { at: LATER, happened_at: LATER, direction: 'KELUAR', subject: 'PENGHUNI' }
  const own = add('kos_gate_events', { ...event, occupant_id: friendId })
  // A correction names no occupant, only the event it corrects. The third event is therefore the
  // friend's over two links, first to fix and then to own.
  const fix = add('kos_gate_events', { ...event, fix_of: own })
  add('kos_gate_events', { ...event, fix_of: fix })
  const other = add('kos_gate_events', { ...event, occupant_id: occupantId })
  // Tied to the lease and not to an occupant, this event stays when the friend is erased, who
  // doesn't hold the lease, and goes with customerId, who does.
  const guest = add('kos_gate_events', { ...event, subject: 'TAMU', lease_id: leaseId })
  await erase('abc', friend)
  expect(rows('kos_gate_events').map(({ id }) => id)).toEqual([other, guest])
  expect(rows('kos_lease_vehicles')).toMatchObject([{ plate: 'B 1 A', version: 1 }])
  expect(findRow(app.db, 'customers', customerId)?.name).toBe('Sari Wijaya')
  await erase()
  expect(rows('kos_gate_events')).toEqual([])
})

const credit = (amount: number, ref_type: string | null, ref_id: string | null) =>
  add('customer_credits', {
    customer_id: customerId,
    at: LATER,
    amount,
    kind: 'DEPOSIT',
    ref_type,
    ref_id,
    // Money rows have no time of change.
    ...({ updated_at: undefined } as object),
  })
/**
 * Takes the package that is there already, so two calls in one case write to the same package and
 * the second can close the claim of the first.
 */
const claim = (event: string, at: string) => {
  const known = rows('kos_packages')[0]?.id
  const package_id = known ?? add('kos_packages', { customer_id: customerId, number: 'P1' })
  add('kos_package_logs', { package_id, event, at })
}

// Each case gives the expected refusal, or null for none, and what to plant first. Living in
// somebody else's booked lease blocks as much as holding a running one without living there. A
// balance of -5 blocks too, so owing is no more settled than being owed.
test.each<[string | null, () => void]>([
  [null, () => {}],
  ['Penghuni masih punya kontrak berjalan', () => liveIn(leaseOf('x', 'DIPESAN'), customerId)],
  ['Penghuni masih punya kontrak berjalan', () => leaseOf(customerId, 'AKTIF')],
  [
    'Penghuni masih punya tagihan belum lunas',
    () =>
      add('bill_invoices', {
        schedule_id: 's',
        customer_id: customerId,
        app: 'KOS',
        number: '1',
        status: 'PART',
        period: '2026-01',
        period_from: '2026-01-01',
        period_to: '2026-01-31',
        due_on: '2026-01-01',
      }),
  ],
  [
    'Deposit penghuni masih dipegang',
    () => {
      // Together the two rows make 0, but by lease 500 is still held for lease-1. The refusal
      // shows that deposits are weighed for each lease and not as one sum.
      credit(500, 'kos_deposit', 'lease-1')
      credit(-500, 'kos_deposit', 'lease-2') // spent by another phone
    },
  ],
  [
    'Penghuni masih punya saldo. Kembalikan atau selesaikan saldo dulu',
    () => credit(-5, null, null),
  ],
  [
    null, // given back
    () => {
      credit(500, 'kos_deposit', 'lease-1')
      credit(-500, 'kos_deposit', 'lease-1')
    },
  ],
  ['Masih ada klaim paket yang terbuka', () => claim('KLAIM', '2026-01-01')],
  [
    null,
    () => {
      claim('KLAIM', '2026-01-01')
      claim('KLAIM_SELESAI', '2026-01-02')
    },
  ],
])('the data stays because: %s', async (refusal, happen) => {
  happen()
  expect(checkTenantErasable(app.app.store(), customerId)).toBe(refusal)
  expect(app.core.tenants.page(customerId).erase).toMatchObject({ canErase: refusal === null })
  if (refusal) await expect(erase()).rejects.toThrow(refusal)
  // Where nothing is refused, erase isn't called, so the name stays in each case; after a refusal
  // this shows that it wasn't overwritten.
  expect(findRow(app.db, 'customers', customerId)?.name).toBe('Sari Wijaya')
})

test('only the owner and administrators erase, and they say why', async () => {
  // The checks run in the order role, permission, reason, customer. Trimmed, ' ab ' has two
  // letters and falls short of the minimum of 3, while 'abc' just passes, so the next call gets as
  // far as the unknown id.
  await expect(erase(' ab ')).rejects.toMatchObject({ message: 'Tulis alasan penghapusan' })
  await expect(erase('abc', 'gone')).rejects.toThrow('Penghuni tidak ditemukan')
  signInAs(app, addStaff(app, 'SUPERVISOR'))
  await expect(erase()).rejects.toThrow('Hanya Pemilik yang bisa menghapus data penghuni')
  // null is not the same as canErase false: it stands for a person who may not erase, not for a
  // tenant who can't be erased yet.
  expect(app.core.tenants.page(customerId).erase).toBeNull()
})
