/*
 * Plans random operations around overnight guests: recording a stay, taking a tenant's report of
 * one, paying at the desk and cancelling. Each plan draws its values and reads the rows before
 * anything runs, then returns a run that closes over them, together with the pots it should move
 * or the error it should meet. What is due and what was kept are worked out from the sales and
 * credits in the database, so payments and cancellations follow on from whatever earlier
 * operations left behind.
 */
import { newId } from '../../src/db/ids'
import { findRow } from '../../src/db/rows'
import type { Row } from '../../src/db/schema/tables'
import { payGuestStay } from '../../src/kos/guests/guest-payments'
import { cancelGuestStay, recordGuestStay } from '../../src/kos/guests/guest-stays'
import { applyLinkRequest } from '../../src/kos/link/apply-link-requests'
import { businessToday } from '../../src/store/business-zone'
import { addDays } from '../../src/values/days'
import { receiveRequest } from '../cloud/tenants'
import { headOf } from './credit'
import { anyRow, GUEST_NIGHT_IDR, type House, type Operation, type Plan } from './house'
import { forbidden, leasesOf } from './leases'
import { add } from './recount'
import { withoutShift } from './sales'

type GuestStay = Row<'kos_guest_stays'>

const guest: Operation = {
  name: 'guest for the night',
  weight: 20,
  plan(house) {
    const { db, random } = house
    const running = leasesOf(house, ['AKTIF'])
    if (running.length === 0) return undefined
    const fromOn = addDays(businessToday(db), random.below(3))
    const stay = {
      leaseId: random.oneOf(running).id,
      guestName: 'Budi',
      relation: 'TEMAN',
      note: '',
      guestCount: random.from(1, 3),
      guestGender: null,
      fromOn,
      toOn: addDays(fromOn, random.from(1, 4)),
      payMode: random.oneOf(['LANGSUNG', 'LANGSUNG', 'TAGIHAN', 'GRATIS'] as const),
    }
    // Drawn outside run, so that a retry and the later repeat both name the same stay.
    const id = newId()
    const run: Plan['run'] = (store) => recordGuestStay(store, stay, id)
    // No moves even for LANGSUNG: recording a stay brings in nothing, the money comes with the
    // payment operation.
    return { run, again: run, refused: forbidden(house, 'services.operate') }
  },
}

/** As a tenant reports one on their page; it goes on the next bill. */
const reported: Operation = {
  name: 'guest from a tenant’s page',
  weight: 10,
  plan(house) {
    const { db, random } = house
    const lease = anyRow<Row<'kos_leases'>>(house, 'kos_leases')
    if (!lease) return undefined
    const fromOn = addDays(businessToday(db), random.below(3))
    const payload = { fromOn, toOn: addDays(fromOn, random.from(1, 4)), guestCount: 2 }
    const id = newId()
    const run: Plan['run'] = () =>
      db.transaction(() => {
        // On a repeat the request row is already there and isn't received twice, but it is applied
        // again, which then has to change nothing. The transaction keeps receiving and applying
        // together if a write in between fails.
        if (!findRow(db, 'kos_link_requests', id)) {
          receiveRequest(house, { leaseId: lease.id }, 'TAMU', payload, { id })
        }
        applyLinkRequest(db, id, fail)
      })
    return { run, again: run }
  },
}

/**
 * Passes on an error it is handed, so that the transaction around applyLinkRequest ends with it.
 */
function fail(error: unknown): never {
  throw error
}

/** What the house has of the money that was paid for a guest. */
function keptFor({ db }: House, { number }: GuestStay) {
  // The colon after the number keeps a stay from matching another whose number merely begins the
  // same way.
  const sales = db.select<Row<'sales'>>(
    "SELECT * FROM sales WHERE note LIKE ? AND status = 'COMPLETED'",
    [`Tamu menginap ${number}:%`],
  )
  // An overpayment became credit and no longer counts for the stay. Sales of 133,332 with 33,333
  // refunded and 33,333 credited leave 66,666.
  const credits = db.select<{ amount: number }>(
    'SELECT amount FROM customer_credits WHERE note = ?',
    [`Kelebihan bayar tamu ${number}`],
  )
  return (
    sales.reduce((sum, sale) => sum + sale.grand_total - sale.refunded_total, 0) -
    credits.reduce((sum, { amount }) => sum + amount, 0)
  )
}

/** What is still to be paid for a guest at the desk. */
const dueFor = (house: House, stay: GuestStay) =>
  stay.pay_mode === 'LANGSUNG' && stay.status !== 'BATAL'
    ? Math.max(0, stay.nights * stay.guest_count * GUEST_NIGHT_IDR - keptFor(house, stay))
    : 0

const payment: Operation = {
  name: 'guest paid at the desk',
  weight: 30,
  plan(house) {
    const { random, accounts } = house
    const stay = anyRow<GuestStay>(house, 'kos_guest_stays')
    if (!stay) return undefined
    const method = random.oneOf(['CASH', 'CASH', 'TRANSFER', 'QRIS'])
    // Two nights for three guests come to 2 × 3 × 33,333 = 199,998; with 100,000 kept, 99,998 is
    // due.
    const dueIdr = dueFor(house, stay)
    const moves: Plan['moves'] = {}
    // The payment says QRIS where the accounts are listed under QRIS_STATIC.
    add(moves, `account ${accounts[method === 'QRIS' ? 'QRIS_STATIC' : method]}`, dueIdr)
    if (method === 'CASH') add(moves, 'drawer', dueIdr)
    const key = newId()
    const run: Plan['run'] = (store) => payGuestStay(store, stay.id, key, method)
    // A stay with nothing due is refused before the missing shift is looked at, whatever the
    // method.
    return { run, again: run, moves, refused: dueIdr === 0 ? 'INVALID' : withoutShift(house) }
  },
}

const cancelled: Operation = {
  name: 'guest cancelled',
  weight: 10,
  plan(house) {
    const stay = anyRow<GuestStay>(house, 'kos_guest_stays')
    if (!stay) return undefined
    // Read before the cancellation, which turns this money into credit of the host instead of
    // handing it back from the drawer.
    const paidIdr = stay.pay_mode === 'LANGSUNG' ? Math.max(0, keptFor(house, stay)) : 0
    const lease = house.db.selectOne<{ status: string }>(
      'SELECT status FROM kos_leases WHERE id = ?',
      [stay.lease_id],
    )
    return {
      run: (store) => cancelGuestStay(store, stay.id),
      moves: { [`credit ${headOf(house, stay.host_customer_id!)}`]: paidIdr },
      refused:
        forbidden(house, 'services.operate') ??
        (stay.pay_mode === 'TAGIHAN' && stay.amount_idr > 0 && lease?.status === 'SELESAI'
          ? 'INVALID'
          : undefined),
    }
  },
}

export const guestOperations = [guest, reported, payment, cancelled]
