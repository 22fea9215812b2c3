import { createContext, useContext, useEffect, useState } from 'react'
import { Outlet } from 'react-router'
import { browserPagePhone } from '../../../platform/page-phone'
import { GuardTaskAlarm } from '../../guardians/screens/GuardTaskAlarm'
import { StickerScans } from './StickerScans'

interface NightLook {
  isDark: boolean
  turn: () => void
}

const NightContext = createContext<NightLook>({ isDark: false, turn: () => {} })

export const useNightLook = () => useContext(NightContext)

// Kept while the guard looks at a page outside of the post.
let chosenDark: boolean | undefined

/** What holds as long as somebody keeps the gate, on whichever page of the guard post. */
export function Component() {
  const [isDark, setDark] = useState(() => chosenDark ?? isPageDark())
  useEffect(() => {
    const { device } = browserPagePhone()
    void device.keepScreenOn(true)
    return () => void device.keepScreenOn(false)
  }, [])
  useEffect(() => showDark(isDark), [isDark])
  const turn = () => {
    chosenDark = !isDark
    setDark(chosenDark)
  }
  return (
    <NightContext value={{ isDark, turn }}>
      <GuardTaskAlarm />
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
