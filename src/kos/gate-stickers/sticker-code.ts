import { gateConfig } from '../settings/gate-config'

const RANDOM_BYTES = 12

/** What the QR code of a sticker says: nobody can guess one. */
export function newStickerCode() {
  const bytes = crypto.getRandomValues(new Uint8Array(RANDOM_BYTES))
  const text = btoa(String.fromCharCode(...bytes))
  return gateConfig.stickerPrefix + text.replaceAll('+', '-').replaceAll('/', '_')
}

const codePattern = /^DK1\.[A-Za-z0-9_-]{16}$/

/** null: what was scanned is no sticker of any house. */
export function readStickerCode(scanned: string) {
  const code = scanned.trim()
  return codePattern.test(code) ? code : null
}

/** "Kos Melati Indah 2" → "KMI" */
export const stickerInitials = (name: string) =>
  (name.match(/[A-Za-z0-9]+/g) ?? [])
    .slice(0, 3)
    .map((word) => word.charAt(0).toUpperCase())
    .join('') || 'DK'

const letters: Record<string, string | undefined> = gateConfig.vehicleLetters

/** "KMI-M-007" */
export const stickerNumber = (initials: string, kind: string, count: number) =>
  `${initials}-${letters[kind] ?? 'L'}-${String(count).padStart(3, '0')}`
