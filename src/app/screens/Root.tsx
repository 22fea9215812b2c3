/*
 * Starts the interface and keeps it in step with the connection to the core. Each change of the
 * connection first passes through follow, which empties or fills the query cache, and is also seen
 * by Root, which picks the screen for that state. While the core is not yet answering, the cache
 * is seeded with a likely first screen, so that the router has something to draw; the core's own
 * answer replaces it later.
 */
import { CssBaseline } from '@mui/material'
import { ThemeProvider } from '@mui/material/styles'
import { StrictMode, useSyncExternalStore } from 'react'
import { createRoot } from 'react-dom/client'
import { RouterProvider } from 'react-router'
import { rememberedPeople } from '../../admin/sign-in/screens/remembered-people'
import { isStoreNoted } from '../../platform/store-traces'
import { reloadWithNewVersion } from '../../platform/update'
import type { FirstScreen } from '../../store/first-screen'
import { startAfterError, supportPaths } from '../../sync/support/screens/support-paths'
import { Confirmations } from '../../ui/confirm'
import { CoreProvider, coreQuery, queryClient } from '../../ui/core'
import type { CoreClient, CoreConnection } from '../../ui/core-connection'
import { firstScreenShown } from '../../ui/first-screen-shown'
import { isNothingBegun } from '../../ui/nothing-begun'
import { Snackbars } from '../../ui/Snackbars'
import { CodeRequests } from '../../ui/scan/ask-code'
import { ignoreSecondTaps } from '../../ui/second-tap'
import { SignatureRequests } from '../../ui/signature/ask-signature'
import { appTheme } from '../../ui/theme'
import { OtherTabScreen } from './OtherTabScreen'
import { router } from './routes'
import { StartErrorScreen } from './StartErrorScreen'

export function showApp(connection: CoreConnection) {
  ignoreSecondTaps()
  reloadWithNewVersion(isNothingBegun)
  const follow = () => {
    const { current } = connection
    // A core that starts anew knows nobody, so nothing may show that the last one told.
    if (current.state === 'starting') queryClient.clear()
    if (current.state === 'ready') showBeforeCore(current)
  }
  // Called once by hand because subscribing reports only later changes. It also comes before the
  // first render, so a core that is ready already has its cache seeded when the router draws.
  follow()
  connection.subscribe(follow)
  createRoot(document.getElementById('root') as HTMLElement).render(
    <StrictMode>
      <ThemeProvider theme={appTheme}>
        <CssBaseline />
        <Root connection={connection} />
      </ThemeProvider>
    </StrictMode>,
  )
}

/** What the first screen shows until the core has started and answers. */
function showBeforeCore({ core, isNewPhone }: { core: CoreClient; isNewPhone: boolean }) {
  // Three cases follow: a new phone is shown the welcome screen, remembered people bring up the
  // sign-in form with their names, and a phone with only a noted store gets no guess, just an
  // early request for its users.
  const people = isNewPhone ? [] : rememberedPeople()
  const { queryKey } = coreQuery(core.app.firstScreen)
  if (isNewPhone) {
    queryClient.setQueryData<FirstScreen>(queryKey, 'welcome')
    // Waits until the first screen is shown, so that loading the setup form does not compete with
    // the start.
    void firstScreenShown.then(() => loadStoreSetup(core))
  } else if (people.length > 0) {
    queryClient.setQueryData<FirstScreen>(queryKey, 'sign-in')
    queryClient.setQueryData(coreQuery(core.signIn.users).queryKey, people)
  } else if (isStoreNoted()) void queryClient.prefetchQuery(coreQuery(core.signIn.users))
}

/** Nearly everybody goes on there: far from the server the form would keep them waiting. */
function loadStoreSetup(core: CoreClient) {
  void queryClient.prefetchQuery(coreQuery(core.signIn.setupChoices))
  return import('../../admin/business/screens/StoreSetupScreen').catch(() => {}) // told when it is opened
}

const reportError = (text: string) =>
  router.navigate(supportPaths.newReport, { state: startAfterError(text) })

function Root({ connection }: { connection: CoreConnection }) {
  // The snapshot is compared by identity, so connection.current has to remain the same object
  // until the state really changes. Since subscribe is passed without its object, it must not rely
  // on being called as a method.
  const current = useSyncExternalStore(connection.subscribe, () => connection.current)
  switch (current.state) {
    case 'starting':
      return null // the picture of the start stands in index.html
    case 'elsewhere':
      return <OtherTabScreen onTakeOver={connection.takeOver} />
    case 'failed':
      return <StartErrorScreen {...current} />
    case 'ready':
      return (
        <CoreProvider core={current.core}>
          <RouterProvider router={router} />
          <Snackbars onReport={reportError} />
          <Confirmations />
          <SignatureRequests />
          <CodeRequests />
        </CoreProvider>
      )
  }
}
