import type { LocalDb } from '../../db/local-db'
import { ApiStatusError } from '../../platform/http-transport'
import type { Caller } from '../../store/api-client'
import type { OpenStore } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { emailProblem, plainPhone } from '../../values/account-rules'
import { AppError } from '../../values/app-error'
import { appIdentity } from '../../values/identity'
import { isText, type JsonObject } from '../../values/json'
import { ownerNameProblem, ownerPhoneProblem, passwordProblem, termsProblem } from './account-rules'
import { forgetSnooze } from './account-view'
import { leadsToOwnStore } from './own-store'
import { mergeAccount, newOwnerSession, type OwnerSession, ownerSessionOf } from './owner-session'

/** How things stand after a step: what the screen says and where it leads follow from it. */
export interface AccountState {
  emailConfirmed: boolean
  /** The house is shared, and this phone has the token for it. */
  linksWork: boolean
}

export async function signInOwner(store: OpenStore, typed: string, password: string) {
  const login = typed.trim()
  if (!login || !password) {
    throw new AppError('VALIDATION', 'Isi no. HP atau e-mail, lalu kata sandi.')
  }
  const answer = await ask(store, 'POST', 'login', {
    ...loginFields(login),
    password,
    ...callerFields(store),
  })
  await ownerSessionOf(store).save(newOwnerSession(answer))
  return connectPhone(store)
}

export interface NewOwner {
  name: string
  phone: string
  email: string
  password: string
  acceptTerms: boolean
}

export async function registerOwner(store: OpenStore, owner: NewOwner) {
  checkNewOwner(owner)
  const email = owner.email.trim()
  const deviceToken = await store.cloud.apiToken()
  const register = async () => {
    const answer = await ask(store, 'POST', 'register', {
      name: owner.name.trim(),
      phone: plainPhone(owner.phone),
      email,
      password: owner.password,
      acceptTerms: owner.acceptTerms,
      ...callerFields(store),
      ...(deviceToken && { deviceToken }),
    })
    await ownerSessionOf(store).save(newOwnerSession(answer))
    return connectPhone(store)
  }
  return doOnce(store, `register ${email}`, register, () =>
    signInOwner(store, owner.phone, owner.password),
  )
}

/** What was asked for, and nobody knows whether it reached the cloud. */
const unanswered = new WeakMap<LocalDb, string>()

/**
 * On a bad line an answer alone may be lost: the next try is refused, as it was done already. Then
 * `ifDone` says how it stands, or fails when it was not done after all.
 */
async function doOnce<T>(
  { db }: OpenStore,
  what: string,
  work: () => Promise<T>,
  ifDone: () => Promise<T>,
): Promise<T> {
  try {
    return await work()
  } catch (error) {
    const isRefused = error instanceof ApiStatusError && error.status < 500
    if (!isRefused) unanswered.set(db, what)
    if (!isRefused || unanswered.get(db) !== what) throw error
    return ifDone().catch(() => {
      throw error
    })
  }
}

function checkNewOwner({ name, phone, email, password, acceptTerms }: NewOwner) {
  const problems = {
    name: ownerNameProblem(name),
    phone: ownerPhoneProblem(phone),
    email: emailProblem(email),
    password: passwordProblem(password),
    acceptTerms: termsProblem(acceptTerms),
  }
  for (const [field, problem] of Object.entries(problems)) {
    if (problem) throw new AppError('VALIDATION', problem).at(field)
  }
}

/** Gives the text that tells where the link went. */
export async function sendPasswordLink(store: OpenStore, typed: string) {
  const { message } = await ask(store, 'POST', 'forgot', loginFields(typed.trim()))
  return isText(message)
    ? message
    : 'Bila akun ini punya e-mail yang sudah dikonfirmasi, tautan untuk membuat kata sandi baru sudah dikirim ke e-mail itu.'
}

/** Asks the cloud how the account stands, for one whether its e-mail is confirmed by now. */
export async function refreshOwner(store: OpenStore) {
  await asOwner(store, async (session, call) => {
    const account = await call('GET', 'me')
    await changeSession(store, session, (current) => mergeAccount(current, account))
  })
  return connectPhone(store)
}

/** Says whether the link was sent to the new address. */
export const changeOwnerEmail = (store: OpenStore, typed: string, password: string) =>
  asOwner(store, async (session, call) => {
    const email = typed.trim()
    const address = email.toLowerCase()
    const change = async () => {
      const { emailSent } = await call('POST', 'email', { password, email })
      return emailSent === true
    }
    const isSent = await doOnce(store, 'email', change, async () => {
      const account = await call('GET', 'me')
      if (account.email !== address) throw new Error('Still the old one')
      return true
    })
    const changed = { email: address, emailConfirmed: false }
    await changeSession(store, session, (current) => mergeAccount(current, changed))
    return isSent
  })

