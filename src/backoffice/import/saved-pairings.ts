import { normalizeHeaderKey } from '../../data_io/import-columns'
import type { LocalDb } from '../../db/local-db'
import { isObject } from '../../values/json'
import { type ChosenPairing, type ImportPairing, pairingProblems } from './column-pairing'

const KEY = 'import_mappings'
const MOST_SAVED = 30

/**
 * Files of one program have the same headers each time. Debts come from fewer columns of a file: that
 * choice must not leave out the others when the customers themselves are brought in.
 */
function pairingSignature({ task, sheet }: ImportPairing) {
  const headers = sheet.headers.map(normalizeHeaderKey).join('|').replace(/\|+$/, '')
  return `${task.receivablesOnly ? 'receivables' : task.kind}:${headers}`
}

function savedPairings(db: LocalDb): Map<string, unknown> {
  try {
    const saved = JSON.parse(db.readMeta(KEY) ?? '')
    return new Map(isObject(saved) ? Object.entries(saved) : [])
  } catch {
    return new Map()
  }
}

/** What somebody chose for the same headers, as far as it still holds. */
export function loadSavedPairing(db: LocalDb, pairing: ImportPairing): ChosenPairing | undefined {
  const saved = savedPairings(db).get(pairingSignature(pairing))
  if (!Array.isArray(saved) || saved.length !== pairing.sheet.headers.length) return undefined
  const choice = saved.map((key) =>
    pairing.columns.some((column) => column.key === key) ? key : null,
  )
  return pairingProblems(pairing, choice).length === 0 ? choice : undefined
}

export function savePairing(db: LocalDb, pairing: ImportPairing, choice: ChosenPairing) {
  const signature = pairingSignature(pairing)
  const saved = savedPairings(db)
  saved.delete(signature)
  saved.set(signature, choice)
  db.writeMeta(KEY, JSON.stringify(Object.fromEntries([...saved].slice(-MOST_SAVED))))
}
