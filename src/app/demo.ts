import { createStore, type NewStore } from '../admin/business/store-setup'
import { upgradeKosPengelola } from '../admin/staff/role-upgrades'
import { type LocalDb, openLocalDb } from '../db/local-db'
import { seedSampleKos } from '../kos/home/sample-kos'
import type { Phone } from '../platform/phone'
import { AppContext } from '../store/app-context'
import type { DeviceInfo } from '../store/device-info'
import { hasBusinessProfile } from '../store/first-screen'
import { hashPin } from '../store/pin'
import { loadSession } from '../store/session'
import { StoreService } from '../store/store-service'
import { appIdentity } from '../values/identity'

const FOLDER = 'kos-contoh'
const DATABASE = '/dravio.db'

const sampleStore: NewStore = {
  name: 'Kos Ceria',
  address: '',
  phone: '',
  ownerName: 'Ratna Wulandari',
  username: 'contoh',
  pin: '1234',
  ownerPhone: '',
}

const sampleDevice: DeviceInfo = {
  id: FOLDER,
  model: 'Kos Contoh',
  appVersion: appIdentity.version,
  platform: 'android',
}

/** The sample store, in which people try the app. The phone's own store waits underneath. */
export class DemoContext extends AppContext {
  readonly own: AppContext

  constructor(db: LocalDb, phone: Phone, own: AppContext) {
    super({ db, phone, device: sampleDevice })
    this.own = own
  }
}

/** Who closed the app in the sample store comes back to it: its database is the mark. */
export async function resumeDemo(own: AppContext): Promise<AppContext> {
  if (!phoneInDemo(own.phone).databases.exists(DATABASE)) return own
  try {
    return await openDemo(own)
  } catch (error) {
    own.errorLog.record(error, 'demo')
    return own
  }
}

export async function openDemo(own: AppContext): Promise<DemoContext> {
  const phone = phoneInDemo(own.phone)
  let db: LocalDb | undefined
  try {
    db = openLocalDb(phone.databases.open(DATABASE))
    if (!hasBusinessProfile(db)) await fillSampleStore(db)
    upgradeKosPengelola(db)
    const demo = new DemoContext(db, phone, own)
    demo.setUser(loadSession(db, ownerId(db)))
    return demo
  } catch (error) {
    // Left behind, its file would lead into an empty store at the next start.
    db?.close()
    phone.databases.remove(DATABASE)
    await own.phone.files.remove(FOLDER)
    throw error
  }
}

/** Gives back the phone's own store; nothing of the sample stays. */
export async function leaveDemo(app: AppContext): Promise<AppContext> {
  if (!(app instanceof DemoContext)) return app
  await app.work.stop()
  await app.own.phone.files.remove(FOLDER)
  app.db.close()
  app.phone.databases.remove(DATABASE)
  return app.own
}

async function fillSampleStore(db: LocalDb) {
  const pinHash = await hashPin(sampleStore.pin)
  // Whole or not at all, also when the app is closed meanwhile.
  db.transaction(() => {
    const owner = loadSession(db, createStore(db, sampleStore, pinHash))
    seedSampleKos(new StoreService(db, owner))
  })
}

const ownerId = (db: LocalDb) =>
  db.selectOne<{ id: string }>(
    `SELECT u.id FROM users u JOIN roles r ON r.id = u.role_id
     WHERE r.system_role = 'OWNER' AND u.deleted_at IS NULL ORDER BY u.created_at, u.id LIMIT 1`,
  )!.id

/** The same phone, on which everything is stored in the sample's own folder. */
const phoneInDemo = ({ databases, files, ...phone }: Phone): Phone => ({
  ...phone,
  databases: {
    open: (path) => databases.open(`/${FOLDER}${path}`),
    exists: (path) => databases.exists(`/${FOLDER}${path}`),
    remove: (path) => databases.remove(`/${FOLDER}${path}`),
  },
  files: {
    read: (path) => files.read(`${FOLDER}/${path}`),
    write: (path, content) => files.write(`${FOLDER}/${path}`, content),
    remove: (path) => files.remove(`${FOLDER}/${path}`),
    list: (folder) => files.list(`${FOLDER}/${folder}`),
  },
})
