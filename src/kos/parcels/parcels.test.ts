/*
 * Tries the parcel code against a fresh store with three rooms, its clock stopped at 3:00 UTC on 5
 * March 2027, which is 10:00 in Jakarta. Parcels come in either through `receive`, which takes the
 * full intake with its photo rule, or through `recordPackage`, which writes the rows alone. The
 * tests then read back rows, trail entries, files and texts. Signed-in user, settings and clock
 * are shared state that a test changes as it goes, so its steps depend on their order.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { openShift } from '../../pos/cash/shifts'
import { changeSetting } from '../../store/settings'
import { purgeExpiredKosPhotos } from '../photos/purge-photos'
import type { PackageIntake } from './intake'
import { recordPackage } from './intake'
import { packageAgeState } from './parcel-age'
import { countWaitingPackages, packageAlerts } from './parcel-alerts'
import type { PackageFilter } from './parcel-list'
import { addPackageLog, loadPackage, updatePackageRow } from './parcel-records'
import { packageWhoText } from './parcel-texts'
import { changePackagePhotos, refreshPackagePhotoRetention } from './photo-retention'

const photo = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 0, 0])

let store: TestApp & { ownerId: string }
let rooms: Record<'A2' | 'A10' | 'B1', string>

/**
 * The clock stands still until the next call, so entries made between two calls carry the same
 * time.
 */
const at = (moment: string) => setAppClock(() => new Date(moment))
/**
 * As it stands this is refused, because nothing tells whom the parcel is for. A case has to add a
 * name, a room or a tenant.
 */
const intake = (changes: Partial<PackageIntake> = {}): PackageIntake => ({
  kind: 'MAKANAN',
  recipientName: '',
  unitId: null,
  customerId: null,
  courier: null,
  shelf: '',
  awb: '',
  codIdr: 0,
  codMode: null,
  ...changes,
})
/**
 * Reads the row back by its id, so the tests judge what was stored and not what `takeIn` answers.
 */
const receive = async (changes?: Partial<PackageIntake>, picture?: Uint8Array) =>
  findRow(store.db, 'kos_packages', (await store.core.parcels.takeIn(intake(changes), picture)).id)!

/** Gives the tenant's id. */
function moveIn(unitId: string, name: string, nickname: string | null = null) {
  // The lease starts two months before the stopped clock, so the tenant already counts as living
  // there.
  const { customerId } = addBilledLease(store, unitId, { start_on: '2027-01-01' })
  updateRow(store.db, 'customers', { name }, 'id = ?', [customerId])
  updateRow(store.db, 'kos_tenant_profiles', { nickname }, 'customer_id = ?', [customerId])
  return customerId
}

beforeEach(async () => {
  store = await testStore()
  at('2027-03-05T03:00:00Z')
  // A10 is added before A2, and also comes first as plain text. A list that shows A2 first must
  // therefore have been sorted by the number in the code.
  const [A10, A2, B1] = ['A10', 'A2', 'B1'].map((code) => addRoom(store, { code }))
  rooms = { A2: A2!, A10: A10!, B1: B1! }
})
afterEach(() => setAppClock(undefined))

