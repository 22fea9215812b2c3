/*
 * Runs the day log, its corrections, the report and the spreadsheet through the core calls, on a
 * store that each test makes anew with house(). The clock is set by hand, so a movement gets
 * exactly the moment a test chose, and "today" is whatever day the clock was last put on. Expected
 * texts are the Indonesian lines that users read.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addGateTenant } from '../../../test/gate'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { readXlsxRows } from '../../data_io/xlsx-reader'
import { setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import { updateSyncSettings } from '../../store/sync-settings'
import { saveBuildingSettings } from '../settings/building-settings'
import { setStaffRights } from '../staff-jobs/staff-jobs'

/**
 * The offset makes these local times of the house: '2027-03-04T23:30:00' is 16:30 in UTC and still
 * has to read 23.30 on 4 March.
 */
const setClock = (time: string) => setAppClock(() => new Date(`${time}+07:00`))

beforeEach(() => setClock('2027-03-05T08:00:00'))
afterEach(() => setAppClock(undefined))

/**
 * One tenant with one vehicle in room 101. pass() leaves the clock at the time it was given, so
 * whatever a test calls next takes that time as now.
 */
async function house() {
  const app = await testStore()
  const { core } = app
  const tenant = addGateTenant(app, '101', { vehicles: 1 })
  const pass = (time: string, direction: string) => {
    setClock(time)
    return core.gatePost.recordMovement({ occupantId: tenant.occupantId, direction }).eventId
  }
  const titles = (daysBack?: number) => core.gateLog.day(daysBack).rows.map(({ title }) => title)
  return { app, core, tenant, pass, titles }
}

test('a day of the log shows its movements as their corrections left them', async () => {
  const { app, core, tenant, pass, titles } = await house()
  // Forty minutes apart, but on two calendar days: this one is found with day(1), the next with
  // day().
  const late = pass('2027-03-04T23:30:00', 'KELUAR')
  const next = pass('2027-03-05T00:10:00', 'MASUK')
  // Adding the vehicle puts a second record in place of the first. The details expected for today
  // are two, not three, so the replaced one must not be listed.
  core.gatePost.setVehicle(next, tenant.vehicleIds[0])
  const { eventId: guests } = core.gate.recordGuestArrival({
    unitId: tenant.unitId,
    guestCount: 2,
    name: 'Dewi',
  })
  setClock('2027-03-05T09:00:00')
  core.gateLog.flip(late)
  core.gateLog.cancel(guests)
  expect(core.gateLog.day().days.map(({ label }) => label)).toEqual([
    ...['Hari ini', 'Kemarin', 'Rabu 3 Mar', 'Selasa 2 Mar', 'Senin 1 Mar'],
    ...['Minggu 28 Feb', 'Sabtu 27 Feb'],
  ])
  // Corrected on 5 March, the movement still belongs to 4 March and keeps its id and its 23.30;
  // the direction has changed, and the menu text now offers the way back.
  expect(core.gateLog.day(1).rows).toEqual([
    {
      id: late,
      direction: 'MASUK',
      title: '23.30 · Sari · 101',
      details: 'Masuk · arah diubah · oleh Sari Dewi',
      cancelled: false,
      turnText: 'Ubah ke Keluar',
    },
  ])
  expect(
    core.gateLog
      .day()
      .rows.map(({ details }) => details)
      .sort(),
  ).toEqual(['Masuk · D 0 101 · oleh Sari Dewi', 'Masuk · dibatalkan · oleh Sari Dewi'])
  // The guests were recorded while the clock still stood at 00:10. Their title says Tamu even
  // though a name was given.
  expect(titles()).toContain('00.10 · Tamu · 101')
  // Who has left keeps the name by which the house knew them.
  updateRow(app.db, 'kos_leases', { status: 'SELESAI' }, 'id = ?', [tenant.leaseId])
  expect(titles(1)).toEqual(['23.30 · Sari · 101'])
})

