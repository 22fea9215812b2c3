import { AppError } from '../values/app-error'
import { dropBeforeTriggers, installBeforeTriggers } from './before-changes'
import { type ContractTable, columnRule, describeTable, rowIdSql } from './contract'
import type { LocalDb } from './local-db'
import { ownIndexes, ownTables } from './schema/device'
import { schemaDigest } from './schema-digest'

/** Refuses the file of another edition or of a newer version before anything in it is touched. */
export function checkOwner(db: LocalDb) {
  if (!isMade(db)) return
  // Files without an owner come from the first edition, which did not write one.
  const owner =
    db.readMeta('app') ?? (db.readMeta('contract') ? 'laundry' : db.contract.application)
  if (owner !== db.contract.application) {
    throw new Error(`database aplikasi lain (${owner}), bukan ${db.contract.application}`)
  }
  if (numberOf(db.readMeta('contract')) > numberOf(db.contract.version)) {
    throw new AppError(
      'NEWER_DATA',
      'Data di HP ini sudah dibuka dengan versi aplikasi yang lebih baru. Muat ulang untuk memakai versi itu.',
    )
  }
}

/** The versions count up: "0096_sync_triggers_kos_gate". */
const numberOf = (version = '') => Number.parseInt(version, 10) || 0

const isMade = (db: LocalDb) =>
  db.selectOne("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = 'mobile_meta'") !==
  undefined

const isUpToDate = (db: LocalDb) =>
  isMade(db) &&
  db.readMeta('contract') === db.contract.version &&
  db.readMeta('contract_digest') === schemaDigest()

/** Brings the file to the contract; costs a few reads when nothing changed. */
export function ensureSchema(db: LocalDb) {
  if (isUpToDate(db)) return
  const { application, tables, version } = db.contract
  for (const [name, table] of Object.entries(ownTables)) {
    const { ddl, indexes } = describeTable(name, table)
    for (const text of [ddl, ...indexes]) {
      db.execute(text.replace(/^CREATE (TABLE|UNIQUE INDEX)/, '$& IF NOT EXISTS'))
    }
  }
  if (!db.readMeta('app')) db.writeMeta('app', application)
  const applied = {
    contract: version,
    contract_tables: names(tables),
    contract_synced: names(tables.filter((table) => table.synced)),
    contract_digest: schemaDigest(),
  }
  db.transaction(() => {
    migrate(db)
    for (const [key, value] of Object.entries(applied))
      db.writeMeta(key as keyof typeof applied, value)
  })
}

const names = (tables: ContractTable[]) => tables.map((table) => table.name).join(',')

const existing = (db: LocalDb, ...types: string[]) =>
  new Set(
    db
      .select<{ name: string; type: string }>('SELECT name, type FROM sqlite_master')
      .filter(({ type }) => types.includes(type))
      .map(({ name }) => name),
  )

function migrate(db: LocalDb) {
  const tables = existing(db, 'table')
  queueRepulls(db, tables)
  dropBeforeTriggers(db)
  for (const table of db.contract.tables) {
    // The old triggers would queue what the new columns take over.
    for (const trigger of table.triggers) {
      db.execute(`DROP TRIGGER IF EXISTS "${objectName(trigger)}"`)
    }
    if (tables.has(table.name)) adaptColumns(db, table)
    else db.execute(table.ddl)
  }
  const objects = existing(db, 'index', 'trigger')
  for (const table of db.contract.tables) {
    for (const trigger of table.triggers) db.execute(trigger)
  }
  for (const index of [...db.contract.tables.flatMap(({ indexes }) => indexes), ...ownIndexes]) {
    if (!objects.has(objectName(index))) createIndex(db, index)
  }
  installStockTriggers(db)
  installBeforeTriggers(db)
}

