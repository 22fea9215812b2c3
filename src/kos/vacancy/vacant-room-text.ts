/*
 * Writes the advert of one room as lines of text and, for roomCard, adds a photo. vacantRoomText
 * collects the parts from the room, its type, its building and the business, and drops those that
 * are empty. availabilityText turns the status and the open leases into one sentence, with
 * unitFreeFromDate finding the first free day. That day rests on notices given, not on when leases
 * end.
 */
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { whatsAppLink } from '../../platform/chat-link'
import { businessProfile } from '../../store/business-profile'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day, shortDateText } from '../../values/days'
import { kosPhotoPath } from '../photos/kos-photos'
import { typePhotoIds } from '../room-types/type-photos'
import { roomPrices } from '../rooms/room-prices'
import { loadKosUnit, unitTypeProfileForUnit } from '../rooms/room-records'
import { type LeaseSpan, openLeaseSpansOfUnit } from '../rooms/room-status'
import { isClosed } from '../rooms/room-uses'
import { type KosUnit, unitTypeDescription } from '../rooms/rooms'
import { houseRuleLabels } from '../settings/house-rule-labels'
import { statedHouseRules } from '../settings/house-rules'
import { listActiveLocations } from '../settings/kos-settings'
import { unitUtilityRules, utilityRuleText } from '../settings/utility-rules'

/** The advert of a room, for whoever looks for one. */
export function vacantRoomText(store: StoreService, unitId: string): string {
  const { db } = store
  const unit = loadKosUnit(db, unitId)
  // Only active buildings are searched; for a room of another one the heading begins with "Kos".
  const building = listActiveLocations(db).find(({ id }) => id === unit.location_id)
  const prices = roomPrices(db, unit)
  const rule = unitUtilityRules(db)
  // A phone of blanks becomes empty text here, and the line with the link then falls out.
  const phone = businessProfile(db).phone?.trim()
  // Parts that do not apply are false, null, undefined or empty, and the filter at the end removes
  // them, so no blank lines remain.
  return [
    `${building?.name ?? 'Kos'} · Kamar ${unit.code}`,
    unitTypeDescription(unitTypeProfileForUnit(db, unit)),
    prices.length > 0 && 'Harga:',
    ...prices.map(({ label, price }) => `- ${price} ${label.toLowerCase()}`),
    (['electricity', 'water'] as const)
      .map((utility) => utilityRuleText(utility, rule(unit, utility)))
      .join(' · '),
    houseRuleLabels(statedHouseRules(db, unit)),
    availabilityText(db, unit),
    phone && `Tanya lewat WA: ${whatsAppLink(phone)}`,
  ]
    .filter(Boolean)
    .join('\n')
}

function availabilityText(db: LocalDb, { id, status }: KosUnit) {
  // The status alone decides here, without a look at the leases; a later booking is not mentioned.
  if (status === 'KOSONG') return 'Kamar kosong, bisa langsung masuk.'
  if (isClosed(status)) return null
  const today = businessToday(db)
  const spans = openLeaseSpansOfUnit(db, id, today)
  const from = unitFreeFromDate(spans, today)
  if (!from) return null
  // Somebody else has booked it for later.
  const next = spans
    .filter(({ startOn, moveOutOn }) => !moveOutOn || moveOutOn >= (startOn ?? ''))
    .flatMap(({ startOn }) => (startOn && startOn > from ? [startOn] : []))
    .sort()[0]
  // The booking's first day is no longer free, so the text names the day before: a start on 10
  // March gives "sampai 9 Mar 2026".
  const until = next ? ` sampai ${shortDateText(addDays(next, -1))}` : ''
  return `Kosong mulai ${shortDateText(from)}${until}.`
}

/** The first day on which nobody has the room; null: nobody knows. Without a notice tenants renew. */
export function unitFreeFromDate(spans: readonly LeaseSpan[], today: Day): Day | null {
  // Leases are taken by their start, so that each can carry on from the free day that the one
  // before has left. The sorted copy leaves the caller's list alone.
  const inOrder = spans.toSorted((a, b) => ((a.startOn ?? '') < (b.startOn ?? '') ? -1 : 1))
  let free = today
  for (const { startOn, moveOutOn } of inOrder) {
    // A lease that begins after the free day leaves a gap, and the gap is the answer. One without
    // a start counts as running already.
    if ((startOn ?? today) > free) continue
    // One tenant without a move-out day makes the whole answer unknown, where vacancyFreeFrom
    // would go by the end of the lease.
    if (!moveOutOn) return null
    // The move-out day is still taken: 10 March gives 11 March. A day already past changes
    // nothing.
    if (moveOutOn >= free) free = addDays(moveOutOn, 1)
  }
  return free
}

/** The advert with the first photo of the room's type that lies on this phone; null: none does. */
export async function roomCard(store: StoreService, unitId: string) {
  const text = vacantRoomText(store, unitId)
  const unit = loadKosUnit(store.db, unitId)
  return { subject: `Kamar ${unit.code}`, text, photo: await firstTypePhoto(store, unit) }
}

async function firstTypePhoto({ db, phone }: StoreService, { type_id }: KosUnit) {
  const type = findRow(db, 'kos_unit_types', type_id)
  // The type's order decides which photo is first. Files are read one at a time, and reading stops
  // at the first that is there; a room without a type has none.
  for (const id of type ? typePhotoIds(type) : []) {
    const photo = await phone.files.read(kosPhotoPath(id))
    if (photo) return photo
  }
  return null
}
