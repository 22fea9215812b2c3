/*
 * Takes an offered version through download, check, data copy and installation, and turns what
 * comes of it into texts for people. Every step reports through the shared update state: the
 * phase, the bytes received, and a message or a problem. A missing permission or a failed copy
 * ends the run and leaves a state from which a later call can go on. Offers without a file skip
 * download and check, and install the version that is already waiting.
 */
import { isStorageFailure } from '../../db/local-db'
import type { InstallResult } from '../../platform/update'
import type { AppContext } from '../../store/app-context'
import { hasBusinessProfile } from '../../store/first-screen'
import { AppError, errorText } from '../../values/app-error'
import { appIdentity, updateUrl } from '../../values/identity'
import { makeBackup } from '../backup/make-backup'
import { installedApp, reevaluateUpdate } from './check-update'
import { otherSigner } from './decide-update'
import { downloadPackage, packagePath } from './download-package'
import { fileUrlFor, type UpdateFile } from './update-feed'
import { readUpdateSettings } from './update-settings'
import { changeUpdateState, isResting, ownApp, updateState } from './update-state'

interface InstallOptions {
  /** Somebody was told that the copy failed, and goes on. */
  withoutCopy?: boolean
}

/**
 * The whole way to the offered version. It begins anew each time and passes quickly over what is
 * done already, so that nothing is installed that was not checked just before.
 */
export async function installUpdate(app: AppContext, { withoutCopy }: InstallOptions = {}) {
  const state = updateState(app)
  const { offer } = state
  if (!offer || !isResting(state)) return
  if (offer.signerWarning) return changeUpdateState(app, { error: offer.signerWarning })
  const { file } = offer
  // Messages and progress of an earlier run go, so that they don't stand beside the new one.
  // Without a file the first step is the copy.
  changeUpdateState(app, {
    phase: file ? 'downloading' : 'copying',
    received: 0,
    error: undefined,
    info: undefined,
    copyProblem: undefined,
    isDamaged: false,
  })
  try {
    // False is no failure: the package is checked and stays in the folder, but the phone does not
    // let the app install yet.
    if (file && !(await preparePackage(app, file))) {
      return changeUpdateState(app, { phase: 'needPermission' })
    }
    // `copyData` has already set the phase to idle and stored the problem, so nothing is left to
    // report here.
    if (!withoutCopy && !(await copyData(app))) return
    changeUpdateState(app, { phase: 'installing' })
    const { update } = ownApp(app).phone
    const result = await (file ? update.install({ path: packagePath(file) }) : update.install())
    await showResult(app, result, file)
    // The version that waited in a browser may be gone.
    if (!file) await reevaluateUpdate(app)
  } catch (error) {
    // A throw from any step above ends here, so the phase does not stay at a step that is no
    // longer running.
    changeUpdateState(app, { phase: 'idle', ...problemOf(error) })
  }
}

/**
 * A cancel was the person's own wish and is shown as information, not as an error.
 */
function problemOf(error: unknown) {
  if (!(error instanceof AppError)) return { error: `Pembaruan gagal: ${error}` }
  return error.code === 'UPDATE_CANCELLED' ? { info: error.message } : { error: error.message }
}

/** Says whether the phone lets the app install it. */
async function preparePackage(app: AppContext, file: UpdateFile) {
  const { db, phone } = ownApp(app)
  // An aborted controller stays aborted, so each run needs its own. It goes into the state, where
  // `cancelDownload` finds it.
  const cancel = new AbortController()
  changeUpdateState(app, { cancel, ready: undefined })
  await downloadPackage({
    network: phone.network,
    packages: phone.update.packages,
    address: fileUrlFor(updateUrl, readUpdateSettings(db).channel, file),
    file,
    cancelled: cancel.signal,
    onProgress: (received) => showProgress(app, received, file.size),
  })
  // The sha256 was already compared inside `downloadPackage`, still under "downloading". This
  // phase covers what the phone reads from the package.
  changeUpdateState(app, { phase: 'verifying' })
  await verifyPackage(app, file)
  // The hash instead of a plain flag tells which file was checked.
  changeUpdateState(app, { ready: file.sha256 })
  return phone.update.canInstall()
}

/** A hundred times a file is often enough for a screen. */
function showProgress(app: AppContext, received: number, total: number) {
  // Measured from the last value shown, so small pieces add up. With 10,000 bytes in all, 40 and
  // then 40 more stay unseen, and the next 40 show 120. A negative difference means that the
  // download began anew, and is shown at once.
  const grown = received - updateState(app).received
  if (received === total || grown < 0 || grown >= Math.floor(total / 100)) {
    changeUpdateState(app, { received })
  }
}

