import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import { groupBy } from '../../values/group-by'
import { isOccupantOn, livesThere } from '../tenancies/who-lives-there'

export interface RoomContact {
  unitId: string
  occupantId: string
  name: string
  phone: string
  /** null: no web page of their own. */
  trackCode: string | null
}

/** Who of each room can be reached by phone, whoever is asked first in front. */
export function roomContacts(db: LocalDb, unitIds: readonly string[]) {
  const contacts = db.select<RoomContact>(
    `SELECT l.unit_id AS unitId, o.id AS occupantId, c.name, c.phone, o.track_code AS trackCode
     FROM json_each(?2) room
     CROSS JOIN kos_leases l ON l.unit_id = room.value AND ${livesThere('?1')}
     CROSS JOIN kos_lease_occupants o ON o.lease_id = l.id AND ${isOccupantOn('?1')}
     CROSS JOIN customers c ON c.id = o.customer_id
     WHERE trim(coalesce(c.phone, '')) <> ''
     ORDER BY o.role DESC, o.id`,
    [businessToday(db), JSON.stringify(unitIds)],
  )
  return groupBy(contacts, ({ unitId }) => unitId)
}

/** Asking somebody who has answered would leave out the one who has not. */
export const contactFor = (contacts: readonly RoomContact[] = [], waiting: readonly string[]) =>
  contacts.find(({ occupantId }) => waiting.includes(occupantId)) ?? contacts[0]
