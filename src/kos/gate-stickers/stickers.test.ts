/*
 * Runs stickers through their whole life in a test store: issuing, replacing, revoking, removing
 * duplicates, and printing on a sheet or a receipt printer. Every test starts with room 101 let to
 * one tenant, a business named Kos Melati Indah and a clock that stands still; vehicles are added
 * with park. Most steps go through app.core.gateStickers, and the results are read back from the
 * card rows or from the view.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { bluetoothWith, PrinterPort } from '../../../test/printer-port'
import { addLease, addRoom } from '../../../test/rooms'
import {
  activityLog,
  addLocation,
  addStaff,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { insertLeaseOccupant } from '../leases/lease-occupants'
import { issueStickerCard, type StickerCard } from './sticker-cards'
import { stickerInitials, stickerNumber } from './sticker-code'

let app: TestApp
let port: PrinterPort
/**
 * Read anew at each call of enabled, so a test can switch Bluetooth off after the printer was
 * paired.
 */
let isBluetoothOn: boolean
let leaseId: string

beforeEach(async () => {
  setAppClock(() => new Date('2027-03-05T10:00:00Z'))
  port = new PrinterPort()
  isBluetoothOn = true
  const bluetooth = { ...bluetoothWith(port), enabled: async () => isBluetoothOn }
  app = await testStore({ bluetooth })
  app.db.execute("UPDATE business_profile SET name = 'Kos Melati Indah'")
  // park puts vehicles on this lease unless a test names another.
  leaseId = moveIn('101', 'Budi Santoso')
})
afterEach(() => setAppClock(undefined))

/**
 * The customer of the lease is also entered as an occupant, because the list of stickers is built
 * from tenants.
 */
function moveIn(code: string, name: string, lease: Partial<NewRow<'kos_leases'>> = {}) {
  const id = addLease(app, addRoom(app, { code }), lease, { name })
  addOccupant(id, findRow(app.db, 'kos_leases', id)!.customer_id as string)
  return id
}

const addOccupant = (leaseId: string, customerId: string) =>
  insertLeaseOccupant(app.db, { leaseId, customerId, role: 'PENANGGUNG', fromOn: '2027-01-01' })

function park(plate: string, vehicle: Partial<NewRow<'kos_lease_vehicles'>> = {}) {
  const row = newRow()
  insertRow(app.db, 'kos_lease_vehicles', { ...row, lease_id: leaseId, plate, ...vehicle })
  return row.id
}

const issue = (vehicleId: string) => issueStickerCard(app.app.store(), vehicleId)
const cards = () =>
  app.db.select<StickerCard>('SELECT * FROM kos_gate_cards ORDER BY created_at, id')
/**
 * A card without a revoke reason is shown as live.
 */
const states = () => cards().map(({ number, revoke_reason }) => [number, revoke_reason ?? 'live'])
const details = () => app.core.gateStickers.view()!.rows.map((row) => row.details)

test('a new sticker takes the place of the old one and counts its generation', () => {
  const { replace, revoke } = app.core.gateStickers
  const motor = park('D 1 A')
  issue(motor)
  replace(motor, 'HILANG')
  replace(motor, 'RUSAK')
  expect(states()).toEqual([
    ['KMI-M-001', 'HILANG'],
    ['KMI-M-001-2', 'RUSAK'],
    ['KMI-M-001-3', 'live'],
  ])
  const codes = cards().map(({ code }) => code)
  // Each generation has a code of its own, so an old sticker can be told from the new one.
  expect(new Set(codes).size).toBe(3)
  for (const code of codes) expect(code).toMatch(/^DK1\.[A-Za-z0-9_-]{16}$/)

  revoke(motor)
  expect(() => revoke(motor)).toThrow('Kendaraan ini belum punya stiker')
  expect(() => replace(motor, 'GANDA')).toThrow('Pilih alasan')
  issue(park('D 2 B', { kind: 'MOBIL' }))
  // Nothing live is left to continue from, so the motorbike starts a new stem. It was itself
  // counted before, which makes it 002, while the car has a count of its own.
  issue(motor)
  expect(states().slice(-2)).toEqual([
    ['KMI-MB-001', 'live'],
    ['KMI-M-002', 'live'],
  ])
  expect(activityLog(app, { action: 'KOS_GATE_STICKER_REVOKE' })[0]?.after).toEqual({
    reason: 'LAIN',
  })
})

