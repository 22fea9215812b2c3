/*
 * Plays a long random sequence of operations on one house and checks the money after each. A plan
 * foretells the moves, the changed rows show the real ones, and both must agree before they are
 * added to the running pots. Credit is then allowed to pay what it can, which may shift nothing
 * but credit pots. Now and then an earlier request is repeated, and at intervals everything is
 * counted afresh from the database and compared with the pots. The seed steers the draws, so a
 * failure can be replayed.
 */
import { expect, onTestFinished, test } from 'vitest'
import { setAppClock } from '../../src/db/clock'
import type { LocalDb } from '../../src/db/local-db'
import { followCredit } from '../../src/kos/billing/payments/credit-rule'
import { changeRules } from '../../src/store/change-rules'
import { signInAs, storeFile } from '../store'
import { idleCredit } from './credit'
import { allFaults, creditFaults, drawerFaults } from './faults'
import { emptyHouse, type House, type Operation, openShiftIdOf, type Plan, personOf } from './house'
import { operations } from './operations'
import { repeatRandomValues } from './random-values'
import { add, countAll, watchRows } from './recount'

// MONEY_SEED=7 MONEY_OPERATIONS=50000 npx vitest run test/money
const seed = Number(process.env.MONEY_SEED ?? 1)
const count = Number(process.env.MONEY_OPERATIONS ?? 2000)
const OPERATIONS_A_FULL_COUNT = 1000
const MINUTE = 60_000
/**
 * In milliseconds: 2,000 operations get 30,000 + 60,000, a minute and a half.
 */
const timeout = 30_000 + 30 * count

/**
 * An operation of weight 20 fills twenty places against ten for one without a weight. Changing a
 * weight or the order changes what a given seed plays.
 */
const turns = operations.flatMap((operation) =>
  Array.from({ length: operation.weight ?? 10 }, () => operation),
)

/** Each operation is checked by itself before credit pays what it can. */
function withoutChangeRules() {
  // Copied before the clearing, as the set is shared and has to be filled again afterwards.
  const rules = [...changeRules]
  changeRules.clear()
  onTestFinished(() => {
    for (const rule of rules) changeRules.add(rule)
  })
}

