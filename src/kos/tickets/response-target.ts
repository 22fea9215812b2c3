import { moduleCatalog } from '../../catalog/module-catalog'
import { isoUtc, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { DAY, MINUTE } from '../../store/periodic-work'
import { isObject } from '../../values/json'
import { storedComfortSetting } from '../settings/comfort-settings'
import { type TicketEntry, waitsForAnswer } from './ticket-records'

/** Minutes until somebody has to look after a ticket, by its urgency. */
export type ResponseTargets = ReadonlyMap<string, number>

/** As the house has set them, over those that are usual. */
export function responseTargets(db: LocalDb): ResponseTargets {
  const targets = new Map<string, number>(
    moduleCatalog.kos.ticketUrgencies.map(({ code, targetMinutes }) => [code, targetMinutes]),
  )
  const { responseMinutes } = storedComfortSetting(db)
  for (const [code, minutes] of Object.entries(isObject(responseMinutes) ? responseMinutes : {})) {
    if (typeof minutes === 'number') targets.set(code, Math.round(minutes))
  }
  return targets
}

/** null: the row came with a time that cannot be read. */
export function ticketDueAt(from: string, urgency: string, targets: ResponseTargets) {
  const minutes = targets.get(urgency) ?? targets.get('BIASA') ?? 0
  return timeAfter(from, minutes * MINUTE)
}

function timeAfter(from: string, ms: number) {
  const moment = new Date(Date.parse(from) + ms)
  return Number.isNaN(moment.getTime()) ? null : isoUtc(moment)
}

export interface TicketSla {
  /** For a first answer, or for one after the tenant reopened the ticket. */
  waiting: boolean
  waitFrom: string | null
  dueAt: string | null
  late: boolean
  lateMinutes: number
  /** Names this wait, so that people are told of it once. */
  escalationKey: string | null
  notify: ('ASSIGNEE' | 'GUARDS' | 'OWNER')[]
  /** Finished for so long that the tenant no longer needs to confirm it. */
  autoClose: boolean
  closeAt: string | null
}

type Answered = Omit<
  TicketEntry,
  'number' | 'location_id' | 'area' | 'category' | 'source' | 'unit_code'
>

/** Counts anew from the targets of today: the stored `due_at` is only a copy for other devices. */
export function ticketSla(
  ticket: Answered,
  targets: ResponseTargets,
  now: string = nowIso(),
): TicketSla {
  const { id, status, urgency, assignee_user_id, created_at, updated_at, status_since } = ticket
  const state: TicketSla = {
    waiting: waitsForAnswer(ticket),
    waitFrom: null,
    dueAt: null,
    late: false,
    lateMinutes: 0,
    escalationKey: null,
    notify: [],
    autoClose: false,
    closeAt: null,
  }
  if (status === 'SELESAI') {
    const closeAt = timeAfter(
      status_since ?? updated_at,
      moduleCatalog.kos.ticketAutoCloseDays * DAY,
    )
    return { ...state, closeAt, autoClose: hasCome(closeAt, now) }
  }
  if (!state.waiting) return state
  const waitFrom = (status === 'DIBUKA_LAGI' && status_since) || created_at
  const dueAt = ticketDueAt(waitFrom, urgency, targets)
  if (!dueAt || !hasCome(dueAt, now)) return { ...state, waitFrom, dueAt }
  return {
    ...state,
    waitFrom,
    dueAt,
    late: true,
    lateMinutes: Math.floor((Date.parse(now) - Date.parse(dueAt)) / MINUTE),
    escalationKey: `kos-due|${id}|${urgency}|${waitFrom}`,
    notify: [assignee_user_id ? 'ASSIGNEE' : 'GUARDS', 'OWNER'],
  }
}

const hasCome = (at: string | null, now: string) => at !== null && now >= at