test.each([
  ['Kos Melati Indah 2', 'KMI'],
  ['rumah-kos bu Sri', 'RKB'],
  [' – ', 'DK'],
])('%j is %s on its stickers', (name, initials) => expect(stickerInitials(name)).toBe(initials))

test('a count may outgrow its three digits, and a kind its letter', () => {
  // Padding only fills up to three digits and never cuts, so 1000 stays whole.
  expect(stickerNumber('KMI', 'MOBIL', 1000)).toBe('KMI-MB-1000')
  // A kind without a letter of its own falls back to L.
  expect(stickerNumber('KMI', 'BECAK', 7)).toBe('KMI-L-007')
})

test('with two buildings a sticker carries the name of its own', async () => {
  addLocation(app, { name: 'Barat' })
  // Renames the building that was there from the start. With two active buildings its own name
  // replaces that of the business, on the heading and in the initials WT.
  app.db.execute("UPDATE locations SET name = 'Wisma Timur' WHERE name <> 'Barat'")
  const { file } = app.core.gateStickers.sheet({ vehicleIds: [park('D 1 A')] })
  expect(new TextDecoder('latin1').decode(file.content)).toContain('(Wisma Timur)')
  expect(states()).toEqual([['WT-M-001', 'live']])
})

test('a vehicle keeps its sticker up to its last day, and into a renewed lease', () => {
  const [leaving, renewed, gone] = [park('D 1 A'), park('D 2 B'), park('D 3 C')]
  for (const id of [leaving, renewed, gone]) issue(id)
  const end = (id: string, to_on: string) =>
    updateRow(app.db, 'kos_lease_vehicles', { to_on }, 'id = ?', [id])
  // The clock stands on 5 March, so this one is on its last day and the two below ended the day
  // before.
  end(leaving, '2027-03-05')
  end(renewed, '2027-03-04')
  end(gone, '2027-03-04')
  // The link to the previous lease is what lets the same motorbike be found again under its new
  // row.
  const next = moveIn('101', 'Budi Santoso', { prev_lease_id: leaseId })
  const goesOn = park('D 2 B', { lease_id: next })

  // Only the vehicle that is gone counts as removed. The renewed one keeps its card, which now
  // points to the new row.
  expect(app.core.gateStickers.removeDuplicates()).toBe(1)
  expect(cards().map((card) => [card.vehicle_id, card.revoke_reason])).toEqual([
    [leaving, null],
    [goesOn, null],
    [gone, 'KENDARAAN_BERHENTI'],
  ])
  // With every lease ended, the two cards that were still live go as well, and a further run finds
  // nothing to do.
  app.db.execute("UPDATE kos_leases SET status = 'SELESAI'")
  expect(app.core.gateStickers.removeDuplicates()).toBe(2)
  expect(app.core.gateStickers.removeDuplicates()).toBe(0)
})

test('of stickers made on several phones the newest stays', () => {
  const vehicle_id = park('D 1 A')
  for (const [i, code] of ['a', 'b', 'c'].entries()) {
    // The dates are set by hand because the clock stands still, and the age of the cards decides
    // which one stays.
    const created_at = `2027-03-0${i + 1}T00:00:00.000Z`
    insertRow(app.db, 'kos_gate_cards', { ...newRow(), created_at, vehicle_id, code, number: code })
  }
  expect(app.core.gateStickers.removeDuplicates()).toBe(2)
  expect(states()).toEqual([
    ['a', 'GANDA'],
    ['b', 'GANDA'],
    ['c', 'live'],
  ])
})

