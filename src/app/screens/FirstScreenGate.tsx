import { lazy, Suspense, useEffect, useState } from 'react'
import { Navigate, Outlet, ScrollRestoration, useLocation, useMatches } from 'react-router'
import { forgetPeople } from '../../admin/sign-in/screens/remembered-people'
import { SignInScreen } from '../../admin/sign-in/screens/SignInScreen'
import { GateWatch } from '../../kos/gate-post/screens/GateWatch'
import { isStoreNoted, noteStore } from '../../platform/store-traces'
import { letNewVersionIn } from '../../platform/update'
import type { FirstScreen } from '../../store/first-screen'
import { ReplyNotice } from '../../sync/support/screens/ReplyNotice'
import { useCore, useCoreClient } from '../../ui/core'
import { tellFirstScreenShown } from '../../ui/first-screen-shown'
import { ErrorMessage } from '../../ui/Loaded'
import { useLate } from '../../ui/late'
import { LostStoreScreen } from './LostStoreScreen'
import { TappedMessage } from './TappedMessage'
import { WelcomeScreen } from './WelcomeScreen'

// Hardly ever seen, so that no start waits for it.
const rareScreens = {
  update: lazy(() => import('../../backoffice/updates/screens/UpdateRequiredScreen')),
  branch: lazy(() => import('../../admin/locations/screens/BranchPickerScreen')),
}

/** Pages need a signed-in user; a route with `handle: { at }` opens at other stages. */
export interface PageHandle {
  at?: FirstScreen | FirstScreen[]
}

export const FirstScreenGate = () => (
  <>
    <FirstScreenOrPage />
    <UpdateNotices />
  </>
)

function UpdateNotices() {
  const notices = useLate(
    () => import('../../backoffice/updates/screens/UpdateNotices'),
    useLocation().pathname,
  )
  return notices && <notices.UpdateNotices />
}

/** Creating a store, signing in and out all change what shows here, without any navigation. */
function FirstScreenOrPage() {
  const core = useCoreClient()
  const first = useCore((core) => core.app.firstScreen)
  const { data: hasOwnStore } = useCore((core) => core.app.hasOwnStore)
  const { data: isDemo } = useCore((core) => core.app.isDemo)
  const { at = 'home' } = (useMatches().at(-1)?.handle ?? {}) as PageHandle
  const { pathname } = useLocation()
  const [givenUp, setGivenUp] = useState(false)
  const screen = first.data

  useEffect(() => {
    if (hasOwnStore) noteStore()
  }, [hasOwnStore])
  // What was drawn before the core answered must not keep it from starting.
  const isAnswered = first.isFetchedAfterMount
  useEffect(() => {
    if (isAnswered) tellFirstScreenShown()
  }, [isAnswered])
  // Another store than the one whose people sign in here, or none.
  const isOther = isDemo || (screen !== undefined && screen !== 'sign-in' && screen !== 'home')
  useEffect(() => {
    if (isOther) forgetPeople()
  }, [isOther])
  useEffect(
    () => (screen === 'sign-in' ? letNewVersionIn(core.updates.mayUpdateQuietly) : undefined),
    [screen, core],
  )

  if (first.isError) return <ErrorMessage error={first.error} onRetry={() => first.refetch()} />
  // The picture of the start stands until there is something to show.
  if (!screen) return null
  if (screen === 'welcome' && isStoreNoted() && !givenUp) {
    return <LostStoreScreen onGoOn={() => setGivenUp(true)} />
  }
  if ([at].flat().includes(screen)) {
    return (
      <>
        <ScrollRestoration />
        {screen === 'home' && <TappedMessage />}
        <Suspense>
          <Outlet />
        </Suspense>
        {screen === 'home' && <ReplyNotice />}
        {screen === 'home' && <GateWatch />}
      </>
    )
  }
  // Whoever signs in starts at the home, not on the page that the last person had open.
  if (pathname !== '/') return <Navigate to="/" replace />
  if (screen === 'update' || screen === 'branch') {
    const RareScreen = rareScreens[screen]
    return (
      <Suspense>
        <RareScreen />
      </Suspense>
    )
  }
  return screen === 'welcome' ? <WelcomeScreen /> : <SignInScreen />
}
