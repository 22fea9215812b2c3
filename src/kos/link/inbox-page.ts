/*
 * Turns the open requests from `listLinkInbox` into short Indonesian lines for staff, and lets
 * staff close one. Both entry points check the right `services.operate` first, as
 * `decideLinkRequest` leaves that to its caller. Closing stores the decision in the request's
 * payload.
 */
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { dateTimeShortText, shortDateText } from '../../values/days'
import { textOrNull } from '../../values/json'
import { decideLinkRequest } from '../link-requests/link-requests'
import { type LinkRequestRow, listLinkInbox } from './link-inbox'

/** What tenants ask for and the app can't do by itself, oldest first; transfers have a page of their own. */
export function linkInboxPage(store: StoreService) {
  store.requirePermission('services.operate')
  return listLinkInbox(store.db).map((row) => {
    const { request, details, unitCode, tenantName } = row
    // The name that the tenant typed goes before the one on record.
    const name = request.typed_name ?? tenantName ?? ''
    return {
      id: request.id,
      leaseId: request.lease_id,
      summary: linkRequestSummary(row),
      from: [unitCode ?? '-', name, dateTimeShortText(request.at)].join(' · '),
      note: textOrNull(details.note),
      reason: textOrNull(details.reason),
      hint: row.type === 'OLD_TEXT' ? OLD_TEXT_HINT : null,
    }
  })
}

export type LinkInboxItem = ReturnType<typeof linkInboxPage>[number]

const OLD_TEXT_HINT = 'Isinya sudah berubah sejak itu. Minta penghuni menyetujui yang baru.'

const subjectNames: Record<string, string | undefined> = {
  KONTRAK: 'perjanjian',
  HITUNG_KELUAR: 'hitung keluar',
}

export function linkRequestSummary({
  type,
  details,
}: Pick<LinkRequestRow, 'type' | 'details'>): string {
  const { subject, months, date, awb } = details
  // Subjects without an entry in `subjectNames`, a missing one included, read as a room check.
  const text = subjectNames[String(subject)] ?? 'cek kondisi'
  switch (type) {
    case 'PROOF':
      return 'Bukti transfer'
    case 'PERPANJANG':
      return `Minta perpanjang${renewalText(months)}`
    case 'KELUAR':
      return `Rencana keluar ${shortDateText(textOrNull(date))}`
    case 'TOKEN_HABIS':
      return 'Token hampir habis'
    case 'KLAIM_PAKET':
      return `Paket saya tidak ada${textOrNull(awb) ? ` (resi ${awb})` : ''}`
    case 'OLD_TEXT':
      return `Menyetujui ${text} versi lama`
    case 'NOTE':
      return subject === 'HITUNG_KELUAR' ? `Pertanyaan ${text}` : `Catatan ${text}`
  }
}

function renewalText(months: unknown) {
  // A missing value must become NaN here, because `Number(null)` is 0 and would read as a monthly
  // renewal. So 0 gives ` bulanan`, 3.7 gives ` 3 bulan`, and text that is no number gives
  // nothing.
  const count = Math.trunc(Number(months ?? Number.NaN))
  if (Number.isNaN(count)) return ''
  return count === 0 ? ' bulanan' : ` ${count} bulan`
}

export function markLinkRequestDone(store: StoreService, requestId: string) {
  store.requirePermission('services.operate')
  // Decision and audit entry stand or fall together: if another phone has already decided, the
  // throw leaves no entry.
  store.db.transaction(() => {
    decideLinkRequest(store, requestId, { decision: 'DONE' })
    writeAudit(store, 'KOS_LINK_REQUEST_DONE', 'kos_link_requests', requestId)
  })
}
