import { appClock, nowIso } from '../../db/clock'
import type { AppContext } from '../../store/app-context'
import { AppError } from '../../values/app-error'
import { appIdentity, updateUrl } from '../../values/identity'
import { decideUpdate } from './decide-update'
import {
  compareVersions,
  fetchUpdateFeed,
  type UpdateChannel,
  type UpdateFeed,
} from './update-feed'
import { newUpdateSettings, readUpdateSettings, saveUpdateSettings } from './update-settings'
import {
  changeUpdateState,
  type InstalledApp,
  isResting,
  isWithinDay,
  ownApp,
  type UpdateOffer,
  updateState,
} from './update-state'

/** Once after the start, and from then on once a day; nobody hears of a failure. */
export async function checkWhenDue(app: AppContext) {
  const { lastCheckAt } = readUpdateSettings(ownApp(app).db)
  if (updateState(app).wasChecked && isWithinDay(lastCheckAt, appClock())) return
  await checkForUpdate(app)
}

interface CheckOptions {
  /** Somebody asked, and is told what went wrong. */
  isAsked?: boolean
}

export async function checkForUpdate(app: AppContext, { isAsked = false }: CheckOptions = {}) {
  if (!isResting(updateState(app))) return
  changeUpdateState(app, {
    phase: 'checking',
    error: undefined,
    info: undefined,
    copyProblem: undefined,
  })
  const done = { phase: 'idle', wasChecked: true } as const
  try {
    changeUpdateState(app, { ...(await askMaker(app)), ...done })
  } catch (error) {
    const known = error instanceof AppError
    const text = known ? error.message : `Tidak bisa memeriksa pembaruan: ${error}`
    changeUpdateState(app, { ...done, error: isAsked ? text : undefined })
  }
}

async function askMaker(app: AppContext) {
  const { db, phone } = ownApp(app)
  const installed = await installedApp(app)
  const { channel } = readUpdateSettings(db)
  let feed: UpdateFeed
  try {
    feed = await fetchUpdateFeed(phone.network, updateUrl, channel)
  } catch (error) {
    if (!(error instanceof AppError && error.code === 'UPDATE_NO_RELEASE')) throw error
    saveUpdateSettings(db, { lastCheckAt: nowIso(), lastFeed: null })
    return { offer: undefined, isRequired: false, info: 'Aplikasi sudah versi terbaru.' }
  }
  const offer = decideUpdate(feed, installed, await phone.update.isNewerWaiting({ look: true }))
  saveUpdateSettings(db, { lastCheckAt: nowIso(), lastFeed: feed })
  return { ...decided(app, offer), info: offer ? undefined : nothingNew(feed, installed) }
}

/** Nobody stays locked out for a version that is not to be had any more. */
const decided = (app: AppContext, offer: UpdateOffer | undefined) => ({
  offer,
  isRequired: updateState(app).isRequired && offer?.isForced === true,
})

function nothingNew({ version }: UpdateFeed, { versionName, abis }: InstalledApp) {
  // The maker's two places do not change in the same moment, and a slow network takes its time.
  return abis.length === 0 && compareVersions(version, versionName) === 1
    ? `Versi ${version} sedang disiapkan di HP ini. Anda diberi tahu bila sudah siap.`
    : `Aplikasi sudah versi terbaru (${versionName}).`
}

/** What the phone says, asked once. */
export async function installedApp(app: AppContext): Promise<InstalledApp> {
  const known = updateState(app).installed
  if (known) return known
  const { versionName, ...rest } = await ownApp(app).phone.update.installed()
  const installed = { ...rest, versionName: versionName ?? appIdentity.version }
  changeUpdateState(app, { installed })
  return installed
}

/** From what the maker said last, without a network. */
export async function reevaluateUpdate(app: AppContext) {
  const { db, phone } = ownApp(app)
  const { lastFeed } = readUpdateSettings(db)
  const installed = await installedApp(app)
  const isNewerWaiting = await phone.update.isNewerWaiting({ look: false })
  // What runs has an offer of its own.
  if (!lastFeed || !isResting(updateState(app))) return
  changeUpdateState(app, decided(app, decideUpdate(lastFeed, installed, isNewerWaiting)))
}

export function changeChannel(app: AppContext, channel: UpdateChannel) {
  const { db } = ownApp(app)
  if (!isResting(updateState(app)) || channel === readUpdateSettings(db).channel) return
  saveUpdateSettings(db, newUpdateSettings(channel))
  changeUpdateState(app, {
    phase: 'idle',
    received: 0,
    isRequired: false,
    offer: undefined,
    error: undefined,
    info: undefined,
    copyProblem: undefined,
  })
}
