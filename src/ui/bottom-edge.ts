import { type RefObject, useLayoutEffect } from 'react'

/**
 * For what sticks to the bottom of the screen: messages keep above it. They read the height that is
 * taken there from `--bottom-bar`.
 */
export function useBottomEdge(element: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const bar = element.current!
    const { style } = document.documentElement
    const below = style.getPropertyValue('--bottom-bar')
    const observer = new ResizeObserver(() => {
      const gap = Number.parseFloat(getComputedStyle(bar).bottom) || 0
      style.setProperty('--bottom-bar', `${bar.offsetHeight + gap}px`)
    })
    observer.observe(bar)
    return () => {
      observer.disconnect()
      // A bar may have stood above another one that stays.
      style.setProperty('--bottom-bar', below)
    }
  }, [element])
}
