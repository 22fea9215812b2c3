import { appClock, nowIso } from '../../db/clock'
import type { AppContext } from '../../store/app-context'
import { sizeText } from './update-page'
import { readUpdateSettings, saveUpdateSettings } from './update-settings'
import { changeUpdateState, isWithinDay, ownApp, updateState } from './update-state'

/** What comes over whatever page is open. */
export type UpdateNotice =
  /** As soon as nobody is in the middle of anything. */
  | { kind: 'block' }
  | { kind: 'offer'; title: string; text: string }
  /** Nothing may be begun that the new version would interrupt. */
  | { kind: 'cover'; text: string }

export function updateNotice(app: AppContext): UpdateNotice | null {
  const { phase, offer, isRequired } = updateState(app)
  if (phase === 'copying') return { kind: 'cover', text: 'Membuat backup data…' }
  // A phone's own installer stands in front by itself.
  if (phase === 'installing' && !offer?.file) {
    return { kind: 'cover', text: 'Memasang versi baru…' }
  }
  // Who tries the sample store hears of it afterwards, with their own data at hand.
  if (app.own || !offer) return null
  if (offer.isForced) return isRequired ? null : { kind: 'block' }
  if (phase !== 'idle' || !app.session || isPutOff(app)) return null
  const { notes, version } = offer.feed
  const size = offer.file && `Ukuran unduhan ${sizeText(offer.file.size)}. `
  return {
    kind: 'offer',
    title: `Versi baru ${version} tersedia`,
    text: [notes, `${size ?? ''}Data di HP tetap aman.`].filter(Boolean).join('\n\n'),
  }
}

export function isPutOff(app: AppContext) {
  const { postponedVersion, postponedAt } = readUpdateSettings(ownApp(app).db)
  const version = updateState(app).offer?.feed.version
  return version === postponedVersion && isWithinDay(postponedAt, appClock())
}

/** Also for an offer that was taken: it does not come back while the new version is on its way. */
export function postponeUpdate(app: AppContext) {
  const { offer } = updateState(app)
  if (!offer) return
  const { version } = offer.feed
  saveUpdateSettings(ownApp(app).db, { postponedVersion: version, postponedAt: nowIso() })
  app.db.touch('update')
}

export const requireUpdate = (app: AppContext) => changeUpdateState(app, { isRequired: true })
