import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { answerTaps } from '../../store/periodic-work'
import { linkRequestOf } from '../link-requests/link-requests'
import { planLinkRequest } from './link-plan'
import { settleRequest, unsettledRequestIds } from './settled-requests'

const REQUESTS_IN_A_STEP = 50

/**
 * Makes tickets, guests and agreements of what tenants sent, the same on every phone. Their rows are
 * dated when it was sent: a phone that hears of it late must not undo what people did about it since.
 * One request that fails holds up no other.
 */
export async function applyLinkRequests(db: LocalDb, onError: (error: unknown) => void) {
  const ids = unsettledRequestIds(db)
  for (let at = 0; at < ids.length; at += REQUESTS_IN_A_STEP) {
    if (at > 0) await answerTaps()
    const step = ids.slice(at, at + REQUESTS_IN_A_STEP)
    db.transaction(() => {
      for (const id of step) {
        try {
          db.transaction(() => applyLinkRequest(db, id, onError))
        } catch (error) {
          onError(error)
        }
      }
    })
  }
}

/** One by itself, in the transaction of the caller. */
export function applyLinkRequest(db: LocalDb, id: string, onError: (error: unknown) => void) {
  const row = findRow(db, 'kos_link_requests', id)
  if (!row || row.deleted_at) return
  const plan = planLinkRequest(db, linkRequestOf(row))
  if ('write' in plan) plan.write?.()
  if ('skipped' in plan && plan.skipped === 'UNREADABLE') {
    onError(new Error(`A tenant's request can't be read: ${row.kind}`))
  }
  if (!('item' in plan) && !('waits' in plan)) settleRequest(db, id)
}
