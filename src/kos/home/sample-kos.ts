/*
 * Fills a store with a sample boarding house of fourteen rooms and ten tenants, in the order in
 * which a real one comes about: setup, prices and settings, then leases, meter readings, bills and
 * payments, and last the samples of other features. Ids made by one step are handed to the next,
 * so the order matters. Two kinds of index run through it: `rooms` goes by room, while `leaseIds`,
 * the bills and `payments` go by position in `people`. Dates are counted back from today, so the
 * house looks lived in on whatever day it is made.
 */
import { addTransferAccount } from '../../admin/business/payment-settings'
import { issueInvoices, markInvoiceSent } from '../../billing/invoices/issue-invoices'
import { hoursAgo } from '../../db/clock'
import { seedSampleListing } from '../../directory/listing/sample-listing'
import { openShift } from '../../pos/cash/shifts'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day, monthDate } from '../../values/days'
import { seedSampleAnnouncements } from '../announcements/sample-announcements'
import { kosInvoiceById } from '../billing/kos-invoices'
import { payKosBills } from '../billing/payments/pay-kos-bills'
import { addFacilitiesFromTemplates } from '../facilities/add-facilities'
import { recordFacilityEvent } from '../facilities/facility-events'
import { seedSampleFeedback } from '../feedback/sample-feedback'
import { saveFeeCatalogEntry } from '../fees/fee-catalog'
import { feeList } from '../fees/fee-list'
import { seedSampleGuardians } from '../guardians/sample-guardians'
import { seedSampleGuests } from '../guests/sample-guests'
import { createLease } from '../leases/create-lease'
import { listLeaseInvoices } from '../leases/lease-bills'
import { plainLease } from '../leases/new-lease'
import { seedSampleProof } from '../link/sample-proof'
import { seedSampleRequests } from '../link/sample-requests'
import { writeMeterReading } from '../meters/save-meter-reading'
import { seedSampleParcels } from '../parcels/sample-parcels'
import { seedSampleProspects } from '../prospects/sample-prospects'
import { seedSampleReport } from '../reports/sample-report'
import { saveUnitType } from '../room-types/room-type-form'
import { bulkUpdateUnits } from '../rooms/bulk-change'
import { saveEmergencyForm } from '../settings/emergency-info'
import { listActiveLocations, saveKosSettings, setKosMode } from '../settings/kos-settings'
import { applyKosSetup } from '../setup/apply-kos-setup'
import { saveTenant } from '../tenants/save-tenant'
import { seedSampleTickets } from '../tickets/sample-tickets'
import { seedSampleGate } from './sample-gate'

/**
 * The house in which people try the app, made through the same functions as a real one. It comes in
 * one transaction with its store, so nothing here can wait: what reads a file or hashes a PIN needs
 * a synchronous function for its rows.
 */
export function seedSampleKos(store: StoreService): void {
  setKosMode(store, 'LENGKAP')
  const rooms = applyKosSetup(store, {
    rentKinds: ['KOS'],
    buildingName: 'Kos Ceria',
    address: sampleHouse.address,
    pattern: 'PER_LANTAI',
    floors: [
      { floor: 1, rooms: 7 },
      { floor: 2, rooms: 7 },
    ],
    typeName: 'Standar',
    monthlyPrice: 1_200_000,
    electricity: { mode: 'TERMASUK' },
    water: { mode: 'TERMASUK' },
    dueRule: 'FOLLOW_START',
    fixedDay: 1,
  })
  const deluxe = saveUnitType(store, {
    name: 'Deluxe AC',
    prices: { 1: 1_650_000, 12: 18_000_000 },
    bed: 'QUEEN',
    window: 'ADA',
    bathroom: 'DALAM',
    ac: 'AC',
    facilities: ['meja', 'lemari'],
  })
  // Rooms 0 to 6 keep the standard type with electricity included; 7 to 13 become the deluxe type
  // and pay Rp1,700 per kWh. That is why only these get readings further down.
  bulkUpdateUnits(store, rooms.slice(FIRST_ROOM_UPSTAIRS), deluxe, {
    mode: 'SUBMETER',
    price_per_kwh_idr: 1700,
    fixed_idr: 0,
  })
  const [bank, number, holder] = ['BCA', '0000123456', store.session.name]
  addTransferAccount(store, { bank, number, holder })
  // With no days of grace and Rp5,000 a day, the late fee reaches its cap of Rp50,000 after ten
  // days.
  saveKosSettings(store, {
    graceDays: 0,
    late: { mode: 'PER_DAY', amount_idr: 5000, bps: 0, cap_idr: 50_000 },
    payInfo: { bank, account: number, holder, qris: '' },
  })
  // Opened before the payments in billTenants, one of which is in cash.
  openShift(store, 0)
  priceFees(store)
  saveEmergencyForm(store, emergencyInfo)
  const today = businessToday(store.db)
  // Keeps the order of `people`: leaseIds[3] belongs to person 3, who lives in room 4.
  const leaseIds = people.map((person, index) =>
    moveIn(store, person, { index, today, unitId: rooms[person.room]! }),
  )
  // These values must stay above the ones from moveIn. Room 7 belongs to person 5, who began at
  // 1,200,000 + 5 × 35,000 = 1,375,000; 1,437,000 now makes 62,000 thousandths, or 62 kWh.
  monthlyReadings.forEach(([room, valueMilli]) => {
    writeMeterReading(store, { unitId: rooms[room]!, meter: 'LISTRIK', valueMilli })
  })
  billTenants(store, leaseIds)
  seedSampleTickets(store, rooms[0]!, rooms[2]!)
  seedSampleAnnouncements(store, leaseIds)
  seedSampleFacilities(store)
  // The lookup works only for rooms that somebody in `people` has. For a vacant one, such as 3 or
  // 6, `find` gives undefined and reading the name throws.
  seedSampleParcels(store, rooms, (room) => people.find((person) => person.room === room)!.name)
  // Needs the leases from above, because it picks its tenants from those who live here.
  seedSampleGate(store)
  seedSampleGuests(store, [leaseIds[2]!, leaseIds[7]!])
  seedSampleGuardians(store)
  seedSampleReport(store, leaseIds.slice(0, 4))
  seedSampleFeedback(store, leaseIds)
  seedSampleRequests(store, leaseIds.slice(4, 7))
  seedSampleProof(store, leaseIds[8]!)
  // Room 3 must stay vacant for this: nobody in `people` may move into it.
  seedSampleProspects(store, { vacantRoomId: rooms[3]!, leaseId: leaseIds[9]! })
  seedSampleListing(store)
}

