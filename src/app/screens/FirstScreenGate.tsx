import { lazy, Suspense } from 'react'
import { Navigate, Outlet, ScrollRestoration, useMatches } from 'react-router'
import type { FirstScreen } from '../../store/first-screen'
import { useCore } from '../../ui/core'
import { Loaded } from '../../ui/Loaded'
import { WelcomeScreen } from './WelcomeScreen'

const SignInScreen = lazy(async () => ({
  default: (await import('../../admin/sign-in/screens/SignInScreen')).SignInScreen,
}))
const BranchPickerScreen = lazy(async () => ({
  default: (await import('../../admin/locations/screens/BranchPickerScreen')).BranchPickerScreen,
}))

/** Pages need a signed-in user; a route with `handle: { at }` belongs to an earlier stage. */
export interface PageHandle {
  at?: FirstScreen
}

/** Creating a store, signing in and out all change what shows here, without any navigation. */
export function FirstScreenGate() {
  const first = useCore((core) => core.app.firstScreen)
  const { at: stage = 'home' } = (useMatches().at(-1)?.handle ?? {}) as PageHandle
  return (
    <Loaded from={first}>
      {(screen) => {
        if (screen === stage) {
          return (
            <>
              <ScrollRestoration />
              <Outlet />
            </>
          )
        }
        if (stage !== 'home') return <Navigate to="/" replace />
        if (screen === 'welcome') return <WelcomeScreen />
        return (
          <Suspense>{screen === 'branch' ? <BranchPickerScreen /> : <SignInScreen />}</Suspense>
        )
      }}
    </Loaded>
  )
}
