import { proxy, wrap } from 'comlink'
import type { CoreApi } from '../app/api'
import type { CoreWorker } from '../core.worker'
import { browserPagePhone } from '../platform/page-phone'
import { keepErrorsWhole } from '../values/error-transfer'
import { reportPageEvents } from './page-events'

/** A function of the core as the page sees it: the same parameters, answered later. */
export interface CoreCall<Args extends unknown[], Result> {
  (...args: Args): Promise<Result>
  /** "rooms.detail" */
  readonly callName: string
}

export type CoreClient = {
  [Area in keyof CoreApi]: {
    [Name in keyof CoreApi[Area]]: CoreApi[Area][Name] extends (...args: infer Args) => infer Result
      ? CoreCall<Args, Awaited<Result>>
      : never
  }
}

export type Connection =
  | { state: 'starting' }
  | { state: 'elsewhere' }
  | { state: 'failed'; error: unknown }
  | { state: 'ready'; core: CoreClient }

const LOCK = 'dravio-kos'
// On a reload the page before may need a moment to let go.
const PATIENCE_MS = 500

/**
 * The phone's storage belongs to one page at a time. A second one waits until the first closes or
 * its user takes over.
 */
export class CoreConnection {
  #current: Connection = { state: 'starting' }
  readonly #listeners = new Set<() => void>()
  readonly #onChange: (names: string[]) => void
  #waiting: AbortController | undefined

  constructor(onChange: (names: string[]) => void) {
    this.#onChange = onChange
    keepErrorsWhole()
    this.#waitForTurn()
  }

  get current() {
    return this.#current
  }

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  takeOver = () => {
    this.#waiting?.abort()
    this.#show({ state: 'starting' })
    this.#hold({ steal: true })
  }

  #waitForTurn() {
    this.#waiting = new AbortController()
    const { signal } = this.#waiting
    setTimeout(() => {
      if (this.#waiting?.signal === signal && !signal.aborted) this.#show({ state: 'elsewhere' })
    }, PATIENCE_MS)
    this.#hold({ signal })
  }

  async #hold(options: LockOptions) {
    let worker: Worker | undefined
    const closed = new AbortController()
    try {
      await navigator.locks.request(LOCK, options, () => {
        this.#waiting = undefined
        worker = new Worker(new URL('../core.worker.ts', import.meta.url), { type: 'module' })
        this.#start(worker, closed.signal)
        return new Promise(() => {})
      })
    } catch (error) {
      if (options.signal?.aborted) return
      worker?.terminate()
      closed.abort()
      if (error instanceof DOMException && error.name === 'AbortError') this.#waitForTurn()
      else this.#show({ state: 'failed', error })
    }
  }

  async #start(worker: Worker, closed: AbortSignal) {
    this.#show({ state: 'starting' })
    const core = wrap<CoreWorker>(worker)
    const broken = new Promise<never>((_, reject) => {
      worker.onerror = ({ message }) => reject(new Error(message || 'The core could not be loaded'))
    })
    try {
      await Promise.race([broken, core.start(proxy(browserPagePhone()), proxy(this.#onChange))])
      const client = clientOf((...call) => core.call(...call))
      reportPageEvents(client, closed)
      this.#show({ state: 'ready', core: client })
    } catch (error) {
      this.#show({ state: 'failed', error })
    }
  }

  #show(connection: Connection) {
    this.#current = connection
    for (const listener of this.#listeners) listener()
  }
}

type Call = (area: string, method: string, args: unknown[]) => Promise<unknown>

const clientOf = (call: Call): CoreClient =>
  new Proxy({} as CoreClient, {
    get: (_, area: string) =>
      new Proxy(
        {},
        {
          get: (_, method: string) =>
            Object.assign((...args: unknown[]) => call(area, method, args), {
              callName: `${area}.${method}`,
            }),
        },
      ),
  })