/** Nobody has these numbers. */
export const sampleHouse = {
  address: 'Jl. Melati No. 12, Bandung',
  ownerPhone: '081200000098',
  guardPhone: '081200000097',
}

/**
 * Built when the module loads, so it has to stand below `sampleHouse`, whose phone numbers it
 * copies.
 */
const emergencyInfo = {
  assembly: 'Lapangan RT 03, seberang kos',
  apar: 'Dapur lantai 1 dan ujung lorong lantai 2',
  firstAid: 'Laci meja pos depan',
  exits: 'Tangga depan dan tangga belakang lewat jemuran',
  hospital: 'Puskesmas, 5 menit naik motor',
  guardPhone: sampleHouse.guardPhone,
  ownerPhone: sampleHouse.ownerPhone,
  showOwnerPhone: true,
}

/**
 * The keys are codes from the fee catalogue. The two for parking are also used by the vehicles of
 * the sample gate.
 */
const monthlyFees = new Map([
  ['parkir_motor', 50_000],
  ['parkir_mobil', 150_000],
  ['tambah_orang', 200_000],
])

/**
 * Changes only the amount of the fees named in the map. Their other values are passed back as they
 * were, and fees with other codes aren't saved at all.
 */
function priceFees(store: StoreService) {
  const { locationId, rows } = feeList(store)
  for (const { id, code, values } of rows) {
    const amount = monthlyFees.get(code)
    if (amount) saveFeeCatalogEntry(store, locationId, id, { ...values, amount })
  }
}

/** The kitchen waits for its check of today, and got a new bottle of gas. */
function seedSampleFacilities(store: StoreService) {
  const [building] = listActiveLocations(store.db)
  const kinds = ['GAS', 'GALON', 'APAR', 'WIFI']
  // The first id is taken as the gas, so 'GAS' has to stay first in `kinds`.
  const [gas] = addFacilitiesFromTemplates(store, kinds, building!.id)
  recordFacilityEvent(store, gas!, { event: 'SWAP' })
  recordFacilityEvent(store, gas!, { event: 'BUY', quantity: 1, priceIdr: 210_000 })
}

type Person = (typeof people)[number]

