import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import { ENDED, RUNNING } from '../tenancies/lease-statuses'
import { sameInTenancy } from '../tenancies/same-tenancy'
import { guardianWithPhone } from './guardian-records'
import type { GuardianRow } from './guardian-status'

/**
 * Nobody watches over a tenant whose lease has ended. Who goes on living there under a renewal keeps
 * the guardians, with the consent and the link that they have. Gives the number of those who ended.
 */
export function endGuardiansOfEndedLeases(db: LocalDb) {
  const left = db.select<GuardianRow>(
    `SELECT g.* FROM kos_guardians g JOIN kos_leases l ON l.id = g.lease_id
     WHERE g.deleted_at IS NULL AND g.status IN ('MENUNGGU', 'AKTIF')
       AND l.status IN ${ENDED}`,
  )
  if (left.length === 0) return 0
  return db.transaction(() => left.filter((guardian) => moveOrEnd(db, guardian)).length)
}

/** Says whether a guardian ended. */
function moveOrEnd(db: LocalDb, guardian: GuardianRow) {
  const renewed = occupantAfterRenewal(db, guardian)
  const ended = renewed ? oneTooMany(db, guardian, renewed.occupant_id) : guardian
  if (ended) changeRow(db, 'kos_guardians', ended, { status: 'SELESAI' })
  if (renewed && ended !== guardian) changeRow(db, 'kos_guardians', guardian, renewed)
  return ended !== undefined
}

/** A phone that had not heard of the guardian may have noted the same one there: who has the consent stays. */
function oneTooMany(db: LocalDb, guardian: GuardianRow, occupantId: string) {
  const { phone, status } = guardian
  const other = phone ? guardianWithPhone(db, [occupantId], phone) : undefined
  return other && status === 'AKTIF' && other.status !== 'AKTIF' ? other : other && guardian
}

/** The same tenant in the lease that runs now. */
function occupantAfterRenewal(db: LocalDb, { occupant_id }: GuardianRow) {
  const places = sameInTenancy(db, 'kos_lease_occupants', [occupant_id], businessToday(db))
  return db.selectOne<{ occupant_id: string; lease_id: string }>(
    `SELECT o.id AS occupant_id, o.lease_id
     FROM kos_lease_occupants o JOIN kos_leases l ON l.id = o.lease_id
     WHERE o.id IN (SELECT value FROM json_each(?)) AND l.status IN ${RUNNING}
     ORDER BY l.start_on, o.id LIMIT 1`,
    [JSON.stringify(places.get(occupant_id))],
  )
}
