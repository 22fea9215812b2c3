import { proxy, wrap } from 'comlink'
import type { CoreApi } from '../app/api'
import type { CoreWorker } from '../core.worker'
import { browserPagePhone } from '../platform/page-phone'
import { hasDatabaseFolder } from '../platform/store-traces'
import { AppError } from '../values/app-error'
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
  | { state: 'failed'; error: unknown; rescue?: Rescue }
  /** It comes before the core has started, and calls wait for that. */
  | { state: 'ready'; core: CoreClient; isNewPhone: boolean }

/** What can be done without a database. */
export interface Rescue {
  /** Of the database, on this phone, newest first. */
  copies(): Promise<{ name: string; madeAt: string }[]>
  restore(name: string): Promise<void>
}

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
  #worker: LoadingWorker | undefined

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
    const closed = new AbortController()
    // Its code loads while the page waits for its turn.
    this.#worker ??= loadWorker()
    const worker = this.#worker
    try {
      await navigator.locks.request(LOCK, options, () => {
        this.#waiting = undefined
        // The page in front may only be loading anew: nobody looks at this one.
        if (this.#current.state === 'elsewhere' && document.hidden) return
        this.#start(worker, closed.signal)
        return new Promise(() => {})
      })
      document.addEventListener('visibilitychange', () => this.#waitForTurn(), { once: true })
    } catch (error) {
      if (options.signal?.aborted) return
      worker.thread.terminate()
      this.#worker = undefined
      closed.abort()
      if (error instanceof DOMException && error.name === 'AbortError') this.#waitForTurn()
      else this.#show({ state: 'failed', error })
    }
  }

  async #start({ thread, broken }: LoadingWorker, closed: AbortSignal) {
    const core = wrap<CoreWorker>(thread)
    const lifeLock = crypto.randomUUID()
    const fail = (error: unknown) => {
      const rescue = { copies: () => core.copies(), restore: core.restoreCopy }
      if (!closed.aborted) this.#show({ state: 'failed', error, rescue })
    }
    try {
      // Asked first, because the core makes the folder.
      const isUsed = hasDatabaseFolder()
      const started = Promise.race([
        broken,
        core.start(proxy(browserPagePhone()), proxy(this.#onChange), lifeLock),
      ])
      started.catch(() => {}) // told below
      this.#show({ state: 'starting' })
      const isNewPhone = !(await isUsed)
      const client = clientOf(async (...call) => {
        await started
        try {
          return await core.call(...call)
        } catch (error) {
          // Nobody can get in any more.
          if (error instanceof AppError && error.code === 'DATA_DAMAGED') fail(error)
          throw error
        }
      })
      this.#show({ state: 'ready', core: client, isNewPhone })
      await started
      reportPageEvents(client, closed)
      // Whoever waits for an answer of a core that has ended would wait for ever.
      await navigator.locks.request(lifeLock, { signal: closed }, () => {})
      throw new AppError(
        'CORE_ENDED',
        'Data yang sudah tersimpan tetap aman di HP ini. Muat ulang untuk melanjutkan.',
      )
    } catch (error) {
      fail(error)
    }
  }

  #show(connection: Connection) {
    this.#current = connection
    for (const listener of this.#listeners) listener()
  }
}

interface LoadingWorker {
  thread: Worker
  /** Fails when its code can't be loaded. */
  broken: Promise<never>
}

function loadWorker(): LoadingWorker {
  const thread = new Worker(new URL('../core.worker.ts', import.meta.url), { type: 'module' })
  const broken = new Promise<never>((_, reject) => {
    thread.onerror = ({ message }) => reject(new Error(message || 'The core could not be loaded'))
  })
  broken.catch(() => {}) // told when the core is started
  return { thread, broken }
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
