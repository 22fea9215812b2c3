import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { Phone } from '../../platform/phone'
import { proofPath } from './payment-proofs'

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
  for (const { name } of await phone.files.list('photos')) {
    const id = name.replace(/\.jpg$/, '')
    // A photo without a row is still being saved.
    if (!findRow(db, 'payment_proofs', id)?.deleted_at) continue
    await phone.files.remove(proofPath(id))
    removed += 1
  }
  return removed
}