test('what is known of a parcel leads to its tenant, to a room or to nobody', async () => {
  const wulan = moveIn(rooms.A2, 'Wulan Safitri', 'Ulan')
  // Her second word is the other tenant's first. A written "Wulan" still has one owner, as only
  // the whole name, its first word and the nickname count.
  const maya = moveIn(rooms.A10, 'Maya Wulan')
  moveIn(rooms.B1, 'Maya Anggraini')
  const { A2, A10 } = rooms
  // " WULAN, " becomes "wulan", the first word of one tenant. "Safitri" is a last word and fits
  // nobody. "王伟" passes as a name because it has letters, but its key keeps only a-z and digits
  // and ends up empty, which matches no one. A given room stays on the parcel even where the
  // tenant isn't found in it.
  const cases: [Partial<PackageIntake>, unitId: string | null, customerId: string | null][] = [
    [{ recipientName: ' WULAN, ' }, A2, wulan],
    [{ recipientName: 'ulan' }, A2, wulan],
    [{ recipientName: 'Safitri' }, null, null],
    [{ recipientName: 'Maya' }, null, null], // two of them
    [{ recipientName: 'Maya', unitId: A10 }, A10, maya],
    [{ recipientName: 'Budi', unitId: A10 }, A10, null],
    [{ recipientName: '王伟' }, null, null],
    [{ customerId: maya }, A10, maya],
    [{ customerId: maya, unitId: A2 }, A2, null], // lives elsewhere
  ]
  for (const [known, unit_id, customer_id] of cases) {
    expect(await receive(known), JSON.stringify(known)).toMatchObject({ unit_id, customer_id })
  }
  // Without a letter or digit there is nothing to go by, so this is an error and not a parcel of
  // unknown owner.
  await expect(receive({ recipientName: ' - ' })).rejects.toThrow('Isi nama di paket')

  const suggested = (typed: string) =>
    store.core.parcels.suggestRecipients(typed).map(({ unitCode, label }) => `${unitCode} ${label}`)
  // Fewer than two letters or digits suggest nobody.
  expect(suggested('w')).toEqual([])
  // The search takes the beginning of any word, so it finds Maya Wulan too, whom the same word on
  // a parcel wouldn't.
  expect(suggested('wul')).toEqual(['A2 Wulan Safitri (Ulan)', 'A10 Maya Wulan (Maya)'])
  expect(suggested('A1')).toEqual(['A10 Maya Wulan (Maya)'])
  // The letters that found her stand on no parcel.
  expect(await receive({ recipientName: 'wul', customerId: wulan })).toMatchObject({
    recipient_name: null,
  })
  // From here on the labels hold the nickname, or else the first name: this user doesn't get to
  // see whole names.
  signInAs(store, addStaff(store, 'PETUGAS'))
  expect(suggested('wul')).toEqual(['A2 Ulan', 'A10 Maya'])
  const { id } = await receive({ customerId: wulan })
  expect(packageWhoText(loadPackage(store.app.store(), id))).toBe('Kamar A2 · Ulan')
})

test('a parcel gets a number, a code, its photo and its traces, or nothing of it stays', async () => {
  const customerId = moveIn(rooms.A2, 'Wulan Safitri')
  const { app, core, db, ownerId } = store
  const goods = { kind: 'BARANG', customerId, recipientName: '<b>Wulan</b>', shelf: ' A-1 ' }
  // This refusal uses up no number: the next parcel is still P-0001.
  await expect(receive(goods)).rejects.toThrow('Foto paket & label wajib')
  const parcel = await receive(goods, photo)
  expect(parcel).toMatchObject({
    number: 'P-0001',
    recipient_name: 'bWulan/b',
    shelf: 'A-1',
    received_by: ownerId,
    pickup_code: expect.stringMatching(/^\d{4}$/),
    status: 'MENUNGGU',
    cod_idr: null,
    location_id: findRow(db, 'kos_units', rooms.A2)!.location_id,
  })
  const photos = async () => (await app.phone.files.list('kos_photos')).map(({ name }) => name)
  expect(await photos()).toEqual([`${parcel.photo_id}.jpg`])
  const [log] = db.select<Row<'kos_package_logs'>>('SELECT * FROM kos_package_logs')
  expect(log).toMatchObject({ package_id: parcel.id, event: 'MASUK', user_id: ownerId })
  expect(JSON.parse(log!.detail_json!)).toMatchObject({ owner: 'OCCUPANT', courier: null })
  // Compared with `toEqual`, so that the audit entry can't hold more than these two, such as the
  // recipient's name.
  expect(activityLog(store, { action: 'KOS_PACKAGE_IN' })[0]?.after).toEqual({
    number: 'P-0001',
    kind: 'BARANG',
  })
  expect(await receive({ unitId: rooms.A2 })).toMatchObject({ pickup_code: null })

  // Refused while its rows are written: by then the photo is on the phone.
  await expect(receive({ ...goods, codIdr: -1 }, photo)).rejects.toThrow('belum benar')
  // The file is written before the rows and no rollback of the database removes it, so a failed
  // intake has to delete it itself.
  expect(await photos()).toHaveLength(1)
  expect(db.select('SELECT 1 FROM kos_photos')).toHaveLength(1)

  // That the tenant hears of it is said only where somebody tells them.
  const said = async (known: Partial<PackageIntake>) =>
    (await core.parcels.takeIn(intake(known))).text
  // P-0002 was the food above. The refused intake gave its number back with its rows.
  expect(await said({ unitId: rooms.A2 })).toBe('P-0003 tercatat.')
  // With sync on, the number carries the device code and its count starts at 1 again, so two
  // phones that are offline can't give out the same one.
  changeSetting(db, 'sync', { enabled: true, deviceCode: 'H1' })
  expect(await said({ unitId: rooms.A2 })).toBe(
    'P-H1-0001 tercatat. Penghuni dikabari lewat tautan.',
  )
  expect(await said({ recipientName: 'Budi' })).toBe('P-H1-0002 tercatat. Belum tahu pemiliknya.')

  const guard = addStaff(store, 'PETUGAS')
  changeSetting(db, 'kos_comfort', { staff: { [guard]: { packages: false } } })
  signInAs(store, guard)
  // The flag is for the screen; the intake has to refuse by itself as well, which the next line
  // tries.
  expect(core.parcels.list().canReceive).toBe(false)
  await expect(said({ unitId: rooms.A2 })).rejects.toThrow('tidak diberi izin menerima paket')
})

