/** A value as SQLite stores it. Truth values are written as 1 and 0 and come back as numbers. */
export type SqlValue = null | number | bigint | string | Uint8Array
export type BindValue = SqlValue | boolean

/** `Value` is what a read gives; `Needed` says whether an insert must name the column. */
export interface Column<Value = unknown, Needed extends boolean = boolean> {
  readonly type: 'TEXT' | 'INTEGER'
  readonly notNull: boolean
  readonly default: string | null
  /** What a text tells; other devices' rows with anything else are not taken over. */
  readonly holds?: 'DAY' | 'TIME' | 'ANYTHING'
  readonly key?: 'PRIMARY KEY' | 'PRIMARY KEY AUTOINCREMENT'
  readonly value?: Value
  readonly needed?: Needed
}

type Columns = Readonly<Record<string, Column>>
// What is marked as personal belongs into a table that is erased.
type PlainColumns = Readonly<Record<string, Column & { readonly erased?: never }>>

const column = <Value, Needed extends boolean>(
  type: Column['type'],
  notNull: boolean,
  def: string | number | null = null,
): Column<Value, Needed> => ({
  type,
  notNull,
  default: typeof def === 'string' ? `'${def}'` : def === null ? null : String(def),
})

export const text = column<string, true>('TEXT', true)
export const int = column<number, true>('INTEGER', true)
export const maybeText = column<string | null, false>('TEXT', false)
export const maybeInt = column<number | null, false>('INTEGER', false)
export const textOr = (def: string) => column<string, false>('TEXT', true, def)
export const intOr = (def: number) => column<number, false>('INTEGER', true, def)
export const maybeTextOr = (def: string) => column<string | null, false>('TEXT', false, def)
export const maybeIntOr = (def: number) => column<number | null, false>('INTEGER', false, def)

/**
 * Stands for the codes of newer phones, which this version doesn't know. None of those that it knows is
 * one of them: who compares with a code that isn't stated or forgets a fallback is told so by the compiler.
 */
export type NewerCode = `of a newer phone: ${string}`

/** "A|B" → 'A' | 'B' */
type Stated<Codes extends string> = Codes extends `${infer First}|${infer Others}`
  ? First | Stated<Others>
  : Codes
type Code<Codes extends string> = Stated<Codes> | NewerCode

/** The codes that a column may hold: `oneOf<'KOSONG|TERISI'>()`. Types alone, so that no phone loads them. */
export const oneOf = <Codes extends string>() => text as Column<Code<Codes>, true>
export const oneOfOr = <Codes extends string>(def: Stated<Codes>) =>
  textOr(def) as Column<Code<Codes>, false>
export const maybeOneOf = <Codes extends string>() => maybeText as Column<Code<Codes> | null, false>

const holding = <C extends Column>(kind: C, holds: Column['holds']): C => ({ ...kind, holds })

// For what the app reckons with. A day or time that is only shown or compared may be a plain text: for
// one odd value in it no row has to stay away.
export const day = holding(text, 'DAY')
export const maybeDay = holding(maybeText, 'DAY')
export const time = holding(text, 'TIME')
export const maybeTime = holding(maybeText, 'TIME')
/** Made for numbers, and texts stand in it. */
export const maybeAny = holding(maybeInt, 'ANYTHING')

export const key: Column<string, true> = { ...text, key: 'PRIMARY KEY' }
export const autoKey: Column<number, false> = {
  ...intOr(0),
  default: null,
  key: 'PRIMARY KEY AUTOINCREMENT',
}

/** Tells who a tenant is, or was written about them: `erased` takes its place when they are forgotten. */
export const personal = <C extends Column>(kind: C, erased: ValueOf<C> | null = null) => ({
  ...kind,
  erased,
})

/** Stays when the tenant is forgotten: the house still needs it. */
export const kept = <C extends Column>(kind: C) => ({ ...kind, kept: true as const })

/** The four columns of nearly every row that travels between phones. */
export const stamps = {
  created_at: time,
  updated_at: text,
  deleted_at: maybeText,
  version: intOr(1),
}

/** Where the rows of a tenant are found: by which column, among the ids of what. */
export interface TenantRows<ColumnName extends string = string> {
  column: ColumnName
  in: 'people' | 'occupants' | 'heldLeases' | 'roomChecks' | 'parcels'
}

interface Options<ColumnName extends string = string> {
  primaryKey?: readonly ColumnName[]
  syncKey?: readonly ColumnName[]
  /** Only rows whose column holds one of the values travel. */
  syncFilter?: { column: ColumnName; values: readonly string[] }
  /** A row that reached a terminal value never goes back, whatever another phone sends. */
  merge?: { terminal: { column: ColumnName; values: readonly string[] } }
  indexes?: Readonly<Record<string, readonly ColumnName[]>>
  unique?: Readonly<Record<string, readonly ColumnName[]>>
  tenant?: TenantRows<ColumnName>
}

export interface Table<C extends Columns = Columns> extends Options {
  readonly columns: C
  readonly synced: boolean
}

const tableOf =
  (synced: boolean) =>
  <C extends PlainColumns>(columns: C, options: Options<keyof C & string> = {}): Table<C> => ({
    columns,
    synced,
    ...options,
  })

export const syncedTable = tableOf(true)

/**
 * A synced table that tells of tenants. Each column says whether it is `personal` or `kept` when
 * their data is erased; numbers, times and ids of other rows stay without saying so.
 */
export const tenantTable = <C extends Columns>(
  columns: C & { [Name in keyof C]: TenantColumn<Name, C[Name]> },
  options: Options<keyof C & string> & { tenant: TenantRows<keyof C & string> },
): Table<C> => ({ columns, synced: true, ...options })

type TenantColumn<Name, C> = Name extends 'id' | 'at' | `${string}_${'id' | 'by' | 'at'}`
  ? Column
  : number extends ValueOf<C>
    ? Column
    : Column & ({ readonly erased: unknown } | { readonly kept: true })

/** A table that stays on this phone. */
export const localTable = tableOf(false)

type ValueOf<C> = C extends Column<infer V, boolean> ? V : never
type Writable<V> = number extends V ? V | boolean : NewerCode extends V ? V | string : V
type NeededKeys<C> = { [K in keyof C]: C[K] extends Column<unknown, true> ? K : never }[keyof C]

export type RowOf<C> = { -readonly [K in keyof C]: ValueOf<C[K]> }
export type NewRowOf<C> = { [K in NeededKeys<C>]: Writable<ValueOf<C[K]>> } & {
  [K in Exclude<keyof C, NeededKeys<C>>]?: Writable<ValueOf<C[K]>>
}
