import type { LocalDb } from '../../db/local-db'
import { SealedSecret } from '../../store/sealed-secret'
import type { OpenStore } from '../../store/store-service'
import { isObject, isText, type JsonObject } from '../../values/json'

/** The owner's account on this phone. Its token never leaves the core. */
export interface OwnerSession {
  token: string
  accountId: string
  name: string
  phoneMasked: string
  email: string | null
  emailConfirmed: boolean
  /** As the cloud gave it; that a session has ended is told by the cloud alone. */
  expiresAt: string | null
}

/** The sample store's session is another than that of the phone's own store. */
const sessions = new WeakMap<LocalDb, SealedSecret<OwnerSession>>()

export function ownerSessionOf(store: OpenStore): SealedSecret<OwnerSession> {
  const known = sessions.get(store.db)
  if (known) return known
  const secret = new SealedSecret<OwnerSession>(store, {
    key: 'owner_session',
    alias: 'dravio_owner_session',
    read: readStoredSession,
  })
  sessions.set(store.db, secret)
  return secret
}

function readStoredSession(stored: unknown): OwnerSession | undefined {
  if (!isObject(stored) || typeof stored.token !== 'string') return
  return {
    token: stored.token,
    accountId: textOf(stored.accountId),
    name: textOf(stored.name),
    phoneMasked: textOf(stored.phoneMasked),
    email: textOrNull(stored.email),
    emailConfirmed: stored.emailConfirmed === true,
    expiresAt: textOrNull(stored.expiresAt),
  }
}

/** From what the cloud answers to a sign-in or a registration. */
export function newOwnerSession({ token, expiresAt, account }: JsonObject): OwnerSession {
  if (!isText(token)) throw new Error('jawaban server tanpa token')
  const none = { accountId: '', name: '', phoneMasked: '', email: null, emailConfirmed: false }
  return mergeAccount(
    { token, ...none, expiresAt: textOrNull(expiresAt) },
    isObject(account) ? account : {},
  )
}

/** What an answer leaves out stays, but nothing counts as confirmed unless it says so. */
export const mergeAccount = (session: OwnerSession, account: JsonObject): OwnerSession => ({
  ...session,
  accountId: textOf(account.id, session.accountId),
  name: textOf(account.name, session.name),
  phoneMasked: isText(account.phone) ? maskOwnerPhone(account.phone) : session.phoneMasked,
  email: 'email' in account ? textOrNull(account.email) : session.email,
  emailConfirmed: account.emailConfirmed === true,
})

const textOf = (value: unknown, otherwise = '') =>
  value === undefined || value === null ? otherwise : String(value)

function textOrNull(value: unknown) {
  if (value === undefined || value === null) return null
  if (typeof value === 'string') return value
  throw new TypeError('No text')
}

/** "+62 812 3456 7890" → "0812-****-7890" */
export function maskOwnerPhone(phone: string) {
  const digits = phone.replace(/\D/g, '')
  if (digits.length < 8) return phone
  const national = digits.replace(/^62/, '0')
  return `${national.slice(0, 4)}-****-${national.slice(-4)}`
}
