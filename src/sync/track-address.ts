/*
 * Asks the cloud for a public base address, at most once in half an hour for each open database,
 * and stores it as a setting when it is http or https and differs from the known one.
 */
import { appClock, nowIso } from '../db/clock'
import type { LocalDb } from '../db/local-db'
import { MINUTE } from '../store/periodic-work'
import { changeSetting, readSettingObject } from '../store/settings'
import { isText } from '../values/json'
import type { SyncingStore } from './sync-call'

const askedAt = new WeakMap<LocalDb, number>()

/** Learns under which address tenants find their pages. Without an answer the known one stays. */
export async function refreshTrackAddress({ db, cloud }: SyncingStore) {
  const now = appClock().getTime()
  if (now - (askedAt.get(db) ?? Number.NEGATIVE_INFINITY) < 30 * MINUTE) return
  // Noted before the call, so that a failed request uses up the half hour as well.
  askedAt.set(db, now)
  const options = { as: 'nobody', timeoutMs: 6_000 } as const
  const answer = await cloud
    .callJson('GET', '/api/store/track/v1/config', options)
    .catch(() => undefined)
  const address = answer?.publicBaseUrl
  if (!isText(address) || !/^https?:\/\//.test(address)) return
  const baseUrl = address.replace(/\/+$/, '')
  if (readSettingObject(db, 'serviceOrders.track').baseUrl === baseUrl) return
  changeSetting(db, 'serviceOrders.track', { baseUrl, fetchedAt: nowIso() })
}
