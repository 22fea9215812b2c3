/*
 * Tests the life of a guardian through the functions of `app.core`, on a fresh store with one
 * tenant for each test. Helpers add guardians, give consent in the store, and insert requests as
 * if they came from a web page. Most checks then read both the stored row and the card, since the
 * two may differ until a request is written back. The helpers work on the shared `occupantId` and
 * on whoever is signed in, so the order of sign-ins within a test matters.
 */
import { beforeEach, expect, test } from 'vitest'
import { addGateTenant } from '../../../test/gate'
import { addLease } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeSetting } from '../../store/settings'
import { sha256Hex } from '../../values/hash'
import { insertLeaseOccupant } from '../leases/lease-occupants'
import { saveKosSettings } from '../settings/kos-settings'
import { setStaffRights } from '../staff-jobs/staff-jobs'
import type { NewGuardian } from './add-guardian'
import { consentScopePhrases } from './consent-text'
import { endGuardiansOfEndedLeases } from './end-guardians'
import { guardianPhoneTaken, guardianScope } from './guardian-records'

let app: TestApp & { ownerId: string }
let occupantId: string

beforeEach(async () => {
  app = await testStore()
  occupantId = addGateTenant(app, '101', { name: 'Ade Putra' }).occupantId
})

/**
 * Counts on through the whole file, so guardians added without a number of their own do not
 * collide. The first gets 0812 0000 1001.
 */
let lastPhone = 0
/**
 * Starts from the values of the form, as the page would, so a test names only what it cares about.
 */
const add = (typed: Partial<NewGuardian> = {}) => {
  const { values } = app.core.guardians.form(occupantId)
  lastPhone += 1
  const phone = `0812 0000 ${1000 + lastPhone}`
  return app.core.guardians.add(occupantId, { ...values, name: 'Ratna', phone, ...typed }).id
}
/**
 * The stray blanks are meant: the stored signer has to come out as "Ade Putra".
 */
const agree = (id: string) => app.core.guardians.recordConsent(id, ' Ade  Putra ')
const stored = (id: string) => findRow(app.db, 'kos_guardians', id)!
const consents = () =>
  app.db.select<Row<'customer_consents'>>("SELECT * FROM customer_consents WHERE kind = 'KOS_WALI'")
const cards = () => app.core.guardians.list(occupantId).guardians
const card = (id: string) => cards().find((guardian) => guardian.id === id)!

/** As the cloud stores what was done on a web page. */
function onPage(guardian_id: string, kind: string, at = '2027-01-05T03:00:00.000Z') {
  // The guardian's row is left as it is, so whatever a test sees afterwards comes from
  // `guardianStatusNow`.
  insertRow(app.db, 'kos_guardian_requests', {
    ...newRow(),
    guardian_id,
    occupant_id: occupantId,
    kind,
    at,
  })
}

/** Works at the kos, or only at its gate. */
function signInStaff(job: 'PENJAGA' | 'SATPAM') {
  const id = addStaff(app, 'PETUGAS', { name: 'Joko' })
  // The owner has to be signed in while the job is set; the new staff member is signed in last and
  // stays so.
  signInAs(app, app.ownerId)
  setStaffRights(app.app.store(), id, { job })
  signInAs(app, id)
  return id
}

test('a guard notes a guardian down, a manager approves, and the tenant agrees to that very text', () => {
  const guard = signInStaff('PENJAGA')
  // The name has extra blanks and angle brackets. The brackets are dropped and the letter between
  // them stays, which gives "bDewi".
  const id = add({ name: '  Ratna   <b>Dewi ', phone: ' +62 812-3456-7890 ', vehicle: true })
  expect(stored(id)).toMatchObject({
    name: 'Ratna bDewi',
    phone: '+62 812-3456-7890',
    status: 'MENUNGGU',
    added_by: guard,
    approved_by: null,
    scope_json: expect.stringContaining('"vehicle":true'),
  })
  // The code exists from the start, so approval finds one and keeps it.
  expect(stored(id).track_code).toMatch(/^[\w-]{16}$/)
  expect(card(id)).toMatchObject({ canApprove: false, askLabel: null, canStop: false })
  expect(card(id).status).toBe('Dicatat Joko. Menunggu disetujui Pengelola atau Pemilik.')
  // This guard may record consents, so the refusal comes from the missing approval and not from
  // the rights.
  expect(() => agree(id)).toThrow('belum disetujui')
  expect(() => app.core.guardians.approve(id)).toThrow('Wali disetujui Pengelola atau Pemilik')

  signInAs(app, app.ownerId)
  expect(app.core.kosHome.view().house?.guardianApprovals).toMatchObject([
    { id, occupantId, title: 'Ratna bDewi (Ibu) · Ade Putra' },
  ])
  app.core.guardians.approve(id)
  app.core.guardians.approve(id) // a second tap
  expect(app.core.kosHome.view().house?.guardianApprovals).toEqual([])
  expect(card(id)).toMatchObject({ askLabel: 'Minta persetujuan Ade', canApprove: false })

  const { text } = app.core.guardians.consentPage(id)
  expect(text).toMatch(/^Saya, Ade Putra, setuju Ratna bDewi \(Ibu\) melihat jam keluar dan masuk/)
  const consentId = agree(id)
  // The hash is taken from the text the consent page showed, which proves that exactly this
  // wording was agreed to.
  expect(consents()).toMatchObject([
    {
      id: consentId,
      granted: 1,
      text_version: 'w1',
      text_hash: sha256Hex(text),
      signer_name: 'Ade Putra',
      guardian_name: 'Ratna bDewi',
      channel: 'IN_STORE',
      item_id: id,
      witness_user_id: app.ownerId,
      customer_id: stored(id).customer_id,
    },
  ])
  expect(() => agree(id)).toThrow('sudah tidak menunggu persetujuan')
  // Version 3 fits one insert, one approval and one consent; the second tap on approve wrote
  // nothing.
  expect(stored(id)).toMatchObject({ status: 'AKTIF', consent_id: consentId, version: 3 })
  expect(activityLog(app, { entityId: id }).map(({ action }) => action)).toEqual([
    'KOS_GUARDIAN_ADD',
    'KOS_GUARDIAN_APPROVE',
    'KOS_GUARDIAN_CONSENT',
  ])
})

