import type { Database, PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import { columnReader } from './column-reader'
import { appContract, type MobileContract } from './contract'
import { checkOwner, ensureSchema } from './migration'
import type { PhoneNote } from './schema/phone-notes'
import type { TableName } from './schema/tables'
import type { BindValue, SqlValue } from './table'
import { textBinder } from './text-binder'

const CACHED_STATEMENTS = 300

type ChangeListener = (tables: ReadonlySet<string>) => void

interface Prepared {
  statement: PreparedStatement
  columns: string[]
}

/** In a browser it lies on the phone's storage, in tests in memory. */
export interface SqliteConnection {
  sqlite: Sqlite3Static
  db: Database
}

/**
 * The one connection to a database file. Every call is synchronous, and what a transaction changed
 * is told to the listeners after its commit.
 */
export class LocalDb {
  readonly contract: MobileContract = appContract()
  readonly #sqlite: Sqlite3Static
  readonly #db: Database
  readonly #readColumn: ReturnType<typeof columnReader>
  readonly #bindText: ReturnType<typeof textBinder>
  readonly #step: (statement: number) => number
  readonly #statements = new Map<string, Prepared>()
  readonly #listeners = new Set<ChangeListener>()
  #changed = new Set<string>()
  readonly #remembered = new Map<string, { value: unknown; tables: readonly string[] }>()
  /** From which something is remembered. */
  readonly #rememberedTables = new Set<string>()
  #depth = 0
  /** Why the running transaction can't be committed any more. */
  #lost: { cause: unknown } | undefined

  constructor({ sqlite, db }: SqliteConnection) {
    this.#sqlite = sqlite
    this.#db = db
    this.#readColumn = columnReader(sqlite)
    this.#bindText = textBinder(sqlite)
    this.#step = sqlite.wasm.exports.sqlite3_step as (statement: number) => number
  }

  get inTransaction() {
    return this.#depth > 0
  }

  /** Without parameters the text may hold several statements. */
  execute(sql: string, parameters: readonly BindValue[] = []) {
    this.#run(sql, () => {
      if (parameters.length === 0) this.#db.exec(sql)
      else {
        const { statement } = this.#statementFor(sql)
        this.#bind(statement, parameters)
        finish(statement, () => {
          while (statement.step());
        })
      }
    })
    if (this.#depth === 0) this.#tellChanges()
  }

  select<R = Record<string, SqlValue>>(sql: string, parameters: readonly BindValue[] = []): R[] {
    const rows = this.#run(sql, () => {
      // Some of these do their work while they are prepared.
      if (sql.startsWith('PRAGMA')) {
        const statement = this.#db.prepare(sql)
        try {
          this.#bind(statement, parameters)
          return this.#readRows<R>({ statement, columns: columnsOf(statement) })
        } finally {
          statement.finalize()
        }
      }
      const prepared = this.#statementFor(sql)
      this.#bind(prepared.statement, parameters)
      return finish(prepared.statement, () => this.#readRows<R>(prepared))
    })
    if (this.#depth === 0) this.#tellChanges()
    return rows
  }

  selectOne<R = Record<string, SqlValue>>(
    sql: string,
    parameters: readonly BindValue[] = [],
  ): R | undefined {
    return this.select<R>(sql, parameters)[0]
  }

  /** Rows changed by the last insert, update or delete; ask right after it. */
  changedRows() {
    return this.#db.changes()
  }

  /** Grows with each row that is written: what was read outside of a transaction holds until then. */
  writtenRows() {
    return this.#db.changes(true)
  }

  /**
   * All or nothing. Inside another transaction only this part is undone when it fails, and the
   * outer body may go on.
   */
  transaction<T>(body: () => T extends PromiseLike<unknown> ? never : T): T {
    const depth = this.#depth
    const savepoint = `sp${depth}`
    this.execute(depth === 0 ? 'BEGIN IMMEDIATE' : `SAVEPOINT ${savepoint}`)
    this.#depth = depth + 1
    let result: ReturnType<typeof body>
    try {
      result = body()
      if (this.#lost) throw this.#lost.cause
      this.#db.exec(depth === 0 ? 'COMMIT' : `RELEASE ${savepoint}`)
    } catch (error) {
      this.#depth = depth
      this.#undo(depth, savepoint, error)
      this.#remembered.clear()
      throw error
    }
    this.#depth = depth
    if (depth === 0) this.#tellChanges()
    return result
  }

  #undo(depth: number, savepoint: string, cause: unknown) {
    if (depth > 0) {
      try {
        if (!this.#lost) this.#db.exec(`ROLLBACK TO ${savepoint}; RELEASE ${savepoint}`)
      } catch {
        // What this level wrote may still be there, so the whole transaction has to go.
        this.#lost = { cause }
      }
      return
    }
    this.#changed.clear()
    try {
      // After a full disk SQLite has rolled back by itself.
      if (!this.#isAutocommit()) this.#db.exec('ROLLBACK')
    } catch {
      // The caller hears of the first error.
    }
    // A transaction that doesn't end would swallow all that is written from now on.
    this.#lost = this.#isAutocommit() ? undefined : { cause }
  }

  readMeta(key: PhoneNote): string | undefined {
    return this.selectOne<{ value: string }>('SELECT value FROM mobile_meta WHERE key = ?', [key])
      ?.value
  }

  writeMeta(key: PhoneNote, value: string) {
    this.execute(
      'INSERT INTO mobile_meta(key, value) VALUES(?, ?) ON CONFLICT(key) DO UPDATE SET value = excluded.value WHERE value <> excluded.value',
      [key, value],
    )
  }

  /** Whether this edition has the table, whatever the file holds. */
  hasTable(name: string) {
    return this.contract.hasTable(name)
  }

  /**
   * Reads once what every step of long work asks for. It holds until a row of `tables` is written or
   * anything is undone, so `read` may look at nothing else.
   */
  remember<T>(
    key: string,
    read: () => T,
    tables: readonly TableName[] = ['settings', 'locations'],
  ): T {
    const known = this.#remembered.get(key)
    if (known) return known.value as T
    const value = read()
    this.#remembered.set(key, { value, tables })
    for (const table of tables) this.#rememberedTables.add(table)
    return value
  }

  #forget(table: string) {
    this.#rememberedTables.delete(table)
    for (const [key, { tables }] of this.#remembered) {
      if (tables.includes(table)) this.#remembered.delete(key)
    }
  }

  /** Returns how to stop listening. */
  onChange(listener: ChangeListener) {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  /** Tells the listeners of a change that is in no table, such as a sign-in. */
  touch(name: string) {
    this.#changed.add(name)
    if (this.#depth === 0) this.#tellChanges()
  }

  /**
   * Of `mobile_meta` each key is told by itself, as "mobile_meta.lastBackupAt". The plain update
   * hook would stay silent when a whole table is emptied.
   */
  watchChanges() {
    const { capi } = this.#sqlite
    // The published type lacks the last parameter.
    const watch = capi.sqlite3_preupdate_hook as (
      ...args: [...Parameters<typeof capi.sqlite3_preupdate_hook>, context: number]
    ) => void
    const firstColumn = (db: number, operation: number) =>
      operation === capi.SQLITE_DELETE
        ? capi.sqlite3_preupdate_old_js(db, 0)
        : capi.sqlite3_preupdate_new_js(db, 0)
    watch(
      this.#db,
      (_context, db, operation, _database, table) => {
        if (table.startsWith('sqlite_')) return
        if (this.#rememberedTables.has(table)) this.#forget(table)
        const key = table === 'mobile_meta' ? `.${firstColumn(db, operation)}` : ''
        this.#changed.add(table + key)
      },
      0,
    )
  }

  /**
   * Fills an empty database with all that is in this one, some pages at each call; says when it has
   * everything. What is written between the calls is in the copy, too.
   */
  startCopy(target: SqliteConnection) {
    const { capi } = this.#sqlite
    const copy = capi.sqlite3_backup_init(target.db, 'main', this.#db, 'main')
    if (!copy) target.db.checkRc(capi.sqlite3_errcode(target.db))
    return {
      step: (pages: number) => {
        const code = capi.sqlite3_backup_step(copy, pages)
        if (code !== capi.SQLITE_DONE) this.#db.checkRc(code)
        return code === capi.SQLITE_DONE
      },
      end: () => void capi.sqlite3_backup_finish(copy),
    }
  }

  /** Nothing can be written any more, or again. */
  setReadOnly(isReadOnly: boolean) {
    this.execute(`PRAGMA query_only = ${isReadOnly ? 'ON' : 'OFF'}`)
  }

  close() {
    for (const { statement } of this.#statements.values()) statement.finalize()
    this.#statements.clear()
    this.#listeners.clear()
    this.#db.close()
  }

  #tellChanges() {
    if (this.#changed.size === 0) return
    const changed = this.#changed
    this.#changed = new Set()
    for (const listener of this.#listeners) listener(changed)
  }

  #isAutocommit() {
    return this.#sqlite.capi.sqlite3_get_autocommit(this.#db) !== 0
  }

  #run<T>(sql: string, work: () => T): T {
    if (this.#lost) throw this.#lost.cause
    try {
      return work()
    } catch (error) {
      // For the error log: the user could do nothing with it.
      if (error instanceof Error) error.cause ??= sql
      if (this.#depth > 0 && this.#isAutocommit()) this.#lost = { cause: error }
      throw error
    }
  }

  #bind(statement: PreparedStatement, parameters: readonly BindValue[]) {
    // A place that is left out would keep its value of the last call.
    if (parameters.length !== statement.parameterCount) {
      throw new TypeError(`${parameters.length} values for ${statement.parameterCount} parameters`)
    }
    parameters.forEach((value, index) => {
      // SQLite would store a failed calculation as nothing.
      if (value === undefined || Number.isNaN(value)) {
        throw new TypeError(`Parameter ${index + 1} is ${value}`)
      }
      if (typeof value === 'string') this.#bindText(statement, index + 1, value)
      else statement.bind(index + 1, typeof value === 'boolean' ? Number(value) : value)
    })
  }

  /** The library's own step, which has to make the first one, takes as long as reading a short row. */
  #nextRow(statement: number) {
    const code = this.#step(statement)
    if (code === this.#sqlite.capi.SQLITE_ROW) return true
    if (code !== this.#sqlite.capi.SQLITE_DONE) this.#db.checkRc(code)
    return false
  }

  #readRows<R>(prepared: Prepared): R[] {
    const { statement } = prepared
    const pointer = statement.pointer as number
    const rows: R[] = []
    for (let hasRow = statement.step(); hasRow; hasRow = this.#nextRow(pointer)) {
      // SQLite prepares a statement anew when its table got another column.
      if (rows.length === 0 && statement.columnCount !== prepared.columns.length) {
        prepared.columns = columnsOf(statement)
      }
      const { columns } = prepared
      const row: Record<string, SqlValue> = {}
      for (let index = 0; index < columns.length; index++) {
        row[columns[index] as string] = this.#readColumn(statement, pointer, index)
      }
      rows.push(row as R)
    }
    return rows
  }

  #statementFor(sql: string) {
    let cached = this.#statements.get(sql)
    if (cached) this.#statements.delete(sql)
    else {
      if (this.#statements.size >= CACHED_STATEMENTS) {
        const [oldest] = this.#statements
        oldest?.[1].statement.finalize()
        if (oldest) this.#statements.delete(oldest[0])
      }
      const statement = this.#db.prepare(sql)
      cached = { statement, columns: columnsOf(statement) }
    }
    this.#statements.set(sql, cached)
    return cached
  }
}

export function openLocalDb(connection: SqliteConnection) {
  const db = new LocalDb(connection)
  try {
    checkOwner(db)
    db.execute('PRAGMA journal_mode = WAL')
    // Only older files have such rules, and rows that arrive before their parents break them.
    db.execute('PRAGMA foreign_keys = OFF')
    // What was shown as saved is still there when the battery dies a moment later.
    db.execute('PRAGMA synchronous = FULL')
    // 32 MB: what the home or a report of a large house asks of three years is read from memory the
    // second time. Smaller houses never fill it.
    db.execute('PRAGMA cache_size = -32000')
    db.execute('PRAGMA busy_timeout = 5000')
    ensureSchema(db)
    db.watchChanges()
    return db
  } catch (error) {
    db.close()
    throw error
  }
}

const SQLITE_IOERR = 10
const SQLITE_CORRUPT = 11
const SQLITE_FULL = 13
const SQLITE_CONSTRAINT = 19
const SQLITE_NOTADB = 26
const SQLITE_CONSTRAINT_PRIMARYKEY = 1555
const SQLITE_CONSTRAINT_UNIQUE = 2067

const resultCodeOf = (error: unknown) =>
  error instanceof Error && 'resultCode' in error ? Number(error.resultCode) : 0

/** Another row already has this key or unique value. */
export const isDuplicateRow = (error: unknown) =>
  [SQLITE_CONSTRAINT_UNIQUE, SQLITE_CONSTRAINT_PRIMARYKEY].includes(resultCodeOf(error))

/** The row breaks a rule of its table; the phone and its storage are well. */
export const isConstraintFailure = (error: unknown) =>
  (resultCodeOf(error) & 0xff) === SQLITE_CONSTRAINT

/** The file itself can't be read any more. */
export const isDamagedDatabase = (error: unknown) =>
  [SQLITE_CORRUPT, SQLITE_NOTADB].includes(resultCodeOf(error) & 0xff)

/** The phone took no more data. Its browser tells SQLite only that writing failed. */
export const isStorageFailure = (error: unknown) =>
  [SQLITE_IOERR, SQLITE_FULL].includes(resultCodeOf(error) & 0xff) ||
  (error instanceof Error && error.name === 'QuotaExceededError')

const columnsOf = (statement: PreparedStatement) =>
  statement.columnCount > 0 ? statement.getColumnNames([]) : []

function finish<T>(statement: PreparedStatement, work: () => T): T {
  try {
    return work()
  } finally {
    try {
      statement.reset()
    } catch {
      // Resetting reports the error of the last step once more.
    }
  }
}
