/*
 * Plays what people do about tickets, parcels, guard tasks, gas, guests and tenants to be erased,
 * mostly chosen by the state in which this phone has the row. An operation picks one of the three
 * newest rows, and its run acts on what was read then, even if another phone has moved the row on.
 * The same choices are also offered by table name, for callers that bring the row themselves. A
 * last query finds texts that outlived an erasure.
 */
import { newId, newRow } from '../../src/db/ids'
import { insertRow } from '../../src/db/rows'
import type { BindValue } from '../../src/db/table'
import { recordFacilityEvent } from '../../src/kos/facilities/facility-events'
import { recordGuardTaskResult, takeGuardTask } from '../../src/kos/guardians/guard-task-actions'
import { resultsFor } from '../../src/kos/guardians/guard-task-steps'
import { cancelGuestStay } from '../../src/kos/guests/guest-stays'
import { changePackageRecipient } from '../../src/kos/parcels/change-recipient'
import { recordPackageClaim, resolvePackageClaim } from '../../src/kos/parcels/claims'
import { recordHandOut } from '../../src/kos/parcels/hand-out'
import { recordPackage } from '../../src/kos/parcels/intake'
import { unlockPackage, verifyPickupCode } from '../../src/kos/parcels/pickup-code'
import { setUnitStatus } from '../../src/kos/rooms/room-status'
import { eraseTenant } from '../../src/kos/tenants/erase-tenant'
import { writeTicketStatus } from '../../src/kos/tickets/change-status'
import { writeTicketReport } from '../../src/kos/tickets/report-ticket'
import { addTicketCost } from '../../src/kos/tickets/ticket-costs'
import { ticketMoves } from '../../src/kos/tickets/ticket-moves'
import { currentLocationId } from '../../src/store/locations'
import { AppError } from '../../src/values/app-error'
import type { House, Operation, Plan } from '../money/house'

type Run = Plan['run']

/** How something stands about which people do the next thing. */
export interface Standing {
  id: string
  status: string
  kind: string
  /**
   * Only parcels have it; it may be null, and the other steps do not look at it.
   */
  pickup_code?: string | null
}

/** Everybody has to do with the few newest, so that they get in each other's way. */
function newest<R>({ db, random }: House, sql: string, parameters: BindValue[] = []) {
  const rows = db.select<R>(`${sql} ORDER BY created_at DESC, id LIMIT 3`, parameters)
  return rows.length > 0 ? random.oneOf(rows) : undefined
}

const work = <R = Standing>(
  name: string,
  sql: string,
  planFor: (house: House, row: R) => Run | undefined,
  weight = 20,
): Operation => ({
  name,
  weight,
  plan(house) {
    // No row, or a row with nothing left to do, gives undefined, and the operation is skipped.
    const row = newest<R>(house, sql)
    const run = row && planFor(house, row)
    return run && { run }
  },
})

/**
 * Gives undefined on a phone without rooms, and the parcel steps then pass that on.
 */
const someRoom = (house: House) => newest<{ id: string }>(house, 'SELECT id FROM kos_units')?.id

function moveTicket({ random }: House, { id, status }: Standing): Run | undefined {
  const moves = ticketMoves(status)
  // A status that leads nowhere is an end, and oneOf needs something to choose from.
  if (moves.length === 0) return undefined
  const { to } = random.oneOf(moves)
  const photos = random.percent(30) ? [{ id: newId(), bytes: 1, sha256: '-' }] : []
  const notes = { tenantNote: `Catatan ${random.below(1000)}` }
  return (store) => writeTicketStatus(store, id, to, notes, { photos, showOnLink: true })
}

function seeToParcel(house: House, { id, status, pickup_code }: Standing): Run {
  const { random } = house
  const unitId = someRoom(house)
  // One try in five uses 0000 instead of the parcel's own code, so that wrong entries are played,
  // too.
  const code = random.percent(80) ? (pickup_code ?? '') : '0000'
  const result = random.oneOf(['TERTUKAR', 'DITEMUKAN', 'HILANG'])
  // The status decides what can be tried: a locked parcel is only unlocked, a waiting one is
  // checked, handed out or given to somebody else, and with any other status a claim is recorded
  // or resolved.
  const steps: Run[] =
    status === 'TERKUNCI'
      ? [(store) => unlockPackage(store, id)]
      : status === 'MENUNGGU'
        ? [
            (store) => verifyPickupCode(store, id, code),
            (store) => recordHandOut(store, id, { mode: 'CODE', code }),
            (store) => changePackageRecipient(store, id, { unitId }),
          ]
        : [
            (store) => recordPackageClaim(store, id),
            (store) => resolvePackageClaim(store, id, result, unitId),
          ]
  // The steps are functions that have not run yet; only the one drawn here is called.
  return random.oneOf(steps)
}