test('the consent names all that is seen, for a minor in the words of the guardian', () => {
  // The guardian's name holds something that looks like a placeholder. It has to come through as
  // typed, while the days around it are filled in.
  const scope = {
    tenantName: 'Ade Putra',
    guardianName: 'Ratna {hari}',
    relation: 'Ibu',
    houseName: 'Kos Melati',
    historyDays: 90,
    minor: false,
    away: true,
    vehicle: false,
    afterGate: true,
  }
  expect(consentScopePhrases(scope).text).toBe(
    'Saya, Ade Putra, setuju Ratna {hari} (Ibu) melihat jam keluar dan masuk saya di Kos Melati yang dicatat pos jaga, untuk 7 hari terakhir, termasuk saat saya pulang kampung, termasuk tanda bila saya pulang lewat jam gerbang. Ratna {hari} juga bisa meminta petugas membangunkan saya atau meminta saya menghubunginya. Saya bisa menghentikan izin ini kapan saja dari tautan penghuni saya atau lewat pengelola kos. Catatan pos jaga disimpan 90 hari.',
  )
  // For a minor the tenant is named where the adult's text says "saya", because the guardian is
  // the one speaking.
  const { text } = consentScopePhrases({ ...scope, minor: true, vehicle: true })
  expect(text).toContain(
    'untuk 7 hari terakhir, termasuk saat Ade Putra pulang kampung, termasuk kendaraan yang dibawa, termasuk tanda bila Ade Putra pulang lewat jam gerbang. Saya juga',
  )

  saveKosSettings(app.app.store(), {
    gate: { enabled: true, retentionDays: 45, afterGateToWali: true },
  })
  // Without `away` that phrase drops out and the next follows directly. The text still promises 90
  // days although 45 were saved.
  const shown = app.core.guardians.consentPage(add({ away: false })).text
  expect(shown).toContain('terakhir, termasuk tanda bila saya pulang lewat jam gerbang. Ratna')
  expect(shown).toMatch(/disimpan 90 hari\.$/)
})

test('what the tenant does on their page counts at once', () => {
  const [mother, father, aunt] = [add(), add({ relation: 'AYAH' }), add({ relation: 'SAUDARA' })]
  // Inserted the wrong way round on purpose: sorted by time, the consent of the 5th applies first
  // and the stop of the 6th after it. In order of arrival the later consent would be ignored, but
  // the stop would lack a consent before it.
  onPage(mother, 'CABUT_WALI', '2027-01-06T03:00:00.000Z')
  onPage(mother, 'SETUJU_WALI', '2027-01-05T03:00:00.000Z')
  // 18:00 UTC falls on 6 January in the zone of the business, as the status below says.
  onPage(father, 'SETUJU_WALI', '2027-01-05T18:00:00.000Z')
  // Comes after the consent and changes nothing, since only somebody waiting can be turned down.
  onPage(father, 'TOLAK_WALI', '2027-01-06T03:00:00.000Z')
  // Dated before the consent, yet it counts: switching requests on or off does not depend on the
  // status.
  onPage(father, 'MATIKAN_PERMINTAAN')
  // The order is that of `guardianRank`, active before waiting before stopped, although the mother
  // was added first.
  expect(cards().map(({ id, status }) => [id, status])).toEqual([
    [father, 'Bisa melihat jam keluar-masuk sejak 6 Jan. Permintaan dimatikan penghuni.'],
    [aunt, 'Menunggu persetujuan Ade.'],
    [mother, 'Akses dihentikan 6 Jan.'],
  ])
  onPage(father, 'NYALAKAN_PERMINTAAN', '2027-01-07T03:00:00.000Z')
  expect(card(father).status).toBe('Bisa melihat jam keluar-masuk sejak 6 Jan.')
  // Her stored status is still MENUNGGU; the refusal comes from the request on the web page.
  expect(() => app.core.guardians.revoke(mother, 'LAIN')).toThrow('Wali ini sudah tidak aktif')

  app.core.guardians.decline(aunt)
  expect(card(aunt).status).toBe('Tidak disetujui Ade.')
  expect(() => app.core.guardians.approve(aunt)).toThrow('Wali ini sudah tidak menunggu')
})

