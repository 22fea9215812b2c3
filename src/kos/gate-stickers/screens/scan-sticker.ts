import { useEffect } from 'react'
import { gateTexts } from '../../../catalog/gate-texts'
import { type CodeFormat, keepCodeReader } from '../../../platform/code-reader'
import { useAction } from '../../../ui/core'
import { askCode } from '../../../ui/scan/ask-code'
import { useKeyboardScanner } from '../../../ui/scan/keyboard-scanner'
import type { ScannedSticker } from '../scanned-sticker'

const formats: CodeFormat[] = ['qr_code']

/** For the guard post: takes what a hand scanner types while it is open, and gives what opens the camera. */
export function useStickerScanner(isOpen: boolean, onScan: (scanned: ScannedSticker) => void) {
  const lookup = useAction((core) => core.gatePost.scan)
  const take = async (code: string) => {
    const found = await lookup.run(code)
    if (found) onScan(found.value)
  }
  useKeyboardScanner((code) => isOpen && take(code))
  useEffect(() => {
    // A shift may begin without a network, and the camera may be needed when it has gone again.
    const keep = () => void keepCodeReader(formats).catch(() => {})
    keep()
    window.addEventListener('online', keep)
    return () => window.removeEventListener('online', keep)
  }, [])
  return async () => {
    const code = await askCode({ title: gateTexts.sticker, formats })
    if (code) await take(code)
  }
}
