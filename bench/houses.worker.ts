/*
 * Builds two sets of stores, one with a year of data and one with three, and times each call of
 * the list on both to see whether it slows down as the data grows. `buildHouses` has to come
 * first, since it sets `houses` and `newPhone`, which the rest reads. `measureAll` then finds out
 * how often to repeat a call, takes samples from both in turn and keeps the quickest.
 * `measureJoin` closes and removes the smaller main store, so nothing can be measured on it
 * afterwards.
 */
import { expose } from 'comlink'
import { startApp } from '../src/app/core'
import { findRow } from '../src/db/rows'
import { type GateTenant, listGateTenants } from '../src/kos/gate/gate-tenants'
import { gatePostLocationId } from '../src/kos/settings/gate-config'
import { browserCorePhone } from '../src/platform/core-phone'
import type { Databases } from '../src/platform/databases'
import type { Network } from '../src/platform/network'
import type { PagePhone } from '../src/platform/phone'
import { DATABASE } from '../src/store/live-database'
import { coreApi } from '../test/core-api'
import { fillWithAnnouncements } from '../test/many-announcements'
import { fillWithBills } from '../test/many-bills'
import { fillWithCustomers } from '../test/many-customers'
import { fillWithFacilities } from '../test/many-facilities'
import { fillWithFeedback } from '../test/many-feedback'
import { fillWithGateEvents } from '../test/many-gate-events'
import { fillWithGuardTasks } from '../test/many-guard-tasks'
import { fillWithLinkRequests } from '../test/many-link-requests'
import { fillWithParcels } from '../test/many-parcels'
import { fillWithRooms } from '../test/many-rooms'
import { fillWithSales } from '../test/many-sales'
import { fillWithTickets } from '../test/many-tickets'
import type { TestApp } from '../test/store'
import { type Call, calls, type House } from './calls'
import { cloudWithRowsOf, timeJoin } from './join'

const SAMPLE_MS = 5
const SAMPLES = 15
const MOST_SAMPLES = 100
const LONGEST_MS = 20_000
/**
 * One year gets a third of it, 6,667 after rounding.
 */
const SALES_IN_THREE_YEARS = 20_000
const PARCELS_IN_THREE_YEARS = 20_000
const REQUESTS_IN_THREE_YEARS = 20_000

/**
 * Lets several stores live side by side in one storage. Folder and path are joined as they are,
 * without a slash in between.
 */
const ownFolder = (databases: Databases, folder: string): Databases => ({
  open: (path) => databases.open(folder + path),
  exists: (path) => databases.exists(folder + path),
  remove: (path) => databases.remove(folder + path),
  write: (path, content) => databases.write(folder + path, content),
})

const roomOf = ({ db }: TestApp, code: string) =>
  db.selectOne<{ id: string }>('SELECT id FROM kos_units WHERE code = ?', [code])!.id

function buildMetered(house: TestApp, years: number): House['metered'] {
  fillWithBills(house.app, { rooms: 500, months: 12 * years })
  fillWithFeedback(house.db, 12 * years)
  fillWithLinkRequests(house.db, Math.round((REQUESTS_IN_THREE_YEARS * years) / 3))
  const roomId = roomOf(house, '102')
  // The latest bill of room 102 turns back into a draft with nothing paid, so that `readMeter` has
  // a bill waiting for its value.
  house.db.execute(
    `UPDATE bill_invoices SET status = 'DRAFT', issued_at = NULL, paid_idr = 0 WHERE id = (
       SELECT i.id FROM kos_leases l JOIN bill_invoices i ON i.schedule_id = l.schedule_id
       WHERE l.unit_id = ? ORDER BY i.period DESC LIMIT 1)`,
    [roomId],
  )
  const { customer_id: tenantId } = house.db.selectOne<{ customer_id: string }>(
    'SELECT customer_id FROM kos_leases WHERE unit_id = ?',
    [roomOf(house, '103')],
  )!
  return { ...house, roomId, tenantId }
}

/** The longest that movements are kept is half a year. */
function buildGate(house: TestApp, years: number): House['gate'] {
  fillWithRooms(house.db, { rooms: 200, leases: 200, months: 1 })
  fillWithGateEvents(house.db, 60 * years)
  fillWithCustomers(house.db, 5000)
  fillWithGuardTasks(house.db, 30 * years)
  const locationId = gatePostLocationId(house.db)
  house.core.gate.saveSettings({ enabled: true }, locationId)
  house.core.gatePost.acceptDuty()
  const [{ occupantId }] = listGateTenants(house) as [GateTenant]
  const { cardIds } = house.core.gateStickers.sheet({})
  const { code: stickerCode } = findRow(house.db, 'kos_gate_cards', cardIds[0])!
  return { ...house, locationId, occupantId, stickerCode }
}

let houses: [oneYear: House, threeYears: House]
let newPhone: (network: Network) => ReturnType<typeof startApp>

