import { useEffect, useRef } from 'react'

declare class CloseWatcher extends EventTarget {
  onclose: (() => void) | null
  destroy(): void
}

/** The phone's back button closes what lies over the page before it leaves the page. */
export function useBackToClose(open: boolean, close: () => void) {
  const latest = useRef(close)
  latest.current = close
  useEffect(() => {
    if (!open || !('CloseWatcher' in window)) return
    const watcher = new CloseWatcher()
    watcher.onclose = () => latest.current()
    // Dialogs close themselves on Escape; the browser would then close the next one below as well.
    const leaveToDialog = (event: KeyboardEvent) => {
      const inDialog = event.target instanceof Element && event.target.closest('.MuiModal-root')
      if (event.key === 'Escape' && inDialog) event.preventDefault()
    }
    window.addEventListener('keydown', leaveToDialog, true)
    return () => {
      watcher.destroy()
      window.removeEventListener('keydown', leaveToDialog, true)
    }
  }, [open])
}