test('only what was cancelled reads so, whatever else was corrected or entered again', async () => {
  const { core, tenant, pass } = await house()
  const { occupantId, vehicleIds } = tenant
  const shown = () => core.gateLog.day().rows.map(({ details }) => details.replace(/ · oleh.*/, ''))
  // setVehicle returns the id of the record that took the place of the first, and the correction
  // has to go to that one. KELUAR turned reads Masuk, and the plate stays.
  core.gateLog.flip(core.gatePost.setVehicle(pass('2027-03-05T09:00:00', 'KELUAR'), vehicleIds[0]))
  expect(shown()).toEqual(['Masuk · D 0 101 · arah diubah'])

  const when = { clock: '08:30' }
  const late = { occupantId, direction: 'MASUK', when, reason: 'LUPA' }
  // Both late entries have the same tenant and the same 08:30, just as a record and its
  // replacement would. What tells them apart is the time of writing: the second comes five seconds
  // after the cancellation, so the first must go on reading as cancelled.
  setClock('2027-03-05T09:30:00')
  const { eventId } = core.gate.saveLateEntry(late)
  setClock('2027-03-05T09:30:20')
  core.gateLog.cancel(eventId)
  setClock('2027-03-05T09:30:25')
  core.gate.saveLateEntry(late)
  expect(shown().slice(1).sort()).toEqual([
    'Masuk · dibatalkan · dicatat menyusul',
    'Masuk · dicatat menyusul',
  ])
})

test('who looks how far back into the movements of people', async () => {
  const { app, core, tenant, pass } = await house()
  pass('2027-03-04T08:00:00', 'KELUAR')
  const offered = () => core.gateLog.report()?.periods.map(({ value }) => value)
  // The period of 180 days is not offered, so before the setting changes this house looks back at
  // least 90 days but less than 180.
  expect(offered()).toEqual([1, 7, 30, 60, 90])
  // What this building keeps, not what holds elsewhere.
  saveBuildingSettings(app.app.store(), tenant.locationId, {
    gate: { enabled: true, retentionDays: 30 },
  })
  expect(offered()).toEqual([1, 7, 30])
  // Today is 4 March here, because of the pass above. From 2 February that makes 31 days, one more
  // than the 30 now kept, so even the owner is refused.
  const far = { from: '2027-02-02', to: '2027-03-04' }
  await expect(core.gateLog.xlsx(far)).rejects.toThrow('Riwayat sejauh itu hanya untuk Pemilik')
  await expect(core.gateLog.xlsx({ from: '2027-03-04', to: '2027-03-03' })).rejects.toThrow(
    'Tanggal awal sesudah tanggal akhir',
  )
  // Fetched while the owner is signed in; the change of rights at the end needs it after others
  // have signed in.
  const owner = app.app.store()
  const staff = addStaff(app, 'PETUGAS')

  signInAs(app, addStaff(app, 'MANAGER'))
  expect(core.gateLog.report()).toMatchObject({ canExport: false, days: 7 })
  await expect(core.gateLog.xlsx({ from: '2027-03-04', to: '2027-03-04' })).rejects.toThrow(
    'Ekspor Buku Keluar Masuk hanya untuk Pemilik',
  )

  // For staff the report is null instead of an error. The day log stays open to them for today and
  // two days back, and the third day back is refused.
  signInAs(app, staff)
  expect(core.gateLog.report()).toBeNull()
  expect(core.gateLog.day(2).days).toHaveLength(3)
  expect(() => core.gateLog.day(3)).toThrow('Riwayat sejauh itu hanya untuk Pemilik')
  setStaffRights(owner, staff, { gate: false })
  expect(() => core.gateLog.day()).toThrow('Izin Pos jaga belum dinyalakan untuk Anda')
})

