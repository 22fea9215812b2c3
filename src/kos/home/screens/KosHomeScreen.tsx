/*
 * Frames the tabs of the home with a top bar, the add button and the bottom navigation, while the
 * router's outlet fills the middle. It first finds out whether this device belongs at the gate
 * post and only then mounts the frame. The frame's data decides the name, the greeting, the
 * allowed tabs and whether a tenant can be added.
 */
import Sync from '@mui/icons-material/Sync'
import { AppBar, Box, GlobalStyles, IconButton, Toolbar, Tooltip, Typography } from '@mui/material'
import { useEffect, useState } from 'react'
import { Link, Navigate, Outlet, useLocation } from 'react-router'
import { AddButton } from '../../../ui/AddButton'
import { useCore } from '../../../ui/core'
import type { CoreClient } from '../../../ui/core-connection'
import { DemoBanner } from '../../../ui/DemoBanner'
import { PageMain, useHeading } from '../../../ui/Page'
import { appIdentity } from '../../../values/identity'
import { isGateKept, usePostHome } from '../../gate-post/screens/post-home'
import type { KosHomeFrame } from '../home-frame'
import { HomeMenuButton } from './HomeMenuButton'
import { HomeNavigation, NAVIGATION_HEIGHT } from './HomeNavigation'
import { homeTabs, tabsOf } from './home-tabs'

export function Component() {
  const post = usePostHome()
  // Nothing is drawn before the answer: mounting Home too early would already run its effect and
  // clear isGateKept.
  if (post.isPending) return null
  return post.isHome ? <Navigate to="/pos-jaga" replace /> : <Home />
}

/** What stands round the parts of the home. */
function Home() {
  const { pathname } = useLocation()
  const frame = useFrame(pathname === homeTabs.today)
  const name = frame?.houseName ?? ''
  // Runs once per mount. The redirect to the gate post never mounts Home and so leaves the flag as
  // it is.
  useEffect(() => isGateKept.set(false), [])
  const heading = useHeading(name)
  // Only half of the condition: the button also needs canAddTenant from the frame, so it is
  // missing until a frame has come.
  const canAdd = pathname === homeTabs.today || pathname === homeTabs.rooms
  useEffect(() => {
    document.title = name
  }, [name])
  // Stays undefined without a frame, and then nobody is redirected: an unknown list must not be
  // taken for an empty one. The redirect below relies on tabsOf keeping homeTabs.today, its own
  // target, in the list.
  const tabs = frame && tabsOf(frame)
  // The job of this person changed while another part was open.
  if (tabs && !tabs.includes(pathname)) return <Navigate to={homeTabs.today} replace />
  return (
    <Box sx={{ minHeight: '100dvh', display: 'flex', flexDirection: 'column' }}>
      <GlobalStyles styles={aboveTabs} />
      <AppBar
        position="sticky"
        elevation={0}
        sx={{ bgcolor: appIdentity.brandColor, color: 'common.white' }}
      >
        <Toolbar sx={{ gap: 1, pr: { xs: 0.5 } }}>
          <Box sx={{ flex: 1, minWidth: 0 }}>
            <Typography
              {...heading}
              variant="subtitle1"
              component="h1"
              noWrap
              sx={{ fontWeight: 700, lineHeight: 1.3, outline: 'none' }}
              data-testid="home-store"
            >
              {name}
            </Typography>
            <Typography variant="body2" noWrap>
              {frame?.greeting}
            </Typography>
          </Box>
          <Tooltip title="Sinkronkan">
            <IconButton color="inherit" component={Link} to="/sinkronisasi" data-testid="home-sync">
              <Sync />
            </IconButton>
          </Tooltip>
          <HomeMenuButton />
        </Toolbar>
      </AppBar>
      <PageMain
        width={900}
        floating={
          frame?.canAddTenant &&
          canAdd && <AddButton label="Penghuni" to="/kontrak/baru" testId="home-new" />
        }
      >
        <DemoBanner />
        <Outlet />
      </PageMain>
      <HomeNavigation path={pathname} shown={tabs} />
    </Box>
  )
}

// Other bars and messages keep above the tabs.
const aboveTabs = { html: { '--home-tabs': NAVIGATION_HEIGHT } }

/**
 * Both queries give what KosHomeFrame asks for, so useFrame can change between them without its
 * callers noticing.
 */
const ofToday = (core: CoreClient) => core.kosHome.view
const alone = (core: CoreClient) => core.kosHome.frame

/**
 * Today's part asks for all at once; the last answer stands until that of another part is there. Where
 * today's can't be read, the others must still be reached.
 */
function useFrame(isToday: boolean) {
  // Stays true until Home unmounts. Without it a return to today's tab would ask for the failed
  // view again.
  const [isAlone, setAlone] = useState(false)
  const { data, isError } = useCore<[], KosHomeFrame>(isToday && !isAlone ? ofToday : alone)
  // Set while rendering, so React renders again at once with the smaller query. The check of
  // isAlone ends this after one change, even when the frame fails too.
  if (isError && !isAlone) setAlone(true)
  const [last, setLast] = useState(data)
  // The comparison stops the loop of renders that setting state here would cause; it needs data to
  // stay the same object between two answers.
  if (data && data !== last) setLast(data)
  // On a change of tab data may be undefined for a moment; the last answer then keeps name and
  // tabs in place. Only before the very first answer is the result undefined.
  return data ?? last
}