/** They have lived there for months, and are billed from this month on. */
function moveIn(
  store: StoreService,
  { name, nickname, gender, room, billedDays, months }: Person,
  { index, today, unitId }: { index: number; today: Day; unitId: string },
) {
  // Nobody has these numbers.
  const phone = `0812000000${String(index).padStart(2, '0')}`
  // The phone ends in the index with two digits: person 3 gets 081200000003. The endings 97 and 98
  // belong to the guard and the owner in `sampleHouse`.
  const customerId = saveTenant(store, { name, nickname, gender, phone })
  // Never goes back past the 1st, so billing starts in the current month. On the 20th, 12 days
  // back is the 8th; on the 5th only 4 days are left, which gives the 1st.
  const billedFrom = addDays(today, -Math.min(billedDays, Number(today.slice(8)) - 1))
  // The lease starts months before its billing does, which gives a long stay without a pile of old
  // unpaid bills. Someone billed from 8 March after 8 months has lived there since 8 July of the
  // year before.
  const { leaseId } = createLease(store, {
    ...plainLease,
    unitId,
    customerId,
    startOn: monthsBefore(billedFrom, months),
    billingStartOn: billedFrom,
  })
  if (room >= FIRST_ROOM_UPSTAIRS) {
    // Dated on the first billed day, not on the start of the lease, so that usage counts from
    // where the bills begin. The index gives the meters different values.
    writeMeterReading(store, {
      unitId,
      meter: 'LISTRIK',
      context: 'MASUK',
      valueMilli: 1_200_000 + 35_000 * index,
      takenOn: billedFrom,
    })
  }
  return leaseId
}

/** Everybody got this month's bill yesterday, and some have paid it: the others can be reminded. */
function billTenants(store: StoreService, leaseIds: readonly string[]) {
  // Takes for granted that createLease has already made an invoice for the lease; without one this
  // throws. The order of the people is kept, since `payments` looks bills up by it.
  const billIds = leaseIds.map((leaseId) => listLeaseInvoices(store, leaseId)[0]!.invoice.id)
  for (const id of issueInvoices(store, billIds)) hoursAgo(24, () => markInvoiceSent(store, id))
  for (const { person, method, amountIdr } of payments) {
    // Read again after issuing, so that the balance and the late fee are those of the issued bill.
    // Where no amount is given, the two are added up and the bill is paid in full.
    const { invoice, balanceIdr, pendingLateFeeIdr } = kosInvoiceById(store, billIds[person]!)
    // The key is made from the person alone, so `payments` should hold no more than one entry for
    // each.
    payKosBills(store, {
      invoiceIds: [invoice.id],
      amountIdr: amountIdr ?? balanceIdr + pendingLateFeeIdr,
      method,
      idempotencyKey: `contoh-${person}`,
    })
  }
}

/** Not every month has the last days. */
const monthsBefore = (day: Day, months: number): Day => {
  const [year, month, date] = day.split('-').map(Number) as [number, number, number]
  // The 28th exists in every month, so up to there the date can be kept. From the 29th on the day
  // comes back unchanged, and the lease starts on the day its billing does. The month may fall to
  // zero or below: March minus 8 is -5, which monthDate has to turn into July of the year before.
  return date > 28 ? day : monthDate(year, month - months, date)
}

/**
 * Counted from 0, and equal to the number of rooms that the setup puts on floor 1. Change both
 * together.
 */
const FIRST_ROOM_UPSTAIRS = 7

/** The rooms of three more people have been read this month. */
const monthlyReadings = [
  [7, 1_437_000],
  [8, 1_481_000],
  [9, 1_525_000],
] as const

/** All that is owed where there is no amount. */
const payments: readonly { person: number; method: string; amountIdr?: number }[] = [
  { person: 0, method: 'TRANSFER' },
  { person: 2, method: 'CASH' },
  { person: 5, method: 'TRANSFER' },
  { person: 6, method: 'TRANSFER', amountIdr: 1_000_000 },
]

/** With the days for which they are billed, and the months that they had lived there before. */
const people = [
  { name: 'Wulan Safitri', nickname: 'Wulan', gender: 'P', room: 0, billedDays: 12, months: 8 },
  { name: 'Rizky Pratama', nickname: 'Rizky', gender: 'L', room: 1, billedDays: 9, months: 5 },
  { name: 'Siti Rahmawati', nickname: 'Siti', gender: 'P', room: 2, billedDays: 6, months: 14 },
  { name: 'Andi Saputra', nickname: 'Andi', gender: 'L', room: 4, billedDays: 3, months: 3 },
  { name: 'Maya Anggraini', nickname: 'Maya', gender: 'P', room: 5, billedDays: 1, months: 2 },
  { name: 'Fajar Nugroho', nickname: 'Fajar', gender: 'L', room: 7, billedDays: 10, months: 11 },
  { name: 'Putri Maharani', nickname: 'Putri', gender: 'P', room: 8, billedDays: 7, months: 6 },
  { name: 'Yoga Permana', nickname: 'Yoga', gender: 'L', room: 9, billedDays: 4, months: 4 },
  { name: 'Intan Kusuma', nickname: 'Intan', gender: 'P', room: 11, billedDays: 2, months: 9 },
  { name: 'Bayu Setiawan', nickname: 'Bayu', gender: 'L', room: 12, billedDays: 0, months: 1 },
] as const
