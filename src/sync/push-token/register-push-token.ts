import type { LocalDb } from '../../db/local-db'
import type { AppContext } from '../../store/app-context'
import { SECOND } from '../../store/periodic-work'
import type { UserSession } from '../../store/session'
import { loadSyncSettings } from '../../store/sync-settings'
import type { JsonObject } from '../../values/json'
import { withRegistration } from '../sync-call'

/** Holds as whom the cloud knows this phone's messages; empty when it knows of none. */
const SENT = 'push_token_sent'

const running = new WeakMap<LocalDb, Promise<void>>()

/**
 * Tells the cloud where messages reach this phone, and who uses it, whenever that has changed. What
 * fails is tried again the next time; nobody is told.
 */
export function registerPushToken(app: AppContext): Promise<void> {
  const { db } = app
  const run =
    running.get(db) ??
    register(app)
      .catch(() => {})
      .finally(() => running.delete(db))
  running.set(db, run)
  return run
}

async function register(app: AppContext) {
  const { db, cloud, phone, session } = app
  const { enabled, deviceId } = loadSyncSettings(db)
  const sent = db.readMeta(SENT) ?? ''
  const isConnected = deviceId !== null && (await cloud.apiToken()) !== undefined
  if (!enabled || !isConnected) {
    if (!sent) return
    if (isConnected) await send(app, { token: '' })
    return db.writeMeta(SENT, '')
  }
  const token = await phone.push.token()
  if (!token) return
  const [cashier, roles] = [canCheckout(session), rolesOf(session)]
  const signature = [deviceId, token, Number(cashier), session?.userId ?? 'null', roles].join('|')
  if (signature === sent) return
  await send(app, { token, cashier, ...(session && { userId: session.userId }), roles })
  db.writeMeta(SENT, signature)
}

/** Whatever is answered will do, but for the web page of a WiFi that wants a sign-in first. */
const send = (app: AppContext, body: JsonObject) =>
  withRegistration(app, () =>
    app.cloud.callJson('POST', '/api/v1/sync/push-token', {
      body,
      timeoutMs: 30 * SECOND,
      needsAnswer: 'any',
    }),
  )

const rolesOf = (session: UserSession | undefined) =>
  session?.systemRole ? [session.systemRole] : []

const canCheckout = (session: UserSession | undefined) =>
  session !== undefined &&
  (session.systemRole === 'OWNER' ||
    session.systemRole === 'ADMIN' ||
    session.permissions.has('sales.checkout'))