test('the report counts each day, and the owner takes every movement along', async () => {
  const { app, core, tenant, pass } = await house()
  const { occupantId, unitId, locationId } = tenant
  saveBuildingSettings(app.app.store(), locationId, { rules: { gate: '22:00' } })
  const onPhone = (deviceCode: string) => updateSyncSettings(app.db, { enabled: true, deviceCode })
  onPhone('A')
  pass('2027-03-04T07:00:00', 'KELUAR')
  // Out twice in a row: the return in between was not recorded, which makes the gap counted on 4
  // March.
  const away = pass('2027-03-04T07:10:00', 'KELUAR')
  core.gatePost.markAway(away, '2027-03-09')
  pass('2027-03-04T22:30:00', 'MASUK')
  onPhone('B')
  // The same entry a minute later from phone B counts as recorded on two phones, not as another
  // entry. Nor does it add to those after the 22:00 gate: the report says 1, while the file marks
  // both rows.
  pass('2027-03-04T22:31:00', 'MASUK')
  setClock('2027-03-05T08:00:00')
  // A name that looks like a formula has to come back from the file as the same text.
  core.gate.recordGuestArrival({ unitId, guestCount: 3, name: '=1+1' })
  const wrong = pass('2027-03-05T08:10:00', 'KELUAR')
  core.gateLog.cancel(core.gatePost.setVehicle(wrong, tenant.vehicleIds[0]))
  core.gateLog.flip(pass('2027-03-05T08:20:00', 'MASUK'))
  const when = { minutesAgo: 15 }
  // The clock stands at 08:20, so this entry lies at 08:05. It follows the entry of 22:30 the
  // evening before with no exit between them, which is the gap of 5 March.
  core.gate.saveLateEntry({ occupantId, direction: 'MASUK', when, reason: 'RAMAI' })

  core.gatePost.setVehicle(away, tenant.vehicleIds[0])

  expect(core.gateLog.report(30)).toMatchObject({
    totals: [
      'Periode 4 Feb sampai 5 Mar',
      'Keluar 3 · Masuk 2 · Tamu 3 orang',
      'Dicatat menyusul 1 · Lewat jam gerbang 1 · Dibatalkan 1',
      'Dicatat di 2 HP 1 · Keluar/masuk tidak tercatat 2',
    ],
    rows: [
      {
        title: 'Jumat 5 Mar',
        details:
          '1 keluar · 1 masuk · 3 tamu · 1 dicatat menyusul · 1 dibatalkan · 1 keluar/masuk tidak tercatat',
      },
      {
        title: 'Kamis 4 Mar',
        details:
          '2 keluar · 1 masuk · 1 lewat jam gerbang · 1 dicatat di 2 HP · 1 keluar/masuk tidak tercatat',
      },
    ],
  })

  const delivery = await core.gateLog.xlsx({ from: '2027-03-04', to: '2027-03-05' })
  if (!('file' in delivery)) throw new Error('Nothing to share')
  expect(delivery.file.name).toBe('buku-jaga-2027-03-04-2027-03-05.xlsx')
  const rows = [...(await readXlsxRows(delivery.file.content))].map(({ cells }) => cells.join('|'))
  // Ten movements were written, and two of them were replaced when a vehicle was added, which
  // leaves eight rows. The cancelled one stays in, with a note; the stay away until 9 March has
  // moved to the replacing record.
  expect(rows.slice(1)).toEqual([
    '2027-03-04|07.00|Keluar|Penghuni|Sari|101|||Daftar|Sari Dewi',
    '2027-03-04|07.10|Keluar|Penghuni|Sari|101|D 0 101||Daftar|Sari Dewi|pulang kampung sampai 9 Mar',
    '2027-03-04|22.30|Masuk|Penghuni|Sari|101|||Daftar|Sari Dewi|lewat jam gerbang',
    '2027-03-04|22.31|Masuk|Penghuni|Sari|101|||Daftar|Sari Dewi|lewat jam gerbang',
    '2027-03-05|08.00|Masuk|Tamu|=1+1|101||3|Kamar|Sari Dewi',
    '2027-03-05|08.05|Masuk|Penghuni|Sari|101|||Daftar|Sari Dewi|dicatat menyusul (Ramai)',
    '2027-03-05|08.10|Keluar|Penghuni|Sari|101|D 0 101||Daftar|Sari Dewi|dibatalkan',
    '2027-03-05|08.20|Keluar|Penghuni|Sari|101|||Daftar|Sari Dewi|arah diubah',
  ])
  expect(
    app.db.selectOne(
      "SELECT entity_id, after_json FROM audit_logs WHERE action = 'KOS_GATE_EXPORT'",
    ),
  ).toEqual({
    entity_id: locationId,
    after_json: '{"from":"2027-03-04","to":"2027-03-05","rows":8}',
  })
})
