import { sha256Hex } from '../values/hash'
import { beforeTriggers } from './before-changes'
import { appContract } from './contract'
import { ownIndexes, ownTables } from './schema/device'

// Worked out by the build: on a phone it would take a good part of every start.
declare const SCHEMA_DIGEST: string | undefined

let digest = typeof SCHEMA_DIGEST === 'undefined' ? undefined : SCHEMA_DIGEST

/** All that a file's tables follow from. */
export const schemaText = () =>
  JSON.stringify([appContract().tables, ownTables, ownIndexes, beforeTriggers()])

/** Tells whether a file was made for these very tables. Needs `loadHash`. */
export function schemaDigest() {
  digest ??= sha256Hex(schemaText())
  return digest
}
