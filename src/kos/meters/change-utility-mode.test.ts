/*
 * Follows rooms through changes in how electricity or water is paid, from the call to the
 * resulting bills. Before each test the clock is set to 5 March 2026, and room A1 gets a submeter,
 * a lease from 20 January and a first reading of 100 kWh. On top of that the tests enter readings
 * with `read`, ask for changes with `change`, and look at the rules, readings, photos or bill
 * lines that come out. Tests that need another day move the clock themselves; it is reset
 * afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { billsOf } from '../../../test/billing'
import { addBilledLease, newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { loadScheduleTerms, termsInEffect } from '../../billing/terms/schedule-terms'
import { setAppClock } from '../../db/clock'
import { findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { updateSyncSettings } from '../../store/sync-settings'
import { listMeterReadings, type MeterKind } from '../charges/meter-readings'
import { createLease } from '../leases/create-lease'
import { computeMoveOut } from '../move-out/compute-move-out'
import type { UtilityModeChange } from './change-utility-mode'
import { writeMeterReading } from './save-meter-reading'
import { unitMeterRules } from './unit-meter-rules'

const submeter = { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 0 }
const picture = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 1, 2, 3])

let app: TestApp
let unitId: string
let lease: ReturnType<typeof addBilledLease>

beforeEach(async () => {
  setAppClock(() => new Date('2026-03-05T03:00:00.000Z'))
  app = await testStore()
  unitId = addRoom(app, { code: 'A1', meter_json: '{"submeter_no":"S1","token_no":"T1"}' })
  lease = addBilledLease(app, unitId, { start_on: '2026-01-20' }, { electricity: submeter })
  read(100, { context: 'MASUK', takenOn: '2026-01-20' })
})

afterEach(() => setAppClock(undefined))

/**
 * Readings are stored in thousandths, so 100 kWh is written as 100,000.
 */
const read = (kwh: number, more: { context?: string; takenOn?: string } = {}) =>
  writeMeterReading(app.app.store(), { unitId, meter: 'LISTRIK', valueMilli: kwh * 1000, ...more })

/**
 * Unless told otherwise this asks for a prepaid meter from today, without reading or photo, which
 * a room on a submeter is refused.
 */
const change = (changes: Partial<UtilityModeChange>, photo?: Uint8Array) =>
  app.core.meters.changeWay(
    {
      leaseId: lease.leaseId,
      utility: 'electricity',
      on: '2026-03-05',
      rule: { mode: 'TOKEN' },
      reading: null,
      tokenLeftMilli: null,
      reason: null,
      ...changes,
    },
    photo,
  )

const kwh = (value: number) => ({ reading: { valueMilli: value * 1000 } })
const photoFiles = () => app.app.phone.files.list('kos_photos')
const rules = (day: string) => unitMeterRules(app.db, unitId, day)

