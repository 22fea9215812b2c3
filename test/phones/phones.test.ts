/*
 * Plays random work on several phones that sync rarely, with wrong clocks, broken lines, dying
 * batteries, an old backup and a phone that joins late, and then checks that they agree. During
 * the work it notes what each phone showed as saved; afterwards the phones sync in turns, and each
 * is compared with these notes and with the first phone. A failure names the seed and the last log
 * lines, so that the run can be repeated.
 */
import { expect, test } from 'vitest'
import { refreshes, runPasses } from '../../src/app/passes'
import { changeRow } from '../../src/db/rows'
import type { Row, TableName } from '../../src/db/schema/tables'
import { pendingRowCount } from '../../src/sync/outbox'
import { AppError } from '../../src/values/app-error'
import { idleCredit } from '../money/credit'
import type { House, Operation } from '../money/house'
import { operations } from '../money/operations'
import { repeatRandomValues } from '../money/random-values'
import { countAll } from '../money/recount'
import { storeFile } from '../store'
import { differences, unsettled } from './agreement'
import { dailyRecords } from './daily-records'
import { feesAndRooms, livedInButUnused, waivedFees } from './fees-and-rooms'
import { settingChange } from './house-settings'
import { lastSet } from './last-set'
import { daysWithoutSync } from './membership'
import {
  backUp,
  dieDuring,
  type HousePhone,
  sync,
  syncAtOnce,
  threePhones,
  wrongClocks,
} from './phone'
import { recordChange } from './records'
import { housework, stillKnown } from './repairs-and-parcels'
import { doneWithAllNews } from './told-everything'
import { webPages } from './web-pages'

// PHONES_SEED=7 PHONES_OPERATIONS=6000 npx vitest run test/phones
const seed = Number(process.env.PHONES_SEED ?? 1)
const count = Number(process.env.PHONES_OPERATIONS ?? 400)
/**
 * Grows with the work: 400 operations may take 60,000 + 40,000 ms, which is 100 seconds.
 */
const timeout = 60_000 + 100 * count
const [MINUTE, DAY] = [60_000, 24 * 60 * 60_000]

/**
 * Asks for no particular row, and so counts on the one vendor that threePhones stores before the
 * others join.
 */
const vendorOf = ({ db }: House) => db.selectOne<Row<'kos_vendors'>>('SELECT * FROM kos_vendors')!

/** One row that everybody changes, and nothing else does. */
const renaming: Operation = {
  name: 'vendor renamed',
  weight: 30,
  plan(house) {
    const name = `Tukang ${house.random.below(1_000_000)}`
    return { run: ({ db }) => changeRow(db, 'kos_vendors', vendorOf(house), { name }) }
  },
}

const ofPhones = [...operations, ...dailyRecords, ...housework, ...feesAndRooms, renaming]

/** What a phone said was saved is never gone. */
// biome-ignore format: a list to read along
const kept: readonly TableName[] = [
  'sales', 'payments', 'refunds', 'expenses', 'cash_movements', 'account_transactions',
  'customer_credits', 'bill_payments', 'kos_meter_readings', 'kos_gate_events',
]

const idsOf = ({ db }: House, table: string) =>
  db.select<{ id: string }>(`SELECT id FROM ${table}`).map(({ id }) => id)

/** Whom the gate book tells of: it forgets them when their data is erased. */
const peopleAtGate = ({ db }: House) =>
  db.select<{ id: string; person: string }>(
    `SELECT e.id, coalesce(e.customer_id, l.customer_id) AS person
     FROM kos_gate_events e LEFT JOIN kos_leases l ON l.id = e.lease_id`,
  )

/** With all records of them. */
const erasedPeople = ({ db }: House) =>
  new Set(
    db
      .select<{ id: string }>(
        `SELECT id FROM customers WHERE coalesce(merged_into, id) IN (
           SELECT coalesce(c.merged_into, c.id) FROM audit_logs a JOIN customers c ON c.id = a.entity_id
           WHERE a.action = 'ERASE')`,
      )
      .map(({ id }) => id),
  )

/** What was written twice, with different sums, and stands as another phone wrote it. */
const setAside = ({ db }: House, table: string) =>
  db
    .select<{ id: string }>('SELECT row_id AS id FROM sync_other_versions WHERE table_name = ?', [
      table,
    ])
    .map(({ id }) => id)

