import { expect, onTestFinished, test, vi } from 'vitest'
import { setAppClock } from '../../src/db/clock'
import { changeSetting } from '../../src/store/settings'
import { joinStore } from '../../src/sync/membership/join-store'
import { switchSyncOn } from '../../src/sync/membership/switch-sync'
import { newsFollowedUp } from '../../src/sync/news-listeners'
import { runSync } from '../../src/sync/sync-run'
import { AppError } from '../../src/values/app-error'
import { cloudOfOwner } from '../cloud/owner'
import { customerMerge } from '../money/credit'
import { emptyHouse, type House, type Operation } from '../money/house'
import { operations } from '../money/operations'
import { repeatRandomValues } from '../money/random-values'
import { countAll } from '../money/recount'
import { emptyApp, signInAs, storeFile } from '../store'
import { differences, unsettled } from './agreement'
import { dailyRecords } from './daily-records'
import { dieDuring, type HousePhone } from './phone'

// PHONES_SEED=7 PHONES_OPERATIONS=20000 npx vitest run test/phones
const seed = Number(process.env.PHONES_SEED ?? 1)
const count = Number(process.env.PHONES_OPERATIONS ?? 400)
const timeout = 60_000 + 100 * count
const [MINUTE, DAY] = [60_000, 24 * 60 * 60_000]

// Who merges customers there writes rows by hand, as no phone does yet.
const played = [...operations, ...dailyRecords].filter((operation) => operation !== customerMerge)

const turns = played.flatMap((operation) =>
  Array.from({ length: operation.weight ?? 10 }, () => operation),
)

/** What a phone said was saved is never gone. */
const kept = [
  ...['sales', 'payments', 'refunds', 'expenses', 'cash_movements', 'account_transactions'],
  ...['customer_credits', 'bill_payments', 'kos_meter_readings', 'kos_gate_events'],
]

test('three phones that rarely hear of each other agree in the end', { timeout }, async () => {
  await storeFile
  // Later than any other test's, as row ids only count on.
  let now = Date.parse('2041-01-02T01:00:00Z')
  let aheadMs = 0
  const clock = () => now + aheadMs
  setAppClock(() => new Date(clock()))
  // The one that SQLite looks at.
  const watch = vi.spyOn(Date, 'now').mockImplementation(clock)
  onTestFinished(() => watch.mockRestore())
  repeatRandomValues(seed)
  const { cloud, connect } = await cloudOfOwner()
  const first = await emptyHouse(seed, { network: cloud.network })
  const { random, people } = first
  changeSetting(first.db, 'kos', { gate: { enabled: true, guests: true } })
  await connect(first)
  await switchSyncOn(first.app.store(), 'H1')
  await runSync(first.app)

  const joined = async (code: string): Promise<House> => {
    const phone = await emptyApp({ network: cloud.network })
    await connect(phone)
    await joinStore(phone.app, code)
    return { ...first, ...phone }
  }
  const phones: HousePhone[] = [
    { name: 'H1', house: first, userId: people[0]!, aheadMs: 0 },
    { name: 'H2', house: await joined('H2'), userId: people[1]!, aheadMs: 7 * MINUTE },
    { name: 'H3', house: await joined('H3'), userId: people[2]!, aheadMs: -4 * MINUTE },
  ]
  for (const { house, userId } of phones) signInAs(house, userId)

  const log: string[] = []
  const told = new Map(kept.map((table) => [table, new Set<string>()]))
  const idsOf = ({ db }: House, table: string) =>
    db.select<{ id: string }>(`SELECT id FROM ${table}`).map(({ id }) => id)

  function perform({ name, house }: HousePhone, operation: Operation) {
    house.pots = countAll(house.db)
    const plan = operation.plan(house)
    if (!plan) return
    log.push(`${name}: ${operation.name}`)
    try {
      plan.run(house.app.store())
    } catch (error) {
      // Another phone was quicker.
      if (!(error instanceof AppError)) throw error
      log.push(`  ${error.code} ${error.message}`)
    }
    for (const [table, ids] of told) for (const id of idsOf(house, table)) ids.add(id)
  }

  async function sync(phone: HousePhone) {
    const { app, db } = phone.house
    await runSync(app)
    await newsFollowedUp(db)
  }

  async function syncInTheField(phone: HousePhone) {
    const call = random.oneOf(['POST /api/v1/sync/push', 'GET /api/v1/sync/pull'])
    const breaks = random.oneOf(['before', 'after'] as const)
    const mend = random.percent(30) ? cloud.fail(call, { breaks }) : () => {}
    if (random.percent(10)) {
      log.push(`${phone.name}: dies while it syncs`)
      await dieDuring(phone, random.below(60), () => sync(phone))
    } else {
      log.push(`${phone.name}: syncs`)
      await sync(phone)
    }
    mend()
  }

  const away = { phone: phones[2], from: count * 0.3, until: 0 }
  try {
    for (let done = 0; done < count; done++) {
      now += random.oneOf([0, random.below(MINUTE), random.below(20 * MINUTE)])
      if (random.percent(10)) now += random.below(2 * DAY)
      if (done === away.from) away.until = now + 30 * DAY
      const phone = random.oneOf(phones)
      aheadMs = phone.aheadMs
      perform(phone, random.oneOf(turns))
      const isAway = phone === away.phone && now < away.until
      if (random.percent(15) && !isAway) await syncInTheField(phone)
    }
    // What a phone makes of the news of others is news to them.
    for (let round = 0; round < 8; round++) {
      for (const phone of phones) {
        now += MINUTE
        aheadMs = phone.aheadMs
        await sync(phone)
      }
    }
    for (const { house, ...phone } of phones) {
      aheadMs = phone.aheadMs
      house.pots = countAll(house.db)
      if (process.env.DUMP)
        (await import('node:fs')).appendFileSync(
          '/tmp/dump.txt',
          unsettled(house)
            .map((l) => `${seed} ${phone.name} ${l}\n`)
            .join(''),
        )
      else expect([phone.name, ...unsettled(house).slice(0, 5)]).toEqual([phone.name])
    }
    const [one, ...others] = phones.map(({ house }) => house) as [House, ...House[]]
    if (process.env.DUMP)
      (await import('node:fs')).appendFileSync(
        '/tmp/dump.txt',
        others
          .flatMap((o) => differences(one, o))
          .map((l) => `${seed} DIFF ${l}\n`)
          .join(''),
      )
    else for (const other of others) expect(differences(one, other).slice(0, 5)).toEqual([])
    for (const [table, ids] of told) {
      const stored = new Set(idsOf(one, table))
      expect([table, ...[...ids].filter((id) => !stored.has(id))]).toEqual([table])
    }
  } catch (error) {
    const last = log.slice(-20).join('\n  ')
    throw new Error(`PHONES_SEED=${seed}, after these:\n  ${last}`, { cause: error })
  }
})