test('whatever happens in any order, all money is where it should be', { timeout }, async () => {
  await storeFile
  // Later than any other test's, as row ids only count on.
  let now = Date.parse('2040-01-02T01:00:00Z')
  // Reads now at each call, so the loop moves the app's time by changing the variable.
  setAppClock(() => new Date(now))
  repeatRandomValues(seed)
  withoutChangeRules()
  const house = await emptyHouse(seed)
  const { db, random } = house
  const rows = watchRows(db)
  const repeats: { again: NonNullable<Plan['again']>; made: unknown }[] = []
  const log: string[] = []

  const expectNothingWritten = () => expect(rows.changes().tables).toEqual([])

  function perform(operation: Operation) {
    const plan = operation.plan(house)
    // Taken before the run, because a handover may close the shift; the drawers from before and
    // after are both checked below.
    const shiftId = openShiftIdOf(house, personOf(house))
    if (!plan) return log.push(`${operation.name}: not now`)
    log.push(`${operation.name}${plan.refused ? `, refused as ${plan.refused}` : ''}`)
    const { run, refused, again, moves = {} } = plan
    const store = house.app.store()
    if (refused) {
      // If the run goes through there is no error to match, and this fails as well.
      expect(errorOf(() => run(store))).toMatchObject({ code: refused })
      return expectNothingWritten()
    }
    const made = random.percent(10) ? afterMishaps(() => run(store)) : run(store)
    const { moves: moved } = rows.changes()
    expect(moved).toEqual(expectedMoves(house, moves))
    for (const [pot, amount] of Object.entries(moved)) add(house.pots, pot, amount)
    const drawers = new Set([shiftId, openShiftIdOf(house, personOf(house))])
    const customers = Object.keys(moved).filter((pot) => pot.startsWith('credit '))
    expect([
      ...[...drawers].flatMap((id) => (id ? drawerFaults(house, id) : [])),
      ...customers.flatMap((pot) => creditFaults(house, pot.slice('credit '.length))),
    ]).toEqual([])
    if (again) repeats.push({ again, made })
    payFromCredit()
  }

  function payFromCredit() {
    followCredit(house.app)
    const { moves } = rows.changes()
    expect(Object.keys(moves).filter((pot) => !pot.startsWith('credit '))).toEqual([])
    for (const [pot, amount] of Object.entries(moves)) add(house.pots, pot, amount)
    expect(idleCredit(house)).toEqual([])
  }

  /** It is undone at its end, then breaks off on the way, and works when it is tried again. */
  function afterMishaps(run: () => unknown) {
    log.push('  (after it failed twice)')
    // A first round that isn't cut short counts the writes, and the throw after it undoes them
    // all.
    const { writes } = dropAt(db, Number.POSITIVE_INFINITY, () =>
      db.transaction(() => {
        run()
        throw mishap
      }),
    )
    expectNothingWritten()
    // Breaks off before the last of the counted writes: out of eight, at most the seventh fails.
    const breakOff = () => dropAt(db, random.from(1, writes - 1), run)
    // Who called it may go on with what they were doing.
    if (random.percent(30)) {
      // The error is caught inside this outer transaction, which then carries on. The work has to
      // undo its own part, or the leftovers would show in the moves.
      return db.transaction(() => {
        const { isDone, made } = breakOff()
        return isDone ? made : run()
      })
    }
    const { isDone, made } = breakOff()
    // The work got over the failed write by itself; running it again would do it twice.
    if (isDone) return made
    expectNothingWritten()
    return run()
  }

  function repeatEarlier() {
    const { again, made } = random.percent(50) ? repeats.at(-1)! : random.oneOf(repeats)
    log.push('an earlier request once more')
    // Someone else may be signed in by now, and the answer still has to equal the first one.
    expect(again(house.app.store())).toEqual(made)
    expectNothingWritten()
  }

  function countEverything() {
    expect(countAll(db)).toEqual(house.pots)
    expect(allFaults(house).slice(0, 5)).toEqual([])
  }

  let done = 0
  try {
    // Inside the loop done counts from one, so the last round equals count: 2,500 operations are
    // counted in full at 1,000, 2,000 and 2,500.
    while (done++ < count) {
      // Some things happen in the same moment, and now and then a night passes.
      now += random.oneOf([0, random.below(MINUTE), random.below(20 * MINUTE)])
      if (random.percent(10)) signInAs(house, random.oneOf(house.people))
      const operation = random.oneOf(turns)
      // A step before and one after give the operation a millisecond to itself, even when the
      // random step was 0.
      if (operation.hasOwnMoment) now++
      perform(operation)
      if (operation.hasOwnMoment) now++
      if (repeats.length > 0 && random.percent(10)) repeatEarlier()
      if (done % OPERATIONS_A_FULL_COUNT === 0 || done === count) countEverything()
    }
  } catch (error) {
    const last = log.slice(-20).join('\n  ')
    throw new Error(`MONEY_SEED=${seed}, operation ${done} after these:\n  ${last}`, {
      cause: error,
    })
  }
})

function expectedMoves(house: House, { drawer = 0, ...others }: NonNullable<Plan['moves']>) {
  const expected = {}
  for (const [pot, amount] of Object.entries(others)) add(expected, pot, amount)
  // Plans say just "drawer"; here it gets the shift that is open after the run.
  add(expected, `drawer ${openShiftIdOf(house, personOf(house))}`, drawer)
  return expected
}

function errorOf(work: () => unknown) {
  try {
    work()
  } catch (error) {
    return error
  }
}

/**
 * A single shared instance, so that it can be told from a real error by identity.
 */
const mishap = new Error('The phone was dropped')

/**
 * Lets that write fail, and says how many were tried. The work ends with the mishap, unless all was done
 * but for what can wait.
 */
function dropAt(db: LocalDb, last: number, work: () => unknown) {
  let writes = 0
  let made: unknown
  // An own property hides the method of the prototype until it is deleted in the finally block.
  const execute: LocalDb['execute'] = (...write) => {
    // The failing write is counted but not carried out. With infinity as the limit none fails.
    if (++writes === last) throw mishap
    Object.getPrototypeOf(db).execute.apply(db, write)
  }
  Object.assign(db, { execute })
  try {
    const error = errorOf(() => {
      made = work()
    })
    if (error) expect(error).toBe(mishap)
    return { writes, isDone: error === undefined, made }
  } finally {
    Reflect.deleteProperty(db, 'execute')
  }
}
