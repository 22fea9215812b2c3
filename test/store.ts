import type { NewStore } from '../src/admin/business/store-setup'
import type { CoreApi } from '../src/app/api'
import { startApp } from '../src/app/core'
import type { SystemRole } from '../src/catalog/access-catalog'
import { setAppClock } from '../src/db/clock'
import { newRow } from '../src/db/ids'
import { insertRow } from '../src/db/rows'
import type { NewRow, Row } from '../src/db/schema/tables'
import type { Phone } from '../src/platform/phone'
import type { AppContext } from '../src/store/app-context'
import { loadSession } from '../src/store/session'
import { coreApi } from './core-api'
import { memoryDatabases } from './memory-databases'
import { testPhone } from './phone'

export const ownerPin = '1234'

export const newStore: NewStore = {
  name: 'Kos Melati',
  address: '',
  phone: '',
  ownerName: 'Sari Dewi',
  username: 'sari',
  pin: ownerPin,
  ownerPhone: '',
}

export interface TestApp {
  app: AppContext
  /** The functions that screens call. */
  core: CoreApi
  db: AppContext['db']
}

export interface TestStore extends TestApp {
  ownerId: string
}

/** The app as it starts on a new phone. */
export const emptyApp = (phone?: Partial<Phone>) => start(testPhone(phone))

async function start(phone: Phone): Promise<TestApp> {
  const app = await startApp(phone)
  return { app, core: await coreApi(app), db: app.db }
}

/** Closes the app and opens it again on the same phone. */
export function restart({ app }: TestApp) {
  app.db.close()
  return start(app.phone)
}

// All files of a worker share it. So old that it comes before whatever day a test sets.
setAppClock(() => new Date('2020-01-01T03:00:00Z'))
export const storeFile = createStoreFile().finally(() => setAppClock(undefined))

/** A store as the set-up form makes it, with its owner signed in. */
export async function testStore(phone?: Partial<Phone>): Promise<TestStore> {
  const files = new Map([['/dravio.db', await storeFile]])
  const started = await emptyApp({ databases: memoryDatabases(files), ...phone })
  const { id: ownerId } = started.db.selectOne<{ id: string }>('SELECT id FROM users')!
  started.app.setUser(loadSession(started.db, ownerId))
  return { ...started, ownerId }
}

export async function createStoreFile() {
  const files = new Map<string, Uint8Array>()
  const { core, db } = await emptyApp({
    databases: memoryDatabases(files, { outlive: true }),
  })
  await core.signIn.createStore(newStore, 'LENGKAP')
  db.close()
  return files.get('/dravio.db') as Uint8Array
}

/** Adds a person with a built-in role; give a PIN hash where the PIN matters. */
export function addStaff(
  { db }: TestApp,
  role: SystemRole,
  staff: Partial<NewRow<'users'>> = {},
): string {
  const { id: role_id } = db.selectOne<{ id: string }>(
    'SELECT id FROM roles WHERE system_role = ?',
    [role],
  )!
  const row = newRow()
  const name = staff.name ?? role
  insertRow(db, 'users', {
    ...row,
    name,
    username: `${name.toLowerCase().replace(/\W/g, '')}-${row.id.slice(-6)}`,
    pin_hash: '-',
    role_id,
    ...staff,
  })
  return staff.id ?? row.id
}

/** What the activity log says, oldest first; `before` and `after` are read from their JSON. */
export const activityLog = (
  { db }: Pick<TestApp, 'db'>,
  only: { action?: string; entity?: string; entityId?: string } = {},
) =>
  db
    .select<Row<'audit_logs'>>('SELECT * FROM audit_logs ORDER BY id')
    .filter(
      ({ action, entity, entity_id }) =>
        action === (only.action ?? action) &&
        entity === (only.entity ?? entity) &&
        entity_id === (only.entityId ?? entity_id),
    )
    .map(({ before_json, after_json, ...row }) => ({
      ...row,
      before: before_json && JSON.parse(before_json),
      after: after_json && JSON.parse(after_json),
    }))

/** From here on the calls of the core are made by that person. */
export const signInAs = ({ app, db }: TestApp, userId: string) =>
  app.setUser(loadSession(db, userId))

export function addLocation({ db }: TestApp, location: Partial<NewRow<'locations'>> = {}): string {
  const row = newRow()
  insertRow(db, 'locations', { ...row, name: 'Cabang', ...location })
  return location.id ?? row.id
}
