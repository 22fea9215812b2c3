let tell = () => {}

/** What loads ahead waits for it: until then it would only hold up the start. */
export const firstScreenShown = new Promise<void>((resolve) => {
  tell = resolve
})

const LONGEST_MS = 500

/** Once it is painted and the page has nothing left to do. */
export function tellFirstScreenShown() {
  if ('requestIdleCallback' in window) requestIdleCallback(tell, { timeout: LONGEST_MS })
  else setTimeout(tell, LONGEST_MS) // some browsers can't tell
}
