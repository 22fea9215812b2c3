/*
 * Plans what happens to leases and the money held for them: booking a room, extending or
 * cancelling the booking, moving in and paying more of a deposit. The helpers at the top turn an
 * amount and a method into pot moves or a reason for refusal, and other operations use some of
 * them too. Reasons are chained with ??, so the first that applies is the code expected; their
 * order has to agree with the order in which the app makes its checks.
 */
import type { PermissionKey } from '../../src/catalog/access-catalog'
import type { Row } from '../../src/db/schema/tables'
import { validateAndBook } from '../../src/kos/leases/book-room'
import { createLease } from '../../src/kos/leases/create-lease'
import { addLeaseDeposit } from '../../src/kos/leases/lease-money'
import { validateBookingCancel, validateBookingExtend } from '../../src/kos/leases/open-booking'
import { businessToday } from '../../src/store/business-zone'
import { addDays } from '../../src/values/days'
import { newLease } from '../leases'
import { addRoom } from '../rooms'
import { creditOf, headOf } from './credit'
import { anyCustomerId, type House, type Operation, type Plan } from './house'
import { add } from './recount'
import { withoutShift } from './sales'

/** Money that comes in for a tenant, or with a negative amount goes back to them. */
export function heldMoney(house: House, customerId: string, amount: number, method = 'CASH') {
  const moves: NonNullable<Plan['moves']> = {}
  add(moves, `credit ${headOf(house, customerId)}`, amount)
  add(moves, `account ${house.accounts[method]}`, amount)
  // Cash is counted in two places, the account and the drawer. A deposit of 500,000 in cash gives
  // three entries with the credit, by transfer two.
  if (method === 'CASH') add(moves, 'drawer', amount)
  return moves
}

/**
 * One missing permission is enough. It is asked of whoever is signed in while planning, so the
 * plan has to run before anyone else signs in.
 */
export const forbidden = ({ app }: House, ...needed: PermissionKey[]) =>
  needed.every((key) => app.store().hasPermission(key)) ? undefined : 'FORBIDDEN'

/**
 * Amounts of zero or below give no reason here, so a caller that pays money out has to pass the
 * amount as a positive number.
 */
export const noDrawer = (house: House, amount: number, method = 'CASH') =>
  amount > 0 && method === 'CASH' ? withoutShift(house) : undefined

export const someMethod = ({ random }: House) =>
  random.oneOf(['CASH', 'CASH', 'TRANSFER', 'QRIS_STATIC'])

const someHeldAmount = ({ random }: House) => random.oneOf([0, 500_000, random.from(1, 2_000_000)])

/**
 * The statuses travel as one JSON parameter, however many there are. The fixed order lets a seed
 * pick the same lease again.
 */
export const leasesOf = ({ db }: House, statuses: string[]) =>
  db.select<Row<'kos_leases'>>(
    'SELECT * FROM kos_leases WHERE status IN (SELECT value FROM json_each(?)) ORDER BY id',
    [JSON.stringify(statuses)],
  )

/** Whatever has become of the lease that follows it. */
export const isRenewed = ({ db }: House, leaseId: string) =>
  db.selectOne('SELECT 1 FROM kos_leases WHERE prev_lease_id = ?', [leaseId]) !== undefined

const anyBooking = (house: House) => {
  const bookings = leasesOf(house, ['DIPESAN'])
  return bookings.length > 0 ? house.random.oneOf(bookings) : undefined
}

/**
 * A sum without GROUP BY gives one row even when nothing matches, so a booking without money comes
 * to 0.
 */
