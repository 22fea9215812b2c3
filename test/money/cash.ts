/*
 * Plans random dealings with cash and foretells what each does to the money. Each `plan` looks at
 * the house as it stands, picks its amounts and returns a `run` for the app together with the
 * `moves` or the refusal it should lead to. The forecast comes from the counted balances of
 * `heldIn` and from `openShiftIdOf`, and is made before `run` is called, so it doesn't lean on the
 * app's answer. `spent` and `heldForCosts` hold the rules for paying costs from a drawer and are
 * exported for other plans.
 */
import { recordExpense } from '../../src/backoffice/accounts/expenses'
import { newRow } from '../../src/db/ids'
import { insertRow } from '../../src/db/rows'
import { changeCashMode } from '../../src/pos/cash/cash-mode'
import { autoCashOn, isAutomaticShift } from '../../src/pos/cash/kos-cash'
import type { Shift } from '../../src/pos/cash/open-shifts'
import { closeShift, openShift, recordShiftCash } from '../../src/pos/cash/shifts'
import { businessToday, businessZone, localDateInZone } from '../../src/store/business-zone'
import { loadSession } from '../../src/store/session'
import { StoreService } from '../../src/store/store-service'
import { type House, heldIn, type Operation, openShiftIdOf, type Plan, personOf } from './house'

/**
 * Both ranges are drawn before `oneOf` picks, so a call takes its draws in the same order
 * whichever amount wins.
 */
export const someAmount = ({ random }: House) =>
  random.oneOf([1, random.from(1, 50_000), random.from(1, 2_000_000)])

const open: Operation = {
  name: 'shift opened',
  weight: 30,
  // Opening cash fills the drawer but touches no account, unlike cash put in later. The key is a
  // bare `drawer` because the shift has no id yet while this is planned. Without an open shift
  // `&&` passes on a falsy value, which means no refusal.
  plan(house) {
    const openingCash = house.random.oneOf([0, 200_000, someAmount(house)])
    return {
      run: (store) => openShift(store, openingCash),
      moves: { drawer: openingCash },
      refused: openShiftIdOf(house, personOf(house)) && 'SHIFT_ALREADY_OPEN',
    }
  },
}

/**
 * True only for the first of `house.people`, and only if the shift exists and is automatic.
 * `close` and `cashMovement` both ask this, as such a drawer takes in its own surplus and may go
 * below zero.
 */
function isDayOfOwner(house: House, shiftId: string) {
  const shift = house.db.selectOne<Shift>('SELECT * FROM shifts WHERE id = ?', [shiftId])
  return personOf(house) === house.people[0] && shift !== undefined && isAutomaticShift(shift)
}

const close: Operation = {
  name: 'shift closed',
  plan(house) {
    const { random, accounts } = house
    // Without a shift the plan goes on all the same, so that the refusal gets its turn too.
    const shiftId = openShiftIdOf(house, personOf(house)) ?? ''
    const held = heldIn(house, `drawer ${shiftId}`)
    // Zero is listed twice to make an exact count more frequent. A count can't be negative: a
    // drawer of 500 that should lack 800 is counted as 0, a difference of -500.
    const countedCash = Math.max(
      0,
      held + random.oneOf([0, 0, -someAmount(house), someAmount(house)]),
    )
    // A surplus in the owner's automatic shift goes into the drawer first and leaves the account
    // alone. With 100,000 held and 130,000 counted, that drawer gets 30,000 and the account 0; in
    // another shift the drawer gets 0 and the account 30,000. A shortage goes to the account in
    // both cases: 80,000 counted gives -20,000.
    const before = isDayOfOwner(house, shiftId) ? Math.max(0, countedCash - held) : 0
    return {
      run: (store) => closeShift(store, { shiftId, countedCash, note: '' }),
      moves: {
        [`drawer ${shiftId}`]: before,
        [`account ${accounts.CASH}`]: countedCash - held - before,
      },
      refused: shiftId ? undefined : 'NO_OPEN_SHIFT',
    }
  },
}

