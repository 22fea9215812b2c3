/*
 * Turns a tenant's report of an overnight guest into a stay on the lease. Planning reads the
 * sender's lease and room, drops what is unreadable or reported twice, picks the lease to bill and
 * settles whether the stay waits, is expected or is refused. Nothing is stored until the returned
 * write runs, which prices the stay and inserts it with an audit entry. The stay's id comes from
 * the request id; both the check for an earlier run and the search for repeated reports rely on
 * that.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { isoUtc, timeOfContent } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { findRow, insertRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { writeAudit } from '../../store/audit'
import { HOUR } from '../../store/periodic-work'
import { type Day, isDay } from '../../values/days'
import { textOrNull } from '../../values/json'
import { checkGuestStay } from '../guests/guest-quote'
import { guestRulesForUnit } from '../guests/guest-rules'
import { jsonMapOrEmpty, type LinkRequest, publicTextOf } from '../link-requests/link-requests'
import type { KosUnit } from '../rooms/rooms'
import { effectiveKosSettings } from '../settings/effective-settings'
import type { KosLease } from '../tenancies/lease-records'
import { isRunning } from '../tenancies/lease-statuses'
import { leasesOfTenancy } from '../tenancies/same-tenancy'
import type { LinkPlan } from './link-plan'

/** A guest as a tenant reported one, with what has become of that. */
interface LinkGuest {
  lease: KosLease
  room: KosUnit
  request: LinkRequest
  fromOn: Day
  toOn: Day
  /** Waits for the house, is expected, or was refused. */
  status: 'MENUNGGU' | 'DILAPOR' | 'DITOLAK'
  /** Why it was refused, for the tenant. */
  note: string | null
}

const LEASE_ENDS_SOONER = 'Kontrak berakhir sebelum tamu pulang'

export function planGuest(db: LocalDb, request: LinkRequest): LinkPlan {
  const { id, leaseId, payload } = request
  const stayId = sharedIds.linkGuest(id)
  if (findRow(db, 'kos_guest_stays', stayId)) return { skipped: 'ALREADY' }
  const sender = findRow(db, 'kos_leases', leaseId)
  const room = findRow(db, 'kos_units', sender?.unit_id)
  // The lease or room may still arrive with a later sync, so the request is kept; a deleted one
  // ends it for good.
  if (!sender || !room) return { waits: true }
  if (sender.deleted_at || room.deleted_at) return { skipped: 'SETTLED' }
  const { fromOn, toOn } = payload
  // Days compare as text, and a stay needs at least one night: from 2026-12-01 to 2026-12-01 is
  // dropped as unreadable.
  if (!isDay(fromOn) || !isDay(toOn) || toOn <= fromOn) return { skipped: 'UNREADABLE' }
  if (isReportedAgain(db, request, fromOn)) return { skipped: 'DUPLICATE' }
  // Tenants still have the page of a lease that they have renewed.
  const tenancy = leasesOfTenancy(db, leaseId)
  // The stay goes to the last lease that had begun by the first night. With leases from 2026-01-01
  // and 2026-07-01, a guest from 2026-07-03 lands on the second and one from 2026-06-28 on the
  // first. This relies on the tenancy being listed oldest first; if none had begun, the sender's
  // lease takes it.
  const lease = tenancy.findLast(({ start_on }) => start_on && start_on <= fromOn) ?? sender
  // Judged by the last lease of the tenancy, not the billed one, so a stay that runs past a
  // renewal is not refused because the older lease ends.
  const decision = decisionOn(db, tenancy.at(-1)!, room, request)
  const guest = { lease, room, request, fromOn, toOn, ...decision }
  return { write: () => insertGuestStayFromLink(db, stayId, guest) }
}

/**
 * Also a refusal becomes a stay: every phone then keeps to it, however long the lease runs later on,
 * and the tenant sees it.
 */
function decisionOn(
  db: LocalDb,
  { status, move_out_on, end_on }: KosLease,
  room: KosUnit,
  { payload: { decision, reason, toOn } }: LinkRequest,
): Pick<LinkGuest, 'status' | 'note'> {
  if (decision === 'REJECTED') return { status: 'DITOLAK', note: textOrNull(reason) }
  const endOn = move_out_on ?? end_on
  // Comes before the approval below, so even an accepted guest is refused when the lease is not
  // running or ends too soon. With an end on 2026-12-31, leaving that day is fine and 2027-01-01
  // is not. Without an end date there is no limit.
  if (!isRunning(status) || (endOn && String(toOn) > endOn)) {
    return { status: 'DITOLAK', note: LEASE_ENDS_SOONER }
  }
  const isApproved = decision === 'ACCEPTED' || !guestsNeedApproval(db, room)
  return { status: isApproved ? 'DILAPOR' : 'MENUNGGU', note: null }
}