test('a courier is paid from the drawer of who keeps cash, if the owner allows it', async () => {
  const { app, core, db } = store
  moveIn(rooms.A2, 'Wulan Safitri')
  const pay = (codMode: string, codIdr = 100_000, recipientName = 'Wulan') =>
    receive({ codMode, codIdr, recipientName })
  const modes = () => core.parcels.intakeForm().codModes.map(({ value }) => value)
  // Without a chosen mode the parcel falls back to the one in which no cash leaves the drawer.
  expect(await pay('')).toMatchObject({ cod_idr: 100_000, cod_mode: 'HUBUNGI' })
  // With nothing to pay the mode is dropped before it is judged, so even one that isn't allowed
  // yet gives no error.
  expect(await pay('LANGSUNG', 0)).toMatchObject({ cod_idr: null, cod_mode: null })
  await expect(pay('LANGSUNG')).rejects.toThrow('belum dinyalakan pemilik')
  expect(modes()).toEqual(['HUBUNGI'])

  core.parcels.saveSetting({ codAdvance: true })
  expect(modes()).toEqual(['HUBUNGI', 'TAGIHAN', 'LANGSUNG'])
  // An advance to be billed needs a tenant to bill, and nobody here is called Budi.
  await expect(pay('TAGIHAN', 100_000, 'Budi')).rejects.toThrow('butuh penerima yang jelas')
  const moved = () =>
    db.select('SELECT type, amount, reason FROM cash_movements ORDER BY created_at, id')
  // Neither the refused tries nor the parcel stored as HUBUNGI moved any cash.
  expect(moved()).toEqual([])

  // Nobody has to open a shift or to say what lies in the drawer.
  const { number } = await pay('TAGIHAN')
  expect(moved()).toEqual([
    { type: 'OUT', amount: 100_000, reason: `Talangan COD paket ${number}` },
  ])
  // The same payment has to appear once in the accounts too, or drawer and books would differ.
  expect(db.select('SELECT direction, amount, category FROM account_transactions')).toEqual([
    { direction: 'OUT', amount: 100_000, category: 'CASH_OUT' },
  ])

  // Who counts the drawer can't pay more than it holds.
  signInAs(store, addStaff(store, 'CASHIER'))
  // Without automatic cash a shift must be opened by hand, and its opening amount limits what can
  // be paid out.
  changeSetting(db, 'kos', { autoCash: false })
  await expect(pay('LANGSUNG')).rejects.toThrow('Buka shift dulu untuk menalangi COD')
  openShift(app.store(), 80_000)
  await expect(pay('LANGSUNG')).rejects.toThrow('Kas di laci tidak cukup')
  expect(moved()).toHaveLength(1)
  // 80,000 out of 80,000 passes: the drawer may be emptied but not overdrawn.
  await pay('LANGSUNG', 80_000)
  expect(moved()).toHaveLength(2)

  const guard = addStaff(store, 'PETUGAS')
  // The owner's switch is still on. What takes the other modes away is this person's job.
  changeSetting(db, 'kos_comfort', { staff: { [guard]: { job: 'SATPAM' } } })
  signInAs(store, guard)
  expect(modes()).toEqual(['HUBUNGI'])
  await expect(pay('LANGSUNG')).rejects.toThrow('petugas yang memegang kas')
})

