/*
 * Enters a tenant's movement that was missed at the gate, afterwards and with a reason. The time
 * comes either as minutes ago or as a clock text, and timeOf turns both into one UTC text, used by
 * the check for the page as well as by the saving. The record itself is written by
 * recordTenantMovement, once the reason is found among the configured ones.
 */
import { appClock, isoUtc, nowIso } from '../../db/clock'
import {
  businessZone,
  clockTextInZone,
  localDateInZone,
  startOfDayInZone,
} from '../../store/business-zone'
import { MINUTE } from '../../store/periodic-work'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { addDays } from '../../values/days'
import { gateConfig, gatePostLocationId } from '../settings/gate-config'
import { clockTextMinutes } from './gate-closing'
import { lateEntryProblem, recordTenantMovement, type TenantMovement } from './gate-movements'
import { requireGateWork } from './gate-rights'
import { listGateTenants } from './gate-tenants'

/** So many minutes ago, or when the clock last showed "23:45". */
export type PastTime = { minutesAgo: number } | { clock: string }

export function recordLateEntry(store: StoreService, entry: Required<TenantMovement>) {
  if (!gateConfig.lateReasons.some(({ code }) => code === entry.reason)) {
    throw new AppError('INVALID', 'Pilih alasan')
  }
  return recordTenantMovement(store, entry)
}

export function previousClockTime({ db }: Pick<StoreService, 'db'>, clock: string, now = nowIso()) {
  const zone = businessZone(db)
  const today = localDateInZone(new Date(now), zone)
  // "23:45" becomes 1425 minutes after the day began in the business zone.
  const timeOn = (day: string) =>
    isoUtc(new Date(startOfDayInZone(day, zone).getTime() + clockTextMinutes(clock) * MINUTE))
  // At 00:10 the time 23:45 still lies ahead today, so yesterday's is taken; at 23:50 it is
  // today's. The two are compared as texts, so `now` has to be in the form that isoUtc writes.
  return timeOn(today) <= now ? timeOn(today) : timeOn(addDays(today, -1))
}

const timeOf = (store: StoreService, when: PastTime) =>
  'clock' in when
    ? previousClockTime(store, when.clock)
    : isoUtc(new Date(appClock().getTime() - when.minutesAgo * MINUTE))

/** What the page for a missed movement offers. */
export function lateEntryForm(store: StoreService) {
  requireGateWork(store, gatePostLocationId(store.db))
  const tenants = listGateTenants(store).map(({ occupantId, displayName, unitCode, floor }) => ({
    value: occupantId,
    label: `${displayName} · ${unitCode}`,
    floor,
  }))
  // Only the separator of the clock text is changed for clockNow, from a dot to a colon.
  return {
    tenants,
    minutesAgo: gateConfig.lateQuick,
    reasons: gateConfig.lateReasons.map(({ code, label }) => ({ value: code, label })),
    /** "21:05" */
    clockNow: clockTextInZone(appClock(), businessZone(store.db)).replace('.', ':'),
  }
}

/** Why nothing can be entered for that time; null when it can. */
export const lateTimeProblem = (store: StoreService, when: PastTime) =>
  lateEntryProblem(timeOf(store, when), nowIso()) ?? null

export interface LateEntry {
  occupantId: string
  direction: string
  when: PastTime
  reason: string
}

/**
 * The time is worked out when saving, so "10 minutes ago" counts from that moment and not from the
 * opening of the page.
 */
export const saveLateEntry = (store: StoreService, { when, ...entry }: LateEntry) =>
  recordLateEntry(store, { ...entry, time: timeOf(store, when) })
