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
    return () => watcher.destroy()
  }, [open])
}
