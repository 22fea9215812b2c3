import type { LocalDb } from '../db/local-db'
import {
  ApiStatusError,
  answerOf,
  type HttpMethod,
  type HttpRequest,
  type HttpResult,
  HttpTransport,
  isAccepted,
} from '../platform/http-transport'
import type { Phone } from '../platform/phone'
import { AppError } from '../values/app-error'
import { appIdentity, cloudUrl } from '../values/identity'
import { isObject, isText, type JsonObject } from '../values/json'
import type { DeviceInfo } from './device-info'
import { SealedSecret } from './sealed-secret'

/** As whom the app calls: this phone with its own token, nobody, or the owner's account. */
export type Caller = 'phone' | 'nobody' | { session: string }

export interface CallOptions {
  as?: Caller
  body?: JsonObject
  timeoutMs?: number
  /**
   * Without anything readable in its answer the call has failed, whatever the status says. For "any"
   * it may be empty, but no web page: a WiFi that wants a sign-in first shows one to every call.
   */
  needsAnswer?: boolean | 'any'
}

interface ClientParts {
  db: LocalDb
  phone: Phone
  device: DeviceInfo
  /** Of the sample store: the phone's own one. */
  own?: object
}

type TokenCheck = (as: Caller) => Promise<boolean>

type PhoneRequest = Omit<HttpRequest, 'token'>

/**
 * The one way to the cloud: `await app.cloud.callJson('GET', '/api/v1/sync/devices')`. It knows this
 * phone's token, and renews an expired one once for all who meet it. Nothing else is tried again:
 * whoever calls decides that. A token is never part of an error or of what is logged.
 */
export class ApiClient {
  readonly device: DeviceInfo
  /** In the sample store nothing comes from or goes to the cloud. */
  readonly isSample: boolean
  readonly #transport: HttpTransport
  readonly #token: SealedSecret<string>
  #requesting: Promise<string | undefined> | undefined
  #isRefused = false

  constructor({ db, phone, device, own }: ClientParts) {
    this.device = device
    this.isSample = own !== undefined
    this.#transport = new HttpTransport(phone.network, cloudUrl)
    this.#token = new SealedSecret(
      { db, phone },
      {
        key: 'api_token',
        alias: 'dravio_api_token',
        read: (stored) => (isText(stored) ? stored : undefined),
        keepsUnreadable: true,
      },
    )
  }

  get baseUrl() {
    return this.#transport.baseUrl
  }

  /** undefined: no owner has connected this phone. What runs by itself then calls nobody. */
  apiToken() {
    return this.#token.load()
  }

  /** Also when the cloud no longer renews the one that is here. */
  async needsToken() {
    return this.#isRefused || !(await this.apiToken())
  }

  /** The answer's fields; a refusal is an `ApiStatusError`, silence SERVER_UNREACHABLE. */
  async callJson(
    method: 'GET' | 'POST' | 'PUT',
    path: string,
    { as = 'phone', body = {}, timeoutMs, needsAnswer }: CallOptions = {},
  ): Promise<JsonObject> {
    const request = {
      ...(method !== 'GET' && { body }),
      ...(timeoutMs !== undefined && { timeoutMs }),
    }
    const result = await this.#send(method, path, request, as)
    const isAnswer = needsAnswer === 'any' ? !isWebPage(result) : !needsAnswer || hasFields(result)
    if (isAccepted(result) && !isAnswer) throw unreadableAnswer()
    return answerOf(result)
  }

  /** For callers that judge status and headers themselves. */
  request(
    method: HttpMethod,
    path: string,
    request?: PhoneRequest,
    as?: Caller,
  ): Promise<HttpResult> {
    return this.#send(method, path, request, as)
  }

  async sendBytes(
    method: 'PUT' | 'DELETE',
    path: string,
    request?: Pick<PhoneRequest, 'bytes' | 'contentType' | 'timeoutMs'>,
  ): Promise<JsonObject> {
    const result = await this.#send(method, path, request)
    if (isAccepted(result) && isWebPage(result)) throw unreadableAnswer()
    return answerOf(result)
  }

  /** A picture may take its time on a slow line. */
  async getBytes(path: string) {
    const result = await this.#send('GET', path, {
      headers: { accept: 'image/*, application/json' },
      timeoutMs: 60_000,
    })
    if (!isAccepted(result)) throw new ApiStatusError(result.status, result.json)
    if (isWebPage(result)) throw unreadableAnswer()
    return { bytes: result.bytes, type: result.headers.get('content-type') ?? 'image/jpeg' }
  }

  /**
   * `bearer` is the session of an owner whose e-mail is confirmed, or the token to be renewed. Who
   * asks meanwhile gets the same new one: of two, the cloud might only know the last. undefined:
   * `isRight` said no to the new token, and the old one stays.
   */
  requestApiToken(bearer: string, isRight?: TokenCheck): Promise<string | undefined> {
    this.#requesting ??= this.#newToken(bearer, isRight).finally(() => {
      this.#requesting = undefined
    })
    return this.#requesting
  }

  async #newToken(bearer: string, isRight?: TokenCheck) {
    const { id, model, platform, appVersion } = this.device
    const { token } = await this.callJson('POST', '/api/v1/devices/token', {
      as: { session: bearer },
      body: { deviceId: id, model, platform, appVersion, app: appIdentity.application },
      needsAnswer: true,
    })
    if (!isText(token)) throw unreadableAnswer()
    if (isRight && !(await isRight({ session: token }))) return undefined
    this.#isRefused = false
    await this.#token.save(token)
    return token
  }

  async #send(
    method: HttpMethod,
    path: string,
    request: PhoneRequest = {},
    as: Caller = 'phone',
  ): Promise<HttpResult> {
    const sendWith = (token: string | undefined) =>
      this.#transport.request(method, path, { ...request, token })
    if (as === 'nobody') return sendWith(undefined)
    if (as !== 'phone') return sendWith(as.session)
    const token = await this.apiToken()
    const result = await sendWith(token)
    if (!token || !isExpired(result)) return result
    const renewed = await this.#renew(token)
    return renewed ? sendWith(renewed) : result
  }

  /** undefined: it was refused, and the expired token stays for another try. */
  async #renew(expired: string): Promise<string | undefined> {
    // Another call may have been through this while ours was on its way.
    if (this.#token.current !== expired) return this.#token.current
    try {
      return await this.requestApiToken(expired)
    } catch (error) {
      if (!(error instanceof ApiStatusError)) throw error
      this.#isRefused = error.status === 401 || error.status === 403
      return undefined
    }
  }
}

const isExpired = (result: HttpResult) =>
  !isAccepted(result) && isObject(result.json) && result.json.code === 'TOKEN_EXPIRED'

const hasFields = ({ json }: HttpResult) => isObject(json) || Array.isArray(json)

export const isWebPage = ({ bytes }: HttpResult) =>
  new TextDecoder().decode(bytes.subarray(0, 100)).trimStart().startsWith('<')

export const unreadableAnswer = () =>
  new AppError('ANSWER_UNREADABLE', 'Jawaban server tidak terbaca. Coba lagi sebentar lagi.')
