import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { groupBy } from '../../values/group-by'
import { readJsonObject } from '../../values/json'
import { codesOfStatus, facilityStatusAfter } from './facility-events'
import { type Stock, stockOf } from './facility-records'

type StockEvent = Pick<Row<'kos_facility_checks'>, 'facility_id' | 'status' | 'stock_json'>

interface Followed extends Row<'kos_facilities'> {
  /** Of the last check, or of what happened last. */
  last: string | null
}

/**
 * Two phones may each have bought or used some, and a phone that had not heard of it changed something
 * else: only what happened says how much there is, and whether it works.
 */
export function followFacilityHistory(db: LocalDb, facilityIds: readonly string[]) {
  const ids = [JSON.stringify(facilityIds)]
  const events = groupBy(
    db.select<StockEvent>(
      `SELECT facility_id, status, stock_json FROM kos_facility_checks
       WHERE facility_id IN (SELECT value FROM json_each(?)) AND status IN ('SWAP', 'BUY')
         AND deleted_at IS NULL ORDER BY at, id`,
      ids,
    ),
    ({ facility_id }) => facility_id,
  )
  const facilities = db.select<Followed>(
    `SELECT f.*, (SELECT status FROM kos_facility_checks
         WHERE facility_id = f.id AND status <> 'BUY' AND deleted_at IS NULL
         ORDER BY at DESC, id DESC LIMIT 1) AS last
     FROM kos_facilities f WHERE id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL`,
    ids,
  )
  for (const { last, ...facility } of facilities) {
    const stock = stockOf(facility)
    const spare = spareAfter(events.get(facility.id) ?? [])
    const status = last ? facilityStatusAfter(last) : facility.status
    const changes = {
      ...(status !== facility.status && isTold(db, facility) && { status }),
      ...(stock && spare !== undefined && spare !== stock.spare && withSpare(stock, spare)),
    }
    changeRow(db, 'kos_facilities', facility, changes, facility.updated_at)
  }
}

/** Otherwise what tells of it is still on its way. */
const isTold = (db: LocalDb, { id, status }: Row<'kos_facilities'>) =>
  status === 'NORMAL' ||
  db.selectOne(
    `SELECT 1 FROM kos_facility_checks WHERE facility_id = ? AND deleted_at IS NULL
       AND status IN (SELECT value FROM json_each(?))`,
    [id, JSON.stringify(codesOfStatus(status))],
  ) !== undefined

const withSpare = (stock: Stock, spare: number) => ({
  stock_json: JSON.stringify({ ...stock, spare }),
})

/** undefined: nothing was bought or used yet. */
function spareAfter(events: readonly StockEvent[]) {
  let spare: number | undefined
  for (const { status, stock_json } of events) {
    const { spare: told, bought } = readJsonObject(stock_json, 'kos_facility_checks.stock_json')
    const change = status === 'SWAP' ? -1 : bought
    // Other devices only say how much there was then.
    if (typeof change !== 'number') spare = Number(told) || 0
    else spare = Math.max(0, (spare ?? Number(told) - change) + change)
  }
  return spare
}
