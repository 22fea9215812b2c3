import { appClock } from '../db/clock'

export const SECOND = 1000
export const MINUTE = 60 * SECOND
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR

/**
 * Whether so much time has gone by since that moment. One in the future comes from a clock that was
 * wrong, and one that can't be read from nowhere: neither must hold anything up.
 */
export function hasPassed(span: number, since: number, now = appClock().getTime()) {
  const passed = now - since
  return !(passed >= 0 && passed < span)
}

/** Between two steps of long work: the taps that came meanwhile are answered. */
export const answerTaps = () => new Promise<void>((resolve) => setTimeout(resolve))

export interface Job {
  run: () => unknown
  /** From the start of the app to the first run. */
  firstAfter: number
  /** Without it the job runs once. */
  every?: number
  /** Runs at once when the user comes back to the app. */
  onReturn?: boolean
  /** Runs at once for whoever signs in. */
  onSignIn?: boolean
  /** Most jobs rest while the app is not in front. */
  inBackground?: boolean
}

/** All that the app does by itself, in one place. Nothing runs while the app is closed. */
export class PeriodicWork {
  readonly #jobs: Job[] = []
  readonly #running = new Map<Job, Promise<void>>()
  readonly #onError: (error: unknown) => void
  #timers: (() => void)[] | undefined
  #inForeground = true

  constructor(onError: (error: unknown) => void) {
    this.#onError = onError
  }

  add(job: Job) {
    this.#jobs.push(job)
    if (this.#timers) this.#arm(job)
  }

  start() {
    this.#timers = []
    for (const job of this.#jobs) this.#arm(job)
  }

  /** Forgets the jobs, as whoever starts again adds them anew; resolves when the running ones end. */
  async stop() {
    for (const clear of this.#timers ?? []) clear()
    this.#timers = undefined
    this.#jobs.length = 0
    await Promise.all(this.#running.values())
  }

  setForeground(inForeground: boolean) {
    const isReturn = inForeground && !this.#inForeground
    this.#inForeground = inForeground
    if (isReturn && this.#timers) {
      for (const job of this.#jobs) if (job.onReturn) this.run(job)
    }
  }

  signedIn() {
    for (const job of this.#jobs) if (job.onSignIn) void this.#runAnew(job)
  }

  /** The running one began for somebody else, or for nobody. */
  async #runAnew(job: Job) {
    await this.#running.get(job)
    if (this.#timers && this.#jobs.includes(job)) await this.run(job)
  }

  /** A job runs once at a time; who asks meanwhile waits for the running one. */
  run(job: Job): Promise<void> {
    const running = this.#running.get(job)
    if (running) return running
    const run = (async () => job.run())().then(() => {}, this.#onError)
    this.#running.set(job, run)
    return run.finally(() => this.#running.delete(job))
  }

  #arm(job: Job) {
    const due = () => {
      if (this.#inForeground || job.inBackground) this.run(job)
    }
    const first = setTimeout(() => {
      due()
      if (job.every === undefined) return
      const repeat = setInterval(due, job.every)
      this.#timers?.push(() => clearInterval(repeat))
    }, job.firstAfter)
    this.#timers?.push(() => clearTimeout(first))
  }
}
