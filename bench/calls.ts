/*
 * Lists the operations to be timed, each with a `run` that gets a prepared `House` and often with
 * a limit in milliseconds. Short ones stand in the list itself, longer ones are functions beside
 * it. The same call runs many times on the same house, so a `run` that writes has to leave a state
 * from which it can run again: some put rows back, some roll back through `takeBack`, others just
 * add a little more. The import sheets are built once when the module loads, outside the measured
 * time.
 */
import { refreshes, removals } from '../src/app/passes'
import { makeBackup } from '../src/backoffice/backup/make-backup'
import { checkImportRows } from '../src/backoffice/import/check-import-rows'
import { applyImport } from '../src/backoffice/import/import-planner'
import { newId } from '../src/db/ids'
import type { Row } from '../src/db/schema/tables'
import { activeEmergencies, announcementAlerts } from '../src/kos/announcements/emergencies'
import { listKosInvoices } from '../src/kos/billing/kos-invoices'
import { followCredit } from '../src/kos/billing/payments/credit-rule'
import { refreshAllKosInvoices } from '../src/kos/billing/refresh-invoices'
import { feedbackAlerts } from '../src/kos/feedback/feedback-alerts'
import { guardHome } from '../src/kos/guard-home/guard-home'
import { applyKosImport } from '../src/kos/import/apply-import'
import { applyLinkRequests } from '../src/kos/link/apply-link-requests'
import { countLinkInbox, listLinkInbox } from '../src/kos/link/link-inbox'
import { validateMoveOutFinish } from '../src/kos/move-out/finish-move-out'
import { ticketAlerts } from '../src/kos/tickets/open-tickets'
import { salesBetween } from '../src/pos/sales/sales-history'
import { businessToday } from '../src/store/business-zone'
import { updateSyncSettings } from '../src/store/sync-settings'
import { applyChanges } from '../src/sync/apply-changes'
import { runSync } from '../src/sync/sync-run'
import { addDays, localDay } from '../src/values/days'
import { csvSheet, importText } from '../test/import-sheet'
import { newLease } from '../test/leases'
import { BUSY_MONTH, LONG_SHIFT } from '../test/many-sales'
import { sell } from '../test/sales'
import type { TestApp } from '../test/store'

/** An open store with 500 rooms, its owner signed in. */
export interface House extends TestApp {
  roomId: string
  /**
   * Must be free whenever a call begins: `moveIn` and `moveInAndOut` both start by creating a
   * lease in it.
   */
  emptyRoomId: string
  /** Another one, billed by the app itself, mostly by meter; the last bill of this room is open. */
  metered: TestApp & {
    roomId: string /** Has lived there since the first month. */
    tenantId: string
  }
  /** Another one with 200 tenants, whose movements are recorded. */
  gate: TestApp & { locationId: string; occupantId: string; stickerCode: string }
}

/**
 * Kept for the whole module, so the houses share one rising count: the first value saved is
 * 900,001,000, the next 900,002,000. No house gets a value that is equal to its last one or lower.
 */
let lastValue = 900_000_000

/** The bill that waits for it follows. */
function readMeter({ metered: { core, roomId } }: House) {
  lastValue += 1_000
  return core.meters.save({ unitId: roomId, meter: 'LISTRIK', valueMilli: lastValue })
}

/**
 * Both kinds of answer fit `run`: `timeRuns` in the houses worker awaits a Promise and takes
 * anything else as done when it returns.
 */
export interface Call {
  name: string
  run: (house: House) => unknown
  /** What it is meant to take at most, where that was promised. */
  withinMs?: number
  /** Nobody waits for it: measured is how long a tap waits at most while it runs. */
  isBeside?: true
}

/** The running one is short on its first days. */
const lastMonth = (db: House['db']) =>
  addDays(`${businessToday(db).slice(0, 7)}-01`, -1).slice(0, 7)

/** What the guard post asks every 20 seconds, and after each tap. */
const lookAtGate = ({ gate: { core } }: House) => core.gatePost.view()

/**
 * The time covers the write and the fresh look after it. Each run records one more movement of the
 * same tenant, so the log grows a little while it is measured.
 */
function passGate(house: House) {
  const { core, occupantId } = house.gate
  core.gatePost.recordMovement({ occupantId })
  return lookAtGate(house)
}

