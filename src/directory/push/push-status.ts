import { findRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { clockText, localDay } from '../../values/days'
import { directoryHost } from '../../values/identity'
import { type PublicProfilePushState, readPushState } from './push-state'

/** How a building's profile stands in the public directory, as far as this phone knows. */
export interface DirectoryStatus {
  /** Of the public page; null: there is none yet. */
  url: string | null
  title: string
  isShown: boolean
  /** What the directory says about the profile. */
  warnings: string[]
  /** How it gets there, or what stands in the way. */
  text: string | null
  /** The page on which this person can remove what stands in the way. */
  leadsTo: 'ownerAccount' | 'sync' | null
}

export async function directoryStatus(
  store: StoreService,
  locationId: string,
): Promise<DirectoryStatus> {
  const needsToken = await store.cloud.needsToken()
  const state = readPushState(store.db)
  const answer = state.outlets[locationId]
  const syncOn = loadSyncSettings(store.db).enabled
  // The directory follows what is synced, and answers no more.
  const isListed = findRow(store.db, 'locations', locationId)?.public_listed === 1
  const isShown = syncOn ? isListed && !needsToken : Boolean(answer?.url)
  const waits = syncOn || (answer && !state.due) ? '' : ' · akan tampil setelah terkirim'
  const hiddenReason = syncOn ? null : answer?.hiddenReason
  return {
    url: (isShown && answer?.url) || null,
    title: isShown ? `Tampil di ${directoryHost}` : `Belum tampil di ${directoryHost}${waits}`,
    isShown,
    warnings: [hiddenReason ?? [], answer?.warnings ?? []].flat(),
    ...wayThere(store, state, { syncOn, needsToken }),
  }
}

type Way = Pick<DirectoryStatus, 'text' | 'leadsTo'>

function wayThere(
  { cloud, session }: StoreService,
  state: PublicProfilePushState,
  { syncOn, needsToken }: { syncOn: boolean; needsToken: boolean },
): Way {
  const told = (text: string | null): Way => ({ text, leadsTo: null })
  if (cloud.isSample) return told('Dari kos contoh tidak ada yang dikirim.')
  if (needsToken) {
    const missing = 'Belum bisa dikirim: HP ini belum tersambung ke akun pemilik.'
    return session.systemRole === 'OWNER'
      ? { text: missing, leadsTo: 'ownerAccount' }
      : told(`${missing} Minta pemilik masuk ke akunnya di HP ini.`)
  }
  if (syncOn) return told('Profil ini ikut terkirim lewat sinkronisasi.')
  if (state.cloud) {
    const text = 'Profil ini dikirim lewat sinkronisasi, yang sedang mati di HP ini.'
    return { text, leadsTo: 'sync' }
  }
  return told(directoryPushStatusText(state))
}

export function directoryPushStatusText({
  failedAt,
  lastError,
  sentAt,
}: Pick<PublicProfilePushState, 'failedAt' | 'lastError' | 'sentAt'>) {
  if (failedAt) {
    const reason =
      lastError === 'STORE_DELETED'
        ? 'toko tidak aktif di server'
        : 'belum tersambung ke internet atau server sibuk'
    const tried = `Dicoba lagi otomatis. Terakhir dicoba ${directoryTimeText(failedAt)}.`
    return `Belum terkirim ke ${directoryHost} (${reason}). ${tried}`
  }
  return sentAt && `Terakhir dikirim ke ${directoryHost} ${directoryTimeText(sentAt)}.`
}

/** "05/03/2026 14.07" in the phone's time. */
function directoryTimeText(timestamp: string) {
  const moment = new Date(timestamp)
  return `${localDay(moment).split('-').reverse().join('/')} ${clockText(moment, '.')}`
}
