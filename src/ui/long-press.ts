import { type MouseEvent, type PointerEvent, useRef } from 'react'

const LONG_MS = 500
const STILL_PX = 10

/** For an element whose tap does something else. The phone's own menu stays away. */
export function useLongPress(act: (() => void) | undefined) {
  const press = useRef({ timer: 0, x: 0, y: 0, acted: false })
  if (!act) return {}
  const stop = () => window.clearTimeout(press.current.timer)
  const actOnce = () => {
    if (!press.current.acted) act()
    press.current.acted = true
  }
  return {
    onPointerDown({ clientX: x, clientY: y }: PointerEvent) {
      press.current = { timer: window.setTimeout(actOnce, LONG_MS), x, y, acted: false }
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      const { x, y } = press.current
      if (Math.hypot(clientX - x, clientY - y) > STILL_PX) stop()
    },
    onPointerUp: stop,
    onPointerLeave: stop,
    onPointerCancel: stop,
    onContextMenu(event: MouseEvent) {
      event.preventDefault()
      stop()
      actOnce()
    },
    // Some browsers take the release for a tap.
    onClickCapture(event: MouseEvent) {
      if (press.current.acted) event.stopPropagation()
      press.current.acted = false
    },
  }
}
