import { laterThan } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import { syncDeviceCode } from '../store/sync-settings'
import { isText } from '../values/json'
import { queueRow } from './outbox'
import type { PulledChange } from './pulled-change'

/**
 * A phone on which an old backup was put back may give a number again before it hears of the document
 * that had it first. That one keeps it, and the new one gets the next that is free.
 */
export function freeNumberOf(db: LocalDb, { table, rowId, data }: PulledChange) {
  const number = data?.number
  const [, head = '', digits = ''] = (isText(number) && /^(.*?)(\d+)$/.exec(number)) || []
  // Others leave it to the phone whose numbers these are, whoever has changed the document since.
  if (!digits || !`-${head}`.includes(`-${syncDeviceCode(db)}-`)) return
  const holderOf = (text: string) =>
    db.selectOne<{ id: string; updated_at?: string }>(
      `SELECT * FROM "${table.name}" WHERE number = ?`,
      [text],
    )
  const holder = holderOf(head + digits)
  if (!holder || holder.id === rowId) return
  let count = Number(digits)
  let next: string
  do next = head + String(++count).padStart(digits.length, '0')
  while (holderOf(next))
  const stamp = holder.updated_at ? ', updated_at = ?' : ''
  db.execute(`UPDATE "${table.name}" SET number = ?${stamp} WHERE id = ?`, [
    next,
    ...(holder.updated_at ? [laterThan(holder.updated_at)] : []),
    holder.id,
  ])
  queueRow(db, table.name, holder.id)
}
