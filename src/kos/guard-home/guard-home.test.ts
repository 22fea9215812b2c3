/*
 * Tests what the home page and the guard's own calls show to people with different jobs. house()
 * stops the clock on the morning of 10 March 2026 and switches the gate on; the dates of leases,
 * vehicles, parcels and stays are chosen around that moment. signInWithJob adds a new staff member
 * and signs in as them, so the reads after it are that person's. Where rights or settings change,
 * the test first goes back to the owner.
 */
import { afterEach, expect, test } from 'vitest'
import { setMoment } from '../../../test/bills'
import { addLease, addRoom } from '../../../test/rooms'
import { addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newId, newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { saveGateSettings } from '../gate-pages/gate-settings'
import { updateComfortSettings } from '../settings/comfort-settings'
import { listActiveLocations, setKosMode } from '../settings/kos-settings'

afterEach(() => setAppClock(() => new Date()))

async function house() {
  // 03:00 UTC is 10:00 in the house, whose clock is seven hours ahead.
  setMoment('2026-03-10T03:00:00Z')
  const store = await testStore()
  const { app, db } = store
  saveGateSettings(app.store(), { enabled: true }, listActiveLocations(db)[0]!.id)
  return store
}

/** Somebody with that job signs in. */
function signInWithJob(store: TestApp & { ownerId: string }, job: string) {
  // An earlier staff member may still be signed in, and adding staff and setting their rights is
  // done as the owner.
  signInAs(store, store.ownerId)
  const id = addStaff(store, 'PETUGAS', { name: 'Agus' })
  store.core.staffJobs.setRights(id, { job })
  signInAs(store, id)
}

function addVehicle(
  { db }: TestApp,
  lease_id: string,
  vehicle: Partial<NewRow<'kos_lease_vehicles'>>,
) {
  const row = newRow()
  // What the test passes in wins over the defaults, so {} gives a MOTOR with the plate B 17 UZ.
  insertRow(db, 'kos_lease_vehicles', {
    ...row,
    lease_id,
    kind: 'MOTOR',
    plate: 'B 17 UZ',
    ...vehicle,
  })
  return row.id
}

test('a plate is found by a part of it, as long as the vehicle may stand here', async () => {
  const store = await house()
  const { core } = store
  // Every call makes a new room with one lease. Without a nickname the tenant appears under the
  // helper's default name, "Sari" below.
  const lease = (code: string, row: Partial<NewRow<'kos_leases'>> = {}, nickname?: string) => {
    const unitId = addRoom(store, { code })
    return { unitId, id: addLease(store, unitId, row, nickname ? { nickname } : {}) }
  }
  const here = lease('A1', {}, 'Sasa')
  const motor = addVehicle(store, here.id, {})
  // The end date is the last day that counts: this car ends today and is found, the next vehicle
  // ended yesterday and isn't.
  const car = addVehicle(store, here.id, { kind: 'MOBIL', plate: 'B1799', to_on: '2026-03-10' })
  addVehicle(store, here.id, { to_on: '2026-03-09' })
  // A booked lease already lets its vehicle be found, while the finished one after it doesn't.
  const booked = addVehicle(store, lease('A2', { status: 'DIPESAN' }).id, { plate: 'AB 17' })
  addVehicle(store, lease('A3', { status: 'SELESAI' }).id, {})
  // The renewal has begun to count only in April.
  const renewal = { prev_lease_id: here.id, start_on: '2026-04-01' }
  addVehicle(store, addLease(store, here.unitId, renewal), {})
  // The ?. lets undefined through, so that no search at all can be told from a search without
  // results.
  const found = (typed: string) => core.guardHome.searchPlates(typed)?.map(({ id }) => id)
  // Spaces don't matter, as "b 17" also finds B1799, and the match may begin inside the plate, as
  // in AB 17.
  expect(core.guardHome.searchPlates('b 17')).toEqual([
    { id: motor, plate: 'B 17 UZ', isCar: false, details: 'Kamar A1 · Sasa' },
    { id: car, plate: 'B1799', isCar: true, details: 'Kamar A1 · Sasa' },
    { id: booked, plate: 'AB 17', isCar: false, details: 'Kamar A2 · Sari' },
  ])
  expect(found('7uz')).toEqual([motor])
  // The percent sign is no wildcard here; otherwise every plate would be found.
  expect(found('%%')).toEqual([])
  // Only one letter is left without the spaces, which is too little to search for.
  expect(found(' b ')).toBeUndefined()
})

test('parcels that wait are counted by the limits of the house, and the oldest five are shown', async () => {
  const store = await house()
  const { app, core, db } = store
  const unit_id = addRoom(store, { code: 'A1', status: 'TERISI' })
  // Unless told otherwise a parcel is an hour old and waiting, so it is within both limits set
  // below.
  const add = (parcel: Partial<NewRow<'kos_packages'>>) =>
    insertRow(db, 'kos_packages', {
      ...newRow(),
      kind: 'BARANG',
      status: 'MENUNGGU',
      unit_id,
      created_at: '2026-03-10T02:00:00.000Z',
      number: 'P-0009',
      ...parcel,
    })
  updateComfortSettings(app.store(), { foodWaitHours: 3, packageWaitDays: 2 })
  // At 03:00 UTC this food has waited three and a half hours, over the limit of 3; the next has
  // waited two and a half and is within it.
  add({ number: 'P-0001', kind: 'MAKANAN', created_at: '2026-03-09T23:30:00.000Z' })
  add({ number: 'P-0002', kind: 'MAKANAN', created_at: '2026-03-10T00:30:00.000Z' })
  // Three days old, so over the limit of 2 days, and locked as well.
  add({ number: 'P-0000', created_at: '2026-03-07T02:00:00.000Z', status: 'TERKUNCI' })
  add({ unit_id: null })
  // Three of these wait and one has been fetched. With the four parcels above that makes the 7 in
  // the title.
  for (const status of ['MENUNGGU', 'MENUNGGU', 'MENUNGGU', 'DIAMBIL']) add({ status })

  signInWithJob(store, 'SATPAM')
  const parcels = () => core.kosHome.view().guard?.work?.parcels
  expect(parcels()).toMatchObject({
    canReceive: true,
    title: 'Paket menunggu (7)',
    details: '1 belum tahu pemiliknya · 1 makanan lewat 3 jam · 1 terkunci',
  })
  // Ordered by time and not by number: the one of 7 March, then 23:30 and 00:30, then two of the
  // four numbered P-0009, which fill the five places.
  expect(parcels()?.first.map(({ title }) => title.slice(0, 6))).toEqual([
    ...['P-0000', 'P-0001', 'P-0002', 'P-0009', 'P-0009'],
  ])
  // The id is kept before the switch to the owner, because the session then names somebody else.
  const { userId } = app.store().session
  signInAs(store, store.ownerId)
  core.staffJobs.setRights(userId, { packages: false })
  signInAs(store, userId)
  // Without the right to handle parcels the guard still sees how many wait but can't receive any.
  expect(parcels()).toMatchObject({ canReceive: false, title: 'Paket menunggu (7)' })

  signInWithJob(store, 'PENJAGA')
  const line = () => core.kosHome.view().house?.tasks?.parcels
  // The same parcels in the shorter form for this job: the old one is P-0000, the late food is
  // P-0001.
  expect(line()).toEqual({
    title: 'Paket menunggu: 7',
    details: '1 lama · 1 makanan lewat 3 jam',
  })
  signInAs(store, store.ownerId)
  setKosMode(app.store(), 'SEDERHANA')
  signInWithJob(store, 'PENJAGA')
  // In the mode SEDERHANA the line for parcels is gone, though the parcels themselves are
  // unchanged.
  expect(line()).toBeUndefined()
})

test('each job finds its own work at the home', async () => {
  const store = await house()
  const { core, db } = store
  const unit_id = addRoom(store, { code: 'A1', status: 'TERISI' })
  addRoom(store, { code: 'A2', status: 'TERISI' })
  addRoom(store, { code: 'A3', status: 'KOSONG' })
  const leaseId = addLease(store, unit_id)
  // A stay of one night, from the 10th to the 11th, which the counts of sleepers below depend on.
  insertRow(db, 'kos_guest_stays', {
    ...newRow(),
    number: 'T-0001',
    guest_name: 'Dewi',
    guest_count: 2,
    unit_id,
    from_on: '2026-03-10',
    to_on: '2026-03-11',
    status: 'DILAPOR',
  })
  core.facilities.add(['GAS'], listActiveLocations(db)[0]!.id)
  // Nobody with a staff job has signed in yet, so there is neither a gate button nor a list of
  // tasks.
  expect(core.kosHome.view().house).toMatchObject({ gateButton: undefined, tasks: undefined })

  signInWithJob(store, 'SATPAM')
  const { house: rest, guard, ownHome } = core.kosHome.view()
  expect({ rest, ownHome }).toEqual({ rest: undefined, ownHome: 'SATPAM' })
  expect(guard).toMatchObject({
    gateButton: 'Pos jaga',
    work: { guests: [{ title: 'Kamar A1: Dewi', details: '2 orang · pulang 11 Mar 2026' }] },
  })
  const sleepers = () => core.guardHome.guestsTonight().length
  setAppClock(() => new Date('2026-03-10T18:30:00Z')) // half past one in the morning
  // It is already the 11th in the house, the day the guests leave, but the night of the 10th still
  // goes on, so the stay counts.
  expect(sleepers()).toBe(1)
  setAppClock(() => new Date('2026-03-10T22:00:00Z'))
  // At five in the morning that night is over, and a stay that ends on the 11th doesn't cover the
  // next one.
  expect(sleepers()).toBe(0)
  setAppClock(() => new Date('2026-03-10T05:00:00Z'))
  core.announcements.raiseEmergency({ id: newId(), template: 'KEBAKARAN' })
  // Only the beginning is fixed; at least one more character has to follow it.
  expect(core.kosHome.view().guard?.work?.emergencies).toMatchObject([
    { title: expect.stringMatching(/^DARURAT: ./) },
  ])
  // A2 is marked TERISI but has no lease, and A3 is empty, so A1 alone is offered.
  expect(core.guardHome.roomsForGuests()).toEqual([
    { unitId: unit_id, leaseId, title: 'Kamar A1', details: 'Sari' },
  ])

  signInWithJob(store, 'PENJAGA')
  expect(core.kosHome.view().house).toMatchObject({
    gateButton: 'Pos jaga',
    tasks: { tickets: 'Gangguan terbuka: 0', meters: undefined, checks: [{ dueOn: '2026-03-10' }] },
  })

  // Takes the permissions from the role itself, to show that the job alone opens neither the gate
  // button nor the guard's work.
  db.execute("UPDATE roles SET permissions_json = '[]' WHERE system_role = 'PETUGAS'")
  signInWithJob(store, 'SATPAM')
  expect(core.kosHome.view().guard).toMatchObject({ gateButton: undefined, work: undefined })
})
