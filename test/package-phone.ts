/*
 * Imitates installing updates, with package files kept in memory. The functions under update look
 * at the phone's fields when they are called, so a test can change permission, offered package or
 * installer result at any moment.
 */
import type {
  AppUpdate,
  InstalledPackage,
  InstallResult,
  PackageFile,
} from '../src/platform/update'
import { memoryFiles } from './memory-files'

/** A phone that installs packages. What a test sets here holds from then on. */
export function packagePhone() {
  const files = memoryFiles()
  const phone = {
    isAllowed: true,
    own: {
      versionName: '0.3.0',
      versionCode: 30,
      signers: ['aa'],
      abis: ['arm64-v8a', 'armeabi-v7a'],
    } as InstalledPackage,
    offered: { package: 'com.dravio.kos', versionCode: 31, signers: ['aa'] } as
      | PackageFile
      | undefined,
    /** Called with each package that is handed to the installer. */
    onInstall: async (_path: string): Promise<InstallResult> => ({ status: 'ok', code: 0 }),
  }
  const update: AppUpdate = {
    installed: async () => phone.own,
    isNewerWaiting: async () => false,
    canInstall: async () => phone.isAllowed,
    apkInfo: async () => phone.offered,
    openInstallSettings: async () => {},
    install: (file) => phone.onInstall(file?.path ?? ''),
    packages: {
      ...files,
      // A file that isn't there yet counts as empty, so the first piece creates it.
      async append(path, content) {
        const before = (await files.read(path)) ?? new Uint8Array()
        await files.write(path, new Uint8Array([...before, ...content]))
      },
      async rename(path, newPath) {
        await files.write(newPath, (await files.read(path)) as Uint8Array)
        await files.remove(path)
      },
    },
  }
  // This extends the same object that the functions above hold; with a copy, what a test sets
  // would not reach them.
  return Object.assign(phone, { update })
}
