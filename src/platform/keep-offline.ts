const PAUSE_MS = 10_000
// On a full phone every try costs the user's data once more.
const LONGEST_PAUSE_MS = 300_000

/**
 * Keeps all files of the app on the phone, so that it opens without a network. The browser gives the
 * first version up when a single file fails, and would ask for it again only when the app is next opened.
 */
export async function keepOffline(pause = PAUSE_MS) {
  const again = () => setTimeout(keepOffline, pause, Math.min(2 * pause, LONGEST_PAUSE_MS))
  try {
    const registration = await navigator.serviceWorker?.register('/sw.js')
    const worker = registration?.installing
    worker?.addEventListener('statechange', () => {
      if (worker.state === 'redundant' && !registration?.active) again()
    })
  } catch {
    again()
  }
}
