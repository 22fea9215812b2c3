import { type RefObject, useLayoutEffect } from 'react'

/**
 * Messages stand above what an element takes of the bottom of the screen. Whatever lies there says
 * so in `--bottom-bar`.
 */
export function useBottomEdge(element: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const { style } = document.documentElement
    const measure = () => {
      const { top } = element.current!.getBoundingClientRect()
      style.setProperty('--bottom-bar', `${Math.max(innerHeight - top, 0)}px`)
    }
    const observer = new ResizeObserver(measure)
    observer.observe(element.current!)
    return () => {
      observer.disconnect()
      style.removeProperty('--bottom-bar')
    }
  }, [element])
}
