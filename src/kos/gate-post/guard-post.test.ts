/*
 * Drives the guard post through the app's core on a fresh test store, with the clock standing at
 * 20:00 until a test moves it. The tests add tenants, record taps or scans, and then read the view
 * again, so they check the very texts that a guard gets to see. They cover presence, rights, the
 * handover, both warnings, the sheet of a tenant and the scanning of stickers. A few write raw
 * metadata or read rows directly, where the core has no way to bring about or show the case.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { addGateTenant } from '../../../test/gate'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow } from '../../db/rows'
import { issueStickerCard } from '../gate-stickers/sticker-cards'
import { saveBuildingSettings } from '../settings/building-settings'
import { setStaffRights } from '../staff-jobs/staff-jobs'

let app: TestApp
let ownerId: string

/**
 * The offset is written out so that the moment does not depend on the zone of the machine: 20:00
 * here is 13:00 UTC.
 */
const setClock = (time: string) => setAppClock(() => new Date(`${time}+07:00`))

beforeEach(async () => {
  const store = await testStore()
  app = store
  ownerId = store.ownerId
  setClock('2027-03-05T20:00')
})
// The clock is shared by the whole module, so a fixed time would otherwise stay for the next test.
afterEach(() => setAppClock(undefined))

/**
 * Reads the view anew with each call, so an expectation after a tap sees what the tap did. The `!`
 * holds only while the person signed in may work at the gate.
 */
const post = () => app.core.gatePost.view().post!
/**
 * Gives no direction: it follows from where the tenant was before, so two taps in a row mean out
 * and then in.
 */
const tap = (occupantId: string) => app.core.gatePost.recordMovement({ occupantId })

test('shows who is where, since when, and counts everybody', () => {
  const [sari, budi, maya] = [
    addGateTenant(app, '101', { vehicles: 1 }),
    addGateTenant(app, '102', { name: 'Budi Santoso' }),
    addGateTenant(app, '103', { name: 'Maya' }),
  ]
  // Before the first entry the vehicle counts as inside.
  expect(post()).toMatchObject({
    todayText: expect.stringContaining('Belum ada catatan hari ini'),
    vehiclesText: 'Motor di dalam 1 dari 1 (menurut Buku Keluar Masuk)',
    guestsText: 'Tamu',
  })
  app.core.gatePost.setVehicle(tap(sari.occupantId).eventId, sari.vehicleIds[0])
  app.core.gatePost.markAway(tap(budi.occupantId).eventId, '2027-03-09')
  // The next morning. Sari and Budi are still outside from the day before, but today's totals hold
  // just the two taps of Maya: 1 keluar and 1 masuk.
  setClock('2027-03-06T06:05')
  tap(maya.occupantId)
  tap(maya.occupantId)
  expect(post()).toMatchObject({
    inside: 1,
    outside: 2,
    todayText: 'Hari ini 1 keluar · 1 masuk',
    vehiclesText: 'Motor di dalam 0 dari 1 (menurut Buku Keluar Masuk)',
    tenants: [
      { name: 'Sari', unitCode: '101', isOut: true, presenceText: 'keluar kemarin 20.00' },
      { name: 'Budi', isOut: true, presenceText: 'pulang kampung sampai 9 Mar' },
      { name: 'Maya', isOut: false, presenceText: 'masuk 06.05' },
    ],
  })
})

test('who may not work there is told why, and reads nothing of who is there', () => {
  const { locationId, occupantId } = addGateTenant(app, '101')
  // A refusal has to hide the post, empty the menu and leave the home without a guard, all at
  // once. What is returned is the part that differs from case to case.
  const refusal = () => {
    const { refusal, canTurnOn, post, menu } = app.core.gatePost.view()
    expect([post, menu, app.core.kosHome.guardOfPost()]).toEqual([undefined, [], null])
    return [refusal, canTurnOn]
  }
  expect(app.core.kosHome.guardOfPost()).toBeNull()
  app.core.gate.setPost({ post: true, locationId })
  expect(app.core.kosHome.guardOfPost()).toBe(ownerId)
  // Joko is on the staff, but his job does not bring the right to the gate.
  const technicianId = addStaff(app, 'PETUGAS', { name: 'Joko' })
  setStaffRights(app.app.store(), technicianId, { job: 'TEKNISI' })
  signInAs(app, technicianId)
  expect(refusal()).toEqual([expect.stringMatching(/^Izin Pos jaga belum/), false])
  // These reads must refuse by themselves, since an empty menu does not keep anybody from calling
  // them directly.
  for (const read of [
    () => app.core.gatePost.tenant(occupantId),
    () => app.core.gate.guestsInside(),
    () => app.core.gate.lateEntryForm(),
  ]) {
    expect(read).toThrow('Izin Pos jaga belum dinyalakan untuk Anda')
  }
  signInAs(app, ownerId)
  // With the book turned off even the owner is refused, but with another reason and with the offer
  // to turn it on.
  app.core.gate.saveSettings({ enabled: false }, locationId)
  expect(refusal()).toEqual(['Buku Keluar Masuk belum dinyalakan di gedung ini.', true])
})

