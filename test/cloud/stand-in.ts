import type { Network } from '../../src/platform/network'

type Fields = Record<string, unknown>

/** What a phone sent. */
export interface CloudCall {
  /** "POST /api/v1/devices/report", without what follows a "?". */
  name: string
  query: URLSearchParams
  /** Of the parts that the call's name has as ":id". */
  params: Record<string, string>
  headers: Headers
  bearer: string | undefined
  body: Fields
  bytes: Uint8Array
}

/** By name, "GET /api/v1/photos/kos/:id". What is given back is sent as JSON, or as it is. */
export type CloudCalls = Record<string, (call: CloudCall) => unknown>

/** Throw it to say no. */
export class Refusal extends Error {
  readonly answer: Fault['answer']

  constructor(status: number, code: string, message: string) {
    super(message)
    this.answer = { status, json: { code, message } }
  }
}

/** What goes wrong with a call. */
export interface Fault {
  /** The answer is held back this long. */
  waitMs?: number
  /** The line breaks before the cloud has heard of it, or with its answer under way. */
  breaks?: 'before' | 'after'
  /** In place of doing what was asked. `text` is sent as it is, `json` as JSON. */
  answer?: { status?: number; json?: unknown; text?: string }
}

interface SetFault extends Fault {
  call: string
  times: number
  about: string
}

/** The maker's cloud, as far as phones see it, in memory. Each subject adds its calls. */
export class CloudFrame {
  /** All that came, oldest first. */
  readonly received: CloudCall[] = []
  readonly #calls: { name: string; pattern: RegExp; run: CloudCalls[string] }[] = []
  #faults: SetFault[] = []

  add(calls: CloudCalls) {
    for (const [name, run] of Object.entries(calls)) {
      const pattern = new RegExp(`^${name.replace(/:(\w+)/g, '(?<$1>[^/]+)')}$`)
      this.#calls.push({ name, pattern, run })
    }
  }

  /**
   * From now on, once or as often as said. `call` is the name under which the call stands here, or
   * "*" for every one; `about` an id that has to be in what is sent. Gives how to end it.
   */
  fail(call: string, fault: Fault, { times = 1, about = '' } = {}) {
    const set = { ...fault, call, times, about }
    this.#faults.push(set)
    return () => {
      this.#faults = this.#faults.filter((other) => other !== set)
    }
  }

  receivedBy(name: string) {
    return this.received.filter((call) => call.name === name)
  }

  /** For an app in this process: `testStore({ network: cloud.network })` */
  network: Network = (url, { signal, ...request }) =>
    new Promise((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason))
      this.answer(new Request(url, request)).then(resolve, reject)
    })

  /** Fails when the line is to break. */
  async answer(request: Request): Promise<Response> {
    if (request.method === 'OPTIONS') return withAccess(new Response(null, { status: 204 }))
    const { pathname, searchParams } = new URL(request.url)
    const name = `${request.method} ${pathname}`
    const known = this.#calls.find(({ pattern }) => pattern.test(name))
    const bytes = new Uint8Array(await request.arrayBuffer())
    const text = new TextDecoder().decode(bytes)
    const fault = this.#faultOf(known?.name, name + text)
    if (fault?.waitMs) await new Promise((resolve) => setTimeout(resolve, fault.waitMs))
    if (fault?.breaks === 'before') throw new TypeError('The line broke')
    const call: CloudCall = {
      name,
      query: searchParams,
      params: { ...known?.pattern.exec(name)?.groups },
      headers: request.headers,
      bearer: request.headers.get('authorization')?.replace('Bearer ', ''),
      body: request.headers.get('content-type') === 'application/json' && text ? parse(text) : {},
      bytes,
    }
    this.received.push(call)
    const answer = fault?.answer ? responseOf(fault.answer) : await answerOf(known?.run, call)
    if (fault?.breaks === 'after') throw new TypeError('The line broke')
    return withAccess(answer)
  }

  #faultOf(call: string | undefined, sent: string) {
    const fault = this.#faults.find(
      (set) => (set.call === '*' || set.call === call) && sent.includes(set.about),
    )
    if (fault) fault.times -= 1
    this.#faults = this.#faults.filter(({ times }) => times > 0)
    return fault
  }
}

const parse = (text: string): Fields => JSON.parse(text)

async function answerOf(run: CloudCalls[string] | undefined, call: CloudCall) {
  if (!run) return responseOf({ status: 404, json: { code: 'NOT_FOUND', message: call.name } })
  try {
    const answer = await run(call)
    return answer instanceof Response ? answer : responseOf({ json: answer ?? {} })
  } catch (error) {
    if (error instanceof Refusal) return responseOf(error.answer)
    throw error
  }
}

const responseOf = ({ status = 200, json, text }: Fault['answer'] = {}) =>
  text === undefined ? Response.json(json, { status }) : new Response(text, { status })

/** Pages of another address may call it. */
function withAccess(response: Response) {
  response.headers.set('access-control-allow-origin', '*')
  response.headers.set('access-control-allow-headers', '*, authorization')
  response.headers.set('access-control-allow-methods', 'GET, POST, PUT, DELETE')
  response.headers.set('access-control-expose-headers', '*')
  return response
}