/** The room is empty again afterwards. */
function moveIn({ core, db, emptyRoomId }: House) {
  const startOn = localDay(new Date())
  const { leaseId } = core.leases.create(newLease(emptyRoomId, { startOn }))
  // Set directly instead of through a move-out, which keeps that work out of this call's time.
  // Without it the next run would find the room taken. The lease itself stays as a row, one more
  // for each run.
  db.execute("UPDATE kos_leases SET status = 'SELESAI' WHERE id = ?", [leaseId])
}

/** All of a lease, from the move-in with a deposit to the refund and the closed lease. */
function moveInAndOut({ app, core, emptyRoomId }: House) {
  const startOn = localDay(new Date())
  const deposit = { depositIdr: 2_000_000, depositPaidIdr: 2_000_000 }
  const { leaseId } = core.leases.create(newLease(emptyRoomId, { startOn, ...deposit }))
  core.leases.giveNotice(leaseId, startOn)
  const { choices, refundMethod } = core.moveOuts.start(leaseId)
  core.moveOuts.save(leaseId, choices, refundMethod)
  validateMoveOutFinish(app.store(), leaseId, { refundMethod, roomAfter: 'KOSONG' })
}

/**
 * All that is measured. A feature adds what its screens ask most and what has to be quick; what it
 * reads or writes belongs into the house, too (`test/many-rooms.ts`, `test/many-sales.ts`).
 */
