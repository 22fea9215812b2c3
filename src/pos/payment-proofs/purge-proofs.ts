import { appClock, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { Phone } from '../../platform/phone'
import { DAY } from '../../store/periodic-work'

const LONGEST_KEPT_MS = 180 * DAY

/** Ends the proofs whose time is over, and removes the photos of all ended ones from this phone. */
export async function purgePaymentProofs({ db, phone }: { db: LocalDb; phone: Phone }) {
  const now = nowIso()
  db.transaction(() => {
    const expired = db.select<Row<'payment_proofs'>>(
      'SELECT * FROM payment_proofs WHERE deleted_at IS NULL AND purge_at <= ?',
      [now],
    )
    for (const proof of expired) changeRow(db, 'payment_proofs', proof, { deleted_at: now })
  })
  let removed = 0
  const oldest = appClock().getTime() - LONGEST_KEPT_MS
  for (const { name, modifiedAt } of await phone.files.list('photos')) {
    const id = name.replace(/\.jpg$/, '')
    // A photo without a row is still being saved, or was left behind.
    const isOver = findRow(db, 'payment_proofs', id)?.deleted_at || modifiedAt.getTime() < oldest
    if (!isOver) continue
    await phone.files.remove(`photos/${name}`)
    removed += 1
  }
  return removed
}
