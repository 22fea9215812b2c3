import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isText } from '../../values/json'
import { cleanPublicText } from '../../values/texts'
import { isBilled } from '../charges/billed-lines'
import { decideLinkRequest, jsonMapOrEmpty } from '../link-requests/link-requests'
import { loadKosUnit } from '../rooms/room-records'
import { leasesOfTenancy } from '../tenancies/same-tenancy'
import { checkGuestStay } from './guest-quote'
import { type GuestStay, loadGuestStay } from './guest-records'
import type { GuestPayMode } from './guest-rules'
import { refreshGuestBills } from './guest-stays'

interface GuestDecision {
  isAccepted: boolean
  /** For the tenant, of a refusal. */
  reason: string | null
  decidedBy: string | null
}

/**
 * Accepts or refuses a guest of whom the tenant told; gives the stay's new status. Where another phone
 * has answered the tenant already, that answer holds, whatever is asked for here.
 */
export function decideLinkGuest(
  store: StoreService,
  stayId: string,
  accept: boolean,
  reason = '',
): string {
  const { db, session } = store
  store.requirePermission('services.operate')
  return db.transaction(() => {
    const stay = loadGuestStay(db, stayId)
    if (stay.status !== 'MENUNGGU') {
      throw new AppError('ALREADY_DECIDED', 'Tamu ini sudah diputuskan')
    }
    const note = accept ? null : cleanPublicText(reason, 200)
    if (!accept && !note) throw new AppError('INVALID', 'Tulis alasan untuk penghuni').at('reason')
    const request = requestOf(db, stay)
    const told = request && decisionOf(request)
    const decision = told ?? { isAccepted: accept, reason: note, decidedBy: session.userId }
    settle(db, stay, decision)
    const status = statusOf(decision)
    const after = { status, ...(!decision.isAccepted && { reason: decision.reason }) }
    const action = decision.isAccepted ? 'KOS_GUEST_ACCEPT' : 'KOS_GUEST_REJECT'
    writeAudit(store, action, 'kos_guest_stays', stayId, after)
    if (request && !told) {
      decideLinkRequest(
        store,
        request.id,
        accept ? { decision: 'ACCEPTED' } : { decision: 'REJECTED', reason: note },
      )
    }
    if (decision.isAccepted && stay.lease_id) refreshGuestBills(store, stay.lease_id)
    return status
  })
}

/**
 * Two phones may have decided about one guest, or one of them told of the guest anew after the other
 * had decided. What the tenant was told holds, as long as no bill that went out says otherwise.
 */
export function followGuestDecisions(db: LocalDb) {
  db.transaction(() => {
    const stays = db.select<GuestStay>(
      `SELECT * FROM kos_guest_stays g
       WHERE to_on >= ? AND reported_via = 'TAUTAN' AND deleted_at IS NULL
         AND status IN ('MENUNGGU', 'DILAPOR', 'DITOLAK') AND NOT ${isBilled('g.id', 'FIXED')}`,
      [businessToday(db)],
    )
    for (const stay of stays) {
      const request = requestOf(db, stay)
      const told = request && decisionOf(request)
      if (told && statusOf(told) !== stay.status) settle(db, stay, told)
    }
  })
}

/** The id of the stay follows from that of the request, which another lease of the tenant may have. */
const requestOf = (db: LocalDb, { id, lease_id }: GuestStay) =>
  db
    .select<Row<'kos_link_requests'>>(
      `SELECT * FROM kos_link_requests
       WHERE lease_id IN (SELECT value FROM json_each(?)) AND kind = 'TAMU' AND deleted_at IS NULL`,
      [JSON.stringify(leasesOfTenancy(db, lease_id).map((lease) => lease.id))],
    )
    .find((request) => sharedIds.linkGuest(request.id) === id)

function decisionOf({ payload_json }: Row<'kos_link_requests'>): GuestDecision | undefined {
  const { decision, reason, decided_by } = jsonMapOrEmpty(payload_json)
  if (decision !== 'ACCEPTED' && decision !== 'REJECTED') return undefined
  return {
    isAccepted: decision === 'ACCEPTED',
    reason: isText(reason) ? reason : null,
    decidedBy: isText(decided_by) ? decided_by : null,
  }
}

const statusOf = ({ isAccepted }: GuestDecision) => (isAccepted ? 'DILAPOR' : 'DITOLAK')

function settle(db: LocalDb, stay: GuestStay, decision: GuestDecision) {
  const { isAccepted, reason, decidedBy } = decision
  changeRow(db, 'kos_guest_stays', stay, {
    status: statusOf(decision),
    decided_by: decidedBy,
    ...(!isAccepted && { amount_idr: 0, note: reason }),
    ...(isAccepted && stay.status === 'DITOLAK' && { ...priceOf(db, stay), note: null }),
  })
}

/** A refusal has taken it away. */
function priceOf(db: LocalDb, stay: GuestStay) {
  const { id, lease_id, unit_id, from_on, to_on, guest_count, pay_mode } = stay
  const quote = checkGuestStay(
    db,
    loadKosUnit(db, unit_id),
    {
      leaseId: lease_id ?? '',
      fromOn: from_on,
      toOn: to_on,
      guestCount: guest_count,
      guestGender: null,
      payMode: pay_mode as GuestPayMode,
    },
    { exceptId: id },
  )
  return { amount_idr: quote.amountIdr, free_nights: quote.freeNights }
}
