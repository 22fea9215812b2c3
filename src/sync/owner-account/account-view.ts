import { appClock, isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { isStoreSetUp } from '../../store/first-screen'
import { hasPassed } from '../../store/periodic-work'
import type { UserSession } from '../../store/session'
import type { OpenStore, StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { normalizeIdPhone } from '../../values/account-rules'
import { ownerSessionOf } from './owner-session'

type Asking = OpenStore & { session: UserSession | undefined }

/** Staff have nothing to do with it, and the sample store has no owner to sign in. */
const isOffered = ({ db, session, cloud }: Asking) =>
  !cloud.isSample && (session ? session.systemRole === 'OWNER' : !isStoreSetUp(db))

export async function ownerAccountView(store: Asking) {
  const session = isOffered(store) ? await ownerSessionOf(store).load() : undefined
  return {
    isOffered: isOffered(store),
    isConnected: !(await store.cloud.needsToken()),
    account: session && {
      name: session.name,
      phoneMasked: session.phoneMasked,
      email: session.email,
      emailConfirmed: session.emailConfirmed,
      helpText: `Halo, saya ${session.name} pemilik ${businessName(store.db)}. E-mail konfirmasi Akun Dravio belum masuk ke ${session.email ?? '-'}. No. HP ${session.phoneMasked}.`,
    },
  }
}

const businessName = (db: LocalDb) =>
  db.selectOne<{ name: string }>('SELECT name FROM business_profile LIMIT 1')?.name ?? ''

/** What the store knows of its owner already. */
export function newOwnerStart({ db, session }: StoreService) {
  const owner = db.selectOne<{ name: string; phone: string | null }>(
    `SELECT u.name, u.phone FROM users u JOIN roles r ON r.id = u.role_id
     WHERE r.system_role = 'OWNER' AND u.deleted_at IS NULL ORDER BY u.created_at, u.id LIMIT 1`,
  )
  const shop = db.selectOne<{ phone: string | null }>('SELECT phone FROM business_profile LIMIT 1')
  const phone = normalizeIdPhone(owner?.phone) ?? normalizeIdPhone(shop?.phone)
  return { name: owner?.name ?? session.name, phone: phone?.replace('+62', '0') ?? '' }
}

const SNOOZE_KEY = 'owner_prompt_until'
const SNOOZE_MS = 7 * 24 * 60 * 60 * 1000

/**
 * Whether the home leads the owner on to their tenants' links, which work once the house is shared. Who
 * has switched sync off again is not asked: the phone keeps its id.
 */
export function ownerPromptNeeded(store: StoreService) {
  const { db } = store
  const until = Date.parse(db.readMeta(SNOOZE_KEY) ?? '')
  const isDue = hasPassed(SNOOZE_MS, until - SNOOZE_MS)
  const isDone = db.readMeta('api_token') && loadSyncSettings(db).deviceId !== null
  return isOffered(store) && isDue && !isDone
}

export const snoozeOwnerPrompt = ({ db }: StoreService) =>
  db.writeMeta(SNOOZE_KEY, isoUtc(new Date(appClock().getTime() + SNOOZE_MS)))

/** "Nanti" was said of one step, not of the next. */
export const forgetSnooze = (db: LocalDb) => db.writeMeta(SNOOZE_KEY, '')
