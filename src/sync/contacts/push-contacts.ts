import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { AppContext } from '../../store/app-context'
import { hasBusinessProfile } from '../../store/first-screen'
import { SECOND } from '../../store/periodic-work'
import { AppError } from '../../values/app-error'
import {
  type Contact,
  type ContactRole,
  type CustomerRow,
  customerContact,
  type StaffRow,
  staffContact,
} from './contact'
import {
  type ContactsCursor,
  type ContactsPushState,
  readContactsPushState,
  saveContactsPushState,
} from './push-state'

const PAGE = 200
const REQUESTS_A_RUN = 20
const REFUSALS_UNTIL_GIVEN_UP = 3

type List = 'staff' | 'customers'

interface ChangedPerson extends ContactsCursor {
  list: List
  /** undefined: not for the account. */
  contact: Contact | undefined
}

type Positions = Record<List, ContactsCursor | null>

/**
 * Keeps the directory in the owner's account up to date: who has changed since the last run is sent,
 * whoever changed first goes first. What is too much for one run is left to the next.
 */
export async function pushContacts(app: AppContext) {
  const { db, cloud } = app
  if (!(await cloud.apiToken()) || !hasBusinessProfile(db)) return
  const send = (contacts: unknown[]) =>
    cloud.callJson('POST', '/api/v1/devices/contacts', {
      body: { contacts },
      timeoutMs: 30 * SECOND,
      needsAnswer: 'any',
    })
  const state = readContactsPushState(db)
  let lastError: string | null = null
  try {
    await pushPages(db, state, send)
  } catch (error) {
    lastError = error instanceof AppError ? error.code : 'FAILED'
    if (isRefused(error)) state.failures += 1
    app.errorLog.report(error, 'contacts')
  }
  const lastRunAt = nowIso()
  const lastOkAt = lastError ? state.lastOkAt : lastRunAt
  saveContactsPushState(db, { ...state, lastRunAt, lastOkAt, lastError })
}

type Send = (contacts: unknown[]) => Promise<unknown>

async function pushPages(db: LocalDb, state: ContactsPushState, send: Send) {
  const positions: Positions = { staff: state.staff, customers: state.customers }
  const run = { requestsLeft: REQUESTS_A_RUN, mayGiveUp: false }
  while (run.requestsLeft > 0) {
    const readAt = nowIso()
    const page = changedPeople(db, positions)
    if (page.length === 0) return
    run.mayGiveUp = state.failures + 1 >= REFUSALS_UNTIL_GIVEN_UP
    const { done, sent } = await sendPage(page, run, send)
    for (const { list, at, id } of done) {
      positions[list] = { at, id }
      // A row from a phone whose clock is ahead goes out in every run, and holds back no later one.
      if (at < readAt) state[list] = { at, id }
    }
    if (done.length > 0) state.failures = 0
    state.skipped += done.length - sent
    saveContactsPushState(db, state)
  }
}

/** Staff first; customers fill the page. */
function changedPeople(db: LocalDb, positions: Positions): ChangedPerson[] {
  const roles = new Map(
    db
      .select<ContactRole & { id: string }>('SELECT id, position, system_role FROM roles')
      .map((role) => [role.id, role]),
  )
  const staff = changedRows<StaffRow>(db, {
    from: `id, name, phone, role_id, active, courier, location_ids_json, location_roles_json,
      deleted_at, updated_at FROM users`,
    after: positions.staff,
    limit: PAGE,
  })
  const customers = changedRows<CustomerRow>(db, {
    from: `id, name, phone, email, member_no, merged_into, flags_json, deleted_at, updated_at
      FROM customers`,
    after: positions.customers,
    limit: PAGE - staff.length,
  })
  const person = (list: List, { updated_at, id }: StaffRow | CustomerRow, contact?: Contact) => ({
    list,
    at: updated_at,
    id,
    contact,
  })
  return [
    ...staff.map((row) => person('staff', row, staffContact(row, roles))),
    ...customers.map((row) => person('customers', row, customerContact(row))),
  ]
}

/** Deleted ones, too: the account has to hear of it. */
const changedRows = <R>(
  db: LocalDb,
  { from, after, limit }: { from: string; after: ContactsCursor | null; limit: number },
) =>
  db.select<R>(`SELECT ${from} WHERE (updated_at, id) > (?, ?) ORDER BY updated_at, id LIMIT ?`, [
    after?.at ?? '',
    after?.id ?? '',
    limit,
  ])

/**
 * Who of the page is done with, and how many of them were sent. A contact that the cloud names as
 * wrong is left out, and the others are sent again.
 */
async function sendPage(
  page: ChangedPerson[],
  run: { requestsLeft: number; mayGiveUp: boolean },
  send: Send,
): Promise<{ done: ChangedPerson[]; sent: number }> {
  let done = page
  let batch = page.filter(({ contact }) => contact)
  while (batch.length > 0) {
    if (run.requestsLeft === 0) return { done: [], sent: 0 }
    run.requestsLeft -= 1
    try {
      await send(batch.map(({ contact }) => contact))
      return { done, sent: batch.length }
    } catch (error) {
      const wrong = namedContact(error, batch)
      if (!wrong) {
        if (!isRefused(error) || !run.mayGiveUp) throw error
        return { done, sent: 0 }
      }
      // However many are wrong, each run gets further: its last request takes those before.
      if (run.requestsLeft === 1) done = page.slice(0, page.indexOf(wrong) + 1)
      batch = batch.filter((person) => person !== wrong && done.includes(person))
    }
  }
  return { done, sent: 0 }
}

const isRefused = (error: unknown): error is AppError =>
  error instanceof AppError && ['VALIDATION_ERROR', 'BAD_REQUEST', 'HTTP_400'].includes(error.code)

/** By its place in what was sent: "contacts[3]". */
function namedContact(error: unknown, batch: ChangedPerson[]) {
  const [, place] = (isRefused(error) && /contacts\[(\d+)\]/.exec(error.message)) || []
  return place === undefined ? undefined : batch[Number(place)]
}
