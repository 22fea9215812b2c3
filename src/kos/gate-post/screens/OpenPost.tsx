/*
 * Shows the open post: notices on top, the tenants low on the page, and a bar with the last tap
 * and the filter or the search. Taps are laid over the loaded tenants through `tapped`, so the
 * list can show them before a new view has come. As long as there are such taps, the notices are
 * held as they were to keep the list from moving. The filter, the search and the sheet of a tenant
 * are state of the screen and change nothing that is recorded.
 */
import FilterAltOff from '@mui/icons-material/FilterAltOff'
import GroupsOutlined from '@mui/icons-material/GroupsOutlined'
import SwapVert from '@mui/icons-material/SwapVert'
import { Box, Button, Stack, Typography } from '@mui/material'
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { Link } from 'react-router'
import { gateTexts } from '../../../catalog/gate-texts'
import { useBackToClose } from '../../../ui/back-to-close'
import { EmptyMessage } from '../../../ui/Loaded'
import { MaxWidthBox } from '../../../ui/layout'
import { FloorBar } from '../../gate/screens/floors'
import type { GuardPostView } from '../guard-post'
import type { PostTenant } from '../presence-list'
import { LastTap, PostBar, StateFilter, TenantSearch } from './PostBar'
import { PostNotices } from './PostNotices'
import { afterTaps, usePassing } from './passing'
import { usePostFilter, useShownTenants } from './post-filter'
import { TenantGateSheet } from './TenantGateSheet'
import { TenantGrid } from './TenantGrid'

/**
 * Without the undefined of a refused view: this part is mounted only when there is a post.
 */
type Post = NonNullable<GuardPostView['post']>

/** The people of the house, with all that the guard does for them. */
export function OpenPost({ post }: { post: Post }) {
  const filter = usePostFilter()
  // undefined means that the search is closed, an empty string that it is open with nothing typed.
  // So the tests below compare with undefined; a plain truth test would close the search when the
  // last letter is deleted.
  const [search, setSearch] = useState<string>()
  // Holds the id and not the tenant, because each new view brings new tenant objects and a kept
  // one would grow old.
  const [sheetOf, setSheetOf] = useState<string>()
  const { tap, takeBack, addVehicle, passing, tapped } = usePassing()
  const { inside, outside } = post
  // Keeps the same array as long as neither the view nor the taps change, so typing in the search
  // does not build the list anew.
  const tenants = useMemo(() => afterTaps(post.tenants, tapped), [post.tenants, tapped])
  const isBusy = tapped.size > 0
  const shown = useShownTenants({ tenants, ...filter, search: search ?? '', isBusy })
  const { notices, hold, letIn } = useNotices(post, isBusy)
  // The three choices become one string, such as "DI_LUAR,2,ROOM", so that they are compared by
  // value. With all floors the middle stays empty: "ALL,,ROOM".
  const head = useChosenInSight([filter.state, filter.floor, filter.order].join())
  const closeSearch = () => setSearch(undefined)
  useBackToClose(search !== undefined, closeSearch)
  const record = useCallback(
    (tenant: PostTenant) => {
      // The next letters seek the next person.
      if (document.activeElement instanceof HTMLInputElement) document.activeElement.select()
      // Each tap holds the notices again, since a touch on one of them may have let new ones in
      // before.
      hold()
      tap(tenant)
    },
    [hold, tap],
  )
  return (
    <Box component="main" sx={{ flex: 1, display: 'flex', flexDirection: 'column', px: 2 }}>
      <MaxWidthBox width={1000}>
        {search === undefined && (
          <>
            <Stack spacing={1} sx={{ py: 1, '&:empty': { py: 0.5 } }} onClickCapture={letIn}>
              <PostNotices
                post={notices}
                // Who looks at them needs no card that says so.
                closing={filter.state === 'DI_LUAR' ? undefined : notices.closing}
                onShowOutside={() => filter.showState('DI_LUAR')}
              />
            </Stack>
            <Box ref={head} sx={{ scrollMarginTop: 64 }}>
              <ListHead guestsText={post.guestsText} tenants={tenants} filter={filter} />
            </Box>
          </>
        )}
      </MaxWidthBox>
      {/* Few people stand below, near the thumb. */}
      <Box sx={{ mt: 'auto', pb: 1 }}>
        <MaxWidthBox width={1000}>
          {tenants.length === 0 ? (
            <Nobody icon={<GroupsOutlined />}>{gateTexts.noTenants}</Nobody>
          ) : shown.length === 0 ? (
            <Nobody icon={<FilterAltOff />}>{nobodyText(search, filter.state)}</Nobody>
          ) : (
            // The keyboard stays open for who seeks one after the other.
            <Box onMouseDown={(event) => event.preventDefault()}>
              <TenantGrid tenants={shown} onTap={record} onMore={setSheetOf} />
            </Box>
          )}
          {post.vehiclesText && search === undefined && (
            <Typography
              variant="body2"
              color="textSecondary"
              sx={{ pt: 1.5 }}
              data-testid="gate-vehicles"
            >
              {post.vehiclesText}
            </Typography>
          )}
        </MaxWidthBox>
      </Box>
      <PostBar>
        <LastTap
          passing={passing}
          idleText={post.todayText}
          onUndo={({ occupantId }) => {
            // The last tap knows only the id. If the tenant has left the list meanwhile, nothing
            // is taken back.
            const tenant = tenants.find((one) => one.occupantId === occupantId)
            if (tenant) takeBack(tenant)
          }}
          onVehicle={addVehicle}
        />
        {search === undefined ? (
          <StateFilter
            inside={inside}
            outside={outside}
            chosen={filter.state}
            onChoose={(state) => {
              // The one that is chosen already goes back to everybody, and then past the notices.
              if (state !== filter.state) filter.showState(state)
              else if (state !== 'ALL') filter.showState('ALL')
              else head.current?.scrollIntoView()
            }}
            onSearch={() => setSearch('')}
          />
        ) : (
          <TenantSearch typed={search} onType={setSearch} onClose={closeSearch} />
        )}
      </PostBar>
      {sheetOf && <TenantGateSheet occupantId={sheetOf} onClose={() => setSheetOf(undefined)} />}
    </Box>
  )
}