export const calls: Call[] = [
  {
    name: 'row by its key',
    run: ({ db }) => db.selectOne('SELECT * FROM settings WHERE key = ?', ['kos']),
  },
  { name: 'list of 500 rows', run: ({ db }) => db.select('SELECT * FROM kos_units LIMIT 500') },
  {
    name: 'a tap while the store is copied',
    // The 100 ms are for the longest gap between two taps, as `longestWait` returns it; the copy
    // as a whole may take longer.
    run: ({ app }) => makeBackup(app),
    isBeside: true,
    withinMs: 100,
  },
  { name: 'small commit', run: ({ db }) => db.writeMeta('lastBackupAt', `${Math.random()}`) },
  { name: 'sign-in screen', run: ({ core }) => core.signIn.users() },
  { name: 'home', run: ({ metered }) => metered.core.kosHome.view(), withinMs: 50 },
  { name: 'room board', run: ({ core }) => core.rooms.board() },
  { name: 'room timeline', run: ({ core }) => core.rooms.timeline(null, 14), withinMs: 10 },
  {
    name: 'room',
    run: ({ metered: { core, roomId } }) => core.rooms.detail(roomId),
    withinMs: 10,
  },
  { name: 'lease', run: openLease, withinMs: 10 },
  { name: 'room form', run: ({ core, roomId }) => core.rooms.form(roomId) },
  {
    name: 'room to repair and back',
    run({ core, roomId }) {
      core.rooms.setStatus(roomId, 'PERBAIKAN')
      core.rooms.setStatus(roomId, null)
    },
  },
  { name: 'room types', run: ({ core }) => core.roomTypes.list() },
  { name: 'staff', run: ({ core }) => core.staff.list() },
  {
    name: 'activity of a month',
    run: ({ core }) =>
      core.staff.activity({ days: 30, userId: '', locationId: '', loginsOnly: false }),
  },
  {
    name: 'region by its first letters',
    run: ({ core }) => core.regions.search('ka'),
    withinMs: 10,
  },
  {
    name: 'tenants who live here',
    run: ({ core }) => core.tenants.list({ onlyLiving: true, query: '' }),
  },
  {
    name: 'tenants of a name',
    run: ({ core }) => core.tenants.list({ onlyLiving: false, query: 'sari' }),
  },
  {
    name: 'tenant',
    run: ({ metered: { core, tenantId } }) => core.tenants.page(tenantId),
    withinMs: 10,
  },
  {
    name: 'tenant of an empty room with bills',
    run: moveIn,
    withinMs: 20,
  },
  { name: 'lease begun and settled', run: moveInAndOut, withinMs: 50 },
  {
    name: 'sale of three lines',
    run: (house) => sell(house, { prices: [1_000_000, 50_000, 25_000] }),
    withinMs: 5,
  },
  {
    name: 'month of 5,000 sales',
    run: ({ app }) => salesBetween(app.store(), { ...BUSY_MONTH, search: '' }),
    withinMs: 50,
  },
  { name: 'three bills paid', run: payThreeBills, withinMs: 10 },
  {
    // After each change of a bill or of somebody's credit.
    name: 'credit looked for beside open bills',
    run: ({ metered: { app } }) => followCredit(app),
    withinMs: 5,
  },
  { name: 'who may pay', run: ({ metered: { core } }) => core.bills.payers(), withinMs: 30 },
  {
    name: 'who may bring rent early',
    run: ({ metered: { core } }) => core.bills.earlyPayers(),
    withinMs: 30,
  },
  {
    name: 'bills of a month',
    // `lastMonth` goes one day back from the first of this month: on 2026-03-15 it takes
    // 2026-03-01, gets 2026-02-28 and keeps 2026-02. In January it gives December of the year
    // before.
    run: ({ app, db }) => listKosInvoices(app.store(), { period: lastMonth(db) }),
    withinMs: 30,
  },
  {
    name: 'report of a month',
    run: ({ metered: { core, db } }) => core.reports.month(lastMonth(db)),
    withinMs: 100,
  },
  {
    name: 'report of a month with much to repair',
    run: ({ core, db }) => core.reports.month(lastMonth(db)),
    withinMs: 100,
  },
  { name: 'all bills, nothing due', run: refreshAllBills, withinMs: 150 },
  { name: 'facilities and checks due', run: ({ core }) => core.facilities.list(), withinMs: 10 },
  { name: 'facility', run: openGas, withinMs: 5 },
  { name: 'what tenants say', run: ({ app }) => feedbackAlerts(app.store()), withinMs: 10 },
  {
    name: 'requests of tenants on the home',
    run: ({ metered: { db } }) => [countLinkInbox(db), listLinkInbox(db)],
    withinMs: 5,
  },
  { name: 'requests of tenants, nothing new', run: planRequests, withinMs: 20 },
  { name: 'old overpayments', run: ({ core }) => core.payments.oldOverpaymentSummary() },
  { name: 'meter round', run: ({ metered }) => metered.core.meters.round(), withinMs: 50 },
  { name: 'meter value with its bill', run: readMeter, withinMs: 15 },
  { name: 'parcels that wait', run: ({ core }) => core.parcels.list(), withinMs: 20 },
  { name: 'parcels fetched', run: ({ core }) => core.parcels.list('DONE'), withinMs: 20 },
  {
    name: 'tenants for two letters on a parcel',
    run: ({ core }) => core.parcels.suggestRecipients('sa'),
    withinMs: 10,
  },
  {
    name: 'list of 2,000 open tickets',
    run: ({ core }) => core.tickets.list('OPEN'),
    withinMs: 20,
  },
  { name: 'tickets that are done', run: ({ core }) => core.tickets.list('DONE'), withinMs: 5 },
  { name: 'tickets on the home', run: ({ app }) => ticketAlerts(app.store()), withinMs: 10 },
  { name: 'answers of 450 rooms', run: openEmergency, withinMs: 20 },
  {
    name: 'announcements on the home',
    run: ({ app }) => announcementAlerts(app.store()),
    withinMs: 10,
  },
  {
    name: 'emergencies on the home, none',
    run: ({ metered }) => activeEmergencies(metered.app.store()),
    withinMs: 1,
  },
  {
    name: 'shift of 500 sales closed',
    // A shift can be closed only once, so `takeBack` undoes it after each run; the rollback is
    // part of the time.
    run: ({ core, db }) =>
      takeBack(db, () => core.cash.closeShift({ shiftId: LONG_SHIFT, countedCash: 0, note: '' })),
    withinMs: 20,
  },
  { name: 'guard post', run: lookAtGate, withinMs: 5 },
  {
    name: 'home of a guard',
    run: ({ gate: { app } }) => guardHome(app.store(), (_, read) => read()),
    withinMs: 5,
  },
  {
    name: 'plate that is typed',
    run: ({ gate: { core } }) => core.guardHome.searchPlates('10'),
    withinMs: 5,
  },
  { name: 'tap at the guard post', run: passGate, withinMs: 50 },
  {
    name: 'sticker scanned',
    run: ({ gate: { core, stickerCode } }) => core.gateStickers.lookupScan(stickerCode),
    withinMs: 10,
  },
  { name: 'day of the gate book', run: ({ gate }) => gate.core.gateLog.day(1), withinMs: 20 },
  {
    name: 'month of the gate book',
    run: ({ gate }) => gate.core.gateLog.report(30),
    withinMs: 100,
  },
  {
    name: '5,000 customers, nobody entered twice',
    // The entry `customers` of the passes that `runPasses` goes through, here alone and on the
    // store that is filled with 5,000 customers.
    run: ({ gate: { app } }) => refreshes.customers!(app),
    withinMs: 30,
  },
  { name: 'stickers', run: ({ gate }) => gate.core.gateStickers.view() },
  {
    name: 'tick of the guard post, nothing due',
    run: ({ gate }) => gate.core.guardians.tick(),
    withinMs: 1,
  },
  { name: 'tasks of the guard', run: ({ gate }) => gate.core.guardians.tasks(), withinMs: 5 },
  { name: '500 rooms from a spreadsheet', run: importRooms, withinMs: 3000 },
  { name: '5,000 customers from a spreadsheet', run: importCustomers, withinMs: 5000 },
  { name: '500 rows from others, in and out', run: takeOverRows, withinMs: 100 },
  // It removes what is old.
  { name: 'hourly passes, nothing due', run: runPasses, withinMs: 50 },
  { name: 'sync without news', run: syncWithoutNews, withinMs: 10 },
]