function objectName(sql: string) {
  const name = /^CREATE (?:UNIQUE )?(?:INDEX|TRIGGER) [`"]?(\w+)[`"]?/.exec(sql)?.[1]
  if (!name) throw new Error(`nama objek tidak terbaca: ${sql}`)
  return name
}

function createIndex(db: LocalDb, sql: string) {
  try {
    db.execute(sql)
  } catch {
    // Rows that share a value already must not keep the app closed.
    db.execute(sql.replace('UNIQUE ', ''))
  }
}

function adaptColumns(db: LocalDb, table: ContractTable) {
  const present = db.select<{ name: string; notnull: number; pk: number }>(
    `PRAGMA table_info("${table.name}")`,
  )
  const needed = new Set(table.columns.filter(({ notNull }) => notNull).map(({ name }) => name))
  for (const { name, notnull, pk } of present) {
    // Older files demand values that rows may lack by now.
    if (notnull && !pk && !needed.has(name)) {
      db.execute(`ALTER TABLE "${table.name}" ALTER COLUMN "${name}" DROP NOT NULL`)
    }
  }
  for (const column of table.columns) {
    if (present.some(({ name }) => name === column.name)) continue
    // SQLite can't add a column that must have a value when there is none to give.
    const rule = columnRule({ ...column, notNull: column.notNull && column.default !== null })
    db.execute(`ALTER TABLE "${table.name}" ADD COLUMN "${column.name}" ${column.type}${rule}`)
    if (table.synced) takeOverExtras(db, table, column.name)
  }
}

/** A newer phone may have sent this column before this version knew it; its values were kept. */
function takeOverExtras(db: LocalDb, { name, syncKey }: ContractTable, column: string) {
  const path = `'$."${column}"'`
  const kept = `FROM sync_row_extras WHERE table_name = '${name}' AND json_valid(data_json)`
  const ofRow = `${kept} AND row_id = ${rowIdSql(syncKey, `"${name}"`)}`
  db.execute(`
    UPDATE "${name}" SET "${column}" = (SELECT json_extract(data_json, ${path}) ${ofRow})
      WHERE EXISTS (SELECT 1 ${ofRow} AND json_extract(data_json, ${path}) IS NOT NULL);
    UPDATE sync_row_extras SET data_json = json_remove(data_json, ${path})
      WHERE table_name = '${name}' AND json_valid(data_json);
    DELETE ${kept} AND data_json = '{}';`)
}

/** Tables that start to travel with this version are fetched from the beginning. */
function queueRepulls(db: LocalDb, tables: Set<string>) {
  if (!db.readMeta('contract')) return
  const known = db.readMeta('contract_synced')?.split(',')
  const isNew = ({ name }: ContractTable) =>
    known
      ? !known.includes(name)
      : !tables.has(name) || db.select(`SELECT 1 FROM "${name}" LIMIT 1`).length === 0
  const added = db.contract.tables.filter((table) => table.synced && isNew(table))
  if (added.length === 0) return
  const queued = (db.readMeta('repull_tables') ?? '').split(',').filter(Boolean)
  db.writeMeta(
    'repull_tables',
    [...new Set([...queued, ...added.map(({ name }) => name)])].join(','),
  )
}

/**
 * Stock levels stay on this phone. Movements that arrive from others change them here; those
 * written on this phone change them in their own service.
 */
function installStockTriggers(db: LocalDb) {
  const applying = "COALESCE((SELECT value FROM sync_flags WHERE key='applying'),'0') = '1'"
  const receipt =
    "NEW.qty_milli > 0 AND NEW.unit_cost IS NOT NULL AND NEW.type IN ('PURCHASE_RECEIPT','PRODUCTION_IN','INITIAL','TRANSFER_IN')"
  db.execute(`
    CREATE TRIGGER IF NOT EXISTS dravio_stock_pull_ai AFTER INSERT ON stock_movements
    WHEN ${applying} AND NEW.qty_milli <> 0
    BEGIN
      INSERT INTO stock_levels (variant_id, location_id, on_hand_milli, avg_cost, updated_at)
      VALUES (
        NEW.variant_id, NEW.location_id, NEW.qty_milli,
        CASE WHEN ${receipt} THEN NEW.unit_cost
          ELSE COALESCE((SELECT cost_price FROM item_variants WHERE id = NEW.variant_id), 0) END,
        COALESCE(NEW.at, strftime('%Y-%m-%dT%H:%M:%fZ','now')))
      ON CONFLICT (variant_id, location_id) DO UPDATE SET
        avg_cost = CASE
          WHEN NOT (${receipt}) THEN stock_levels.avg_cost
          WHEN stock_levels.on_hand_milli <= 0 THEN NEW.unit_cost
          ELSE CAST((stock_levels.on_hand_milli * stock_levels.avg_cost + NEW.qty_milli * NEW.unit_cost)
            * 1.0 / (stock_levels.on_hand_milli + NEW.qty_milli) + 0.5 AS INTEGER) END,
        on_hand_milli = stock_levels.on_hand_milli + NEW.qty_milli,
        updated_at = excluded.updated_at;
    END;
    CREATE TRIGGER IF NOT EXISTS dravio_stock_reset_ad AFTER DELETE ON stock_movements
    WHEN ${applying} AND NOT EXISTS (SELECT 1 FROM stock_movements)
    BEGIN DELETE FROM stock_levels; END;`)
}