const cashMovement: Operation = {
  name: 'cash in or out',
  weight: 30,
  plan(house) {
    const { random, accounts } = house
    const shiftId = openShiftIdOf(house, personOf(house))
    const held = heldIn(house, `drawer ${shiftId}`)
    const type = random.oneOf(['IN', 'OUT'] as const)
    // Taking out tries the limit: exactly what is held passes, one more is too much. An empty
    // drawer would offer 0, so the amount is raised to at least 1.
    const amount =
      type === 'IN'
        ? someAmount(house)
        : Math.max(1, random.oneOf([held, held + 1, someAmount(house)]))
    const moved = type === 'IN' ? amount : -amount
    // A missing shift is named before a lack of cash. Only `OUT` can be refused for going below
    // zero: 200 put into a drawer at -500 leaves -300 and is still taken.
    return {
      run: (store) => recordShiftCash(store, { type, amount, reason: 'Uang kecil' }),
      moves: { drawer: moved, [`account ${accounts.CASH}`]: moved },
      refused: !shiftId
        ? 'NO_OPEN_SHIFT'
        : held + moved < 0 && type === 'OUT' && !isDayOfOwner(house, shiftId)
          ? 'INVALID'
          : undefined,
    }
  },
}

const expense: Operation = {
  name: 'expense',
  weight: 25,
  plan(house) {
    const amount = someAmount(house)
    const shiftId = openShiftIdOf(house, personOf(house))
    // No shift must stay `undefined` and not become 0, since `spent` answers the two with
    // different refusals.
    const held = shiftId === undefined ? undefined : heldIn(house, `drawer ${shiftId}`)
    return {
      run: (store) => recordExpense(store, { amount, category: 'Perbaikan' }),
      ...spent(house, amount, held),
    }
  },
}

/** What comes of paying from a drawer that holds so much; undefined: there is none. */
export function spent(
  { app, accounts }: House,
  amount: number,
  held: number | undefined,
): Pick<Plan, 'moves' | 'refused'> {
  // A cost is never split: the drawer pays all of it or nothing. From 50,000 held, a cost of
  // 50,000 leaves both drawer and account; one of 50,001 leaves the account alone, and only with
  // `finance.manage`.
  const isInDrawer = held !== undefined && held >= amount
  const paid = { [`account ${accounts.CASH}`]: -amount }
  return {
    moves: isInDrawer ? { drawer: -amount, ...paid } : paid,
    refused:
      isInDrawer || app.store().hasPermission('finance.manage')
        ? undefined
        : held === undefined
          ? 'NO_OPEN_SHIFT'
          : 'INVALID',
  }
}

/** With automatic cash there always is a shift, and the owner's is a new one each day. */
export function heldForCosts(house: House) {
  const { db, app } = house
  const isAutomatic = autoCashOn(db)
  // An automatic shift of the owner from an earlier business day may still be `OPEN` in the table,
  // but its cash no longer counts for today's costs. For anyone else the day makes no difference.
  const isOver = (shift: Shift) =>
    isAutomatic &&
    app.store().session.systemRole === 'OWNER' &&
    isAutomaticShift(shift) &&
    localDateInZone(new Date(shift.opened_at), businessZone(db)) < businessToday(db)
  // Without `coalesce` a shift with no note would drop out, because `NULL NOT LIKE` isn't true.
  // The oldest shift that isn't over wins.
  const shift = db
    .select<Shift>(
      `SELECT * FROM shifts WHERE user_id = ? AND status = 'OPEN'
         AND coalesce(note, '') NOT LIKE 'Laci harian otomatis%' ORDER BY opened_at, id`,
      [personOf(house)],
    )
    .find((open) => !isOver(open))
  // With automatic cash the answer is 0 and not `undefined`, so that `spent` refuses with
  // `INVALID` instead of `NO_OPEN_SHIFT`.
  return shift ? heldIn(house, `drawer ${shift.id}`) : isAutomatic ? 0 : undefined
}

