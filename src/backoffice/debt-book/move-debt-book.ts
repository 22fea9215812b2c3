import otherBusinesses from '../../catalog/other-businesses.json'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { sha256Hex } from '../../values/hash'
import { isObject } from '../../values/json'
import { canonicalJson } from './canonical-json'

const { schema: KNOWN_SCHEMA, messages } = otherBusinesses.utang.move
const FORMAT = 'dravio-utang-move'

/** What is wrong with a debt book that was packed to be moved; undefined: nothing is. */
export function debtBookProblem(bytes: Uint8Array): keyof typeof messages | undefined {
  const json = textOf(bytes)
  const book = json && parsed(json)
  if (!json || !isObject(book) || book.format !== FORMAT) return 'HASH_BAD'
  if (book.sha256 !== sha256Hex(canonicalJson(json, 'sha256'))) return 'HASH_BAD'
  const isKnown = Number.isInteger(book.schema) && Number(book.schema) <= KNOWN_SCHEMA
  return isKnown ? undefined : 'SCHEMA_NEWER'
}

function textOf(bytes: Uint8Array) {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return undefined
  }
}

function parsed(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return undefined
  }
}

/** Debt books move into shops only: a boarding house refuses each, and says what is wrong with a bad one. */
export function moveDebtBookIn(store: StoreService, bytes: Uint8Array): never {
  store.requirePermission('finance.manage')
  if (store.session.systemRole !== 'OWNER') {
    throw new AppError('FORBIDDEN', 'Hanya pemilik toko yang bisa memindahkan data Buku Utang')
  }
  const problem = debtBookProblem(bytes)
  throw problem
    ? new AppError(problem, messages[problem])
    : new AppError('NOT_POS', 'Data Dravio Buku Utang baru bisa dipindah ke Dravio POS.')
}
