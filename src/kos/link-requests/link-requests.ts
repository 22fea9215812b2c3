import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import {
  isObject,
  isText,
  type JsonObject,
  readJson,
  readJsonList,
  readJsonObject,
  textOrNull,
} from '../../values/json'
import { cleanPublicText } from '../../values/texts'

/** What a tenant sent from the web link of the lease. */
export interface LinkRequest {
  id: string
  kind: string
  leaseId: string | null
  occupantId: string | null
  at: string
  typedName: string | null
  /** The fields of its kind and, once somebody decided, the decision. */
  payload: JsonObject
  /** What was sent can't be read. */
  isDamaged: boolean
}

export type LinkRequestKind =
  | 'BUKTI'
  | 'SETUJU'
  | 'PERPANJANG'
  | 'KELUAR'
  | 'TOKEN_HABIS'
  | 'GANGGUAN'
  | 'BERES'
  | 'BUKA_LAGI'
  | 'KLAIM_PAKET'
  | 'TAMU'

const PAYLOAD = 'kos_link_requests.payload_json'

/** Also for a payload that can't be read. */
export const jsonMapOrEmpty = (json: unknown): JsonObject => readJsonObject(json, PAYLOAD)

export function linkRequestOf(row: Row<'kos_link_requests'>): LinkRequest {
  const payload = readJson(row.payload_json, PAYLOAD)
  return {
    id: row.id,
    kind: row.kind,
    leaseId: row.lease_id,
    occupantId: row.occupant_id,
    at: row.at,
    typedName: row.typed_name,
    payload: isObject(payload) ? payload : {},
    isDamaged: Boolean(row.payload_json) && !isObject(payload),
  }
}

/** The pictures that came with a request, by the ids under which the cloud has them. */
export const linkRequestFileIds = (db: LocalDb, requestId: string | null): string[] =>
  readJsonList(
    findRow(db, 'kos_link_requests', requestId)?.file_ids_json,
    'kos_link_requests.file_ids_json',
  ).filter(isText)

/** What a tenant typed, as other pages may show it. */
export const publicTextOf = (value: unknown, max: number) => cleanPublicText(textOrNull(value), max)

/** What the tenant's page then shows. */
export interface LinkDecision {
  decision: 'ACCEPTED' | 'REJECTED' | 'DONE'
  /** What was received, of a transfer. */
  amount?: number
  /** For the tenant. */
  reason?: string | null
}

export const isDecided = ({ decision }: JsonObject) => decision !== undefined && decision !== null

/** Once only, whichever phone was first. Rights are up to the caller. */
export function decideLinkRequest(store: StoreService, requestId: string, patch: LinkDecision) {
  const { db, session } = store
  db.transaction(() => {
    const request = requireRow(db, 'kos_link_requests', requestId, 'Permintaan')
    const payload = jsonMapOrEmpty(request.payload_json)
    if (isDecided(payload)) throw new AppError('ALREADY_DECIDED', 'Sudah diputuskan di HP lain')
    const decided = { ...payload, ...patch, decided_at: nowIso(), decided_by: session.userId }
    changeRow(db, 'kos_link_requests', request, { payload_json: JSON.stringify(decided) })
  })
}