/**
 * While one tap follows the other, what stands above stays as it was, or the next person would move away
 * under the thumb. Who taps a notice sees at once what comes of it.
 */
function useNotices(post: Post, isBusy: boolean) {
  // Starts with the post as first loaded and lags behind it only during a run of taps.
  const [notices, setNotices] = useState(post)
  const [isHeld, setHeld] = useState(true)
  // Sets state while rendering, which makes React render again at once, before the old notices
  // reach the screen; the comparison ends the loop. Say B is loaded while A is shown: with taps
  // pending and the notices held, A stays. As soon as the taps are done or a notice is touched, B
  // takes its place.
  if (notices !== post && !(isBusy && isHeld)) setNotices(post)
  // Has to stay the same function, because `record` depends on it and would otherwise be a new one
  // for the grid with each render.
  const hold = useCallback(() => setHeld(true), [])
  return { notices, hold, letIn: () => setHeld(false) }
}

/** People who were just chosen stand before anything else that the post has to say. */
function useChosenInSight(choice: string) {
  const head = useRef<HTMLDivElement>(null)
  // Begins with the first choice, so opening the page does not scroll past the notices; only a
  // later change does.
  const seen = useRef(choice)
  useEffect(() => {
    // While the search is open the head is not mounted and there is nothing to scroll to. The
    // choice is still noted below, so closing the search does not scroll late.
    if (seen.current !== choice) head.current?.scrollIntoView()
    seen.current = choice
  }, [choice])
  return head
}

const nobodyText = (search: string | undefined, state: string) => {
  // An empty search counts as none here, and the text then follows the chosen state.
  if (search) return 'Tidak ada penghuni dengan nama atau kamar itu.'
  return state === 'DI_LUAR' ? 'Tidak ada penghuni di luar.' : 'Tidak ada penghuni di sini.'
}

const Nobody = ({ icon, children }: { icon: ReactNode; children: string }) => (
  <Box sx={{ textAlign: 'center', color: 'text.secondary', pt: 3, '& svg': { fontSize: 48 } }}>
    {icon}
    <EmptyMessage>{children}</EmptyMessage>
  </Box>
)

interface ListHeadProps {
  guestsText: string | undefined
  tenants: readonly PostTenant[]
  filter: ReturnType<typeof usePostFilter>
}

/**
 * Gets all tenants and not just those shown, or choosing one floor would take the other floors off
 * the bar. The floors are sorted as numbers, because the default sort would put 10 before 2.
 */
const ListHead = ({ guestsText, tenants, filter }: ListHeadProps) => (
  <>
    <Box sx={{ display: 'flex', gap: 1 }}>
      {guestsText && (
        <Button
          color="inherit"
          component={Link}
          to="/pos-jaga/tamu"
          startIcon={<GroupsOutlined />}
          data-testid="gate-guests"
        >
          {guestsText}
        </Button>
      )}
      <Button
        color="inherit"
        startIcon={<SwapVert />}
        onClick={filter.turnOrder}
        data-testid="gate-sort"
        sx={{ ml: 'auto' }}
      >
        {filter.order === 'ROOM' ? 'Urut kamar' : 'Terbaru dulu'}
      </Button>
    </Box>
    <div data-testid="gate-floors">
      <FloorBar
        floors={[...new Set(tenants.map(({ floor }) => floor))].sort((a, b) => a - b)}
        chosen={filter.floor}
        onChange={filter.chooseFloor}
        all="Semua"
        testId="gate-floor"
      />
    </div>
  </>
)