function guestsNeedApproval(db: LocalDb, { location_id }: KosUnit) {
  const { guest } = effectiveKosSettings(db, location_id)
  // Settings for the location override the catalog's defaults, and anything but a plain true means
  // that no approval is needed.
  return { ...moduleCatalog.kos.guestDefaults, ...guest }.needsApproval === true
}

/** Somebody tapped twice: less than an hour after a report of the same night that was taken. */
function isReportedAgain(db: LocalDb, { id, at, leaseId, occupantId }: LinkRequest, fromOn: Day) {
  // For a report at 10:00 this gives 09:00, and the query takes only what is later than that.
  // Comparing (at, id) as a pair orders reports of the same moment too, so of two such twins only
  // one counts as the earlier.
  const hourBefore = isoUtc(new Date(Date.parse(at) - HOUR))
  const earlier = db.select<{ id: string; payload_json: string | null }>(
    `SELECT id, payload_json FROM kos_link_requests
     WHERE lease_id = ? AND at > ? AND (at, id) < (?, ?) AND occupant_id IS ? AND kind = 'TAMU'
       AND deleted_at IS NULL`,
    [leaseId, hourBefore, at, id, occupantId],
  )
  return earlier.some((other) => {
    if (jsonMapOrEmpty(other.payload_json).fromOn !== fromOn) return false
    const stay = findRow(db, 'kos_guest_stays', sharedIds.linkGuest(other.id))
    // An earlier report blocks this one only if its stay was stored and not refused, so a tenant
    // may report again after a refusal.
    return stay !== undefined && stay.status !== 'DITOLAK'
  })
}

const MAX_GUESTS = 10

/** Goes on the next bill, like one that the house records. */
function insertGuestStayFromLink(db: LocalDb, stayId: string, guest: LinkGuest) {
  const { lease, room, request, fromOn, toOn, status, note } = guest
  const { id: requestId, at, payload } = request
  // Missing, zero or unreadable counts become 1 and fractions are cut, so 2.7 gives 2. The limits
  // below then turn -3 into 1 and 25 into 10.
  const guestCount = Math.trunc(Number(payload.guestCount ?? 1)) || 1
  const stay = {
    leaseId: lease.id,
    fromOn,
    toOn,
    guestCount: Math.min(Math.max(1, guestCount), MAX_GUESTS),
    guestGender: genderOf(payload.guestGender),
    payMode: 'TAGIHAN' as const,
  }
  const { nights, freeNights, amountIdr, warnings } = checkGuestStay(db, room, stay, {
    status,
    exceptId: stayId,
  })
  insertRow(db, 'kos_guest_stays', {
    id: stayId,
    number: textOrNull(payload.number) ?? `T-${requestId.slice(-4).toUpperCase()}`,
    location_id: room.location_id,
    unit_id: room.id,
    lease_id: lease.id,
    host_customer_id: lease.customer_id,
    guest_name: publicTextOf(payload.guestName, 80) ?? 'Tamu',
    relation: textOrNull(payload.relation) ?? 'TEMAN',
    guest_gender: stay.guestGender,
    guest_count: stay.guestCount,
    from_on: fromOn,
    to_on: toOn,
    nights,
    free_nights: freeNights,
    price_per_night_idr: guestRulesForUnit(db, room).pricePerNightIdr,
    amount_idr: amountIdr,
    pay_mode: stay.payMode,
    reported_via: 'TAUTAN',
    status,
    note,
    created_at: at,
    updated_at: timeOfContent(at, status, nights, amountIdr),
  })
  const after = { nights, amount: amountIdr, status, warnings }
  // Every phone makes the same stay, and one of them tells of it.
  writeAudit({ db }, 'KOS_GUEST_LINK', 'kos_guest_stays', stayId, after, { id: stayId })
}

const genderOf = (value: unknown): 'L' | 'P' | null =>
  value === 'L' || value === 'P' ? value : null
