import type { LocalDb } from '../../src/db/local-db'
import type { StoreService } from '../../src/store/store-service'
import { type House, type Operation, personOf } from '../money/house'
import { signInAs } from '../store'

/** Where a value stands that people set to what nobody had set before. */
export interface Place {
  name: string
  row: [table: string, id: string]
  read: (db: LocalDb) => unknown
}

export interface Change {
  place: Place
  set: (store: StoreService, house: House) => unknown
}

/**
 * Of each place, what people set last. On phones that had not heard of each other there may be several
 * values, of which one has to stand.
 */
export function lastSet() {
  const places = new Map<string, { place: Place; standing: Set<unknown> }>()
  const operation = (
    name: string,
    weight: number,
    changeFor: (house: House) => Change | undefined,
  ): Operation => ({
    name,
    weight,
    plan(house) {
      const change = changeFor(house)
      if (!change) return undefined
      const { place, set } = change
      return {
        run() {
          const known = place.read(house.db)
          // Only the owner may do most of it, and borrows the phone.
          const person = personOf(house)
          signInAs(house, house.people[0]!)
          try {
            set(house.app.store(), house)
          } finally {
            signInAs(house, person)
          }
          const { standing } = places.get(place.name) ?? { standing: new Set() }
          places.set(place.name, { place, standing })
          standing.delete(known)
          standing.add(place.read(house.db))
        },
      }
    },
  })
  const lost = ({ db }: House) =>
    [...places.values()].flatMap(({ place, standing }) => {
      const value = place.read(db)
      return value === GONE || standing.has(value)
        ? []
        : `${place.name}: ${value} for ${[...standing].join(' or ')}`
    })
  /** What an old copy had still to send may have been replaced since: nobody can tell. */
  const restored = ({ db }: House) => {
    for (const { place, standing } of places.values()) {
      const unsent = 'SELECT 1 FROM sync_outbox WHERE table_name = ? AND row_id = ?'
      if (db.selectOne(unsent, place.row)) standing.add(place.read(db))
    }
  }
  return { operation, lost, restored }
}

/** Somebody's data was erased, or they became one with another. */
export const GONE = Symbol('gone')
