/*
 * Plays the account side of the cloud in memory: owners register or log in and get a session, and
 * a phone trades the session of a confirmed owner for a token of its own. Sessions and phone
 * tokens lie in separate maps, though both arrive as the bearer of a call: `ownerOf` looks in the
 * first, `deviceOf` in the second, and the token call accepts either. Other parts of the cloud use
 * `deviceOf` to learn which store is calling. What cannot be done is thrown as a `Refusal` with a
 * status, a code and a text for the user.
 */
import { type CloudCall, type CloudCalls, Refusal } from './stand-in'

/**
 * `email` is kept trimmed and in lower case, which the comparisons rely on; `phone` is kept as +62
 * with the number within the country.
 */
interface Account {
  id: string
  name: string
  phone: string
  email: string
  emailConfirmed: boolean
  password: string
  storeId: string
}

/** Owners, their sessions, the tokens of their phones and the e-mails that went out. */
export class Accounts {
  readonly all: Account[] = []
  /** Newest last; the link confirms the address. */
  readonly confirmations: { email: string; link: string }[] = []
  /** The mail service is down. */
  sendsNoMail = false
  /**
   * Each session points to the account object itself, so a confirmed e-mail or a changed address
   * counts at once in sessions that are already open.
   */
  readonly #sessions = new Map<string, Account>()
  /**
   * An expired token stays in here with its mark, which is how `deviceOf` tells it from an unknown
   * one.
   */
  readonly #tokens = new Map<string, Device>()

  readonly calls: CloudCalls = {
    'POST /api/v1/accounts/auth/register': ({ body }) => {
      // Throws before anything is stored, so a refused registration leaves no account behind. A
      // new owner is signed in at once, even before the e-mail is confirmed.
      const account = this.#newAccount(body)
      this.all.push(account)
      return { ...this.#open(account), emailSent: this.#mail(account) }
    },
    'POST /api/v1/accounts/auth/login': ({ body: { login, password } }) => {
      const account = this.all.find((known) => isCalled(known, String(login)))
      if (account?.password !== password) {
        throw new Refusal(401, 'WRONG_LOGIN', 'No. HP, e-mail, atau kata sandi salah.')
      }
      return this.#open(account as Account)
    },
    'POST /api/v1/accounts/auth/forgot': () => ({}),
    'GET /api/v1/accounts/auth/me': (call) => viewOf(this.ownerOf(call)),
    'POST /api/v1/accounts/auth/email': (call) => {
      const account = this.ownerOf(call)
      this.#checkPassword(account, call.body.password)
      // The owner's present address counts as taken too, so entering the same one again is
      // refused.
      this.#checkFree(call.body.email)
      // The new address has to be confirmed anew. Until then the owner can log in by phone number
      // but not by e-mail, and a session yields no phone token.
      Object.assign(account, { email: keyOf(call.body.email), emailConfirmed: false })
      return { emailSent: this.#mail(account) }
    },
    'POST /api/v1/accounts/auth/resend-confirmation': (call) => ({
      emailSent: this.#mail(this.ownerOf(call)),
    }),
    'POST /api/v1/accounts/auth/password': (call) => {
      const account = this.ownerOf(call)
      this.#checkPassword(account, call.body.currentPassword)
      account.password = passwordOf(call.body.newPassword)
      // The session that made the change stays open and the account's others end; phone tokens are
      // not touched.
      this.#endSessions(account, call.bearer)
    },
    'POST /api/v1/accounts/auth/logout': ({ bearer = '' }) => void this.#sessions.delete(bearer),
    'POST /api/v1/accounts/auth/logout-all': (call) => this.#endSessions(this.ownerOf(call)),
    'GET /konfirmasi/:id': ({ params }) => {
      this.confirm(this.all.find(({ id }) => id === params.id)?.email)
      return new Response('E-mail terkonfirmasi.')
    },
    'POST /api/v1/devices/token': ({ bearer = '', body }) => {
      const account = this.#sessions.get(bearer)
      const device = this.#tokens.get(bearer)
      // The owner of an unconfirmed account falls through to the refusal below, as a session's
      // bearer is not among the phone tokens.
      if (account?.emailConfirmed) return { token: this.tokenFor(account, String(body.deviceId)) }
      // A known token can be renewed even when it has expired. The copy gives the new token a
      // fresh mark while the old one keeps its own.
      if (device) return { token: this.#issue({ ...device, expired: false }) }
      throw new Refusal(401, 'UNAUTHENTICATED', 'Masuk ke akun pemilik dulu.')
    },
  }

  /** The owner opens the link in the newest e-mail. */
  confirm(email = this.confirmations.at(-1)?.email) {
    for (const account of this.all) if (account.email === email) account.emailConfirmed = true
  }

  /** For a phone that starts with a token. */
  tokenFor = ({ storeId }: Account, deviceId: string) =>
    this.#issue({ storeId, deviceId, expired: false })

  /** Every phone's, until it is renewed. */
  expireTokens() {
    for (const device of this.#tokens.values()) device.expired = true
  }

  /** Who calls with an account's session. */
  ownerOf({ bearer = '' }: CloudCall) {
    const account = this.#sessions.get(bearer)
    if (account) return account
    throw new Refusal(401, 'UNAUTHENTICATED', 'Sesi akun berakhir. Masuk lagi.')
  }

  /** Which phone calls, and of which store. */
  deviceOf({ bearer = '' }: CloudCall): Device {
    const device = this.#tokens.get(bearer)
    if (device && !device.expired) return device
    // Has its own code, so that a phone can tell a token to be renewed from not being connected at
    // all.
    if (device) throw new Refusal(401, 'TOKEN_EXPIRED', 'Token HP ini kedaluwarsa.')
    throw new Refusal(401, 'UNAUTHENTICATED', 'HP ini belum tersambung.')
  }

  /**
   * Ends the sessions of all owners; phones keep their tokens.
   */
  endSessions() {
    this.#sessions.clear()
  }

  /**
   * Builds the account without storing it. Terms, e-mail, phone and password are checked in this
   * order, and the first that fails decides the refusal.
   */
  #newAccount({ name, phone, email, password, acceptTerms }: CloudCall['body']): Account {
    if (acceptTerms !== true) throw new Refusal(400, 'TERMS', 'Setujui syarat layanan dulu.')
    this.#checkFree(email)
    if (this.all.some((known) => digitsOf(known.phone) === digitsOf(String(phone)))) {
      throw new Refusal(409, 'PHONE_TAKEN', 'No. HP ini sudah punya akun. Masuk saja.')
    }
    // The phone gets one form however it was typed: "0812 1111 2222" becomes "+6281211112222".
    return {
      id: crypto.randomUUID(),
      name: String(name),
      phone: `+62${digitsOf(String(phone))}`,
      email: keyOf(email),
      emailConfirmed: false,
      password: passwordOf(password),
      storeId: crypto.randomUUID(),
    }
  }

  #checkFree(email: unknown) {
    if (this.all.some((known) => known.email === keyOf(email))) {
      throw new Refusal(409, 'EMAIL_TAKEN', 'E-mail ini sudah punya akun. Masuk saja.')
    }
  }

  #checkPassword(account: Account, password: unknown) {
    if (account.password !== password) {
      throw new Refusal(403, 'WRONG_PASSWORD', 'Kata sandi sekarang salah.')
    }
  }

  /**
   * Adds a session beside the earlier ones, so an owner can be signed in at several places.
   */
  #open(account: Account) {
    const token = newSecret()
    this.#sessions.set(token, account)
    return { token, expiresAt: null, account: viewOf(account) }
  }

