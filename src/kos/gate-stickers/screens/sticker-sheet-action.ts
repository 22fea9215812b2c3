import { gateTexts } from '../../../catalog/gate-texts'
import { shareFile } from '../../../platform/share'
import { useAction } from '../../../ui/core'
import type { StickerChoice } from '../print-stickers'

/** Hands out the PDF; who closes the share sheet again has printed nothing. */
export const useStickerSheet = () =>
  useAction((core) => async (choice: StickerChoice) => {
    const { file, cardIds } = await core.gateStickers.sheet(choice)
    const isOut = await shareFile(file, gateTexts.stickerPrint)
    if (isOut) await core.gateStickers.markPrinted(cardIds)
  })