test('the sheet makes what is missing, and counts as printed once it is out', () => {
  const { sheet, markPrinted, view } = app.core.gateStickers
  expect(() => sheet({})).toThrow('Belum ada kendaraan untuk dicetak')
  park('D 1 A')
  park('D 2 B', { kind: 'MOBIL' })
  // A second person in the room must not double the vehicles: two rows are expected, not four,
  // both under the name listed first.
  addOccupant(leaseId, addCustomer('Agus'))
  expect(details()).toEqual(['Agus · 101 · Belum punya stiker', 'Agus · 101 · Belum punya stiker'])

  const first = sheet({ missingOnly: true })
  expect(details()[0]).toBe('Agus · 101 · KMI-M-001 · belum dicetak')
  // The share sheet was closed again.
  expect(view()!.missing).toBe(2)
  // Asking again hands out the cards already made instead of revoking them for new ones.
  expect(sheet({ missingOnly: true }).cardIds).toEqual(first.cardIds)

  markPrinted(first.cardIds)
  expect(details()[0]).toBe('Agus · 101 · KMI-M-001')
  expect(view()!.missing).toBe(0)
  expect(() => sheet({ missingOnly: true })).toThrow('Semua kendaraan sudah punya stiker')
  // Without missingOnly, printed stickers come out again on the same cards.
  expect(sheet({}).cardIds).toEqual(first.cardIds)
  expect(activityLog(app, { action: 'KOS_GATE_STICKER_PRINT' }).map(({ after }) => after)).toEqual([
    { count: 2 },
  ])
})

function addCustomer(name: string) {
  const row = newRow()
  insertRow(app.db, 'customers', { ...row, name })
  return row.id
}

test('a sheet for many vehicles takes as many queries as for one', () => {
  const queries = () => {
    const select = vi.spyOn(app.db, 'select')
    app.core.gateStickers.sheet({})
    const count = select.mock.calls.length
    // Takes the spy off again, so the next count starts from zero.
    select.mockRestore()
    return count
  }
  park('D 1 A')
  // The first sheet makes one card and the next one four more, so a query per vehicle would show
  // up in the second count.
  const forOne = queries()
  for (const plate of ['D 2 B', 'D 3 C', 'D 4 D', 'D 5 E']) park(plate)
  expect(queries()).toBeLessThanOrEqual(forOne)
  const numbers = cards().map(({ number }) => number)
  // The first sheet took 001 and the second one the rest, so the batch goes on counting from what
  // is stored. They are sorted because cards made at the same moment come back in the order of
  // their ids.
  expect(numbers.sort()).toEqual([1, 2, 3, 4, 5].map((count) => `KMI-M-00${count}`))
})

test('the receipt printer prints one sticker; one that fails is not printed', async () => {
  const { print } = app.core.gateStickers
  const motor = park('D 4821 KQ')
  await expect(print(motor)).rejects.toMatchObject({ code: 'NO_PRINTER' })
  // Without a printer the call fails before a card is made.
  expect(cards()).toEqual([])

  await app.core.printer.find('paired')
  isBluetoothOn = false
  await expect(print(motor)).rejects.toThrow('Bluetooth HP mati')
  // Here the card was already made when printing failed, so it stays without a print time.
  expect(cards()).toMatchObject([{ printed_at: null }])

  isBluetoothOn = true
  await print(motor)
  const [card] = cards()
  expect(card?.printed_at).toBe('2027-03-05T10:00:00.000Z')
  // Trimmed because centring pads the lines with spaces.
  expect((await port.paper()).lines.map((line) => line.trim())).toEqual([
    'Kos Melati Indah',
    'D 4821 KQ',
    `[QR ${card?.code}]`,
    'KMI-M-001',
    '',
  ])
})

test('a guard prints only with the right to', () => {
  const vehicleId = park('D 1 A')
  const staffId = addStaff(app, 'PETUGAS')
  signInAs(app, staffId)
  // This member of staff may print at first; the job SATPAM, stored below, takes that away.
  expect(app.core.gateStickers.view()).not.toBeNull()
  app.db.execute(
    "INSERT OR REPLACE INTO settings (key, value_json, updated_at) VALUES ('kos_comfort', ?, '')",
    [JSON.stringify({ staff: { [staffId]: { job: 'SATPAM' } } })],
  )
  expect(app.core.gateStickers.view()).toBeNull()
  const refusal = 'Izin cetak stiker belum dinyalakan untuk Anda'
  const { replace, revoke, sheet, markPrinted } = app.core.gateStickers
  // The right is checked before the arguments, so even an empty list for markPrinted is refused.
  for (const call of [
    () => replace(vehicleId, 'RUSAK'),
    () => revoke(vehicleId),
    () => sheet({}),
    () => markPrinted([]),
  ]) {
    expect(call).toThrow(refusal)
  }
})
