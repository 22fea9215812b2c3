import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { isText, type JsonObject } from '../../values/json'
import { isDecided, jsonMapOrEmpty } from './link-requests'

/** PROOF: a transfer that waits to be checked. NOTE: a remark or question on a text. */
export type LinkItemType =
  'PROOF' | 'NOTE' | 'PERPANJANG' | 'KELUAR' | 'TOKEN_HABIS' | 'KLAIM_PAKET'

/** Something that a tenant sent and somebody has to see to. */
export interface LinkRequestRow {
  type: LinkItemType
  request: Row<'kos_link_requests'>
  details: JsonObject
  unitCode: string | null
  tenantName: string | null
  /** Of the bill that a transfer is for. */
  invoiceNumber: string | null
}

const itemTypes: Record<string, LinkItemType | undefined> = {
  BUKTI: 'PROOF',
  PERPANJANG: 'PERPANJANG',
  KELUAR: 'KELUAR',
  TOKEN_HABIS: 'TOKEN_HABIS',
}

interface InboxRow extends Row<'kos_link_requests'> {
  unit_code: string | null
  tenant_name: string | null
}

/** What waits, oldest first: the transfers, or all else. */
export function listLinkInbox(db: LocalDb, proofs = false): LinkRequestRow[] {
  const rows = db.select<InboxRow>(
    `SELECT r.*, u.code AS unit_code, c.name AS tenant_name
     FROM kos_link_requests r
     LEFT JOIN kos_leases l ON l.id = r.lease_id
     LEFT JOIN kos_units u ON u.id = l.unit_id
     LEFT JOIN customers c ON c.id = l.customer_id
     WHERE r.deleted_at IS NULL ORDER BY r.at, r.id`,
  )
  return rows.flatMap(({ unit_code, tenant_name, ...request }) => {
    const type = itemTypes[request.kind]
    const details = jsonMapOrEmpty(request.payload_json)
    if (!type || (type === 'PROOF') !== proofs || isDecided(details)) return []
    const invoiceNumber = numberOfInvoice(db, details)
    return { type, request, details, unitCode: unit_code, tenantName: tenant_name, invoiceNumber }
  })
}

/** As its row has it, or as the tenant's page had it while the row has not arrived. */
function numberOfInvoice(db: LocalDb, { invoiceId, invoiceNumber }: JsonObject) {
  if (!isText(invoiceId)) return null
  const row = db.selectOne<{ number: string }>('SELECT number FROM bill_invoices WHERE id = ?', [
    invoiceId,
  ])
  return row?.number ?? (isText(invoiceNumber) ? invoiceNumber : null)
}

/** How many transfers wait to be checked. */
export const countLinkInbox = (db: LocalDb): number => listLinkInbox(db, true).length
