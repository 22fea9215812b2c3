import { createStore, type NewStore } from '../admin/business/store-setup'
import { upgradeKosPengelola } from '../admin/staff/role-upgrades'
import { insertStaff } from '../admin/staff/staff-accounts'
import { type LocalDb, openLocalDb } from '../db/local-db'
import { sampleHouse, seedSampleKos } from '../kos/home/sample-kos'
import { setStaffRights } from '../kos/staff-jobs/staff-jobs'
import { notAvailable } from '../platform/not-available'
import type { Phone } from '../platform/phone'
import { browserUpdate } from '../platform/update'
import { AppContext } from '../store/app-context'
import type { DeviceInfo } from '../store/device-info'
import { hasBusinessProfile } from '../store/first-screen'
import { DATABASE } from '../store/live-database'
import { hashPin } from '../store/pin'
import { loadSession } from '../store/session'
import { StoreService } from '../store/store-service'
import { appIdentity } from '../values/identity'
import { samplePin } from '../values/sample-pin'
import { DEMO_FOLDER } from './store-files'

const sampleStore: NewStore = {
  name: 'Kos Ceria',
  address: sampleHouse.address,
  phone: sampleHouse.ownerPhone,
  ownerName: 'Ratna Wulandari',
  username: 'contoh',
  pin: samplePin,
  ownerPhone: sampleHouse.ownerPhone,
}

const sampleDevice: DeviceInfo = {
  id: DEMO_FOLDER,
  model: 'Kos Contoh',
  appVersion: appIdentity.version,
  platform: 'android',
}

/** The sample store, in which people try the app. The phone's own store waits underneath. */
export async function openDemo(own: AppContext): Promise<AppContext> {
  const phone = phoneInDemo(own.phone)
  let db: LocalDb | undefined
  try {
    db = openLocalDb(phone.databases.open(DATABASE))
    const demo = new AppContext({ db, phone, device: sampleDevice, own })
    if (!hasBusinessProfile(db)) await fillSampleStore(demo)
    upgradeKosPengelola(db)
    demo.setUser(loadSession(db, ownerId(db)))
    return demo
  } catch (error) {
    // Left behind, its file would lead into an empty store at the next start.
    db?.close()
    phone.databases.remove(DATABASE)
    await own.phone.files.remove(DEMO_FOLDER)
    throw error
  }
}

/** Gives back the phone's own store; nothing of the sample stays. */
export async function leaveDemo(app: AppContext): Promise<AppContext> {
  if (!app.own) return app
  await app.work.stop()
  await app.own.phone.files.remove(DEMO_FOLDER)
  app.db.close()
  app.phone.databases.remove(DATABASE)
  return app.own
}

async function fillSampleStore(demo: AppContext) {
  const { db } = demo
  const pinHash = await hashPin(sampleStore.pin)
  // Whole or not at all, also when the app is closed meanwhile.
  db.transaction(() => {
    const owner = loadSession(db, createStore(db, sampleStore, pinHash))
    const store = new StoreService(demo, owner)
    seedSampleKos(store)
    setStaffRights(store, insertStaff(store, guard(db), pinHash), { job: 'SATPAM' })
  })
}

/** Whoever signs in as the guard sees what guards see. */
const guard = (db: LocalDb) => ({
  name: 'Agus Widodo',
  username: 'agus',
  phone: sampleHouse.guardPhone,
  courier: false,
  roleId: db.selectOne<{ id: string }>("SELECT id FROM roles WHERE system_role = 'PETUGAS'")!.id,
})

const ownerId = (db: LocalDb) =>
  db.selectOne<{ id: string }>(
    `SELECT u.id FROM users u JOIN roles r ON r.id = u.role_id
     WHERE r.system_role = 'OWNER' AND u.deleted_at IS NULL ORDER BY u.created_at, u.id LIMIT 1`,
  )!.id

const noNetwork = async () => {
  throw notAvailable('Kos Contoh tanpa internet')
}

/**
 * The same phone, on which everything is stored in the sample's own folder and nothing comes from
 * or goes to the network. Each part is named, so that a new one cannot pass in unseen.
 */
const phoneInDemo = ({
  databases,
  files,
  keystore,
  device,
  bluetooth,
  location,
  appFile,
}: Phone): Phone => ({
  keystore,
  device,
  bluetooth,
  location,
  appFile,
  network: noNetwork,
  push: {
    start: noNetwork,
    requestPermission: async () => {},
    token: async () => undefined,
    next: () => new Promise(() => {}),
  },
  update: browserUpdate(),
  databases: {
    open: (path) => databases.open(`/${DEMO_FOLDER}${path}`),
    exists: (path) => databases.exists(`/${DEMO_FOLDER}${path}`),
    remove: (path) => databases.remove(`/${DEMO_FOLDER}${path}`),
    write: (path, content) => databases.write(`/${DEMO_FOLDER}${path}`, content),
  },
  async copies() {
    throw notAvailable('Kos Contoh tidak perlu dicadangkan.')
  },
  files: {
    open: (path) => files.open(`${DEMO_FOLDER}/${path}`),
    read: (path) => files.read(`${DEMO_FOLDER}/${path}`),
    write: (path, content) => files.write(`${DEMO_FOLDER}/${path}`, content),
    writeInPieces: (path, pieces) => files.writeInPieces(`${DEMO_FOLDER}/${path}`, pieces),
    remove: (path) => files.remove(`${DEMO_FOLDER}/${path}`),
    list: (folder) => files.list(`${DEMO_FOLDER}/${folder}`),
  },
})