async function buildHouses() {
  const phone = {
    ...(await browserCorePhone()),
    device: { info: async () => ({}) },
    // A cloud that has no news.
    network: async () => Response.json({ token: 'bench', deviceId: 'dev-1', changes: [] }),
  }
  const start = (folder: string, network: Network = phone.network) => {
    const databases = ownFolder(phone.databases, folder)
    return startApp({ ...phone, network, databases } as typeof phone & PagePhone)
  }
  const open = async (folder: string): Promise<TestApp> => {
    const app = await start(folder)
    const core = await coreApi(app)
    const owner = { name: 'Kos Besar', ownerName: 'Sari', username: 'sari', pin: '1234' }
    await core.signIn.createStore({ ...owner, address: '', phone: '', ownerPhone: '' }, 'LENGKAP')
    return { app, core, db: app.db }
  }
  const build = async (years: number): Promise<House> => {
    const { app, core } = await open(`/${years}-years`)
    fillWithRooms(app.db, { rooms: 500, leases: 450, months: 12 * years })
    fillWithSales({ app, core, db: app.db }, Math.round((SALES_IN_THREE_YEARS * years) / 3))
    fillWithFeedback(app.db, 12 * years)
    fillWithTickets(app.db, { open: 2_000, done: 2_000 * years })
    fillWithParcels(app.db, Math.round((PARCELS_IN_THREE_YEARS * years) / 3))
    fillWithAnnouncements(app.db, years)
    const house = { app, core, db: app.db }
    fillWithFacilities(house, years)
    return {
      ...house,
      roomId: roomOf(house, '101'),
      emptyRoomId: roomOf(house, '1050'),
      metered: buildMetered(await open(`/${years}-years-metered`), years),
      gate: buildGate(await open(`/${years}-years-gate`), years),
    }
  }
  houses = [await build(1), await build(3)]
  // Kept for `measureJoin`, which starts one more app in a folder of its own, with another cloud.
  newPhone = (network) => start('/joined', network)
}

async function timeRuns({ run, isBeside }: Call, house: House, runs: number) {
  if (isBeside) return longestWait(() => run(house))
  const start = performance.now()
  for (let i = 0; i < runs; i++) {
    const answer = run(house)
    // Awaiting a plain value too would add a turn of the microtask queue to each run, which shows
    // in calls of a few microseconds.
    if (answer instanceof Promise) await answer
  }
  return performance.now() - start
}

/** Somebody taps without a pause. */
async function longestWait(work: () => unknown) {
  const { port1, port2 } = new MessageChannel()
  let longest = 0
  let last = performance.now()
  // Each message sends the next, so taps follow one another through the event loop. When `work`
  // holds the thread for 80 ms, the next message comes only after that, and the gap is at least 80
  // ms. A timer would be coarser, since browsers hold nested ones back to 4 ms.
  port2.onmessage = () => {
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
    port1.postMessage('tap')
  }
  port1.postMessage('tap')
  await work()
  port1.close()
  return longest
}

/** The browser's clock is too coarse for a single quick call. */
async function runsPerSample(call: Call) {
  if (call.isBeside) return 1
  // Doubles until even the quickest of three samples lasts 5 ms. A call of 0.3 ms takes 4.8 ms
  // with 16 runs and 9.6 ms with 32, so 32 it is. Only the smaller house is asked, and the larger
  // one gets the same number.
  for (let runs = 1; ; runs *= 2) {
    const samples = [0, 0, 0]
    for (const index of samples.keys()) samples[index] = await timeRuns(call, houses[0], runs)
    if (Math.min(...samples) >= SAMPLE_MS) return runs
  }
}

/**
 * The best of many samples, since whatever else the machine does only adds to them. The houses take
 * turns, for longer when the larger one seems slower.
 */
async function measure(call: Call) {
  const runs = await runsPerSample(call)
  const sample = async (house: House) => (await timeRuns(call, house, runs)) / runs
  let [oneYear, threeYears] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY]
  // Both conditions must hold: 0.02 against 0.05 ms is 2.5 times as long but only 0.03 ms more, so
  // it doesn't count; 2 against 3.2 ms does.
  const grows = () => threeYears > 1.5 * oneYear && threeYears > oneYear + 0.05
  const end = performance.now() + LONGEST_MS
  // Stops after 15 rounds if the larger house doesn't seem slower, goes on up to 100 if it does,
  // and ends after 20 seconds either way.
  const isDone = (taken: number) =>
    performance.now() > end || (taken >= SAMPLES && (taken >= MOST_SAMPLES || !grows()))
  // One round is certain, so the times never stay at infinity.
  for (let taken = 0; taken === 0 || !isDone(taken); taken++) {
    oneYear = Math.min(oneYear, await sample(houses[0]))
    threeYears = Math.min(threeYears, await sample(houses[1]))
  }
  return { name: call.name, withinMs: call.withinMs, oneYear, threeYears, grows: grows() }
}

const worker = {
  buildHouses,
  async measureAll() {
    const results = []
    // One after another, so that no call slows down the samples of the next.
    for (const call of calls) results.push(await measure(call))
    return results
  },
  /** The last: the storage has room for so many houses only, and one gives way. */
  async measureJoin() {
    const { app: leaving } = houses[0]
    // The order matters: work in the background ends before its database closes, and the file goes
    // last, when this app no longer holds it open.
    await leaving.work.stop()
    leaving.db.close()
    leaving.phone.databases.remove(DATABASE)
    const app = await newPhone(cloudWithRowsOf(houses[1].db))
    return timeJoin({ app, db: app.db })
  },
}

export type HousesWorker = typeof worker

expose(worker)
