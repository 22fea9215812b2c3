import { useEffect, useState } from 'react'
import { firstScreenShown } from './first-screen-shown'

const PAUSE_MS = 1000

/** The first screen has the line and the processor to itself. */
const quietAfterStart = firstScreenShown.then(
  () => new Promise((resolve) => setTimeout(resolve, PAUSE_MS)),
)

/**
 * A part of the app that nobody misses until the first screen stands. When it can't be loaded the app
 * goes on without it, and tries again each time `occasion` changes.
 */
export function useLate<Part>(load: () => Promise<Part>, occasion?: unknown) {
  const [loaded, setLoaded] = useState<{ part: Part }>()
  const isLoaded = loaded !== undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: the occasion is what it waits for
  useEffect(() => {
    if (isLoaded) return
    quietAfterStart.then(load).then(
      (part) => setLoaded({ part }),
      () => {},
    )
  }, [isLoaded, occasion])
  return loaded?.part
}
