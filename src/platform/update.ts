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

/** Updates by package files. */
export interface AppUpdate {
  installed(): Promise<InstalledPackage>
  canInstall(): Promise<boolean>
  /** Nothing when the file is no package. */
  apkInfo(file: { path: string }): Promise<PackageFile | undefined>
  openInstallSettings(): Promise<void>
  /** Answers when the system's installer is done. */
  install(file: { path: string }): Promise<InstallResult>
}

/** A web app has no package: its service worker brings the new version. */
export const browserUpdate = (): AppUpdate => ({
  // No processor kind, so that no package file is offered here.
  installed: async () => ({ versionName: null, versionCode: 1, signers: [], abis: [] }),
  canInstall: async () => false,
  apkInfo: async () => undefined,
  openInstallSettings: refuse,
  install: refuse,
})

async function refuse(): Promise<never> {
  throw notAvailable(
    'Aplikasi ini memperbarui diri sendiri. Tutup lalu buka lagi untuk memakai versi baru.',
  )
}

/** The page's files come from another version now, and those of this one may be gone. */
export function reloadWithNewVersion() {
  const { serviceWorker } = navigator
  // The first one only takes up its work.
  let isKnown = Boolean(serviceWorker?.controller)
  serviceWorker?.addEventListener('controllerchange', () => {
    if (isKnown) location.reload()
    isKnown = true
  })
}

/**
 * For screens on which nobody is typing: a new version that waits, or arrives meanwhile, takes over
 * and the page loads anew. The first touch ends it, and so does the function that is returned.
 */
export function letNewVersionIn() {
  const ended = new AbortController()
  const { signal } = ended
  const end = () => ended.abort()
  for (const touch of ['pointerdown', 'keydown']) addEventListener(touch, end, { signal })
  void navigator.serviceWorker?.getRegistration().then((registration) => {
    if (!registration || signal.aborted) return
    const letIn = () => registration.waiting?.postMessage({ type: 'SKIP_WAITING' })
    const follow = () => registration.installing?.addEventListener('statechange', letIn, { signal })
    registration.addEventListener('updatefound', follow, { signal })
    follow()
    letIn()
    // A phone that is never restarted would not ask for days. Without a network there is none.
    registration.update().catch(() => {})
  })
  return end
}
