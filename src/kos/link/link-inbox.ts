import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { isText, type JsonObject } from '../../values/json'
import { type LinkRequestKind, linkRequestOf } from '../link-requests/link-requests'
import { WAITS_FOR_PEOPLE } from '../link-requests/undecided-requests'
import { type LinkItemType, planLinkRequest } from './link-plan'

/** Something that a tenant sent and somebody has to see to. */
export interface LinkRequestRow {
  type: LinkItemType
  request: Row<'kos_link_requests'>
  /** What was sent with it. */
  details: JsonObject
  unitCode: string | null
  tenantName: string | null
  /** Of the bill that a transfer is for. */
  invoiceNumber: string | null
}

interface InboxRow extends Row<'kos_link_requests'> {
  unit_code: string | null
  tenant_name: string | null
}

/** Of the others the phone makes rows by itself, and there are many. */
const mayNeedPeople: Record<LinkRequestKind, boolean> = {
  BUKTI: true,
  SETUJU: true,
  PERPANJANG: true,
  KELUAR: true,
  TOKEN_HABIS: true,
  GANGGUAN: false,
  BERES: false,
  BUKA_LAGI: false,
  KLAIM_PAKET: true,
  TAMU: false,
}

const PROOFS = "= 'BUKTI'"
const others = Object.entries(mayNeedPeople)
  .filter(([kind, mayNeed]) => mayNeed && kind !== 'BUKTI')
  .map(([kind]) => `'${kind}'`)
const OTHERS = `IN (${others.join(', ')})`

/** What waits, oldest first: the transfers, or all else. */
export function listLinkInbox(db: LocalDb, proofs = false): LinkRequestRow[] {
  const rows = db.select<InboxRow>(
    `SELECT r.*, u.code AS unit_code, c.name AS tenant_name
     FROM kos_link_requests r
     LEFT JOIN kos_leases l ON l.id = r.lease_id
     LEFT JOIN kos_units u ON u.id = l.unit_id
     LEFT JOIN customers c ON c.id = l.customer_id
     WHERE ${WAITS_FOR_PEOPLE} AND r.kind ${proofs ? PROOFS : OTHERS}
     ORDER BY r.at, r.id`,
  )
  return rows.flatMap(({ unit_code: unitCode, tenant_name: tenantName, ...request }) => {
    const sent = linkRequestOf(request)
    const plan = planLinkRequest(db, sent)
    if (!('item' in plan)) return []
    const details = sent.payload
    const invoiceNumber = numberOfInvoice(db, details)
    return { type: plan.item, request, details, unitCode, tenantName, invoiceNumber }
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
export const countLinkInbox = (db: LocalDb): number =>
  db.selectOne<{ n: number }>(
    `SELECT count(*) AS n FROM kos_link_requests r WHERE ${WAITS_FOR_PEOPLE} AND r.kind ${PROOFS}`,
  )!.n