/** Two pages as the cloud sends them. */
function takeOverRows({ db }: House) {
  // Rows that exist already are the model, so the columns fit the table. The ids get an `x` in
  // front, `a1` becoming `xa1`, both outside and inside `data`, so that the originals stay
  // untouched.
  const lines = db.select<Row<'sale_items'>>('SELECT * FROM sale_items LIMIT 500')
  const page = (op: string) =>
    lines.map(({ id, ...line }) => ({
      table: 'sale_items',
      id: `x${id}`,
      op,
      updatedAt: '2026-01-01T00:00:00.000Z',
      deviceId: 'dev-2',
      data: { id: `x${id}`, ...line },
    }))
  // In this order the second page takes out what the first put in, and the next run inserts 500
  // rows again instead of updating them.
  for (const op of ['UPSERT', 'DELETE']) applyChanges(db, page(op), 'dev-1')
}

async function syncWithoutNews({ app }: House) {
  updateSyncSettings(app.db, { enabled: true, deviceId: 'dev-1', deviceCode: 'H1' })
  if (await app.cloud.needsToken()) await app.cloud.requestApiToken('bench')
  await runSync(app)
}

function planRequests({ metered: { db } }: House) {
  // An error that is reported here is thrown on, so that a failed request shows up instead of
  // making the run look quick.
  return applyLinkRequests(db, (error) => {
    throw error
  })
}

/** All but the bills, which are measured above. */
async function runPasses(house: House) {
  // A pass with the same name in both would be taken from `removals`, as the later spread wins.
  // Taking `bills` out by name leaves the rest in `passes`.
  const { bills, ...passes } = { ...refreshes, ...removals }
  for (const { app } of [house, house.metered, house.gate]) {
    for (const pass of Object.values(passes)) await pass(app)
  }
}

/**
 * Remainders of the index mix the rows. Index 12 is room N12, a `Luas` (12 % 3 is 0) with a debt
 * of 250,000 and rent paid until 11/2026, and it has a guardian (12 % 4 is 0); its tenant moved in
 * on 13/8/2026. Days stay between 1 and 28, and the tenants' phone numbers differ, while the
 * guardians share one.
 */
const sheetOfRooms = importText(
  ...Array.from({ length: 500 }, (_, index) => ({
    kamar: `N${index}`,
    jenis_kamar: index % 3 ? 'Biasa' : 'Luas',
    harga_bulanan: 1_500_000,
    cara_listrik: 'Token',
    nomor_meter_token: `1401234${1000 + index}`,
    nama_penghuni: `Penghuni ${index}`,
    hp: `08129000${1000 + index}`,
    tanggal_masuk: `${(index % 28) + 1}/8/2026`,
    deposit: 1_500_000,
    tunggakan_awal: index % 3 ? 0 : 250_000,
    sudah_bayar_sampai: index % 3 ? '' : '11/2026',
    ...(index % 4 === 0 && { nama_wali: 'Ratna', hp_wali: '081290009999' }),
  })),
)