/** Says whether it was sent. */
export const resendConfirmation = (store: OpenStore) =>
  asOwner(store, async (_, call) => {
    const { emailSent } = await call('POST', 'resend-confirmation')
    return emailSent === true
  })

export const changeOwnerPassword = (store: OpenStore, present: string, next: string) =>
  asOwner(store, async (_, call) => {
    const changeFrom = async (currentPassword: string) => {
      await call('POST', 'password', { currentPassword, newPassword: next })
    }
    // Only who has the new one already may change from it.
    await doOnce(
      store,
      'password',
      () => changeFrom(present),
      () => changeFrom(next),
    )
  })

/** Here at once; the cloud hears of it if it can. */
export async function signOutOwner(store: OpenStore) {
  const secret = ownerSessionOf(store)
  const session = await secret.load()
  await secret.save(undefined)
  if (session) ask(store, 'POST', 'logout', {}, { session: session.token }).catch(() => {})
}

export const signOutOwnerEverywhere = (store: OpenStore) =>
  asOwner(store, async (session, call) => {
    await call('POST', 'logout-all')
    await forgetSession(store, session)
  })

/**
 * A phone whose owner has confirmed their e-mail gets a token of its own. Where that fails it is
 * tried again later: the account works without it. That of another business is of no use here.
 */
async function connectPhone(store: OpenStore): Promise<AccountState> {
  const session = await ownerSessionOf(store).load()
  const emailConfirmed = session?.emailConfirmed ?? false
  if (session && emailConfirmed && (await store.cloud.needsToken())) {
    const isRight = (as: Caller) => leadsToOwnStore(store, as)
    const token = await store.cloud.requestApiToken(session.token, isRight).catch(() => null)
    if (token === undefined) {
      await signOutOwner(store)
      throw otherBusiness()
    }
    if (token) forgetSnooze(store.db)
  }
  const linksWork = loadSyncSettings(store.db).enabled && !(await store.cloud.needsToken())
  return { emailConfirmed, linksWork }
}

const otherBusiness = () =>
  new AppError(
    'OTHER_STORE',
    'Akun ini milik usaha lain. Masuk dengan akun pemilik usaha di HP ini, atau matikan sinkron dulu.',
  )

/** For the owner who opened the link in their mail while the app was closed or had no network. */
export async function connectPhoneLater(store: OpenStore) {
  const session = await ownerSessionOf(store).load()
  if (!session || !(await store.cloud.needsToken())) return
  await (session.emailConfirmed ? connectPhone(store) : refreshOwner(store)).catch(() => {})
}

type AccountCall = (method: 'GET' | 'POST', name: string, body?: JsonObject) => Promise<JsonObject>

/** For what only the account's owner may ask. A session that has ended is forgotten here, too. */
async function asOwner<T>(
  store: OpenStore,
  work: (session: OwnerSession, call: AccountCall) => Promise<T>,
): Promise<T> {
  const session = await ownerSessionOf(store).load()
  if (!session) throw new AppError('NO_ACCOUNT', 'Masuk ke Akun pemilik dulu.')
  try {
    return await work(session, (method, name, body) =>
      ask(store, method, name, body, { session: session.token }),
    )
  } catch (error) {
    if (error instanceof AppError && error.code === 'UNAUTHENTICATED') {
      await forgetSession(store, session)
    }
    throw error
  }
}

/** Not when somebody has signed in anew since then. */
async function changeSession(
  store: OpenStore,
  { token }: OwnerSession,
  change: (current: OwnerSession) => OwnerSession | undefined,
) {
  const secret = ownerSessionOf(store)
  if (secret.current?.token === token) await secret.save(change(secret.current))
}

const forgetSession = (store: OpenStore, session: OwnerSession) =>
  changeSession(store, session, () => undefined)

async function ask(
  { cloud }: OpenStore,
  method: 'GET' | 'POST',
  name: string,
  body: JsonObject = {},
  as: Caller = 'nobody',
) {
  try {
    return await cloud.callJson(method, `/api/v1/accounts/auth/${name}`, {
      as,
      body,
      needsAnswer: tellsNothing.has(name) ? 'any' : true,
    })
  } catch (error) {
    if (!isUnreachable(error)) throw error
    throw new AppError(
      'SERVER_UNREACHABLE',
      'Butuh internet untuk masuk. Pekerjaan kos tetap bisa dikerjakan.',
    )
  }
}

/** Their status is all there is to know. */
const tellsNothing = new Set(['forgot', 'password', 'logout', 'logout-all'])

const isUnreachable = (error: unknown) =>
  error instanceof AppError && error.code === 'SERVER_UNREACHABLE'

const loginFields = (login: string) => ({ login, ...(!login.includes('@') && { phone: login }) })

const callerFields = ({ cloud }: OpenStore) => ({
  client: 'APP',
  deviceName: cloud.device.model,
  app: appIdentity.application,
})