const limits = { foodWaitHours: 2, foodKeepHours: 24, packageWaitDays: 3 }

// All were received at 10:00 Jakarta time. Food counts in hours, and the limit itself is included:
// 12:00 is two hours and reminds, 11:59 doesn't. Locked food is never offered for discarding here,
// even after four days. Goods count midnights instead: those that begin 6, 7 and 8 March, the last
// being 17:00 UTC on 7 March.
test.each([
  ['MAKANAN', 'MENUNGGU', '2027-03-05T04:59:00Z', []],
  ['MAKANAN', 'MENUNGGU', '2027-03-05T05:00:00Z', ['remind']],
  ['MINUMAN', 'MENUNGGU', '2027-03-06T03:00:00Z', ['remind', 'canDiscard']],
  ['MAKANAN', 'TERKUNCI', '2027-03-09T03:00:00Z', ['remind']],
  ['MAKANAN', 'DIAMBIL', '2027-03-09T03:00:00Z', []],
  ['BARANG', 'MENUNGGU', '2027-03-07T16:59:00Z', []],
  ['BARANG', 'TERKUNCI', '2027-03-07T17:00:00Z', ['old']], // the third midnight in Jakarta
] as const)('%s that is %s is at %s: %j', (kind, status, now, expected) => {
  const parcel = { kind, status, created_at: '2027-03-05T03:00:00.000Z' }
  const state = Object.entries(packageAgeState(parcel, limits, 'WIB', now))
  // Keeps the names of the flags that are on, so one that is wrongly set fails the case as well.
  expect(state.flatMap(([name, is]) => (is ? [name] : []))).toEqual(expected)
})

test('each list holds what it names, and the home tells what needs somebody', () => {
  const { app, core, db } = store
  const add = (moment: string, kind: string, unitId: string | null, status = 'MENUNGGU') => {
    at(moment)
    // Goes past `takeIn`, which would ask for a photo of goods.
    const id = recordPackage(app.store(), intake({ kind, unitId, recipientName: 'Budi' }))
    // Sets the status alone, with no trail entry for it, so the claims below are the only later
    // events.
    updatePackageRow(db, id, { status })
    return findRow(db, 'kos_packages', id)!
  }
  const old = add('2027-03-01T03:00:00Z', 'BARANG', rooms.A2)
  const first = add('2027-03-02T03:00:00Z', 'BARANG', rooms.A2, 'DIAMBIL')
  const last = add('2027-03-03T03:00:00Z', 'DOKUMEN', rooms.A2, 'HILANG')
  const unknown = add('2027-03-05T00:00:00Z', 'MAKANAN', null)
  const locked = add('2027-03-05T02:00:00Z', 'DOKUMEN', rooms.B1, 'TERKUNCI')
  const claim = (id: string, events: ('KLAIM' | 'KLAIM_SELESAI')[]) =>
    db.transaction(() => {
      for (const event of events) addPackageLog(app.store(), id, event)
    })
  // Entries of one moment count in the order in which they were made.
  claim(first.id, ['KLAIM', 'KLAIM_SELESAI', 'KLAIM'])
  claim(old.id, ['KLAIM', 'KLAIM_SELESAI'])
  // Now the first parcel is four days old and the food three hours, past their limits of three
  // days and two hours.
  at('2027-03-05T03:00:00Z')

  const ids = (filter?: PackageFilter, count?: number) =>
    core.parcels.list(filter, count).rows.map(({ id }) => id)
  // Waiting and locked parcels, oldest first. The finished ones further down come newest first.
  expect(ids()).toEqual([old.id, unknown.id, locked.id])
  expect(ids('UNKNOWN')).toEqual([unknown.id])
  expect(ids('OLD')).toEqual([old.id])
  // A claim counts whatever the status: this parcel was already handed out.
  expect(ids('CLAIMS')).toEqual([first.id])
  expect(ids('DONE')).toEqual([last.id, first.id])
  expect(core.parcels.list('DONE', 1)).toMatchObject({ hasMore: true, rows: [{ id: last.id }] })
  expect(core.parcels.list().rows[1]).toMatchObject({
    title: 'P-0004 · Makanan',
    details: expect.stringMatching(
      /^Belum tahu pemiliknya \(tertulis: Budi\)\nMenunggu diambil · /,
    ),
    needsCare: true,
  })

  // The open claim belongs to a finished parcel, so it isn't among the three of the total.
  expect(countWaitingPackages(db)).toEqual({
    total: 3,
    noOwner: 1,
    locked: 1,
    old: 1,
    foodToRemind: 1,
    openClaims: 1,
  })
  expect(packageAlerts(app.store()).map(({ text }) => text)).toEqual([
    '1 paket menunggu lebih dari 3 hari',
    '1 pesanan makanan belum diambil',
    '1 paket belum tahu pemiliknya',
    '1 paket terkunci (kode salah 5 kali)',
    '1 penghuni bilang paketnya tidak ada',
  ])
  changeSetting(db, 'kos', { mode: 'SEDERHANA' })
  expect(packageAlerts(app.store())).toEqual([])
  // With the alerts silent, a parcel that still waits has to stay visible on the home.
  expect(core.kosHome.runningItems().map(({ title }) => title)).toContain('Paket P-0001 untuk Budi')
  core.parcels.switchPackages(true)
  expect(packageAlerts(app.store())).toHaveLength(5)
})

