import { expect } from 'vitest'
import { changeRow, findRow } from '../../src/db/rows'
import { AppError } from '../../src/values/app-error'
import type { House } from '../money/house'
import { signInAs } from '../store'
import { type HousePhone, sync } from './phone'
import { type Standing, steps } from './repairs-and-parcels'

const ROUNDS = 15
const MINUTE = 60_000

/** What has to stay, and what somebody else notes in the row. */
const columns: Record<string, { stays: string; noted: string }> = {
  kos_units: { stays: 'status', noted: 'owner_party_id' },
  kos_tickets: { stays: 'status, tenant_note, after_photo_ids_json', noted: 'internal_note' },
  kos_packages: { stays: 'status, unit_id, customer_id, pickup_code, picked_at', noted: 'shelf' },
  kos_guard_tasks: { stays: 'status, result, done_by', noted: 'note' },
  kos_facilities: { stays: 'status, stock_json', noted: 'name' },
  kos_guest_stays: { stays: 'status, amount_idr', noted: 'note' },
}

/**
 * Somebody whose phone knows everything does something, and then another phone, which has not heard of
 * it, changes the same row: what was done shows on all phones.
 */
export async function doneWithAllNews(
  phones: readonly HousePhone[],
  ownerId: string,
  clock: { now: number; aheadMs: number },
) {
  const { random } = phones[0]!.house
  async function syncInTurn(several: readonly HousePhone[]) {
    for (const phone of several) {
      clock.now += MINUTE
      clock.aheadMs = phone.aheadMs
      await sync(phone)
    }
  }
  for (const { house } of phones) signInAs(house, ownerId)
  for (let round = 0; round < ROUNDS; round++) {
    const table = random.oneOf(Object.keys(columns))
    const [doer, other] = random.oneOf(pairsOf(phones))
    const rows = rowsOf(doer.house, table)
    const row = rows[random.below(rows.length || 1)]
    const run = row && steps[table]!(doer.house, row)
    if (!run) continue
    const shown = ({ db }: House) =>
      db.selectOne(`SELECT ${columns[table]!.stays} FROM ${table} WHERE id = ?`, [row.id])
    clock.now += random.below(3 * MINUTE)
    clock.aheadMs = doer.aheadMs
    try {
      run(doer.house.app.store())
    } catch (error) {
      if (!(error instanceof AppError)) throw error
      continue
    }
    const done = shown(doer.house)
    // Its time may run out before the next phone looks.
    if (done?.status === 'DIKERJAKAN' && table === 'kos_guard_tasks') continue
    clock.aheadMs = other.aheadMs
    noteIn(other.house, table, row.id, `Catatan ${round}`)
    // A phone may give up a task before it hears that somebody saw to it, and says so once more.
    await syncInTurn([doer, other, ...phones, ...phones, ...phones])
    for (const { name, house } of phones) {
      expect([name, table, row.id, shown(house)]).toEqual([name, table, row.id, done])
    }
  }
  // Bills follow from some of it.
  for (let time = 0; time < 8; time++) await syncInTurn(phones)
}

/** As a screen does that shows the row as it was. */
function noteIn({ db }: House, table: string, id: string, text: string) {
  const row = findRow(db, table as 'kos_tickets', id)!
  changeRow(db, table as 'kos_tickets', row, { [columns[table]!.noted]: text })
}

const pairsOf = (phones: readonly HousePhone[]) =>
  phones.flatMap((one) =>
    phones.filter((other) => other !== one).map((other) => [one, other] as const),
  )

const rowsOf = ({ db }: House, table: string) =>
  db.select<Standing>(
    `SELECT * FROM ${table} WHERE deleted_at IS NULL ORDER BY created_at DESC, id LIMIT 5`,
  )
