/*
 * Keeps the sticker scanner running around the pages of the post and lays the sheet for the latest
 * scan over them. Pages below get the function that starts a scan through the context.
 */
import { createContext, type ReactNode, useContext, useState } from 'react'
import { tapFeedback } from '../../../platform/tap-feedback'
import { useCore } from '../../../ui/core'
import type { ScannedSticker } from '../../gate-stickers/scanned-sticker'
import { useStickerScanner } from '../../gate-stickers/screens/scan-sticker'
import { StickerScanSheet } from './StickerScanSheet'

/**
 * Outside of StickerScans the camera function does nothing, rather than failing.
 */
const ScanContext = createContext(async () => {})

/** Opens the camera for a sticker. */
export const useStickerCamera = () => useContext(ScanContext)

/** A motorbike at the gate doesn't wait until the guard is done with another page. */
export function StickerScans({ children }: { children: ReactNode }) {
  // A further scan replaces the one shown. The sheet's key is the card's id, so another card
  // starts with its own driver choice instead of the previous one.
  const [scanned, setScanned] = useState<ScannedSticker>()
  // False while the view is still loading and when it has no post.
  const isOpen = useCore((core) => core.gatePost.view).data?.post !== undefined
  const scan = useStickerScanner(isOpen, (found) => {
    setScanned(found)
    tapFeedback()
  })
  return (
    <ScanContext value={scan}>
      {children}
      {scanned && (
        <StickerScanSheet
          key={scanned.passage?.cardId}
          scanned={scanned}
          onClose={() => setScanned(undefined)}
        />
      )}
    </ScanContext>
  )
}
