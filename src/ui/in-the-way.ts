/*
 * Compares the floating button's box with those of the page's buttons, again after each resize or
 * finished scroll.
 */
import { type RefObject, useLayoutEffect, useState } from 'react'

/** Whether a floating button lies over one of the page, as that has been scrolled to now. */
export function useIsInTheWay(floating: RefObject<HTMLElement | null>) {
  const [isIn, setIn] = useState(false)
  useLayoutEffect(() => {
    const button = floating.current!
    // Measured once: if the button shrinks later, it is still judged by its first width, counted
    // from its right edge.
    const { width } = button.getBoundingClientRect()
    const look = () => {
      const { top, bottom, right } = button.getBoundingClientRect()
      const isCovered = (other: Element) => {
        const box = other.getBoundingClientRect()
        return box.top < bottom && box.bottom > top && box.right > right - width
      }
      setIn([...document.querySelectorAll('main .MuiButton-root')].some(isCovered))
    }
    // Catches content that grows or shrinks, and also reports once on starting, which gives the
    // first answer.
    const page = new ResizeObserver(look)
    page.observe(document.body)
    const moments = ['resize', 'scrollend'] as const
    for (const moment of moments) window.addEventListener(moment, look)
    return () => {
      page.disconnect()
      for (const moment of moments) window.removeEventListener(moment, look)
    }
  }, [floating])
  return isIn
}
