/*
 * Cuts the facts of a problem report down to a fixed table of fields, and lays them out as text
 * for the user. `cleanObject` walks the table and hands each value to `cleanValue`, which calls it
 * again for nested objects and lists. On this whole path undefined means "leave out", so a bad
 * value vanishes without an error and its neighbours stay.
 */
import { isObject, type JsonObject } from '../values/json'

/**
 * For a list, `fields` describes one element, not the list itself.
 */
type Field =
  | { kind: 'text'; max: number; pattern?: RegExp }
  | { kind: 'int' | 'bool' }
  | { kind: 'object' | 'list'; fields: Fields }

type Fields = Record<string, Field>

const text = (max: number, pattern?: RegExp): Field => ({
  kind: 'text',
  max,
  ...(pattern && { pattern }),
})

/**
 * Applies to each field of kind 'list', of which `errors` is the one in the table.
 */
const MAX_ERRORS = 10

/** All that a problem report may tell about the phone: what is not listed here stays on it. */
const fields: Fields = {
  app: text(60, /^[A-Za-z0-9._-]+$/),
  appVersion: text(40, /^[A-Za-z0-9.+_-]+$/),
  platform: text(20, /^[a-z0-9]+$/),
  osRelease: text(80),
  model: text(80),
  locale: text(20, /^[A-Za-z_-]+$/),
  dbSizeBytes: { kind: 'int' },
  lastBackupAt: text(40),
  lastScreen: text(60, /^[A-Za-z0-9_./-]+$/),
  browser: text(200),
  page: text(200),
  sync: {
    kind: 'object',
    fields: {
      enabled: { kind: 'bool' },
      lastSyncAt: text(40),
      outboxCount: { kind: 'int' },
      lastError: text(300),
    },
  },
  errors: {
    kind: 'list',
    fields: {
      hash: text(64, /^[A-Za-z0-9_-]+$/),
      source: text(20, /^[A-Za-z0-9_-]+$/),
      message: text(500),
      count: { kind: 'int' },
      at: text(40),
    },
  },
}

/** A value that is not as it should be is left out, and holds up nothing else. */
export const sanitizeDiagnostics = (facts: JsonObject): JsonObject => cleanObject(fields, facts)

/**
 * Goes by the known keys, not by those of the value, so an unlisted key is never even read. The
 * filter compares with undefined, so that false and 0 are kept.
 */
const cleanObject = (known: Fields, value: unknown): JsonObject =>
  isObject(value)
    ? Object.fromEntries(
        Object.entries(known)
          .map(([key, field]) => [key, cleanValue(field, value[key])] as const)
          .filter(([, clean]) => clean !== undefined),
      )
    : {}

function cleanValue(field: Field, value: unknown): unknown {
  switch (field.kind) {
    case 'text':
      return cleanText(field, value)
    case 'int':
      // Sizes and counts: negative numbers, fractions and numbers given as text are left out.
      return Number.isSafeInteger(value) && (value as number) >= 0 ? value : undefined
    case 'bool':
      return typeof value === 'boolean' ? value : undefined
    case 'object': {
      const clean = cleanObject(field.fields, value)
      // An object with nothing left in it is dropped, so the report holds no empty `sync: {}`.
      return Object.keys(clean).length > 0 ? clean : undefined
    }
    case 'list': {
      // Something other than a list counts as an empty one, and an element that is no object
      // becomes {}. Elements without a valid hash go before the cut, so they don't take up any of
      // the ten places.
      const clean = (Array.isArray(value) ? value : [])
        .map((element) => cleanObject(field.fields, element))
        .filter(({ hash }) => hash !== undefined)
        .slice(0, MAX_ERRORS)
      return clean.length > 0 ? clean : undefined
    }
  }
}

function cleanText({ max, pattern }: { max: number; pattern?: RegExp }, value: unknown) {
  if (typeof value !== 'string') return undefined
  // Spreading splits by code point, so the cut can't leave half an emoji. The pattern below sees
  // the text after trimming and cutting.
  const clean = [...value.trim()].slice(0, max).join('')
  return clean && (pattern?.test(clean) ?? true) ? clean : undefined
}

/** As the user reads them before they are sent. */
export const diagnosticsText = (facts: JsonObject) =>
  Object.entries(facts)
    .map(([key, value]) => `${key}: ${plainText(value)}`)
    .join('\n')

/**
 * null also has the type 'object' and comes out as "null".
 */
const plainText = (value: unknown) =>
  typeof value === 'object' ? JSON.stringify(value, null, 2) : String(value)
