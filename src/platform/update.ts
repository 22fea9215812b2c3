import type { Files } from './files'
import { notAvailable } from './not-available'

/** What the phone knows about the installed package. */
export interface InstalledPackage {
  versionName: string | null
  versionCode: number
  /** SHA-256 fingerprints of the signing certificates, in lower-case hexadecimal. */
  signers: string[]
  /** The processor kinds it runs, preferred first. */
  abis: string[]
}

export interface PackageFile {
  package: string
  versionCode: number
  signers: string[]
}

export interface InstallResult {
  status: string
  code: number
}

/** Where a phone keeps the packages that it installs: paths as "updates/kos-0.3.1.apk". */
export interface PackageFolder extends Pick<Files, 'open' | 'remove' | 'list'> {
  /** Adds to the end of a file, or begins it. */
  append(path: string, content: Uint8Array): Promise<void>
  rename(path: string, newPath: string): Promise<void>
}

/**
 * How the app becomes a newer one: by a package that is installed, or in a browser by the version
 * that its service worker has fetched and that waits to take over.
 */
export interface AppUpdate {
  installed(): Promise<InstalledPackage>
  /** Only in browsers. `look` asks for a newer one first. */
  isNewerWaiting(options: { look: boolean }): Promise<boolean>
  canInstall(): Promise<boolean>
  /** Nothing when the file is no package. */
  apkInfo(file: { path: string }): Promise<PackageFile | undefined>
  openInstallSettings(): Promise<void>
  /** Without a file it is the version that waits. Answers when it is done, also when it failed. */
  install(file?: { path: string }): Promise<InstallResult>
  packages: PackageFolder
}

/** A web app has no package: its service worker brings the new version. */
export const browserUpdate = (): AppUpdate => ({
  // No processor kind, so that no package file is offered here.
  installed: async () => ({ versionName: null, versionCode: 1, signers: [], abis: [] }),
  async isNewerWaiting({ look }) {
    const registration = await navigator.serviceWorker?.getRegistration()
    if (look && registration) await fetchNewVersion(registration)
    return Boolean(registration?.waiting)
  },
  canInstall: async () => true,
  apkInfo: async () => undefined,
  openInstallSettings: refuse,
  async install() {
    const registration = await navigator.serviceWorker?.getRegistration()
    if (!registration?.waiting) return { status: 'failed', code: 0 }
    isAwaited = true
    registration.waiting.postMessage(TAKE_OVER)
    // The page loads anew when it has taken over. It does so in any case, as a version that came
    // later would interrupt whatever somebody had begun meanwhile.
    await new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))
    sessionStorage.setItem(IN_VAIN, String(Date.now()))
    location.reload()
    return new Promise(() => {})
  },
  packages: { open: refuse, remove: refuse, list: refuse, append: refuse, rename: refuse },
})

const TAKE_OVER = { type: 'SKIP_WAITING' }
const PATIENCE_MS = 15_000
const IN_VAIN = 'new-version-in-vain'
const HOUR_MS = 3_600_000

/**
 * The version that waits was asked to take over, and did not. Until the app is closed, which lets it
 * in by itself, the old one has to do.
 */
export const didNotTakeOver = () =>
  Math.abs(Date.now() - Number(sessionStorage.getItem(IN_VAIN))) < HOUR_MS

async function refuse(): Promise<never> {
  throw notAvailable(
    'Aplikasi ini memperbarui diri sendiri. Tutup lalu buka lagi untuk memakai versi baru.',
  )
}

/** Without a network there is none, and on a slow one it goes on when this has ended. */
async function fetchNewVersion(registration: ServiceWorkerRegistration) {
  await registration.update().catch(() => {})
  const { installing } = registration
  if (!installing) return
  await new Promise<void>((resolve) => {
    setTimeout(resolve, PATIENCE_MS)
    installing.addEventListener('statechange', () => resolve())
  })
}

/** Somebody waits for the new version, or nobody has touched the phone since it was let in. */
let isAwaited = false

/**
 * The page's files come from another version now, and those of this one may be gone. It loads anew,
 * but what somebody has begun, such as taking money, is finished first.
 */
export function reloadWithNewVersion(isNothingBegun: () => boolean) {
  const { serviceWorker } = navigator
  // The first one only takes up its work.
  let isKnown = Boolean(serviceWorker?.controller)
  const reload = () => {
    if (isAwaited || isNothingBegun()) location.reload()
    else setTimeout(reload, 1000)
  }
  serviceWorker?.addEventListener('controllerchange', () => {
    if (isKnown) reload()
    isKnown = true
  })
}

/** Tells of each newer version that was fetched while the app is open; gives how to end it. */
export function onNewVersion(listener: () => void) {
  const ended = new AbortController()
  const { signal } = ended
  void navigator.serviceWorker?.getRegistration().then((registration) => {
    const follow = () => {
      const worker = registration?.installing
      // The first one brings nothing new.
      const tell = () => worker?.state === 'installed' && registration?.active && listener()
      worker?.addEventListener('statechange', tell, { signal })
    }
    registration?.addEventListener('updatefound', follow, { signal })
    follow()
  })
  return () => ended.abort()
}

/**
 * For screens on which nobody is typing: a new version that waits, or arrives meanwhile, takes over
 * and the page loads anew, once `prepare` has said yes. The first touch ends it, and so does the
 * function that is returned.
 */
export function letNewVersionIn(prepare: () => Promise<boolean> = async () => true) {
  const ended = new AbortController()
  const { signal } = ended
  const stopListening = onNewVersion(() => letIn())
  const end = () => {
    if (!signal.aborted) isAwaited = false
    ended.abort()
    stopListening()
  }
  for (const touch of ['pointerdown', 'keydown']) addEventListener(touch, end, { signal })
  async function letIn(isFirst = false) {
    const registration = await navigator.serviceWorker?.getRegistration()
    // A phone that is never restarted would not ask for days. Without a network there is none.
    if (isFirst) registration?.update().catch(() => {})
    if (!registration?.waiting || signal.aborted || !(await prepare())) return
    if (signal.aborted) return
    isAwaited = true
    registration.waiting?.postMessage(TAKE_OVER)
  }
  void letIn(true)
  return end
}
