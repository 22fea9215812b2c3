/*
 * Shows and saves how soon each urgency needs an answer, and which categories are off. Minutes are
 * stored, but hours are shown and typed, so both directions go through urgencyTargets and the
 * helpers for target hours. Reading and saving both need the permission settings.manage.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isText } from '../../values/json'
import { kosComfortSettings, updateComfortSettings } from '../settings/comfort-settings'
import { responseTargets } from './response-target'
import { targetHours, targetMinutes, targetProblem } from './target-hours'

export interface TicketSettings {
  /** Hours until a first answer, by urgency: "24", "1.5" */
  hours: Record<string, string>
  /** Categories that tenants can't report on their page. */
  categoriesOff: string[]
}

export function ticketSettings(store: StoreService): TicketSettings {
  const { db } = store
  store.requirePermission('settings.manage')
  const { categoriesOff } = kosComfortSettings(db)
  return {
    hours: Object.fromEntries(
      urgencyTargets(db).map(({ code, minutes }) => [code, targetHours(minutes)]),
    ),
    categoriesOff: Array.isArray(categoriesOff) ? categoriesOff.filter(isText) : [],
  }
}

/**
 * The catalog decides which urgencies exist, and a stored target only replaces its minutes. A
 * stored code that the catalog lacks is left out.
 */
const urgencyTargets = (db: LocalDb) => {
  const targets = responseTargets(db)
  return moduleCatalog.kos.ticketUrgencies.map(({ code, targetMinutes }) => ({
    code,
    minutes: targets.get(code) ?? targetMinutes,
  }))
}

export function saveTicketSettings(store: StoreService, { hours, categoriesOff }: TicketSettings) {
  const { db } = store
  store.requirePermission('settings.manage')
  db.transaction(() => {
    const minutes = urgencyTargets(db).map(({ code, minutes }) => {
      // A missing urgency counts as an empty field. The first problem throws before anything is
      // written, and carries the code of its field.
      const typed = hours[code] ?? ''
      const problem = targetProblem(typed)
      if (problem) throw new AppError('INVALID', problem).at(code)
      // 100 minutes show as 1.7 hours, and stay 100 until somebody types something else.
      return [code, typed === targetHours(minutes) ? minutes : targetMinutes(typed)]
    })
    // Duplicates fall away and the order is fixed, so the same choice is stored the same way
    // however it was tapped.
    updateComfortSettings(store, {
      responseMinutes: Object.fromEntries(minutes),
      categoriesOff: [...new Set(categoriesOff)].sort(),
    })
  })
}
