const QUICK_MS = 400
const NEAR_PX = 24

/** A hurried second tap must not hit what came to light when the first one closed something. */
export function ignoreSecondTaps() {
  let first: MouseEvent | undefined
  const isSecondOf = (tap: MouseEvent, before: MouseEvent) =>
    tap.timeStamp - before.timeStamp < QUICK_MS &&
    Math.hypot(tap.clientX - before.clientX, tap.clientY - before.clientY) < NEAR_PX
  const onTap = (tap: MouseEvent) => {
    if (tap.detail === 0) return // from the keyboard
    const hasGone = first?.target instanceof Node && !first.target.isConnected
    if (first && hasGone && isSecondOf(tap, first)) {
      tap.preventDefault()
      tap.stopImmediatePropagation()
    } else first = tap
  }
  window.addEventListener('click', onTap, { capture: true })
}
