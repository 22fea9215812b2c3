import { appClock, isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { nextDocumentNumber } from '../../store/document-numbers'
import { DAY } from '../../store/periodic-work'
import { billingConfig } from '../billing-settings'

/**
 * One sequence for whatever a tenant pays. The receipt of a payment without a bill, as for a guest,
 * stands only at the end of its sale's note.
 */
export function nextReceiptNumber(db: LocalDb): string {
  const number = nextDocumentNumber(db, billingConfig.receipt.prefix, 'bill_payments')
  const sale = db.selectOne(
    'SELECT 1 FROM sales WHERE at >= ?1 AND substr(note, -length(?2)) = ?2 LIMIT 1',
    // The number holds the day.
    [isoUtc(new Date(appClock().getTime() - DAY)), number],
  )
  return sale ? nextReceiptNumber(db) : number
}
