import { justAfter } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import type { SqlValue } from '../db/table'
import { syncDeviceCode } from '../store/sync-settings'
import { isText } from '../values/json'
import { countsDocuments, type Renumbered, withDeviceCode } from './document-codes'
import { queueRow } from './outbox'
import type { PulledChange } from './pulled-change'

/**
 * Two documents may come to one number: a phone on which an old backup was put back gives it again before
 * it hears of the first, and before they share their store, a phone and a copy of it both count on. The
 * one that comes keeps it, and that of this phone gets the next that is free, with the phone's code.
 */
export function freeNumber(
  db: LocalDb,
  { table, rowId }: PulledChange,
  number: SqlValue | undefined,
  renumbered: Map<string, Renumbered>,
) {
  const code = syncDeviceCode(db)
  if (!isText(number) || !code || !countsDocuments(table.name)) return
  const [, head = '', digits = ''] = /^(.*?)(\d+)$/.exec(withDeviceCode(number, code)) ?? []
  // Others leave it to the phone whose numbers these are, whoever has changed the document since.
  if (!digits || !`-${head}`.includes(`-${code}-`)) return
  const holderOf = (text: string) =>
    db.selectOne<{ id: string; updated_at?: string }>(
      `SELECT * FROM "${table.name}" WHERE number = ?`,
      [text],
    )
  const holder = holderOf(number)
  if (!holder || holder.id === rowId) return
  let to = head + digits
  for (let count = Number(digits); holderOf(to); ) {
    to = head + String(++count).padStart(digits.length, '0')
  }
  // What other phones did to the document meanwhile stands.
  const stamp = holder.updated_at ? ', updated_at = ?' : ''
  db.execute(`UPDATE "${table.name}" SET number = ?${stamp} WHERE id = ?`, [
    to,
    ...(holder.updated_at ? [justAfter(holder.updated_at)] : []),
    holder.id,
  ])
  queueRow(db, table.name, holder.id)
  const { from } = renumbered.get(holder.id) ?? { from: number }
  renumbered.set(holder.id, { from, to })
}