test('three phones that rarely hear of each other agree in the end', { timeout }, async () => {
  await storeFile
  // Later than any other test's, as row ids only count on.
  const clock = wrongClocks('2041-01-02T01:00:00Z')
  // Comes before threePhones, so that what is drawn while the phones are set up follows the seed,
  // too.
  repeatRandomValues(seed)
  const { cloud, connect, phones, join } = await threePhones(seed)
  const { random } = phones[0]!.house
  const set = lastSet()
  const absences = daysWithoutSync(phones[0]!.userId, random)
  const joinsAt = random.below(count)
  const settingChanged = set.operation('house setting changed', 0, settingChange)
  const recordChanged = set.operation('record changed', 300, recordChange)
  // Each operation stands here as often as its weight says, so that an even draw favours the heavy
  // ones: 300 entries for a changed record against 30 for a renamed vendor make it ten times as
  // likely. The changed setting is not among them, as its weight of 0 would give it no entry; the
  // loop draws it apart.
  const turns = [...ofPhones, recordChanged, ...webPages(cloud)].flatMap((operation) =>
    Array.from({ length: operation.weight ?? 10 }, () => operation),
  )
  const told = new Map(kept.map((table) => [table, new Set<string>()]))
  const waived = new Set<string>()
  const atGate = new Map<string, string>()
  let renamed = vendorOf(phones[0]!.house)
  const log: string[] = []

  // Counts the pots before planning, since a plan may depend on them. An operation that finds
  // nothing to do leaves no trace in the log.
  function perform({ name, house }: HousePhone, operation: Operation) {
    house.pots = countAll(house.db)
    const plan = operation.plan(house)
    if (!plan) return
    log.push(`${name}: ${operation.name}`)
    try {
      plan.run(house.app.store())
    } catch (error) {
      // The person is told why, and nothing is written.
      if (!(error instanceof AppError)) throw error
      log.push(`  ${error.code} ${error.message}`)
    }
    // Whole tables are read, not just what the operation wrote, so rows that came by sync are
    // noted as well. This also runs after a refusal; the sets and the map take what they already
    // hold without harm.
    for (const [table, ids] of told) for (const id of idsOf(house, table)) ids.add(id)
    for (const waiver of waivedFees(house)) waived.add(waiver)
    for (const { id, person } of peopleAtGate(house)) atGate.set(id, person)
    const vendor = vendorOf(house)
    // The later updated_at is to win, not the later turn. H2 is 7 minutes ahead and H3 is 4
    // behind, so a rename on H3 less than 11 minutes after one on H2 may still carry the older
    // time and lose. Of two equal times the later turn counts.
    if (operation === renaming && vendor.updated_at >= renamed.updated_at) renamed = vendor
  }

  async function syncInTheField(phone: HousePhone) {
    const call = random.oneOf(['POST /api/v1/sync/push', 'GET /api/v1/sync/pull'])
    const breaks = random.oneOf(['before', 'after'] as const)
    cloud.sync.takeAtMost(30)
    // Few rows go at once, and the line may break between a row and what happened to it.
    const about = call.startsWith('POST')
      ? random.oneOf(['', '', 'kos_ticket_logs', 'kos_package_logs'])
      : ''
    // What breaks the line is taken back after this sync, so that it does not hit the next phone;
    // without a break, mend does nothing.
    const mend = random.percent(30) ? cloud.fail(call, { breaks }, { about }) : () => {}
    const dies = random.percent(10)
    log.push(`${phone.name}: ${dies ? 'dies while it syncs' : 'syncs'}`)
    // With 0 writes left the very first one fails. If the sync needs fewer than were drawn, it
    // comes to its end and the phone is merely started again.
    await (dies ? dieDuring(phone, random.below(60), () => sync(phone)) : sync(phone))
    mend()
  }

  const copied = phones[1]!
  // An even seed puts the copy on a new phone, an odd one on the same phone, so both cases need at
  // least two seeds.
  const isLost = seed % 2 === 0
  let restore: Awaited<ReturnType<typeof backUp>> | undefined
  // With 400 operations the third phone goes out of reach at 120, the copy is made at 160 and put
  // back at 280. Until the loop sets it, an end of 0 means that nobody is away.
  const away = { phone: phones[2], from: Math.floor(count * 0.3), until: 0 }
  try {
    for (let done = 0; done < count; done++) {
      clock.now += random.oneOf([0, random.below(MINUTE), random.below(20 * MINUTE)])
      if (random.percent(10)) clock.now += random.below(2 * DAY)
      if (done === away.from) away.until = clock.now + 30 * DAY
      // Backup and restore happen on the second phone, so they read its clock; the phone whose
      // turn it is gets its own further down.
      clock.aheadMs = copied.aheadMs
      if (done === Math.floor(count * 0.4)) restore = await backUp(copied, phones[0]!.userId)
      if (done === Math.floor(count * 0.7)) {
        log.push(`${copied.name}: gets an old backup${isLost ? ' on a new phone' : ''}`)
        // Its sync has to be on again, or the rows below could not leave the phone.
        await absences.end(copied)
        // What is not sent yet would be lost in halves. A run sends no more than some batches.
        for (let left = 0; left !== pendingRowCount(copied.house.db); ) {
          // Stops once a sync leaves the number as it was. If 50 rows wait and 20 are left after
          // the first run and none after the second, a third finds 0 again and the loop ends; with
          // none waiting it never starts.
          left = pendingRowCount(copied.house.db)
          await sync(copied)
        }
        await restore?.(isLost ? connect : undefined)
        set.restored(copied.house)
      }
      if (done === joinsAt) await join()
      const phone = random.oneOf(phones)
      clock.aheadMs = phone.aheadMs
      // A quarter of the turns change a setting, whatever the weights of the others are.
      perform(phone, random.percent(25) ? settingChanged : random.oneOf(turns))
      await absences.pass(phone, clock.now)
      const isAway = phone === away.phone && clock.now < away.until
      if (random.percent(5)) await runPasses(phone.house.app, refreshes)
      if (random.percent(15) && !isAway) await syncInTheField(phone)
      if (random.percent(3)) {
        // Phones without sync stay out, and so does the third while it is away. The 12 minutes
        // added next are more than the 11 between the fastest and the slowest clock, so each phone
        // then reads a later time than any of them did before.
        const inField = phones.filter(
          (other) => !absences.isAbsent(other) && (other !== away.phone || !isAway),
        )
        // Whose clock is ahead would seem to have known what came in the meantime.
        clock.now += 12 * MINUTE
        log.push(`${inField.map(({ name }) => name)}: sync at once`)
        await syncAtOnce(inField, clock)
      }
    }
    for (const phone of phones) await absences.end(phone)
    // What a phone makes of the news of others is news to them.
    for (let round = 0; round < 8; round++) {
      for (const phone of phones) {
        // Clocks are whole minutes apart, and hardly ever show two phones the same moment.
        clock.now += MINUTE + 17
        clock.aheadMs = phone.aheadMs
        await sync(phone)
      }
    }
    await doneWithAllNews(phones, phones[0]!.userId, clock)
    // What a payment was cancelled for has the rest of that day.
    clock.now += DAY
    // Each phone first works on its credit and then sends the outcome. Several rounds are needed
    // because the first phone hears only in the next one what the last has sent.
    for (let round = 0; round < 4; round++) {
      for (const phone of phones) {
        clock.now += MINUTE
        clock.aheadMs = phone.aheadMs
        await runPasses(phone.house.app, { credit: refreshes.credit! })
        await sync(phone)
      }
    }
    // The name stands first in the compared lists, so that a failure tells which phone differs,
    // and long lists are cut to five.
    for (const { name, house, aheadMs } of phones) {
      clock.aheadMs = aheadMs
      house.pots = countAll(house.db)
      expect([name, ...stillKnown(house)]).toEqual([name])
      expect([name, ...unsettled(house).slice(0, 5)]).toEqual([name])
      expect([name, ...idleCredit(house)]).toEqual([name])
      expect([name, ...differences(phones[0]!.house, house).slice(0, 5)]).toEqual([name])
      expect(vendorOf(house)).toEqual(renamed)
      expect([name, ...set.lost(house)]).toEqual([name])
      // Each waiver that any phone ever showed has to be on all of them, also when two phones
      // waived the fee of the same bill.
      expect([name, ...waivedFees(house)]).toEqual([name, ...[...waived].sort()])
      expect([name, ...livedInButUnused(house)]).toEqual([name])
      const erased = erasedPeople(house)
      for (const [table, ids] of told) {
        const stored = new Set([...idsOf(house, table), ...setAside(house, table)])
        // A row may be missing from its table if it was set aside as another version. Erased
        // people excuse gate events alone, since atGate holds no other ids.
        const lost = [...ids].filter((id) => !stored.has(id) && !erased.has(atGate.get(id) ?? ''))
        expect([name, table, ...lost]).toEqual([name, table])
      }
    }
  } catch (error) {
    const last = log.slice(-20).join('\n  ')
    throw new Error(`PHONES_SEED=${seed}, after these:\n  ${last}`, { cause: error })
  }
})