test('a meter that is left is read, photographed and billed', async () => {
  read(150)
  // Each of these three calls supplies what the one before lacked, since the checks run in this
  // order: reading, photo, day.
  await expect(change({})).rejects.toThrow('Isi angka meteran pada hari ganti')
  await expect(change(kwh(160))).rejects.toThrow('Foto meteran wajib saat ganti cara')
  await expect(change({ ...kwh(160), on: '2026-03-06' }, picture)).rejects.toThrow('hari ini')
  // As in the round, a smaller value has to be explained.
  await expect(change(kwh(140), picture)).rejects.toThrow('Angka lebih kecil dari bulan lalu (150)')
  await expect(change(kwh(-1), picture)).rejects.toThrow('Angka meteran tidak valid')
  // The values 140 and -1 are refused only in the write that comes with storing the picture, so
  // this also shows that no file stays behind when that write fails.
  expect(await photoFiles()).toEqual([])
  expect(rules('2026-03-05').electricity.mode).toBe('SUBMETER')

  await change(
    { ...kwh(160), rule: { mode: 'TOKEN', meter_no: '222' }, reason: ' Diminta ' },
    picture,
  )
  // The new way holds from the day of the change; the day before still goes by the old rule.
  expect(rules('2026-03-04').electricity).toEqual(submeter)
  expect(rules('2026-03-05').electricity).toEqual({ mode: 'TOKEN', meter_no: '222' })
  const [photo] = app.db.select<Row<'kos_photos'>>('SELECT * FROM kos_photos')
  expect(await photoFiles()).toHaveLength(1)
  const readings = app.db.select<Row<'kos_meter_readings'>>(
    "SELECT * FROM kos_meter_readings WHERE context = 'GANTI_CARA'",
  )
  // The closing value belongs to the meter being left, so it carries the room's old number S1 and
  // not the new 222. Reading and photo point at each other.
  const row = { meter_no: 'S1', value_milli: 160_000, taken_on: '2026-03-05' }
  expect(readings).toMatchObject([{ ...row, photo_id: photo?.id, id: photo?.owner_id }])
  const room = app.db.selectOne<Row<'kos_units'>>('SELECT * FROM kos_units')
  expect(room?.electricity_json).toBe('{"mode":"TOKEN","meter_no":"222"}')
  expect(activityLog(app, { action: 'KOS_WAY_CHANGE' })).toMatchObject([
    {
      entity_id: lease.leaseId,
      before: { electricity: submeter },
      after: { electricity: { mode: 'TOKEN' }, on: '2026-03-05' },
      note: 'Diminta',
    },
  ])
  setAppClock(() => new Date('2026-03-18T03:00:00.000Z'))
  read(0, { context: 'MASUK' }) // plans the bills anew
  const used = billsOf(app, lease.scheduleId)
    .flatMap(({ lines }) => lines)
    .filter(({ kind }) => kind === 'ELECTRICITY')
    .reduce((sum, { qty_milli }) => sum + qty_milli, 0)
  // From 100 to 160 makes 60 kWh, or 60,000 thousandths, summed over all bills. The reading of 150
  // in between must not count twice, and the later 0 adds nothing.
  expect(used).toBe(60_000)
})

test('a room leaves its meter only once it is clear which of two values is right', async () => {
  // Takes on the identity of another phone, so that 150 and 155 on the same day come from two
  // devices and are in dispute.
  const phone = (deviceCode: string) => updateSyncSettings(app.db, { enabled: true, deviceCode })
  phone('A1')
  const right = read(150)
  phone('B2')
  read(155)
  await expect(change(kwh(160), picture)).rejects.toThrow('Pilih dulu yang benar di Meteran')
  // Choosing 150 settles it, and 160 can then close the meter.
  app.core.meters.pick(right)
  await change(kwh(160), picture)
})

test('a room comes to a meter with whatever it shows', async () => {
  await change(kwh(160), picture)
  // Coming back, the meter may show 3 although it was left at 160: the last value is only looked
  // up for a meter that is being left. The 12.5 kWh remaining on the prepaid meter become a
  // reading of their own.
  const back = { rule: submeter, ...kwh(3), tokenLeftMilli: 12_500 }
  await change(back, picture)
  const last = (meter: MeterKind) => listMeterReadings(app.db, [unitId], meter).at(-1)
  expect(last('LISTRIK')).toMatchObject({ valueMilli: 3_000, context: 'GANTI_CARA' })
  expect(last('TOKEN_KWH')).toMatchObject({ valueMilli: 12_500, context: 'GANTI_CARA' })
})

test('a new price needs no reading, and no change is refused', async () => {
  await expect(change({ rule: submeter })).rejects.toThrow('Cara listrik tidak berubah')
  // The mode stays the same, so neither reading nor photo is asked for.
  await change({ rule: { ...submeter, price_per_kwh_idr: 1700 } })
  expect(app.core.meters.ways(lease.leaseId).electricity).toMatchObject({
    text: 'Listrik dihitung per kWh (meteran kamar), Rp1.700/kWh',
    priceIdr: 1700,
    options: [
      { value: 'TERMASUK' },
      { value: 'TOKEN' },
      { value: 'SUBMETER', label: 'Meteran kamar, tarif baru' },
    ],
  })
  // The use up to the next reading is still billed by the old price.
  read(150)
  const used = billsOf(app, lease.scheduleId).flatMap(({ lines }) => lines)
  // 150 less the first 100 gives 50 kWh, at 1500 and not at the new 1700.
  const price = { kind: 'ELECTRICITY', qty_milli: 50_000, unit_price_idr: 1500 }
  expect(used).toContainEqual(expect.objectContaining(price))
  await change({ utility: 'water', rule: { mode: 'TETAP', amount_idr: 50_000, per: 'PERSON' } })
  expect(rules('2026-03-05').water).toEqual({ mode: 'TETAP', amount_idr: 50_000, per: 'PERSON' })
  expect(await photoFiles()).toEqual([])
})