test('access ends with a reason, and the consent with it', () => {
  // Added by the owner, these need no separate approval, so `agree` works right away.
  const [active, waiting] = [add(), add()]
  agree(active)
  expect(() => app.core.guardians.revoke(active, 'BOSAN')).toThrow('Kenapa dihentikan?')
  app.core.guardians.revoke(active, 'SALAH_ORANG')
  app.core.guardians.revoke(waiting, 'LAIN')
  // One consent given and one withdrawn, both for the active guardian. The one who was waiting
  // leaves no row here.
  expect(consents()).toMatchObject([
    { granted: 1 },
    { granted: 0, item_id: active, signer_name: 'Sari Dewi', text_hash: null, text_version: null },
  ])
  // `revoked_at` has to equal the time of the withdrawn consent, because both are written with the
  // same value.
  expect(stored(active)).toMatchObject({
    status: 'DICABUT',
    revoke_reason: 'SALAH_ORANG',
    revoked_by: app.ownerId,
    revoked_at: consents()[1]?.at,
  })
})

test('a guardian gets the link once somebody agreed, and a minor at once for the guardian to agree', () => {
  // Ends in a slash, yet the link expected below has a single one before "c".
  writeSetting(app.db, 'serviceOrders.track', { baseUrl: 'https://tautan.example/' })
  const [mother, minors] = [add(), add({ minor: true })]
  // An adult tenant has not agreed yet, so there is no link to send.
  expect(card(mother).chat).toBeNull()
  expect(card(minors)).toMatchObject({
    status: 'Menunggu persetujuan Ratna lewat tautan wali.',
    chat: { phone: stored(minors).phone, text: expect.not.stringContaining('sudah setuju') },
  })
  agree(mother)
  // A function, so that each call reads the code stored at that moment; `old` keeps the one from
  // before the rotation.
  const link = () => `https://tautan.example/c/${stored(mother).track_code}`
  const old = link()
  expect(card(mother).chat?.text).toContain(`di Kos Melati: ${old}. Ade sudah setuju.`)
  app.core.guardians.rotateLink(mother)
  expect(link()).not.toBe(old)
  expect(card(mother).chat?.text).toContain(link())
  expect(activityLog(app, { action: 'KOS_GUARDIAN_ROTATE' })).toHaveLength(1)
})

test('nothing changes that the activity log does not tell', () => {
  const id = add()
  const before = stored(id)
  // Set up after `add`, which writes an entry itself. From here on every insert into the audit log
  // fails.
  app.db.execute(
    "CREATE TRIGGER no_audit BEFORE INSERT ON audit_logs BEGIN SELECT RAISE(ABORT, 'disk is full'); END",
  )
  const { approve, decline, rotateLink } = app.core.guardians
  // The owner's guardian is approved already, and `approve` would return before it reaches the
  // audit log. Clearing the field makes it go all the way.
  updateRow(app.db, 'kos_guardians', { approved_by: null }, 'id = ?', [id])
  for (const step of [approve, decline, rotateLink]) expect(() => step(id)).toThrow('disk is full')
  // Each step had changed the row before its audit entry failed, so an unchanged row shows that
  // the transaction took it back.
  expect(stored(id)).toEqual({ ...before, approved_by: null })
})

test('three guardians may be active at once, each with a number of their own', () => {
  // All four are added before any is active, because adding is refused too once three are.
  const guardians = [add(), add(), add(), add()]
  for (const id of guardians.slice(0, 3)) agree(id)
  const full = 'Paling banyak 3 wali aktif per penghuni.'
  expect(() => agree(guardians[3]!)).toThrow(full)
  // The refused consent left no row behind.
  expect(consents()).toHaveLength(3)
  expect(() => add()).toThrow(full)
  // Makes room again; otherwise the next `add` would fail on the limit and not on the number.
  app.core.guardians.revoke(guardians[0]!, 'LAIN')

  const phone = stored(guardians[3]!).phone!
  // The same number in its international form: 0812 becomes +62-812. Numbers have to be compared
  // normalized to match.
  const abroad = phone.replace(/^0/, '+62-')
  expect(() => add({ phone: abroad })).toThrow('Nomor HP ini sudah tercatat')
  // A guardian who was declined no longer holds their number, so it may be noted again.
  app.core.guardians.decline(guardians[3]!)
  expect(guardianPhoneTaken(app.db, occupantId, abroad)).toBe(false)
})