const bookingMoney = ({ db }: House, leaseId: string) =>
  db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(amount), 0) AS sum FROM customer_credits
     WHERE ref_type = 'kos_booking' AND ref_id = ?`,
    [leaseId],
  )!.sum

const booking: Operation = {
  name: 'room booked',
  weight: 20,
  plan(house) {
    const [customerId, amount, method] = [
      anyCustomerId(house),
      someHeldAmount(house),
      someMethod(house),
    ]
    const bookedUntil = addDays(businessToday(house.db), house.random.from(0, 30))
    const booked = { customerId, name: null, phone: null, amount, method, bookedUntil }
    return {
      // The room and the booking share a transaction: if the booking is refused or breaks off, the
      // room goes as well, and the check that nothing was written holds. A retry then makes a new
      // room.
      run: (store) =>
        store.db.transaction(() => {
          const unitId = addRoom(house)
          const of = { unitId, prospectId: null, note: '' }
          return validateAndBook(store, { ...booked, ...of })
        }),
      moves: heldMoney(house, customerId, amount, method),
      refused:
        forbidden(house, 'services.operate', 'customers.view') ??
        (amount > 0 ? forbidden(house, 'sales.checkout') : undefined) ??
        noDrawer(house, amount, method),
    }
  },
}

const bookingExtended: Operation = {
  name: 'booking extended',
  weight: 5,
  plan(house) {
    const open = anyBooking(house)
    const until = addDays(businessToday(house.db), house.random.from(0, 30))
    // Without an open booking this is undefined, which tells the test that there is nothing to do
    // yet.
    return (
      open && {
        run: (store) => validateBookingExtend(store, open.id, until),
        refused: forbidden(house, 'services.operate'),
      }
    )
  },
}

const bookingCancelled: Operation = {
  name: 'booking cancelled',
  weight: 15,
  plan(house) {
    const open = anyBooking(house)
    if (!open) return undefined
    const forfeit = house.random.percent(50)
    const { id, customer_id } = open
    const held = bookingMoney(house, id)
    // Money held for a booking is ordinary credit and may have paid a bill since. With 500,000
    // held and 300,000 of credit left, the cancellation is refused.
    const isSpent = held > 0 && creditOf(house, customer_id) < held
    // Forfeited money leaves the credit without touching an account or the drawer; otherwise it
    // goes back in cash, whichever way it came in. The need for a shift is checked with the
    // positive amount in both cases.
    return {
      run: (store) => validateBookingCancel(store, id, forfeit, 'Pindah kota'),
      moves: forfeit
        ? { [`credit ${headOf(house, customer_id)}`]: -held }
        : heldMoney(house, customer_id, -held),
      refused:
        forbidden(house, 'services.manage') ??
        (forfeit && held > 0 ? forbidden(house, 'sales.checkout') : undefined) ??
        noDrawer(house, held) ??
        (isSpent ? 'INSUFFICIENT_CREDIT' : undefined),
    }
  },
}

const lease: Operation = {
  name: 'tenant moved in',
  weight: 15,
  plan(house) {
    const { db, random } = house
    // Falls back to any customer and a new room when no booking is open.
    const booked = random.percent(60) ? anyBooking(house) : undefined
    const customerId = booked?.customer_id ?? anyCustomerId(house)
    const paid = someHeldAmount(house)
    const today = businessToday(db)
    // Some have lived there for long: their deposit came in before there was a drawer.
    const isOld = !booked && random.percent(20)
    // OPENING has no account of its own, so an old deposit moves the credit alone and needs
    // neither a shift nor the right to check out.
    const method = isOld ? 'OPENING' : someMethod(house)
    // The agreed deposit may be 100,000 more than what is paid. With 600,000 agreed and 500,000
    // paid, the pots move by 500,000.
    const input = {
      customerId,
      bookingLeaseId: booked?.id ?? null,
      startOn: isOld ? addDays(today, -random.from(40, 400)) : today,
      billingStartOn: isOld ? addDays(today, -random.below(28)) : null,
      periodMonths: isOld ? 0 : random.oneOf([0, 1, 6]),
      depositIdr: paid + random.oneOf([0, 100_000]),
      depositPaidIdr: paid,
      method,
    }
    return {
      run: (store) =>
        store.db.transaction(() =>
          createLease(store, newLease(booked?.unit_id ?? addRoom(house), input)),
        ),
      // What was held for the booking only changes its name.
      moves: isOld
        ? { [`credit ${headOf(house, customerId)}`]: paid }
        : heldMoney(house, customerId, paid, method),
      refused:
        forbidden(house, 'services.manage') ??
        (paid > 0 && !isOld ? forbidden(house, 'sales.checkout') : undefined) ??
        noDrawer(house, paid, method),
    }
  },
}

const deposit: Operation = {
  name: 'rest of a deposit',
  plan(house) {
    const running = leasesOf(house, ['AKTIF'])
    if (running.length === 0) return undefined
    const { id, customer_id } = house.random.oneOf(running)
    // Drawn without regard to what is still open of the deposit; the whole amount is expected as
    // credit.
    const amount = house.random.from(1, 500_000)
    // No method is passed on, and the money is expected as cash. A lease that was renewed is
    // refused before the shift is looked at.
    return {
      run: (store) => addLeaseDeposit(store, id, amount),
      moves: heldMoney(house, customer_id, amount),
      refused:
        forbidden(house, 'services.manage', 'sales.checkout') ??
        (isRenewed(house, id) ? 'INVALID' : noDrawer(house, amount)),
    }
  },
}

export const leaseOperations = [booking, bookingExtended, bookingCancelled, lease, deposit]
