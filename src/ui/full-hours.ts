const HOUR = 60 * 60 * 1000
const LOOK_EVERY_MS = 10_000

const currentHour = () => Math.floor(Date.now() / HOUR)

/**
 * Calls back when the clock has passed a full hour, at once or when the app is seen again. A day of
 * the business begins on one, whatever zone the phone is set to. Returns how to stop.
 */
export function onFullHour(callback: () => void) {
  let seen = currentHour()
  const look = () => {
    if (document.visibilityState !== 'visible' || currentHour() === seen) return
    seen = currentHour()
    callback()
  }
  // One long timer would stand still while the phone sleeps.
  const timer = setInterval(look, LOOK_EVERY_MS)
  document.addEventListener('visibilitychange', look)
  return () => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', look)
  }
}
