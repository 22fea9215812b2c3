import type { StoreService } from '../../store/store-service'
import type { SyncError } from '../../store/sync-settings'
import { dayTimeText } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { syncStatus } from '../sync-status'
import { rowName } from './row-names'

/** Why this person can't switch sync on here. */
export type SyncHindrance = 'SAMPLE' | 'RIGHT' | 'ACCOUNT' | 'OWNER'

export interface SyncPage {
  isOn: boolean
  isRunning: boolean
  canManage: boolean
  hindrance: SyncHindrance | undefined
  /** The cloud no longer takes what this phone sends, until its owner signs in anew. */
  isCutOff: boolean
  isOwner: boolean
  /** Kept while sync is off, for the next time. */
  deviceCode: string | null
  pending: number
  lastPush: string
  lastPull: string
  error: string | undefined
  /** Rows from other phones that this one can't hold yet: "2 Staf" */
  unapplied: { count: number; names: string }
  /** Rows of this phone that the cloud did not take: "3 Transaksi", and why. */
  refused: { name: string; reason: string }[]
}

/** How this phone stands with the others, and what is wrong; it asks nobody but the phone itself. */
export async function syncPage(store: StoreService): Promise<SyncPage> {
  const { settings, running, pending, refused, unapplied } = syncStatus(store.db)
  const needsToken = await store.cloud.needsToken()
  const byReason = groupBy(refused, ({ table, reason }) => `${rowName(table)}\n${reason}`)
  return {
    isOn: settings.enabled,
    isRunning: running,
    canManage: store.hasPermission('sync.manage'),
    hindrance: settings.enabled ? undefined : hindranceOf(store, needsToken),
    isCutOff: settings.enabled && needsToken,
    isOwner: store.session.systemRole === 'OWNER',
    deviceCode: settings.deviceCode,
    pending,
    lastPush: timeText(settings.lastPushAt),
    lastPull: timeText(settings.lastPullAt),
    error: settings.lastError ? errorShown(settings.lastError) : undefined,
    unapplied: { count: unapplied.length, names: countedNames(unapplied) },
    refused: [...byReason.values()].map((rows) => ({
      name: countedNames(rows),
      reason: rows[0]!.reason,
    })),
  }
}

function hindranceOf(store: StoreService, needsToken: boolean): SyncHindrance | undefined {
  if (store.cloud.isSample) return 'SAMPLE'
  if (!store.hasPermission('sync.manage')) return 'RIGHT'
  if (!needsToken) return undefined
  return store.session.systemRole === 'OWNER' ? 'ACCOUNT' : 'OWNER'
}

/** What nobody foresaw says nothing to people; in its own words it goes with the report of the phone. */
const errorShown = ({ code, message }: SyncError) =>
  code === 'SYNC_ERROR'
    ? 'Sinkronisasi terhenti dan dicoba lagi sendiri. Kalau terulang, pastikan penyimpanan HP tidak penuh, lalu buka ulang aplikasi.'
    : message

const timeText = (at: string | null) => (at ? dayTimeText(at) : '-')

const countedNames = (rows: readonly { table: string }[]) =>
  [...groupBy(rows, ({ table }) => rowName(table))]
    .map(([name, { length }]) => `${length} ${name}`)
    .join(', ')