test('under a renewed lease the guardians are there at once, and not to be noted anew', () => {
  const mother = add({ phone: '0812 3456 7890' })
  agree(mother)
  const lease = findRow(app.db, 'kos_leases', stored(mother).lease_id)!
  updateRow(app.db, 'kos_leases', { status: 'SELESAI', end_on: '2027-01-04' }, 'id = ?', [lease.id])
  // `prev_lease_id` is what joins the two leases; the guardian's row still points to the occupant
  // of the old one.
  const leaseId = addLease(app, lease.unit_id, { prev_lease_id: lease.id, start_on: '2027-01-05' })
  const tenant = { customerId: lease.customer_id!, fromOn: '2027-01-05' }
  // From here the helpers ask for the tenant under the new lease.
  occupantId = insertLeaseOccupant(app.db, { leaseId, ...tenant, role: 'PENANGGUNG' })
  expect(cards()).toMatchObject([{ id: mother, canStop: true }])
  expect(() => add({ phone: '+62 812 3456 7890' })).toThrow('Nomor HP ini sudah tercatat')
  // The old lease has ended but was renewed, so this must leave the guardian standing.
  endGuardiansOfEndedLeases(app.db)
  expect(cards()).toMatchObject([{ id: mother, canStop: true }])
})

// Blanks around a text do not count: " hm " is too short as a reason, and " R " as a name.
test.each<[Partial<NewGuardian>, string]>([
  [{ relation: 'TEMAN' }, 'Pilih hubungan'],
  [{ relation: 'LAIN', relationNote: ' hm ' }, 'Tulis alasan wali "Lainnya"'],
  [{ name: ' R ' }, 'Isi nama wali'],
  [{ phone: '0812 345' }, 'Isi nomor HP wali'],
])('the guardian %j is refused: %s', (typed, refusal) => {
  expect(() => add(typed)).toThrow(refusal)
  // A refusal must not leave a half-added guardian behind.
  expect(cards()).toEqual([])
})

test('guards at the gate see who the guardians are, but neither numbers nor buttons', () => {
  // Added while the owner is signed in, since the test ends by showing that a PENJAGA may not use
  // this relation.
  const id = add({ relation: 'LAIN', relationNote: 'Bagian SDM' })
  signInStaff('SATPAM')
  expect(app.core.guardians.list(occupantId)).toMatchObject({
    title: 'Wali Ade',
    canWork: false,
    guardians: [{ title: 'Ratna (Bagian SDM)', phone: null, askLabel: null, chat: null }],
  })
  // Gives the tenant an emergency contact first, so the null below comes from the guard's rights
  // and not from a missing contact.
  updateRow(app.db, 'kos_tenant_profiles', { emergency_name: 'Ibu Ade' }, '1 = 1', [])
  expect(app.core.guardians.form(occupantId)).toMatchObject({ canAdd: false, emergency: null })
  for (const call of [
    () => add(),
    () => agree(id),
    () => app.core.guardians.decline(id),
    () => app.core.guardians.consentPage(id),
  ]) {
    expect(call).toThrow('Wali dicatat Pengelola, Pemilik, atau Penjaga.')
  }
  // The same form now shows the contact, as this job may work with guardians.
  signInStaff('PENJAGA')
  expect(app.core.guardians.form(occupantId)).toMatchObject({
    emergency: { name: 'Ibu Ade', phone: '' },
  })
  expect(() => add({ relation: 'LAIN', relationNote: 'Bagian SDM' })).toThrow(
    'Wali "Lainnya" dicatat Pemilik atau Pengelola',
  )
  // Working with guardians is not enough for these two; both need a manager. The reason is a valid
  // one, so the refusal is about the right.
  for (const call of [app.core.guardians.revoke, app.core.guardians.rotateLink]) {
    expect(() => call(id, 'LAIN')).toThrow('Pengelola atau Pemilik')
  }
})

// Null gives the defaults. In the second case `away` is overridden, `vehicle` falls back to false
// because 1 is not a boolean, and the unknown `photos` passes through because it is one.
test.each([
  [null, { times: true, away: true, vehicle: false }],
  [
    '{"away":false,"vehicle":1,"photos":true}',
    { times: true, away: false, vehicle: false, photos: true },
  ],
])('the stored scope %s lets a guardian see %j', (scope_json, scope) =>
  expect(guardianScope({ scope_json })).toEqual(scope),
)
