import { nowIso } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import type { PhoneNote } from '../db/schema/phone-notes'
import { AppError } from '../values/app-error'
import { sha256Hex } from '../values/hash'
import { isObject, readJsonList } from '../values/json'
import { redactDiagnosticText } from './redact'

const MAX_KINDS = 100
const MAX_RECENT = 10
const MAX_FRAMES = 12

export interface ErrorLogEntry {
  hash: string
  at: string
  level: 'ERROR'
  source: string
  message: string
  stack: string | null
  count: number
}

/**
 * Unexpected errors, one entry a kind, kept on the phone until the device report takes them along.
 * It never fails and never writes inside a transaction, whose rollback would lose the entry.
 */
export class ErrorLog {
  readonly #db: LocalDb
  readonly #pending = new Map<string, ErrorLogEntry>()
  #recent: ErrorLogEntry[] = []
  #changed = false

  constructor(db: LocalDb) {
    this.#db = db
    for (const entry of this.#load('pending_errors')) this.#pending.set(entry.hash, entry)
    this.#recent = this.#load('recent_errors').slice(0, MAX_RECENT)
  }

  /**
   * Leaves out refusals that were meant for the user; troubles with printers and the cloud stay.
   * `call`: its name and arguments, for who is developing.
   */
  report(error: unknown, source: string, call?: readonly unknown[]) {
    const kept = error instanceof AppError ? sourceByCode(error.code) : source
    if (kept) this.record(error, kept, call)
  }

  record(error: unknown, source: string, call: readonly unknown[] = [source]) {
    if (import.meta.env.MODE === 'development') showWhole(error, call)
    try {
      const message = messageOf(error)
      if (!message) return
      const frames = framesOf(error)
      const kind = [source, message.slice(0, 500).replace(/\d+/g, '#'), ...frames.slice(0, 3)]
      const hash = sha256Hex(kind.join('|')).slice(0, 16)
      const known = this.#pending.get(hash)
      if (!known && this.#pending.size >= MAX_KINDS) return
      const entry: ErrorLogEntry = {
        hash,
        at: nowIso(),
        level: 'ERROR',
        source: known?.source ?? source,
        message: known?.message ?? message.slice(0, 500),
        stack: known ? known.stack : frames.join('\n').slice(0, 4000) || null,
        count: (known?.count ?? 0) + 1,
      }
      this.#pending.set(hash, entry)
      this.#recent = [entry, ...this.#recent.filter((other) => other.hash !== hash)].slice(
        0,
        MAX_RECENT,
      )
      this.#changed = true
      this.save()
    } catch {
      // Nothing is left to tell it to.
    }
  }

  /** Newest first. */
  recentSnapshot(): ErrorLogEntry[] {
    return [...this.#recent]
  }

  takePending(): ErrorLogEntry[] {
    const entries = [...this.#pending.values()]
    this.#pending.clear()
    this.#changed = true
    this.save()
    return entries
  }

  /** After a report that could not be sent. */
  returnPending(entries: ErrorLogEntry[]) {
    for (const entry of entries) {
      const known = this.#pending.get(entry.hash)
      if (known) this.#pending.set(entry.hash, { ...known, count: known.count + entry.count })
      else if (this.#pending.size < MAX_KINDS) this.#pending.set(entry.hash, entry)
    }
    this.#changed = true
    this.save()
  }

  /** Also runs every minute, for what a transaction held back. */
  save() {
    if (!this.#changed || this.#db.inTransaction) return
    try {
      this.#db.writeMeta('pending_errors', JSON.stringify([...this.#pending.values()]))
      this.#db.writeMeta('recent_errors', JSON.stringify(this.#recent))
      this.#changed = false
    } catch {
      // The next save tries again.
    }
  }

  #load(key: PhoneNote) {
    return readJsonList(this.#db.readMeta(key), key).flatMap((value) => readEntry(value) ?? [])
  }
}

/** The log itself keeps only what may leave the phone. */
function showWhole(error: unknown, call: readonly unknown[]) {
  const { stack = String(error), cause } = error instanceof Error ? error : {}
  console.error(...call, `\n${stack}`, ...(cause ? [`\n${cause}`] : []))
}

function sourceByCode(code: string) {
  if (code === 'PRINT_OFF' || code === 'SYNC_REQUIRED') return undefined
  if (/^(PRINT_|PRINTER_|BT_)/.test(code)) return 'printer'
  return code.startsWith('SYNC_') ? 'sync' : undefined
}

/** With the SQL of a failed statement, whose quoted names would be taken for somebody's words. */
function messageOf(error: unknown) {
  const [message] = lines(String(error))
  if (!message || !(error instanceof Error) || typeof error.cause !== 'string') return message
  const sql = lines(error.cause.replace(/"(\w+)"/g, '$1'))
  return `${message} (${sql.map((line) => line.trim()).join(' ')})`
}

/** Picked out first: before them the stack repeats the message, however long that is. */
function framesOf(error: unknown) {
  const stack = (error instanceof Error && error.stack) || ''
  const frames = stack
    .split('\n')
    .map((line) => line.trim().replace(/\s{2,}/g, ' '))
    .filter((line) => /^(#\d+\s|at\s)/.test(line))
    .slice(0, MAX_FRAMES)
  return lines(frames.join('\n'))
}

const lines = (text = '') =>
  redactDiagnosticText(text)
    .split('\n')
    .map((line) => line.trimEnd())
    .filter(Boolean)

function readEntry(value: unknown): ErrorLogEntry | undefined {
  if (!isObject(value)) return
  const { hash, message, at, source, stack, count } = value
  if (typeof hash !== 'string' || typeof message !== 'string') return
  return {
    hash,
    at: typeof at === 'string' ? at : nowIso(),
    level: 'ERROR',
    source: typeof source === 'string' ? source : 'app',
    message,
    stack: typeof stack === 'string' ? stack : null,
    count: typeof count === 'number' ? Math.trunc(count) : 1,
  }
}
