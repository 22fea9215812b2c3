/*
 * Builds the data for a list of guest stays that came in through the tenants' links: rows with
 * finished display text, and a count of those still waiting. Both reads go to the local database
 * and take only stays that are not deleted and have reported_via 'TAUTAN'. linkGuestList joins
 * them with the user's permission, so a screen gets ready strings and flags and needs no rules of
 * its own.
 */
import { labelOf, moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { rupiahText } from '../../values/money'
import { periodRangeText } from '../charges/period-range-text'
import { type GuestStay, guestStayStatusLabel } from './guest-records'

/**
 * Waiting stays sort first, so the limit drops the oldest decided ones before it touches a waiting
 * one.
 */
const LIST_LIMIT = 50

interface LinkGuest extends GuestStay {
  unit_code: string
  host_name: string | null
}

/** Guests whom tenants told of on their web page: those that wait first, then the newest. */
export const loadLinkGuests = (db: LocalDb): LinkGuest[] =>
  db.select<LinkGuest>(
    `SELECT g.*, u.code AS unit_code, c.name AS host_name
     FROM kos_guest_stays g JOIN kos_units u ON u.id = g.unit_id
     LEFT JOIN customers c ON c.id = g.host_customer_id
     WHERE g.deleted_at IS NULL AND g.reported_via = 'TAUTAN'
     ORDER BY iif(g.status = 'MENUNGGU', 0, 1), g.created_at DESC, g.id DESC LIMIT ?`,
    [LIST_LIMIT],
  )

/**
 * Counted by itself and not from the loaded rows, which stop at LIST_LIMIT: with 60 waiting this
 * gives 60 while the list holds 50. A bare count returns one row even when nothing matches, so the
 * result is never undefined.
 */
export const countLinkGuestsWaiting = (db: LocalDb): number =>
  db.selectOne<{ count: number }>(
    `SELECT count(*) AS count FROM kos_guest_stays
     WHERE deleted_at IS NULL AND reported_via = 'TAUTAN' AND status = 'MENUNGGU'`,
  )!.count

export type LinkGuestList = ReturnType<typeof linkGuestList>

export function linkGuestList(store: StoreService) {
  const { db } = store
  const canDecide = store.hasPermission('services.operate')
  return {
    waiting: countLinkGuestsWaiting(db),
    guests: loadLinkGuests(db).map((guest) => {
      const isWaiting = guest.status === 'MENUNGGU'
      return {
        id: guest.id,
        name: guest.guest_name,
        title: `Kamar ${guest.unit_code}: ${guest.guest_name}`,
        details: detailsOf(guest),
        isWaiting,
        canDecide: canDecide && isWaiting,
      }
    }),
  }
}

function detailsOf(guest: LinkGuest) {
  const { from_on, to_on, nights, guest_count, relation, host_name, amount_idr, status } = guest
  const isRejected = status === 'DITOLAK'
  const range = `${periodRangeText(from_on, to_on)} (${nights} malam)`
  // Parts that don't apply come out as null, false or an empty string, and the filter drops them
  // before the join, so no blank lines show. A rejected stay shows no cost, but the reason if one
  // was noted.
  return [
    `${range} · ${guest_count} orang · ${guestRelationLabel(relation)}`,
    host_name && `Dilapor ${host_name} lewat tautan`,
    amount_idr > 0 && !isRejected && `Biaya ${rupiahText(amount_idr)}, masuk tagihan`,
    guestStayStatusLabel(status),
    isRejected && guest.note && `Alasan: ${guest.note}`,
  ]
    .filter(Boolean)
    .join('\n')
}

const guestRelationLabel = (code: string | null) =>
  code ? labelOf(moduleCatalog.kos.guestRelations, code) : '-'
