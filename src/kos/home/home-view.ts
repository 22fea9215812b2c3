/*
 * Builds the answer for the home page: the state of the whole house, or the page of a guard or
 * technician when the frame says that the user has such a home. Permissions decide which blocks
 * are read, and most reads go through `part`, whose result may be undefined, so fallbacks keep the
 * shape of the answer steady. The room board and the meters are read first, because tasks, money,
 * room counts and menu build on them. The helpers below turn rows into finished Indonesian texts,
 * with amounts and dates already written out.
 */
import { isKnownDamaged } from '../../backoffice/backup/damage'
import type { LocalDb } from '../../db/local-db'
import { myCashInHand } from '../../pos/handover/cash-in-hand'
import { undepositedStaffCash } from '../../pos/handover/cash-reminders'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import type { ReadPart } from '../../support/page-parts'
import { ownerPromptNeeded } from '../../sync/owner-account/account-view'
import { monthYearText, shortDateText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { activeEmergencies } from '../announcements/emergencies'
import { sameAmountText } from '../billing/invoice-texts'
import { failedPayments } from '../billing/payments/noted-payments'
import { oldOverpaymentSummary } from '../billing/payments/old-overpayments'
import { remindersOf } from '../billing/reminders'
import { listUnpaidKosInvoices } from '../billing/unpaid-bills'
import { gateButtonText } from '../guard-home/gate-button'
import { guardHome } from '../guard-home/guard-home'
import { todayTasks } from '../guard-home/today-tasks'
import { guardianApprovals } from '../guardians/guardian-approvals'
import { countLinkGuestsWaiting } from '../guests/link-guests'
import { pastEndText } from '../leases/lease-standing'
import { linkCounters } from '../link/link-counters'
import { type MeterToRead, metersOfRooms } from '../meters/meter-round'
import { isNotificationPromptDue } from '../notifications/notification-prompt'
import { countDueForRtReport } from '../reports/rt-residents'
import { listRoomBoard } from '../rooms/room-listing'
import { zoneQuestion } from '../settings/house-zone'
import { kosMode } from '../settings/kos-settings'
import { hiddenFeatureLeftovers } from '../setup/hidden-features'
import { jobRights } from '../staff-jobs/staff-jobs'
import { type EndingLease, endingAndEndedLeases } from '../tenancies/ending-leases'
import { technicianTickets } from '../tickets/technician-tickets'
import {
  customersWithKosOverpayment,
  kosInvoiceCounters,
  listTwicePaidKosInvoices,
  type TwicePaidInvoice,
} from './bill-counters'
import { kosHomeAlerts } from './home-alerts'
import { kosHomeFrame } from './home-frame'
import { kosMenu } from './home-menu'
import { listOverdueBookings, unitStatusCounts } from './room-counters'

/**
 * All that today asks for, in one answer: of the whole house, or what one person has to do. What can't
 * be read is left out: people work with the rest.
 */
export function kosHomeView(store: StoreService, part: ReadPart) {
  const frame = kosHomeFrame(store)
  const { ownHome } = frame
  // At most one of the three blocks is filled. With ownHome 'SATPAM', for example, `house` is
  // undefined and houseToday doesn't run, so a guard doesn't pay for the queries of the whole
  // house.
  return {
    ...frame,
    offersNotifications: isNotificationPromptDue(store),
    house: ownHome ? undefined : houseToday(store, part),
    guard: ownHome === 'SATPAM' ? guardHome(store, part) : undefined,
    technician: ownHome === 'TEKNISI' ? technicianTickets(store) : undefined,
  }
}

/**
 * Derived from the function, so a block added there reaches the users of this type without a
 * second edit.
 */
export type HouseToday = ReturnType<typeof houseToday>

/**
 * A block that can fail belongs in a `part` of its own with a fallback that fits: [] for lists, 0
 * for a count, undefined for a single tile.
 */
function houseToday(store: StoreService, part: ReadPart) {
  const { db, session } = store
  // Undefined means that the rooms couldn't be read, [] that there are none. `setUpText` below
  // relies on the difference: a failed read must not ask the owner of a full house to start
  // setting it up.
  const board = part('rooms', () => listRoomBoard(store))
  const rooms = board ?? []
  const isManager = store.hasPermission('settings.manage')
  const isOperator = store.hasPermission('services.operate')
  const isCaretaker = isOperator && jobRights(store)?.houseTasks
  // Both `false` (no permission) and undefined (not read) end as []. An empty list also takes
  // 'home-meters' out of the menu.
  const meters = (isOperator && part('meters', () => metersOfRooms(store, rooms))) || []
  // False as well when the board couldn't be read, since `rooms` is then []. Comfort and money are
  // skipped in that case.
  const withRooms = isOperator && rooms.length > 0
  return {
    userName: session.name,
    hasDamage: isKnownDamaged(db) && store.hasPermission('backup.manage'),
    failedPayments: (isOperator && part('failed payments', () => failedPayments(store))) || [],
    emergencies: (isOperator && part('emergencies', () => activeEmergencies(store))) || [],
    canRaiseEmergency: withRooms,
    gateButton: isCaretaker ? part('gate', () => gateButtonText(store)) : undefined,
    tasks:
      isCaretaker && rooms.length > 0 ? part('tasks', () => todayTasks(store, meters)) : undefined,
    running: isManager ? part('running items', () => runningTile(store)) : undefined,
    cashInHand: part('cash in hand', () => myCashInHand(store)),
    cashReminders: part('cash of staff', () => undepositedStaffCash(store)) ?? [],
    oldOverpayments: part('old overpayments', () => oldOverpaymentSummary(store)),
    linkGuests: (isOperator && part('guests', () => countLinkGuestsWaiting(db))) || 0,
    guardianApprovals: part('guardians', () => guardianApprovals(store)) ?? [],
    comfort: withRooms ? part('comfort', () => kosHomeAlerts(store)) : undefined,
    zoneQuestion: part('zone', () => zoneQuestion(store)),
    setUpText: isManager && board?.length === 0 ? setUpText(store) : undefined,
    needsOwnerAccount: isManager && ownerPromptNeeded(store),
    rooms: rooms.length > 0 ? unitStatusCounts(rooms) : undefined,
    money: withRooms ? part('money', () => moneyBlock(store, meters)) : undefined,
    overdueBookings: part('bookings', () => overdueBookings(db)) ?? [],
    ...(part('ends of leases', () => leaseEnds(store)) ?? noLeaseEnds),
    rtReportText: part('RT report', () => rtReportText(store)),
    menu: kosMenu(store, 'home').filter(({ key }) => key !== 'home-meters' || meters.length > 0),
  }
}

const overdueBookings = (db: LocalDb) =>
  listOverdueBookings(db).map((booking) => ({
    ...booking,
    details: `Dipesan sampai ${shortDateText(booking.bookedUntil)}. Perpanjang, hanguskan, atau kembalikan.`,
  }))

/**
 * Without leftovers `first` is undefined and so is the tile. With three, the title ends in "(3)"
 * and only the first is named.
 */
function runningTile({ db }: StoreService) {
  const items = hiddenFeatureLeftovers(db)
  const [first] = items
  return first && { title: `Masih berjalan (${items.length})`, details: first.title }
}

const setUpText = ({ db }: StoreService) =>
  `${kosMode(db) === 'SEDERHANA' ? 'Kos sederhana' : 'Kos lengkap'}. Isi jumlah lantai, kamar, harga, listrik & air, lalu papan kamar langsung siap.`

/**
 * Limits the rows, not the count: with eight leases ending, `count` is 8 and `first` holds five.
 */
const SHOWN_ENDING = 5

/**
 * Takes the place of leaseEnds when that read gives nothing. It is spread into the answer, so both
 * keys exist either way, and its type makes the compiler ask for any key that leaseEnds gains.
 */
const noLeaseEnds: ReturnType<typeof leaseEnds> = {
  endedLeases: [],
  endingLeases: { count: 0, first: [] },
}

function leaseEnds({ db }: StoreService) {
  // One day for the query and for the texts, so that a lease can't be sorted by one date and
  // described by another.
  const today = businessToday(db)
  const { ended, ending } = endingAndEndedLeases(db, today)
  const row = ({ id, unitCode, tenantName }: EndingLease, details: string) => ({
    id,
    title: `${unitCode} · ${tenantName}`,
    details,
  })
  return {
    endedLeases: ended.map((lease) => row(lease, pastEndText(lease.status, lease.endsOn, today))),
    endingLeases: {
      count: ending.length,
      first: ending
        .slice(0, SHOWN_ENDING)
        .map((lease) => row(lease, `Habis ${shortDateText(lease.endsOn)}`)),
    },
  }
}

function rtReportText(store: StoreService) {
  // Without the permission the count is taken as 0 and the query isn't made, which gives the same
  // undefined as a house with nobody left to report.
  const due = store.hasPermission('customers.view') ? countDueForRtReport(store) : 0
  return due > 0 ? `${due} penghuni baru belum dilaporkan ke RT` : undefined
}

/**
 * The unpaid bills are read once and handed to both the counters and the reminders, so the two
 * numbers on the page speak of the same bills.
 */
function moneyBlock(store: StoreService, meters: readonly MeterToRead[]) {
  const unpaidBills = listUnpaidKosInvoices(store)
  const counters = kosInvoiceCounters(store, unpaidBills)
  const { toCheck, ready, waitingMeter, lateMonths, unpaidCount, totalOwedIdr } = counters
  // Decides only whether the card of an overpayment links to the tenant's page; the card itself is
  // shown either way.
  const canSeeTenants = store.hasPermission('customers.view')
  // The title of `toCheck` joins what is above zero: 2 waiting and 1 to check give "Menunggu
  // meteran 2 · Perlu dicek 1", and 2 and 0 give only the first half. With both at zero it is an
  // empty string. The meter tile also appears when bills wait for a reading though the list of
  // meters is empty.
  return {
    unpaid: {
      count: unpaidCount,
      title: `Belum bayar ${rupiahText(totalOwedIdr)}`,
      details: `${unpaidCount} tagihan terbit belum lunas`,
    },
    meters: waitingMeter > 0 || meters.length > 0 ? metersTile(store, meters) : undefined,
    ready,
    lateMonths,
    canReceive: store.hasPermission('sales.checkout'),
    fromTenants: linkCounters(store),
    reminders: remindersOf(store, unpaidBills).length,
    toCheck: {
      title: [
        waitingMeter > 0 && `Menunggu meteran ${waitingMeter}`,
        toCheck > 0 && `Perlu dicek ${toCheck}`,
      ]
        .filter(Boolean)
        .join(' · '),
      details: lateMonths.heldUp && 'Ada yang lewat jatuh tempo',
    },
    overpaid: customersWithKosOverpayment(store).map(({ customerId, name, amountIdr }) => ({
      customerId,
      title: `Kelebihan bayar, periksa: ${name}`,
      details: `Saldo ${rupiahText(amountIdr)} dipakai untuk tagihan berikutnya atau dikembalikan.`,
      path: canSeeTenants ? `/penghuni/${customerId}` : undefined,
    })),
    twicePaid: listTwicePaidKosInvoices(store).map(twicePaidCard),
    canKeepTwice: store.hasPermission('services.manage'),
    canCancelPayments: store.hasPermission('settings.manage'),
  }
}

/**
 * Title and details are chosen separately: `isTwice` picks the title, the overpaid amount picks
 * the details. A payment marked as twice with 0 overpaid therefore gets the sentence about two
 * equal amounts, not "dibayar lebih Rp0".
 */
function twicePaidCard({ row, payment, overpaidIdr, isForNext, isTwice }: TwicePaidInvoice) {
  const { invoice, unitCode, tenantName } = row
  const what = isTwice ? 'Mungkin dicatat dua kali' : 'Dibayar lebih'
  return {
    invoiceId: invoice.id,
    number: invoice.number,
    title: `${what}: ${unitCode} · ${tenantName}`,
    details:
      overpaidIdr > 0
        ? `Tagihan ${invoice.number} dibayar lebih ${rupiahText(overpaidIdr)}.`
        : `Tagihan ${invoice.number}. Dua ${sameAmountText(isForNext)}`,
    payment: {
      id: payment.id,
      number: payment.number,
      amountText: rupiahText(payment.amountIdr),
    },
    isTwice,
  }
}

/** A room is done when all of its meters are. */
function metersTile({ db }: StoreService, meters: readonly MeterToRead[]) {
  // Sets of unit ids, so a room with two meters counts once.
  const rooms = new Set(meters.map(({ unit }) => unit.id))
  // One unread meter keeps its room open. If room A has one of two meters read and room B has its
  // only one read, there are 2 rooms and 1 open, and the tile says 1/2.
  const open = new Set(meters.filter(({ isDone }) => !isDone).map(({ unit }) => unit.id))
  // Keeps the first word of the text, the month, and drops the year.
  const [month] = monthYearText(businessToday(db)).split(' ')
  return { label: `Meteran ${month}`, value: `${rooms.size - open.size}/${rooms.size}` }
}
