import { createContext, useContext, useEffect, useState } from 'react'
import { Outlet } from 'react-router'
import { isGateKept } from './post-home'
import { StickerScans } from './StickerScans'

interface NightLook {
  isDark: boolean
  turn: () => void
}

const NightContext = createContext<NightLook>({ isDark: false, turn: () => {} })

export const useNightLook = () => useContext(NightContext)

// Kept while the guard looks at a page outside of the post.
let chosenDark: boolean | undefined

/** Round the pages of the guard post itself. */
export function Component() {
  const [isDark, setDark] = useState(() => chosenDark ?? isPageDark())
  useEffect(() => isGateKept.set(true), [])
  useEffect(() => showDark(isDark), [isDark])
  const turn = () => {
    chosenDark = !isDark
    setDark(chosenDark)
  }
  return (
    <NightContext value={{ isDark, turn }}>
      <StickerScans>
        <Outlet />
      </StickerScans>
    </NightContext>
  )
}

const page = document.documentElement

const isPageDark = () => page.hasAttribute('data-dark')

/** Gives the phone's own look back afterwards. */
function showDark(isDark: boolean) {
  const before = isPageDark()
  const show = (dark: boolean) => {
    page.toggleAttribute('data-dark', dark)
    page.toggleAttribute('data-light', !dark)
  }
  show(isDark)
  return () => show(before)
}
