import type { LocalDb } from '../../db/local-db'
import { isDecided, type LinkRequest, type LinkRequestKind } from '../link-requests/link-requests'
import { planAgreement } from './link-agreements'
import { planParcelClaim } from './link-claims'
import { planGuest } from './link-guests'
import { planTicket, planTicketAnswer } from './link-tickets'

/**
 * PROOF: a transfer to be checked. NOTE: a remark or question on a text. OLD_TEXT: an agreement to
 * one that has changed since.
 */
export type LinkItemType =
  'PROOF' | 'NOTE' | 'OLD_TEXT' | 'PERPANJANG' | 'KELUAR' | 'TOKEN_HABIS' | 'KLAIM_PAKET'

/** What comes of a request on this phone, as its rows are now. */
export type LinkPlan =
  /** Nothing more comes of it once this is written. */
  | { write: () => void }
  /** Somebody has to see to it; it may be noted elsewhere as well. */
  | { item: LinkItemType; write?: () => void }
  /** Nothing, for good. */
  | { skipped: 'ALREADY' | 'HANDLED' | 'SETTLED' | 'NOT_DONE' | 'DUPLICATE' | 'UNREADABLE' }
  /** What it is about has not arrived yet. */
  | { waits: true }

type Planner = (db: LocalDb, request: LinkRequest) => LinkPlan

const item = (type: LinkItemType) => (): LinkPlan => ({ item: type })

const planners: Record<LinkRequestKind, Planner> = {
  BUKTI: item('PROOF'),
  SETUJU: planAgreement,
  PERPANJANG: item('PERPANJANG'),
  KELUAR: item('KELUAR'),
  TOKEN_HABIS: item('TOKEN_HABIS'),
  GANGGUAN: planTicket,
  BERES: planTicketAnswer('BERES'),
  BUKA_LAGI: planTicketAnswer('DIBUKA_LAGI'),
  KLAIM_PAKET: planParcelClaim,
  TAMU: planGuest,
}

/** One of a kind that only a newer app knows waits for that app. */
export function planLinkRequest(db: LocalDb, request: LinkRequest): LinkPlan {
  const plan = planners[request.kind as LinkRequestKind]?.(db, request) ?? { waits: true }
  if ('write' in plan && request.isDamaged) return { skipped: 'UNREADABLE' }
  if (!('item' in plan) || !isDecided(request.payload)) return plan
  return plan.write ? { write: plan.write } : { skipped: 'HANDLED' }
}
