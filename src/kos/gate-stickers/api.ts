/*
 * Bundles the sticker functions under the names by which screens call them, wrapped by `signedIn`.
 * Callers leave out the store, which functions such as `stickerSheet` take as their first
 * argument.
 */
import { signedIn } from '../../store/calls'
import { markStickersPrinted, printStickerThermal, stickerSheet } from './print-stickers'
import { removeDuplicateStickers } from './stale-stickers'
import { replaceSticker, revokeVehicleStickers } from './sticker-cards'
import { stickerView } from './sticker-list'
import { lookupStickerScan } from './sticker-scan'

export const gateStickersApi = signedIn({
  view: stickerView,
  removeDuplicates: removeDuplicateStickers,
  replace: replaceSticker,
  revoke: revokeVehicleStickers,
  print: printStickerThermal,
  sheet: stickerSheet,
  markPrinted: markStickersPrinted,
  lookupScan: lookupStickerScan,
})
