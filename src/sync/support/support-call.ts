/*
 * Carries the requests to the support service and turns its answers into results or errors.
 * `callSupport` adds the install key and picks the kind of token, and `callForTicket` builds on it
 * for posts that must return a ticket. What comes back unusable is thrown as an `ApiStatusError`,
 * whose status tells the send queue whether to try again.
 */
import type { LocalDb } from '../../db/local-db'
import {
  ApiStatusError,
  type HttpMethod,
  type HttpRequest,
  type HttpResult,
  isAccepted,
} from '../../platform/http-transport'
import { isWebPage } from '../../store/api-client'
import type { OpenStore } from '../../store/store-service'
import { isObject, isText, type JsonObject } from '../../values/json'

const TICKETS = '/api/v1/support/tickets'
const INSTALL_KEY = 'support_install_key'

/** The makers know a phone by a key of its own, as one without an account has questions, too. */
export async function callSupport(
  { db, cloud }: OpenStore,
  method: HttpMethod,
  path = '',
  { headers, ...request }: Omit<HttpRequest, 'token'> = {},
): Promise<HttpResult> {
  // The caller's headers are spread last and win over the install header if they share its name.
  const result = await cloud.request(
    method,
    TICKETS + path,
    { ...request, headers: { 'X-Dravio-Install': installKey(db), ...headers } },
    // Whoever was cut off has the more to report.
    (await cloud.needsToken()) ? 'nobody' : 'phone',
  )
  if (isAccepted(result) && isWebPage(result)) throw badAnswer()
  // 304 is no error: it says that the caller's copy is still current, and brings no new data.
  if (!isAccepted(result) && result.status !== 304) throw refusalOf(result)
  return result
}

export async function callForTicket(
  store: OpenStore,
  path: string,
  body: JsonObject,
): Promise<TicketJson> {
  const { json } = await callSupport(store, 'POST', path, { body })
  if (!isTicket(json)) throw badAnswer()
  return json
}

/** A report as the makers tell it. */
export type TicketJson = JsonObject & { number: string }

export const isTicket = (json: unknown): json is TicketJson => isObject(json) && isText(json.number)

/**
 * Only looks, whereas `installKey` creates a key when there is none.
 */
export const hasInstallKey = (db: LocalDb) => db.readMeta(INSTALL_KEY) !== undefined

function installKey(db: LocalDb) {
  const stored = db.readMeta(INSTALL_KEY) ?? ''
  if (/^[A-Za-z0-9_-]{32,128}$/.test(stored)) return stored
  // 32 random bytes give 44 base64 characters, one of them padding. Without it 43 remain, which
  // pass the check above on the next read.
  const key = urlSafeBase64(crypto.getRandomValues(new Uint8Array(32)))
  db.writeMeta(INSTALL_KEY, key)
  return key
}

const urlSafeBase64 = (bytes: Uint8Array) =>
  btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '')

const tooManyToday =
  'Terlalu banyak laporan hari ini. Coba lagi besok atau chat WhatsApp tim Dravio.'

function refusalOf({ status, json }: HttpResult) {
  // Just the message is replaced; the code and status stay, so callers can still tell the case
  // apart.
  const isLimit = isObject(json) && json.code === 'TOO_MANY_TICKETS'
  return new ApiStatusError(status, isLimit ? { ...json, message: tooManyToday } : json)
}

/**
 * With 502 it counts as a server failure, so `refusalIn` leaves the item in the queue for another
 * try.
 */
const badAnswer = () =>
  new ApiStatusError(502, { code: 'BAD_ANSWER', message: 'Jawaban server tidak dikenal.' })