test('a lease that already renews this one follows the change', async () => {
  app.db.execute("UPDATE kos_leases SET end_on = '2026-03-19'")
  // The renewal starts after the change, so its terms switch from its own first day, 20 March, and
  // not from 5 March.
  const renewal = { start_on: '2026-03-20', prev_lease_id: lease.leaseId }
  const next = addBilledLease(app, unitId, renewal, { electricity: submeter })
  await change(kwh(160), picture)
  expect(app.core.meters.ways(next.leaseId, '2026-03-20').electricity.mode).toBe('TOKEN')
})

test('who has paid for months ahead is billed to the day on which the way changes', async () => {
  const room = addRoom(app, { code: 'A2' })
  setAppClock(() => new Date('2026-02-10T03:00:00.000Z'))
  // The tenant lives there from 20 January but is billed only from 20 May, so on the day of the
  // change no terms are in effect yet.
  const paidAhead = { startOn: '2026-01-20', billingStartOn: '2026-05-20', electricity: submeter }
  const { leaseId } = createLease(app.app.store(), newLease(room, paidAhead))
  const type = (valueMilli: number) =>
    writeMeterReading(app.app.store(), { unitId: room, meter: 'LISTRIK', valueMilli })
  type(100_000)
  setAppClock(() => new Date('2026-03-05T03:00:00.000Z'))
  expect(app.core.meters.ways(leaseId).electricity).toMatchObject({ mode: 'SUBMETER' })
  const toToken = { leaseId, rule: { mode: 'TOKEN' } }
  await expect(change(toToken)).rejects.toThrow('Isi angka meteran pada hari ganti')
  // Starts an inspection and gives the codes of its meter rows, which follow the way the room pays
  // at that time.
  const metersOf = (kind: 'MASUK' | 'KELUAR') => {
    const { rows } = app.core.inspections.page(app.core.inspections.start(kind, leaseId))
    return rows.filter(({ meter }) => meter).map(({ code }) => code)
  }
  expect(metersOf('MASUK')).toEqual(['meter_listrik'])
  await change({ ...toToken, ...kwh(160) }, picture)
  const { schedule_id } = findRow(app.db, 'kos_leases', leaseId)!
  // The change first writes down the old terms from the start of the lease. Without that entry the
  // prepaid way would count from the first day, and the use before 5 March would go unbilled.
  const written = termsInEffect(loadScheduleTerms(app.db, schedule_id!), '2026-03-04')
  expect(written?.electricity.mode).toBe('SUBMETER')
  app.core.leases.giveNotice(leaseId, '2026-03-20')
  setAppClock(() => new Date('2026-03-20T03:00:00.000Z'))
  expect(metersOf('KELUAR')).toEqual(['token_kwh'])
  // Moving out on 20 March bills only up to the change: 160 less 100 is 60 kWh, times 1500 makes
  // 90,000.
  const { lines } = computeMoveOut(app.app.store(), leaseId).totals
  expect(lines.filter(({ kind }) => kind === 'USAGE')).toMatchObject([
    { label: 'Listrik 100 → 160, 60 kWh (sampai 5 Mar, ganti cara)', amount: 90_000 },
  ])
})

test('only a manager may change how a tenant pays, and only with a schedule', async () => {
  app.db.execute('UPDATE kos_leases SET schedule_id = NULL')
  await expect(change({})).rejects.toThrow('Kontrak ini belum punya jadwal tagihan')
  // The schedule is still missing, yet the refusal is now about access, because the permission is
  // checked before the lease is loaded.
  signInAs(app, addStaff(app, 'PETUGAS'))
  await expect(change({})).rejects.toThrow('Anda tidak memiliki akses')
})
