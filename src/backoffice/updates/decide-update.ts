/*
 * Weighs the maker's feed against what the phone reports and gives an offer, or nothing. With a
 * known processor kind it looks for a package file; without one, or without a fitting file, it
 * relies on the phone saying that a newer version waits.
 */
import { compareVersions, pickUpdateFile, type UpdateFeed } from './update-feed'
import type { InstalledApp, UpdateOffer } from './update-state'

export const otherSigner =
  'File pembaruan ditandatangani kunci yang berbeda dengan aplikasi di HP ini, jadi Android tidak akan memasangnya. Jangan hapus aplikasi lama (data di HP ikut terhapus). Hubungi penjual untuk mendapatkan file yang benar.'

/** undefined: there is nothing newer for this phone, however old its version is. */
export function decideUpdate(
  feed: UpdateFeed,
  installed: InstalledApp,
  isNewerWaiting: boolean,
): UpdateOffer | undefined {
  // Without a kind of processor the phone installs no packages.
  const file = installed.abis.length > 0 ? pickUpdateFile(feed, installed.abis) : undefined
  const order = compareVersions(feed.version, installed.versionName)
  // With a file, an equal version name still counts as newer if the file's version code is higher.
  const isNewer = file
    ? order === 1 || (order === 0 && installed.versionCode < file.versionCode)
    : isNewerWaiting && order === 1
  if (!isNewer) return undefined
  const { signerSha256, minVersion } = feed
  // Warns only when both signers are known; the offer itself stays.
  const isOtherSigner =
    signerSha256 && installed.signers.length > 0 && !installed.signers.includes(signerSha256)
  return {
    isForced: minVersion !== '' && compareVersions(installed.versionName, minVersion) === -1,
    feed,
    file,
    signerWarning: file && isOtherSigner ? otherSigner : undefined,
  }
}