  /**
   * Without `kept` every session of the account ends. A Map may lose entries while it is being
   * walked through; the remaining ones are still visited.
   */
  #endSessions(account: Account, kept?: string) {
    for (const [token, owner] of this.#sessions) {
      if (owner === account && token !== kept) this.#sessions.delete(token)
    }
  }

  /**
   * Tells whether the mail went out. When the service is down nothing is recorded and nothing is
   * thrown, so the account or the new address stays and the caller passes the result on as
   * `emailSent`.
   */
  #mail({ id, email }: Account) {
    if (this.sendsNoMail) return false
    this.confirmations.push({ email, link: `/konfirmasi/${id}` })
    return true
  }

  #issue(device: Device) {
    const token = newSecret()
    this.#tokens.set(token, device)
    return token
  }
}

/**
 * What a phone's token stands for. `expired` is changed in place, in the object that the token map
 * holds.
 */
export interface Device {
  storeId: string
  deviceId: string
  expired: boolean
}

/**
 * What an owner gets to see of the account; the password and the store's id stay out.
 */
const viewOf = ({ id, name, phone, email, emailConfirmed }: Account) => ({
  id,
  name,
  phone,
  email,
  emailConfirmed,
})

const newSecret = () => `${crypto.randomUUID()}-${crypto.randomUUID()}`

const keyOf = (email: unknown) => String(email).trim().toLowerCase()

/** Without what stands before the number within the country. */
const digitsOf = (phone: string) => phone.replace(/\D/g, '').replace(/^(62|0)/, '')

/** An address works once it is confirmed. */
const isCalled = ({ phone, email, emailConfirmed }: Account, login: string) =>
  login.includes('@')
    ? emailConfirmed && email === keyOf(login)
    : digitsOf(phone) === digitsOf(login)

/**
 * Blanks count, as nothing is trimmed: "rahasia" with 7 signs is refused, "rahasia-1" with 9
 * passes.
 */
function passwordOf(password: unknown) {
  if (String(password).length >= 8) return String(password)
  throw new Refusal(400, 'SHORT_PASSWORD', 'Kata sandi minimal 8 huruf.')
}
