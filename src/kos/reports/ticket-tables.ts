/*
 * Turns the tickets created within a span of days into two report tables: one by category, one of
 * the rooms with the most tickets. A single query folds the log of each ticket into one row, and
 * both tables are built from those same rows. Averages leave out tickets that have not reached the
 * step being measured, while the counts include them.
 */
import type { LocalDb } from '../../db/local-db'
import { MINUTE } from '../../store/periodic-work'
import { groupBy } from '../../values/group-by'
import { roundMoney } from '../../values/rounding'
import { compareNatural } from '../rooms/rooms'
import { categoryLabel } from '../tickets/ticket-words'
import type { ReportSpan } from './report-span'
import { durationText, percentText, type ReportTable } from './report-table'

interface TicketOutcome {
  category: string
  unitId: string | null
  /**
   * Also null when the ticket names a room but no row is found for it.
   */
  unitCode: string | null
  createdAt: string
  /** null: nobody has begun. */
  startedAt: string | null
  /** null: the tenant has not said that all is well. */
  doneAt: string | null
  reopened: 0 | 1
}

/** What was reported in these days, and how quickly it was seen to. */
export function ticketTables(db: LocalDb, span: ReportSpan): ReportTable[] {
  const tickets = ticketOutcomes(db, span)
  const byCategory = [...groupBy(tickets, ({ category }) => category)]
  return [
    {
      title: 'Gangguan per jenis',
      headers: ['Jenis', 'Laporan', 'Respons rata-rata', 'Beres rata-rata', 'Dibuka lagi'],
      rows: byCategory.map(([category, group]) => [
        categoryLabel(category),
        String(group.length),
        durationText(averageMinutes(group.map((ticket) => [ticket.createdAt, ticket.startedAt]))),
        durationText(averageMinutes(group.map((ticket) => [ticket.createdAt, ticket.doneAt]))),
        percentText(group.filter(({ reopened }) => reopened).length, group.length),
      ]),
      note: 'Respons = dilaporkan sampai dikerjakan. Beres = dilaporkan sampai penghuni bilang sudah beres.',
    },
    {
      title: 'Kamar paling sering lapor gangguan',
      headers: ['Kamar', 'Laporan'],
      rows: roomsWithMost(tickets).map(({ code, count }) => [code, String(count)]),
    },
  ]
}

/**
 * Both joins are LEFT, so a ticket without a log or a room still gives one row. The deleted_at
 * test of the logs stands in the ON part for the same reason: in WHERE it could drop the ticket.
 * min() passes over NULL and so finds the first time a status was reached. The start of the span
 * is included, the end is not.
 */
const ticketOutcomes = (db: LocalDb, { start, end }: ReportSpan) =>
  db.select<TicketOutcome>(
    // The plus keeps SQLite from going through all tickets in the order of their ids.
    `SELECT t.category, t.unit_id AS unitId, u.code AS unitCode, t.created_at AS createdAt,
       min(iif(l.to_status = 'DIKERJAKAN', l.at, NULL)) AS startedAt,
       min(iif(l.to_status = 'BERES', l.at, NULL)) AS doneAt,
       coalesce(max(l.to_status = 'DIBUKA_LAGI'), 0) AS reopened
     FROM kos_tickets t
       LEFT JOIN kos_ticket_logs l ON l.ticket_id = t.id AND l.deleted_at IS NULL
       LEFT JOIN kos_units u ON u.id = t.unit_id
     WHERE t.created_at >= ? AND t.created_at < ? AND t.deleted_at IS NULL
     GROUP BY +t.id ORDER BY t.category, t.id`,
    [start, end],
  )

const SHOWN_ROOMS = 5

function roomsWithMost(tickets: readonly TicketOutcome[]) {
  const inRooms = tickets.filter(({ unitId }) => unitId !== null)
  // Grouped by id, not by code, so two rooms that share a code stay two rows.
  return [...groupBy(inRooms, ({ unitId }) => unitId).values()]
    .map((group) => ({ code: group[0]!.unitCode ?? '', count: group.length }))
    .sort((a, b) => b.count - a.count || compareNatural(a.code, b.code))
    .slice(0, SHOWN_ROOMS)
}

/** Of what has an end; null: nothing has. */
export function averageMinutes(times: readonly (readonly [from: string, to: string | null])[]) {
  // Ends of 10 and 20 minutes and one null give 30 / 2 = 15: the open ticket does not count as
  // zero.
  const minutes = times.flatMap(([from, to]) =>
    // The clock of the phone that began may have been behind.
    to ? Math.max(0, Math.trunc((Date.parse(to) - Date.parse(from)) / MINUTE)) : [],
  )
  return minutes.length > 0
    ? roundMoney(minutes.reduce((sum, value) => sum + value, 0) / minutes.length)
    : null
}
