import { AppError } from '../values/app-error'
import { isObject, isText, type JsonObject } from '../values/json'
import type { Network } from './network'

export type HttpMethod = 'GET' | 'POST' | 'PUT' | 'DELETE'

export interface HttpRequest {
  headers?: Record<string, string>
  /** Sent as a bearer token. */
  token?: string | undefined
  /** Sent as JSON. */
  body?: unknown
  /** In place of `body`. */
  bytes?: Uint8Array | undefined
  contentType?: string
  timeoutMs?: number
}

export interface HttpResult {
  status: number
  headers: Headers
  bytes: Uint8Array
  /** undefined: nothing, or no JSON. */
  json: unknown
}

/** The cloud answered, and said no. */
export class ApiStatusError extends AppError {
  readonly status: number
  readonly body: JsonObject

  constructor(status: number, answer: unknown) {
    const body = isObject(answer) ? answer : {}
    super(
      isText(body.code) ? body.code : `HTTP_${status}`,
      isText(body.message) ? body.message : `Server menolak permintaan (HTTP ${status}).`,
    )
    this.status = status
    this.body = body
  }
}

/** One exchange with the cloud: what was sent, and what came back or why nothing did. */
export class HttpTransport {
  readonly baseUrl: string
  readonly #network: Network
  readonly #timeoutMs: number

  constructor(network: Network, baseUrl: string, timeoutMs = 10_000) {
    this.baseUrl = baseUrl.replace(/\/+$/, '')
    this.#network = network
    this.#timeoutMs = timeoutMs
  }

  /** No status is an error here. The time allowed runs until the whole answer has come. */
  async request(method: HttpMethod, path: string, request: HttpRequest = {}): Promise<HttpResult> {
    const content = contentOf(request)
    try {
      const response = await this.#network(this.baseUrl + path, {
        method,
        ...content,
        signal: AbortSignal.timeout(request.timeoutMs ?? this.#timeoutMs),
        cache: 'no-store',
        credentials: 'omit',
        referrerPolicy: 'no-referrer',
      })
      const bytes = new Uint8Array(await response.arrayBuffer())
      return { status: response.status, headers: response.headers, bytes, json: jsonOf(bytes) }
    } catch {
      throw new AppError(
        'SERVER_UNREACHABLE',
        'Server tidak bisa dihubungi. Periksa koneksi internet, lalu coba lagi.',
      )
    }
  }
}

function contentOf({ headers, token, body, bytes, contentType }: HttpRequest): RequestInit {
  const type = bytes ? (contentType ?? 'application/octet-stream') : 'application/json'
  return {
    headers: {
      accept: 'application/json',
      'content-type': type,
      ...(token && { authorization: `Bearer ${token}` }),
      ...headers,
    },
    ...(bytes && { body: bytes.slice() }),
    ...(body !== undefined && { body: JSON.stringify(body) }),
  }
}

function jsonOf(bytes: Uint8Array): unknown {
  try {
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes))
  } catch {
    return undefined
  }
}

export const isAccepted = ({ status }: HttpResult) => status >= 200 && status < 300

/** The fields of an answer. A bare list stands under "list"; nothing readable counts as no fields. */
export function answerOf(result: HttpResult): JsonObject {
  if (!isAccepted(result)) throw new ApiStatusError(result.status, result.json)
  if (Array.isArray(result.json)) return { list: result.json }
  return isObject(result.json) ? result.json : {}
}
