import { isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { businessToday, businessZone, startOfDayInZone } from '../../store/business-zone'
import { addDays, type Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { isText, type JsonObject } from '../../values/json'
import { readFeedbackAnswers } from './feedback-answers'
import { leasesAtRisk } from './leaving-risk'

/** Ten times the average, so 43 for 4.3; null: nobody answered. */
export interface Score {
  count: number
  avg10: number | null
}

/** What the tenants of a building say. */
export interface FeedbackSummary {
  /** Of finished repairs. */
  ratings: Score
  comfort: Score
  /** Whether they want to stay on. */
  stay: Record<'YA' | 'MUNGKIN' | 'TIDAK', number>
  notes: { text: string; room: string | null }[]
}

/** "NILAI" is the rating of a repair; the others are answers and suggestions as they arrive. */
interface FeedbackItem {
  kind: string
  /** null: no building is known. */
  locationId: string | null
  room: string | null
  rating: number
  answers: JsonObject
}

const NO_BUILDING = '-'

/** By the id of the building, of both days and those between. */
export function feedbackStats(db: LocalDb, from: Day, to: Day): Map<string, FeedbackSummary> {
  const zone = businessZone(db)
  const span = [from, addDays(to, 1)].map((day) => isoUtc(startOfDayInZone(day, zone)))
  const items = [...ratingsBetween(db, span), ...feedbackBetween(db, span)]
  const buildings = groupBy(items, ({ locationId }) => locationId || NO_BUILDING)
  return new Map(
    [...buildings]
      .sort(([a], [b]) => (a < b ? -1 : 1))
      .map(([locationId, group]) => [locationId, summarizeFeedback(group)]),
  )
}

/** Counted on the day on which the repair was done; the ticket was last written then or later. */
const ratingsBetween = (db: LocalDb, span: readonly string[]) =>
  db
    .select<Pick<FeedbackItem, 'locationId' | 'rating'>>(
      `SELECT t.rating, u.location_id AS locationId,
         coalesce((SELECT min(at) FROM kos_ticket_logs WHERE ticket_id = t.id
           AND to_status = 'BERES' AND deleted_at IS NULL), t.updated_at) AS doneAt
       FROM kos_tickets t LEFT JOIN kos_units u ON u.id = t.unit_id
       WHERE t.rating > 0 AND t.updated_at >= ?1 AND t.deleted_at IS NULL
         AND doneAt >= ?1 AND doneAt < ?2`,
      span,
    )
    .map((row): FeedbackItem => ({ ...row, kind: 'NILAI', room: null, answers: {} }))

function feedbackBetween(db: LocalDb, span: readonly string[]): FeedbackItem[] {
  const rows = db.select<Omit<FeedbackItem, 'answers'> & { answers_json: string | null }>(
    `SELECT f.kind, f.answers_json, u.location_id AS locationId, u.code AS room, 0 AS rating
     FROM kos_feedback f LEFT JOIN kos_units u ON u.id = f.unit_id
     WHERE f.at >= ? AND f.at < ? AND f.deleted_at IS NULL
       AND f.kind IN ('SURVEI', 'SARAN', 'LEWAT')
     ORDER BY f.at, f.id`,
    span,
  )
  return rows.flatMap(({ answers_json, ...item }) => {
    const answers = readFeedbackAnswers(answers_json)
    if (!answers) return []
    if (item.kind !== 'SARAN') return { ...item, answers }
    // Whoever makes a suggestion is not to be found out by the room.
    const { locationId } = answers
    return { ...item, answers, room: null, locationId: isText(locationId) ? locationId : null }
  })
}

function summarizeFeedback(items: readonly FeedbackItem[]): FeedbackSummary {
  const surveys = items.filter(({ kind }) => kind === 'SURVEI')
  const staying = (answer: string) =>
    surveys.filter(({ answers }) => answers.stay === answer).length
  return {
    ratings: scoreOf(items.map(({ rating }) => rating)),
    comfort: scoreOf(surveys.map(({ answers }) => answers.comfort)),
    stay: { YA: staying('YA'), MUNGKIN: staying('MUNGKIN'), TIDAK: staying('TIDAK') },
    notes: items
      .filter(({ kind }) => kind !== 'LEWAT')
      .flatMap(({ room, answers: { note } }) => (isText(note) ? { text: note, room } : [])),
  }
}

function scoreOf(values: readonly unknown[]): Score {
  const given = values.filter((value) => typeof value === 'number' && value > 0) as number[]
  const sum = given.reduce((total, value) => total + Math.round(value), 0)
  return { count: given.length, avg10: given.length > 0 ? average(sum * 10, given.length) : null }
}

/** Whole, a half upwards. */
const average = (sum: number, count: number) => Math.floor((2 * sum + count) / (2 * count))

const RECENT_DAYS = 30

/** How the house did in the last 30 days, over all that was rated, and how many rooms may leave. */
export function recentFeedbackSummary(db: LocalDb) {
  const today = businessToday(db)
  const scores = [...feedbackStats(db, addDays(today, 1 - RECENT_DAYS), today).values()].flatMap(
    ({ ratings, comfort }) => [ratings, comfort],
  )
  const answers = scores.reduce((total, { count }) => total + count, 0)
  const sum = scores.reduce((total, { avg10, count }) => total + (avg10 ?? 0) * count, 0)
  return {
    avg10: answers > 0 ? average(sum, answers) : null,
    answers,
    atRisk: leasesAtRisk(db, today).length,
  }
}

/** 43 → "4,3" */
export const tenthsText = (value: number | null) =>
  value === null ? '-' : `${Math.floor(value / 10)},${value % 10}`
