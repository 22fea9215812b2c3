import type { CoreApi } from '../src/app/api'
import type { LocalDb } from '../src/db/local-db'

/** An open store with 500 rooms, its owner signed in. */
export interface House {
  core: CoreApi
  db: LocalDb
  roomId: string
}

export interface Call {
  name: string
  run: (house: House) => unknown
  /** What it is meant to take at most, where that was promised. */
  withinMs?: number
}

/**
 * All that is measured. A feature adds what its screens ask most and what has to be quick; what it
 * reads or writes belongs into the house, too (`test/many-rooms.ts`).
 */
export const calls: Call[] = [
  {
    name: 'row by its key',
    run: ({ db }) => db.selectOne('SELECT * FROM settings WHERE key = ?', ['kos']),
  },
  { name: 'list of 500 rows', run: ({ db }) => db.select('SELECT * FROM kos_units LIMIT 500') },
  { name: 'small commit', run: ({ db }) => db.writeMeta('bench', `${Math.random()}`) },
  { name: 'sign-in screen', run: ({ core }) => core.signIn.users() },
  { name: 'home', run: ({ core }) => core.kosHome.view() },
  { name: 'room board', run: ({ core }) => core.rooms.board() },
  { name: 'room', run: ({ core, roomId }) => core.rooms.detail(roomId) },
  { name: 'room form', run: ({ core, roomId }) => core.rooms.form(roomId) },
  {
    name: 'room to repair and back',
    run({ core, roomId }) {
      core.rooms.setStatus(roomId, 'PERBAIKAN')
      core.rooms.setStatus(roomId, null)
    },
  },
  { name: 'room types', run: ({ core }) => core.roomTypes.list() },
  { name: 'staff', run: ({ core }) => core.staff.list() },
  {
    name: 'activity of a month',
    run: ({ core }) =>
      core.staff.activity({ days: 30, userId: '', locationId: '', loginsOnly: false }),
  },
]
