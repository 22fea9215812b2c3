/*
 * Prepares vehicle stickers for print, either on the receipt printer or together in one PDF. Both
 * ways go through `issueStickers`, which clears out stale cards, picks the vehicles and makes the
 * cards that are lacking. Marking as printed is a step of its own: the thermal way takes it after
 * each sticker, while the PDF way hands the card ids to the caller, who marks them later.
 */
import { nowIso } from '../../db/clock'
import { changeRow, findRows, requireRow } from '../../db/rows'
import type { SharedFile } from '../../platform/share'
import { readPrinterSetting } from '../../pos/printer/printer-setting'
import { printLines } from '../../pos/printer/receipt-printer'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { gatePostLocationId } from '../settings/gate-config'
import { removeDuplicateStickers } from './stale-stickers'
import { issueStickerCards, type StickerCard, stickerHeading } from './sticker-cards'
import { type StickerPrintEntry, stickerPrintLines } from './sticker-lines'
import { lacksSticker, listLiveStickerCards } from './sticker-list'
import { requireStickerPrintRight } from './sticker-rights'
import { buildStickerSheetPdf } from './sticker-sheet'

export interface StickerChoice {
  /** Without them: all vehicles of the building. */
  vehicleIds?: string[]
  /**
   * Narrows the choice further when `vehicleIds` is given as well.
   */
  missingOnly?: boolean
}

/** What a printer needs; stickers that are not there yet are made. */
function issueStickers(
  store: StoreService,
  { vehicleIds, missingOnly = false }: StickerChoice,
): StickerPrintEntry[] {
  const { db } = store
  // Has to run before the list is read, or cards that are about to be revoked would be printed. It
  // also checks the right to print.
  removeDuplicateStickers(store)
  const locationId = gatePostLocationId(db)
  // An empty `vehicleIds` picks no vehicle and ends in the error below; only leaving it out means
  // all.
  const rows = listLiveStickerCards(store, locationId)
    .filter(({ vehicleId }) => vehicleIds?.includes(vehicleId) ?? true)
    .filter((row) => !missingOnly || lacksSticker(row))
  if (rows.length === 0) {
    const nothing = missingOnly
      ? 'Semua kendaraan sudah punya stiker'
      : 'Belum ada kendaraan untuk dicetak'
    throw new AppError('INVALID', nothing)
  }
  const heading = stickerHeading(db, locationId)
  return db.transaction(() => {
    // Vehicles that have a card keep it, so a reprint carries the same code as before.
    const lacking = rows.flatMap(({ vehicleId, card }) => (card ? [] : vehicleId))
    // Relies on the new ids coming back in the order of `lacking`: for vehicles v2 and v5 and new
    // cards c8 and c9, v2 gets c8.
    const issued = new Map(
      issueStickerCards(store, lacking).map((cardId, index) => [lacking[index], cardId]),
    )
    // The cast holds because a row without a card was put into `lacking` above.
    const cardIds = rows.map(({ vehicleId, card }) => card?.id ?? (issued.get(vehicleId) as string))
    // Reads the cards by id, as code and number of those just made are not in `rows`.
    const cards = findRows(db, 'kos_gate_cards', cardIds)
    return rows.map(({ kind, plate }, index) => {
      const cardId = cardIds[index] as string
      const { code, number } = cards.get(cardId) as StickerCard
      return { cardId, code, kind, number: number ?? '', plate, heading }
    })
  })
}

/** Comes after the print: paper that ran out must not count as a sticker. */
export function markStickersPrinted(store: StoreService, cardIds: readonly string[]) {
  const { db } = store
  requireStickerPrintRight(store)
  // Marks and audit entry belong together: when one card fails, none of them is to count as
  // printed.
  db.transaction(() => {
    for (const id of cardIds) {
      const card = requireRow(db, 'kos_gate_cards', id, 'Stiker')
      changeRow(db, 'kos_gate_cards', card, { printed_at: nowIso() })
    }
    const count = cardIds.length
    writeAudit(store, 'KOS_GATE_STICKER_PRINT', 'kos_gate_cards', gatePostLocationId(db), { count })
  })
}

/** On the receipt printer, to be cut out and taped on. */
export async function printStickerThermal(store: StoreService, vehicleId: string) {
  const { mac, widthMm } = readPrinterSetting(store.db)
  // Checked before any sticker is issued, so a phone without a printer makes no cards here.
  if (!mac) {
    const advice = 'Printer belum diatur. Buka Pengaturan → Printer, atau pakai PDF.'
    throw new AppError('NO_PRINTER', advice)
  }
  for (const sticker of issueStickers(store, { vehicleIds: [vehicleId] })) {
    // An error while printing leaves the loop before the mark below is set.
    await printLines(store, stickerPrintLines(sticker, widthMm))
    markStickersPrinted(store, [sticker.cardId])
  }
}

export interface StickerSheet {
  file: SharedFile
  /** For `markStickersPrinted`, once the file has found its way out. */
  cardIds: string[]
}

/**
 * Cards made here stay even if the file is never shared; a later call finds them and uses them
 * again.
 */
export function stickerSheet(store: StoreService, choice: StickerChoice): StickerSheet {
  const stickers = issueStickers(store, choice)
  const content = buildStickerSheetPdf(stickers)
  return {
    file: { name: 'stiker-kendaraan.pdf', type: 'application/pdf', content },
    cardIds: stickers.map(({ cardId }) => cardId),
  }
}