test('photos go 30 days after the parcel, and not while its tenant misses it', async () => {
  const { app, db } = store
  const { id, photo_id } = await receive({ kind: 'BARANG', unitId: rooms.A2 }, photo)
  const log = (event: 'DIAMBIL' | 'KLAIM' | 'KLAIM_SELESAI') =>
    db.transaction(() => addPackageLog(app.store(), id, event))
  // The version tells whether a refresh wrote the row, which date and `keep` alone wouldn't show.
  const state = () => {
    refreshPackagePhotoRetention(db)
    const { purge_at, keep, version } = findRow(db, 'kos_photos', photo_id)!
    return [purge_at?.slice(0, 10) ?? null, keep, version]
  }
  // A waiting parcel has no end to count from, so the refresh leaves its photo alone.
  expect(state()).toEqual([null, 0, 1])
  // Another phone handed it out, and its tenant says on the web page that it isn't there.
  updatePackageRow(db, id, { status: 'DIAMBIL', picked_at: '2027-03-05T03:00:00.000Z' })
  log('DIAMBIL')
  expect(state()).toEqual(['2027-04-04', 0, 2])
  // A second refresh finds nothing to change and must not raise the version.
  expect(state()).toEqual(['2027-04-04', 0, 2])
  log('KLAIM')
  at('2027-04-20T03:00:00Z')
  // The date has passed, yet the refresh still picks the photo up because of the open claim. A
  // claim doesn't end anything, so the date stays and only `keep` changes.
  expect(state()).toEqual(['2027-04-04', 1, 3])
  expect(await purgeExpiredKosPhotos(app)).toBe(0)
  log('KLAIM_SELESAI')
  // The 30 days start again at the end of the claim: 20 April gives 20 May.
  expect(state()).toEqual(['2027-05-20', 0, 4])
  at('2027-05-20T03:00:01Z')
  expect(await purgeExpiredKosPhotos(app)).toBe(1)
  // The purge left the row in place at version 4, so it can still be changed.
  changePackagePhotos(db, id, { keep: 1 })
  expect(findRow(db, 'kos_photos', photo_id)).toMatchObject({ keep: 1, version: 5 })
})

test('the settings show what is stored, also what nobody can choose here', () => {
  const { core, db } = store
  // 36 isn't among the usual choices, and 'true' is a text and not a boolean, so it reads as off.
  changeSetting(db, 'kos_comfort', { foodKeepHours: 36, foodCode: 'true' })
  // Saving one setting must leave the others as stored, so 36 has to survive this.
  core.parcels.saveSetting({ packageWaitDays: 5 })
  const { numbers, choices, switches, packagesOn } = core.parcels.settings()
  expect(numbers).toMatchObject({ foodWaitHours: 2, foodKeepHours: 36, packageWaitDays: 5 })
  expect(choices.foodKeepHours.map(({ value }) => value)).toEqual(['6', '12', '24', '36', '48'])
  expect(switches).toEqual({ foodCode: false, codAdvance: false, survey: true })
  expect(packagesOn).toBeUndefined()
  signInAs(store, addStaff(store, 'CASHIER'))
  expect(() => core.parcels.saveSetting({ codAdvance: true })).toThrow('tidak memiliki akses')
})