async function verifyPackage(app: AppContext, file: UpdateFile) {
  const { update } = ownApp(app).phone
  const path = packagePath(file)
  const info = await update.apkInfo({ path })
  const { signers } = await installedApp(app)
  // An unreadable file is removed, or the next run would find its size and hash right and pass
  // over the download. This check must come first, since the others read `info`.
  if (!info) {
    await update.packages.remove(path)
    throw new AppError('UPDATE_APK', 'File pembaruan tidak bisa dibaca. Silakan unduh ulang.')
  }
  if (info.package !== appIdentity.packageId) {
    throw new AppError('UPDATE_APK', `File ini bukan pembaruan ${appIdentity.productName}.`)
  }
  if (info.versionCode !== file.versionCode) {
    throw new AppError('UPDATE_APK', 'Isi file tidak sesuai info pembaruan. Hubungi penjual.')
  }
  // One signer in common is enough. If either side names none, there is nothing to compare, and a
  // refusal by the installer is reported in `showResult`.
  const areKnown = info.signers.length > 0 && signers.length > 0
  if (areKnown && !info.signers.some((signer) => signers.includes(signer))) {
    throw new AppError('UPDATE_SIGNER', otherSigner)
  }
}

/** Says whether the data is safe. If not, people choose: a full phone may need the new version, too. */
async function copyData(app: AppContext) {
  const own = ownApp(app)
  // Without a business profile no copy is made, and the installation may go on.
  if (!hasBusinessProfile(own.db)) return true
  changeUpdateState(app, { phase: 'copying' })
  try {
    await makeBackup(own, { tag: 'sebelum-pembaruan', keep: 30 })
    return true
  } catch (error) {
    own.errorLog.record(error, 'backup')
    changeUpdateState(app, { phase: 'idle', copyProblem: copyProblemOf(error) })
    return false
  }
}

const copyProblemOf = (error: unknown) =>
  isStorageFailure(error)
    ? 'Penyimpanan HP mungkin penuh: hapus file yang tidak perlu, lalu coba lagi.'
    : errorText(error)

async function showResult(
  app: AppContext,
  { status, code }: InstallResult,
  file: UpdateFile | undefined,
) {
  if (status === 'ok') {
    return changeUpdateState(app, { phase: 'idle', info: 'Pembaruan terpasang.' })
  }
  if (status === 'cancelled') {
    const info = 'Pemasangan dibatalkan. Tekan "Pasang" untuk mencoba lagi.'
    return changeUpdateState(app, { phase: 'idle', info })
  }
  // Only a downloaded file can count as damaged. Code -2 with a file removes the package and sets
  // `isDamaged`; the same code without one only shows the text.
  const isDamaged = file !== undefined && damagedCodes.has(code)
  // Another try with the same file would fail in the same way.
  if (isDamaged) await ownApp(app).phone.update.packages.remove(packagePath(file))
  changeUpdateState(app, {
    phase: 'idle',
    error: installFailureText(code),
    ...(isDamaged && { isDamaged, ready: undefined }),
  })
}

/**
 * With these codes the stored package is of no more use, so it is removed and the text asks for a
 * new download.
 */
const damagedCodes = new Set([-2, -103])

const failureTexts: Record<number, string> = {
  [-25]: 'Versi di file ini lebih lama dari aplikasi yang terpasang, jadi tidak bisa dipasang.',
  [-7]: otherSigner,
  [-4]: 'Memori HP penuh. Hapus beberapa foto/video atau aplikasi lain, lalu coba lagi.',
}

export function installFailureText(code: number) {
  if (damagedCodes.has(code)) return 'File pembaruan rusak. Tekan "Unduh ulang" lalu coba lagi.'
  // A code without its own text is named, so that people can pass it on: -50 adds "(kode -50)",
  // while 0 adds nothing.
  const number = code === 0 ? '' : ` (kode ${code})`
  return (
    failureTexts[code] ??
    `Pembaruan gagal dipasang${number}. Coba lagi, atau hubungi penjual bila terus gagal.`
  )
}

/**
 * The signal reaches `downloadPackage` through `preparePackage`. Before a first download there is
 * no controller, and the call does nothing.
 */
export const cancelDownload = (app: AppContext) => updateState(app).cancel?.abort()

/** Whoever comes back from the phone's settings need not tap again. */
export async function resumeAfterPermission(app: AppContext) {
  // In any other phase a return to the app must not start an installation. The phone is then asked
  // again, since people may come back without having allowed it.
  if (updateState(app).phase !== 'needPermission') return
  if (await ownApp(app).phone.update.canInstall()) await installUpdate(app)
}
