import { type RefObject, useLayoutEffect, useState } from 'react'

/** For what can't be laid out by style alone; 0 only before the first paint. */
export function useElementWidth(ref: RefObject<HTMLElement | null>) {
  const [width, setWidth] = useState(0)
  useLayoutEffect(() => {
    const element = ref.current!
    const measure = () => setWidth(element.clientWidth)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [ref])
  return width
}

/** Follows the size of letters that somebody has chosen. */
export const remInPixels = () =>
  Number.parseFloat(getComputedStyle(document.documentElement).fontSize)
