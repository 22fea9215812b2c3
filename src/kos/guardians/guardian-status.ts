import type { Row } from '../../db/schema/tables'
import { gateConfig } from '../settings/gate-config'

export type GuardianRow = Row<'kos_guardians'>
export type GuardianRequest = Row<'kos_guardian_requests'>

/** Where a guardian stands, with what was done on the web pages since the row was written. */
export interface GuardianStatus {
  status: string
  /** Whether the guardian may ask the guard for anything. */
  requestsOn: boolean
  /** Of the consent that was given on a web page. */
  consentAt: string | null
  consentRequest: string | null
  revokedAt: string | null
  revokedBy: string | null
}

/** `requests` may hold those of others, too. */
export function guardianStatusNow(
  guardian: GuardianRow,
  requests: readonly GuardianRequest[],
): GuardianStatus {
  const now: GuardianStatus = {
    status: guardian.status || 'MENUNGGU',
    requestsOn: guardian.requests_on !== 0,
    consentAt: null,
    consentRequest: null,
    revokedAt: guardian.revoked_at,
    revokedBy: guardian.revoked_by,
  }
  const own = requests.filter(({ guardian_id }) => guardian_id === guardian.id)
  for (const request of own.sort(byTime)) apply(request, now)
  return now
}

const byTime = (a: GuardianRequest, b: GuardianRequest) =>
  a.at === b.at ? (a.id < b.id ? -1 : 1) : a.at < b.at ? -1 : 1

function apply({ id, kind, at }: GuardianRequest, now: GuardianStatus) {
  const isWaiting = now.status === 'MENUNGGU'
  if (kind === 'SETUJU_WALI' && isWaiting) {
    Object.assign(now, { status: 'AKTIF', consentAt: at, consentRequest: id })
  } else if (kind === 'TOLAK_WALI' && isWaiting) {
    now.status = 'DITOLAK'
  } else if (kind === 'CABUT_WALI' && (isWaiting || now.status === 'AKTIF')) {
    Object.assign(now, { status: 'DICABUT', revokedAt: at, revokedBy: 'PENGHUNI' })
  } else if (kind === 'MATIKAN_PERMINTAAN') {
    now.requestsOn = false
  } else if (kind === 'NYALAKAN_PERMINTAAN') {
    now.requestsOn = true
  }
}

const listOrder = ['AKTIF', 'MENUNGGU', 'DITOLAK', 'DICABUT', 'SELESAI']

/** Who counts now stands first. */
export const guardianRank = ({ status }: Pick<GuardianStatus, 'status'>) =>
  listOrder.includes(status) ? listOrder.indexOf(status) : listOrder.length

/** "Ibu", or in somebody's own words "bagian SDM". */
export const guardianRelationLabel = (relation: string | null, note: string | null) =>
  relation === 'LAIN' && note?.trim()
    ? note
    : (gateConfig.guardianRelations.find(({ code }) => code === relation)?.label ?? 'Lainnya')
