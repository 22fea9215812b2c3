/*
 * Tells the core when the page is shown or hidden and passes on errors that nothing caught, until
 * the signal aborts.
 */
import type { CoreClient } from './core-connection'

/** What happens to the page and the core has to know. */
export function reportPageEvents(core: CoreClient, signal: AbortSignal) {
  document.addEventListener(
    'visibilitychange',
    () => core.app.setForeground(document.visibilityState === 'visible'),
    { signal },
  )
  const report = (error: unknown) => {
    const reported = error instanceof Error ? error : new Error(String(error))
    // A failed report ends in the console; left unhandled, its rejection would come back here and
    // be reported again.
    core.app.reportError(reported).catch(console.error)
  }
  window.addEventListener('error', ({ error, message }) => report(error ?? message), { signal })
  window.addEventListener('unhandledrejection', ({ reason }) => report(reason), {
    signal,
  })
}
