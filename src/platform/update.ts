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