test('the next guard takes over what the last one leaves, all or nothing', () => {
  const { occupantId, unitId, locationId } = addGateTenant(app, '101')
  expect(post().acceptText).toBe('Mulai jaga di HP ini')
  app.core.gatePost.acceptDuty()
  expect(post().acceptText).toBeUndefined()
  // The tap means out. The next one means in and is cancelled, and the third means in again and is
  // flipped. The handover says 1 keluar and 1 masuk: the cancelled entry is gone, the flipped one
  // counts as it was first tapped.
  tap(occupantId)
  app.core.gatePost.cancel(tap(occupantId).eventId)
  app.core.gatePost.flip(tap(occupantId).eventId)
  // One arrival of 2 guests is one entry, and the handover counts entries: 1 tamu.
  app.core.gate.recordGuestArrival({ unitId, guestCount: 2, name: '' })
  const handover = 'Jaga Sari Dewi: 1 keluar, 1 masuk, 0 tugas wali terbuka, 1 tamu belum pulang.'
  expect(app.core.gatePost.handover()).toBe(handover)

  setClock('2027-03-06T07:00')
  const guardId = addStaff(app, 'PETUGAS', { name: 'Joko' })
  signInAs(app, guardId)
  expect(post().acceptText).toBe(handover)
  // Lets one database call fail while the duty is being accepted. The unchanged handover text
  // afterwards shows that the old duty was kept.
  const failing = vi.spyOn(app.db, 'execute').mockImplementationOnce(() => {
    throw new Error('full')
  })
  expect(() => app.core.gatePost.acceptDuty()).toThrow('full')
  failing.mockRestore()
  expect(post().acceptText).toBe(handover)
  app.core.gatePost.acceptDuty()
  expect(app.core.gatePost.view().dutyText).toBe('Jaga: Joko')
  // Two rows, though the duty was accepted three times: the failed attempt left none. The first
  // has nobody before it, so it says null and zeros.
  expect(
    activityLog(app, { action: 'KOS_GATE_DUTY' }).map(({ after, entity_id }) => [after, entity_id]),
  ).toEqual([
    [{ from: null, keluar: 0, masuk: 0, openTasks: 0, guestsInside: 0 }, locationId],
    [{ from: 'Sari Dewi', keluar: 1, masuk: 1, openTasks: 0, guestsInside: 1 }, locationId],
  ])
})

// Broken JSON, an array, a userId that is a number, and a date that cannot be read. In each case
// the post must still open and offer a first duty.
test.each(['{', '[]', '{"userId":7,"since":"x"}', '{"userId":"gone","since":"soon"}'])(
  'the duty %s counts as none',
  (stored) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    addGateTenant(app, '101')
    app.db.writeMeta('kos_gate_duty', stored)
    expect(post().acceptText).toBe('Mulai jaga di HP ini')
  },
)

// 21:45 is the first minute that warns for 22:00, and from 22:00 the text says closed. That lasts
// past midnight until 04:00. A gate at 00:30 tries the hours after midnight, and null stands for a
// building without a closing time.
test.each([
  ['22:00', '21:44', undefined],
  ['22:00', '21:45', '1 penghuni masih di luar. Gerbang tutup 22.00.'],
  ['22:00', '22:00', '1 penghuni masih di luar. Gerbang sudah tutup 22.00.'],
  ['22:00', '03:59', '1 penghuni masih di luar. Gerbang sudah tutup 22.00.'],
  ['22:00', '04:00', undefined],
  ['00:30', '00:15', '1 penghuni masih di luar. Gerbang tutup 00.30.'],
  [null, '23:00', undefined],
])('with the gate closing at %s, at %s: %s', (gate, clock, text) => {
  const { occupantId, locationId } = addGateTenant(app, '101')
  saveBuildingSettings(app.app.store(), locationId, { rules: { gate } })
  // At 20:00, with nobody outside yet, none of the cases may warn.
  expect(post().closing).toBeUndefined()
  tap(occupantId)
  // The second tenant is out too, but away home until 20 March, so the text stays at 1 and only
  // Sari is named.
  const away = addGateTenant(app, '102')
  app.core.gatePost.markAway(tap(away.occupantId).eventId, '2027-03-20')
  setClock(`2027-03-06T${clock}`)
  expect(post().closing?.text).toBe(text)
  if (text) expect(post().closing?.names).toBe('Sari 101')
})

// 5 minutes are still let pass, 6 are not, in either direction of the sign. A skew that is not a
// number gives no warning.
test.each([
  [5, undefined],
  [-6, 'Jam HP ini salah 6 menit. Betulkan jam supaya Buku Keluar Masuk tepat.'],
  ['much', undefined],
])('a clock that is %s minutes off: %s', (skew, text) => {
  addGateTenant(app, '101')
  app.db.writeMeta('kos_gate_clock', JSON.stringify({ skew }))
  expect(post().clockWarning).toBe(text)
})

