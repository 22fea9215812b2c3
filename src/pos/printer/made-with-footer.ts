import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { type ReceiptLine, receiptLine } from '../../printing/receipt-line'
import { readSettingObject } from '../../store/settings'

const { host, ownSetting, madeWith } = moduleCatalog.invite

/** Where the receipt is read; short enough to be typed from paper. */
const links = { struk: `${host}/kos`, teks: `https://${host}/r/kos/teks` }

/** undefined: the owner has not chosen yet; receipts carry the line unless it is `false`. */
export function inviteLineShown(db: LocalDb): boolean | undefined {
  const { key, field } = ownSetting.kos
  const shown = readSettingObject(db, key)[field]
  return typeof shown === 'boolean' ? shown : undefined
}

/** The two lines below a receipt; one that names the app already gets the link alone. */
export function withMadeWithFooter(
  db: LocalDb,
  lines: readonly ReceiptLine[],
  surface: keyof typeof links,
): ReceiptLine[] {
  const texts = lines.map(({ text }) => text)
  const footer = footerTexts(db, texts, surface)
  return [...lines, ...footer.map((text) => receiptLine(text, { align: 'center' }))]
}

/** The same for a PDF. */
export const withMadeWithFooterText = (db: LocalDb, lines: readonly string[]) => [
  ...lines,
  ...footerTexts(db, lines, 'struk'),
]

function footerTexts(db: LocalDb, above: readonly string[], surface: keyof typeof links) {
  if (inviteLineShown(db) === false) return []
  const isNamed = above.some((text) => text.trim() === madeWith.kos)
  return [...(isNamed ? [] : [madeWith.kos]), links[surface]]
}