const cashMode: Operation = {
  name: 'other way to keep cash',
  weight: 4,
  plan(house) {
    const { app, db, random, accounts } = house
    const target = autoCashOn(db) ? 'SHIFT' : 'NO_SHIFT'
    // Shifts with neither automatic note were opened by hand. Only these stand in the way of
    // `NO_SHIFT`; the way back to `SHIFT` is never blocked here.
    const byHand = db.select<{ id: string; user_id: string }>(
      `SELECT id, user_id FROM shifts WHERE status = 'OPEN'
         AND coalesce(note, '') NOT LIKE 'Laci harian otomatis%'
         AND coalesce(note, '') NOT LIKE 'Dibuka otomatis%' ORDER BY id`,
    )
    const isBlocked = target === 'NO_SHIFT' && byHand.length > 0
    // Mostly everybody goes home first.
    const closed = isBlocked && random.percent(70) ? byHand : []
    // A drawer below zero is counted as empty, and the account makes up the difference: -500 held
    // gives it 500. Other drawers are counted exactly and move nothing.
    const counts = closed.map(({ id, user_id }) => {
      const held = heldIn(house, `drawer ${id}`)
      return { shiftId: id, user_id, held, countedCash: Math.max(0, held) }
    })
    return {
      // The closings come first, since an open shift blocks the switch. One transaction holds them
      // together, so that a refused switch doesn't leave the shifts closed.
      run: (store) =>
        store.db.transaction(() => {
          for (const { shiftId, countedCash, user_id } of counts) {
            // Each shift is closed in the session of the person it belongs to, whoever asks for
            // the switch.
            const person = new StoreService(store, loadSession(store.db, user_id))
            closeShift(person, { shiftId, countedCash, note: '' })
          }
          changeCashMode(store, target)
        }),
      // More was given back than a drawer held.
      moves: {
        [`account ${accounts.CASH}`]: counts.reduce(
          (sum, { countedCash, held }) => sum + countedCash - held,
          0,
        ),
      },
      refused:
        app.store().session.systemRole !== 'OWNER'
          ? 'FORBIDDEN'
          : isBlocked && closed.length === 0
            ? 'CASH_MODE_BLOCKED'
            : undefined,
    }
  },
}

const syncedShift: Operation = {
  name: 'shift from another phone',
  weight: 2,
  // The row goes straight into the table, past `openShift` and its refusals, so a person can come
  // to have more than one shift. The three notes are the kinds that the queries above tell apart.
  // No money is moved.
  plan(house) {
    const { random, db } = house
    const row = newRow()
    const shift = {
      ...row,
      number: `SFT-H2-${row.id}`,
      location_id: db.selectOne<{ id: string }>('SELECT id FROM locations')!.id,
      user_id: random.oneOf(house.people),
      opened_at: row.created_at,
      note: random.oneOf([null, 'Dibuka otomatis', 'Laci harian otomatis']),
    }
    return { run: () => insertRow(db, 'shifts', shift) }
  },
}

const partOfARupiah: Operation = {
  name: 'part of a rupiah',
  weight: 5,
  // For `openShift` the broken amount is refused as `INVALID` even if a shift is open already. The
  // other two need a shift, and lacking one is named before the amount.
  plan(house) {
    const shiftId = openShiftIdOf(house, personOf(house)) ?? ''
    const [needsShift, run] = house.random.oneOf<[boolean, Plan['run']]>([
      [false, (store) => openShift(store, 0.5)],
      [true, (store) => recordShiftCash(store, { type: 'IN', amount: 1.5, reason: 'Uang kecil' })],
      [true, (store) => closeShift(store, { shiftId, countedCash: 0.5, note: '' })],
    ])
    return { run, refused: needsShift && !shiftId ? 'NO_OPEN_SHIFT' : 'INVALID' }
  },
}

export const cashOperations = [
  open,
  close,
  cashMovement,
  expense,
  cashMode,
  syncedShift,
  partOfARupiah,
]
