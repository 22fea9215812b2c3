/*
 * Finds the leases that end within the survey's number of days and whose tenants last answered
 * MUNGKIN or TIDAK. The ending leases are listed first, then their surveys are read in one query
 * and matched by lease id. A lease without a readable answer is not counted as a risk.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import { type Day, daysBetween } from '../../values/days'
import { listLeasesEnding } from '../tenancies/ending-leases'
import { readFeedbackAnswers } from './feedback-answers'

export const { riskDays } = moduleCatalog.kos.survey

export interface LeaseAtRisk {
  leaseId: string
  unitCode: string
  daysLeft: number
}

/**
 * Leases that end soon, not renewed yet, whose tenants last said that they may not stay. The
 * soonest first.
 */
export function leasesAtRisk(db: LocalDb, today: Day = businessToday(db)): LeaseAtRisk[] {
  const ending = listLeasesEnding(db, riskDays, today)
  const answers = lastStayAnswers(
    db,
    ending.map(({ id }) => id),
  )
  // Filtering keeps the order in which the ending leases were listed. The days are counted from
  // the same today that chose them.
  return ending
    .filter(({ id }) => answers.get(id) === 'MUNGKIN' || answers.get(id) === 'TIDAK')
    .map(({ id, unitCode, endsOn }) => ({
      leaseId: id,
      unitCode,
      daysLeft: daysBetween(today, endsOn),
    }))
}

export const leaseLeavingRisk = (db: LocalDb, leaseId: string) =>
  leasesAtRisk(db).find((lease) => lease.leaseId === leaseId)

/**
 * The ids travel as one JSON parameter, so the query stays the same for a list of any length, and
 * an empty list gives no rows.
 */
function lastStayAnswers(db: LocalDb, leaseIds: readonly string[]) {
  const surveys = db.select<{ lease_id: string; answers_json: string | null }>(
    `SELECT f.lease_id, f.answers_json FROM json_each(?) lease
     JOIN kos_feedback f ON f.lease_id = lease.value
     WHERE f.kind = 'SURVEI' AND f.deleted_at IS NULL ORDER BY f.at, f.id`,
    [JSON.stringify(leaseIds)],
  )
  // Rows come oldest first and a later pair replaces an earlier one in the map, so the last answer
  // stands.
  return new Map(
    surveys.flatMap(({ lease_id, answers_json }) => {
      // An unreadable answer adds no pair, which leaves the one before it in force.
      const answers = readFeedbackAnswers(answers_json)
      return answers ? [[lease_id, answers.stay]] : []
    }),
  )
}