function seeToTask({ random }: House, { id, kind }: Standing): Run {
  const { code } = random.oneOf(resultsFor(kind))
  // Whether the task is taken or gets its result is drawn when this runs, the result itself
  // already at planning.
  return (store) =>
    random.percent(30) ? takeGuardTask(store, id) : recordGuardTaskResult(store, id, code)
}

const useGas = ({ random }: House, { id }: Standing): Run => {
  // SWAP stands twice and so comes up in two of six draws, each of the others in one.
  const event = random.oneOf(['SWAP', 'SWAP', 'BUY', 'EMPTY', 'BROKEN', 'FIXED'])
  return (store) => recordFacilityEvent(store, id, { event, quantity: random.from(1, 3) })
}

/** What moves no money, and goes on from where it stood. */
export const steps: Record<string, (house: House, standing: Standing) => Run | undefined> = {
  kos_tickets: moveTicket,
  kos_packages: seeToParcel,
  kos_guard_tasks: seeToTask,
  kos_facilities: useGas,
  // Puts a room under repair, or back with null if this phone already has it so.
  kos_units:
    (_, { id, status }) =>
    (store) =>
      setUnitStatus(store, id, status === 'PERBAIKAN' ? null : 'PERBAIKAN'),
  kos_guest_stays: (_, { id, status }) =>
    status === 'BATAL' ? undefined : (store) => cancelGuestStay(store, id),
}

/**
 * Deleted rooms are not left out, so a run may get one of them.
 */
const inRoom = (name: string, runIn: (unitId: string) => Run) =>
  work<{ id: string }>(name, 'SELECT * FROM kos_units', (_, { id }) => runIn(id), 30)

const parcel = {
  kind: 'BARANG',
  recipientName: 'Budi',
  customerId: null,
  courier: null,
  shelf: '',
  awb: '',
  codIdr: 0,
  codMode: null,
}

const report = { area: 'KAMAR', category: 'AC', urgency: 'BIASA', note: 'Menetes' }

/**
 * Customers whom no lease names, as tenant or as occupant, whatever became of that lease. The
 * check for leftovers starts from the same people, so it passes over an erased person who was
 * merged or got a lease on another phone.
 */
const strangers = `SELECT * FROM customers c WHERE deleted_at IS NULL AND merged_into IS NULL
  AND NOT EXISTS (SELECT 1 FROM kos_lease_occupants WHERE customer_id = c.id)
  AND NOT EXISTS (SELECT 1 FROM kos_leases WHERE customer_id = c.id)`

/** What staff and tenants do about repairs, parcels, guests, gas and who lives there. */
export const housework: readonly Operation[] = [
  work('ticket moved', 'SELECT * FROM kos_tickets', moveTicket, 150),
  work('parcel seen to', 'SELECT * FROM kos_packages', seeToParcel, 150),
  work('task of a guard', 'SELECT * FROM kos_guard_tasks', seeToTask, 80),
  work('gas used', 'SELECT * FROM kos_facilities', useGas),
  inRoom('repair reported', (id) => (store) => {
    writeTicketReport(store, { ...report, unitId: id })
  }),
  inRoom('parcel received', (id) => (store) => {
    recordPackage(store, { ...parcel, unitId: id })
  }),
  inRoom('tenant to be woken up', (unit_id) => ({ db }) => {
    // Each task gets a request_id of its own, so two phones that ask for the same room make two
    // tasks.
    const task = { request_id: newId(), kind: 'BANGUNKAN', location_id: currentLocationId(db) }
    insertRow(db, 'kos_guard_tasks', { ...newRow(), ...task, unit_id })
  }),
  work<{ id: string }>(
    'repair that the tenant pays',
    'SELECT * FROM kos_tickets WHERE lease_id IS NOT NULL',
    ({ random }, { id }) => {
      // Drawn while planning, so that the run writes a fixed sum between 1 and 500,000.
      const cost = { amountIdr: random.from(1, 500_000), mode: 'PENGHUNI', reason: 'Pecah' }
      return (store) => addTicketCost(store, id, cost)
    },
    10,
  ),
  work<{ id: string }>('tenant erased', strangers, (_, { id }) => (store) => {
    // Nobody awaits this promise, so the caller's try cannot catch what it rejects with. An
    // AppError is a refusal and ends here; anything else is thrown on and surfaces as an unhandled
    // rejection.
    eraseTenant(store, id, 'Diminta').catch((error) => {
      if (!(error instanceof AppError)) throw error
    })
  }),
]

/** Texts of people whose data was erased. */
export const stillKnown = ({ db }: House) =>
  db.select(
    `SELECT c.name, c.phone, p.nickname FROM (${strangers}) c
     LEFT JOIN kos_tenant_profiles p ON p.customer_id = c.id
     WHERE (c.name <> 'Penghuni dihapus' OR c.phone IS NOT NULL OR p.nickname IS NOT NULL)
       AND EXISTS (SELECT 1 FROM audit_logs WHERE action = 'ERASE' AND entity_id = c.id)`,
  )
