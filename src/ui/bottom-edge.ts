import { type RefObject, useLayoutEffect } from 'react'

const BELOW = 24

/**
 * For what stands at the bottom of the screen: messages keep above it. They read the height that is
 * taken there from `--bottom-bar`.
 */
export function useBottomEdge(element: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const { style } = document.documentElement
    const { current } = element
    const observer = new ResizeObserver(() =>
      style.setProperty('--bottom-bar', `${current!.offsetHeight + BELOW}px`),
    )
    observer.observe(current!)
    return () => {
      observer.disconnect()
      style.removeProperty('--bottom-bar')
    }
  }, [element])
}