/** With their tenants, deposits and debts. */
function importRooms({ app, db }: House) {
  takeBack(db, () => applyKosImport(app.store(), sheetOfRooms))
}

/**
 * Index 1 has only 120 points, index 5 has 120 points and a deposit of 50,000, index 10 has that
 * deposit and a debt of 75,000 but no points. Adding the index to 10,000,000 keeps the phone
 * numbers different and of one length.
 */
const sheetOfCustomers = csvSheet([
  ['nama', 'telepon', 'alamat', 'tanggal_lahir', 'poin', 'saldo_deposit', 'saldo_piutang'],
  ...Array.from({ length: 5000 }, (_, index) => [
    ...[`Pelanggan ${index}`, `0857${10_000_000 + index}`, `Jl. Melati ${index}`, '17/08/1990'],
    // Few have all of these.
    ...[index % 2 ? 120 : '', index % 5 ? '' : 50_000, index % 10 ? '' : 75_000],
  ]),
])

/** First as the preview checks them. */
async function importCustomers({ app, core, db }: House) {
  // Awaited before the transaction begins, because `takeBack` doesn't await its work: it throws as
  // soon as `work` returns.
  await checkImportRows(core.dataImport, 'customers', sheetOfCustomers)
  takeBack(db, () => applyImport(app.store(), 'customers', sheetOfCustomers))
}

/** What can be done only once is measured again and again. */
function takeBack(db: House['db'], work: () => unknown) {
  // Made anew for each call and compared by identity, so that an error thrown by `work` can't be
  // mistaken for it, whatever its message. Throwing it is what makes the transaction roll back.
  const undone = new Error('Undone')
  try {
    db.transaction(() => {
      work()
      throw undone
    })
  } catch (error) {
    // Only the marker ends here; a real failure of `work` goes on to the caller.
    if (error !== undone) throw error
  }
}

function refreshAllBills({ metered: { app } }: House) {
  refreshAllKosInvoices(app.store(), (error) => {
    throw error
  })
}

/** Of one tenant, who owes them again each time. */
function payThreeBills({ core, db, roomId }: House) {
  // The three bills of the active lease that fall due first. They are sorted by due date and not
  // filtered by status, so paid ones are picked again on the next run.
  const invoiceIds = db
    .select<{ id: string }>(
      `SELECT i.id FROM kos_leases l JOIN bill_invoices i ON i.schedule_id = l.schedule_id
       WHERE l.unit_id = ? AND l.status = 'AKTIF' ORDER BY i.due_on LIMIT 3`,
      [roomId],
    )
    .map(({ id }) => id)
  // One bound JSON array such as ["a","b","c"] becomes three rows, so a single `?` serves however
  // many ids there are.
  const bills = '(SELECT value FROM json_each(?))'
  const ids = [JSON.stringify(invoiceIds)]
  // Payments go first, then the bills turn open with nothing paid, and only then is there
  // something to pay. In one transaction, a failed payment leaves the bills as they were. The
  // reset counts in the time, too.
  db.transaction(() => {
    db.execute(`DELETE FROM bill_payments WHERE invoice_id IN ${bills}`, ids)
    db.execute(`UPDATE bill_invoices SET status = 'ISSUED', paid_idr = 0 WHERE id IN ${bills}`, ids)
    // The key is new on each run, as a repeated one would mark this as the same payment again.
    core.payments.payKosBills({
      invoiceIds,
      amountIdr: 2_500_000,
      method: 'CASH',
      idempotencyKey: newId(),
    })
  })
}

/** The one that is checked every day. */
function openGas({ core, db }: House) {
  const gas = "SELECT id FROM kos_facilities WHERE kind = 'GAS'"
  return core.facilities.page(db.selectOne<{ id: string }>(gas)!.id)
}

/** Of somebody who has lived there since the house began. */
function openLease({ metered: { core, db, roomId } }: House) {
  const lease = 'SELECT id FROM kos_leases WHERE unit_id = ?'
  return core.leases.page(db.selectOne<{ id: string }>(lease, [roomId])!.id)
}

function openEmergency({ app, core }: House) {
  // Takes the first of them, and there has to be one: the main house is filled with announcements,
  // while the metered one is measured for having no emergency.
  const [emergency] = activeEmergencies(app.store())
  return core.announcements.page(emergency!.id)
}