test('the sheet of a tenant offers what can be put right', () => {
  const { occupantId, vehicleIds } = addGateTenant(app, '101', { vehicles: 1 })
  const sheet = () => app.core.gatePost.tenant(occupantId)
  expect(sheet()).toEqual({
    title: 'Sari · 101',
    presenceText: 'belum ada catatan',
    last: undefined,
  })
  // Recorded on 5 March, so 3 days lead to 8 March and 7 days to 12 March.
  const { eventId } = tap(occupantId)
  expect(sheet().last).toMatchObject({
    eventId,
    vehicleId: null,
    vehicles: [{ vehicleId: vehicleIds[0], label: 'D 0 101 (motor)' }],
    flip: { title: 'Ubah catatan terakhir ke Masuk', details: 'Catatan 20.00 salah arah' },
    away: {
      until: null,
      choices: [
        { days: 3, label: '3 hari', until: '2027-03-08' },
        { days: 7, label: '1 minggu', until: '2027-03-12' },
      ],
    },
  })
  app.core.gatePost.markAway(eventId, '2027-03-08')
  expect(sheet().last?.away?.until).toBe('2027-03-08')
  // Once the entry is turned to Masuk the tenant is in, and the offer to mark them away goes,
  // although a date had been set.
  app.core.gatePost.flip(eventId)
  expect(sheet()).toMatchObject({ presenceText: 'masuk 20.00', last: { away: undefined } })
})

test('a scanned sticker says why it is refused, or who may drive', () => {
  const { occupantId, vehicleIds } = addGateTenant(app, '101', { vehicles: 1 })
  const cardId = issueStickerCard(app.app.store(), vehicleIds[0]!)
  const { code } = findRow(app.db, 'kos_gate_cards', cardId)!
  const scan = () => app.core.gatePost.scan(code)
  // A code that belongs to no card is a refusal with a reason, not an error.
  expect(app.core.gatePost.scan('8991234567890')).toEqual({
    message: 'Kode ini tidak terdaftar di Kos Melati.',
    isRefused: true,
    passage: undefined,
  })
  const passage = { vehicleId: vehicleIds[0]!, cardId, direction: 'KELUAR' as const }
  expect(scan()).toMatchObject({
    message: undefined,
    isRefused: false,
    passage: { ...passage, unitCode: '101', drivers: [{ value: occupantId, label: 'Sari' }] },
  })
  app.core.gatePost.recordScan({ ...passage, driverId: null })
  // The same sticker read again right after its passage only gets a message, without a passage to
  // confirm, so one drive is not written down twice. It is no refusal either.
  expect(scan()).toEqual({ message: 'Sudah dicatat 20.00.', isRefused: false, passage: undefined })
  app.core.gateStickers.replace(vehicleIds[0]!, 'HILANG')
  expect(scan().message).toBe('Stiker ini sudah diganti 5 Mar 2027. Pakai stiker baru.')
})

test('a scanned vehicle passes with or without a known driver', () => {
  const { occupantId, locationId, vehicleIds } = addGateTenant(app, '101', { vehicles: 1 })
  const stranger = addGateTenant(app, '102')
  // The gate closes at 19:00 and the clock stands at 20:00, so both passages below come after
  // closing. Only the tenant's way in has after_gate 1; the vehicle that leaves without a driver
  // has 0.
  saveBuildingSettings(app.app.store(), locationId, { rules: { gate: '19:00' } })
  const pass = (direction: 'KELUAR' | 'MASUK', driverId: string | null, vehicle = vehicleIds[0]!) =>
    app.core.gatePost.recordScan({ vehicleId: vehicle, cardId: 'card', direction, driverId })
  // Without a driver the entry is about the vehicle (KENDARAAN) and names no occupant, but it
  // still has the room. With a driver it becomes an entry of the tenant (PENGHUNI) that carries
  // the plate.
  expect(pass('KELUAR', null)).toBe('D 0 101 keluar tercatat')
  pass('MASUK', occupantId)
  expect(
    app.db.select(
      `SELECT subject, occupant_id, unit_id IS NOT NULL AS hasRoom, plate, via, card_id, after_gate
       FROM kos_gate_events ORDER BY id`,
    ),
  ).toEqual([
    {
      subject: 'KENDARAAN',
      occupant_id: null,
      hasRoom: 1,
      plate: 'D 0 101',
      via: 'STIKER',
      card_id: 'card',
      after_gate: 0,
    },
    {
      subject: 'PENGHUNI',
      occupant_id: occupantId,
      hasRoom: 1,
      plate: 'D 0 101',
      via: 'STIKER',
      card_id: 'card',
      after_gate: 1,
    },
  ])
  // The tenant of 102 may not be put down as driver of a vehicle that belongs to 101.
  expect(() => pass('KELUAR', stranger.occupantId)).toThrow('Penghuni tidak ditemukan')
  expect(() => pass('KELUAR', null, 'gone')).toThrow('Kendaraan tidak ditemukan')
})
