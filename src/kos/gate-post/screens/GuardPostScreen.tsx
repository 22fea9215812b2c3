import ArrowBack from '@mui/icons-material/ArrowBack'
import FilterAltOff from '@mui/icons-material/FilterAltOff'
import GroupsOutlined from '@mui/icons-material/GroupsOutlined'
import QrCodeScanner from '@mui/icons-material/QrCodeScanner'
import ShieldOutlined from '@mui/icons-material/ShieldOutlined'
import SwapVert from '@mui/icons-material/SwapVert'
import { AppBar, Box, Button, IconButton, Stack, Toolbar, Typography } from '@mui/material'
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { Link } from 'react-router'
import { tapFeedback } from '../../../platform/tap-feedback'
import { useBackToClose } from '../../../ui/back-to-close'
import { useCore } from '../../../ui/core'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { MaxWidthBox } from '../../../ui/layout'
import { useGoBack } from '../../../ui/Page'
import { directionLooks } from '../../gate/screens/directions'
import { FloorBar } from '../../gate/screens/floors'
import { useStickerScanner } from '../../gate-stickers/screens/scan-sticker'
import type { GuardPostView } from '../guard-post'
import type { PostTenant } from '../presence-list'
import type { ScannedSticker } from '../scanned-sticker'
import { LastTap, PostBar, StateFilter, TenantSearch } from './PostBar'
import { PostMenu } from './PostMenu'
import { PostNotices } from './PostNotices'
import { afterTaps, usePassing } from './passing'
import { usePostFilter, useShownTenants } from './post-filter'
import { usePostHome } from './post-home'
import { StickerScanSheet } from './StickerScanSheet'
import { TenantGateSheet } from './TenantGateSheet'
import { TenantGrid } from './TenantGrid'

export function Component() {
  const view = useCore((core) => core.gatePost.view)
  return <Loaded from={view}>{(loaded) => <GuardPost view={loaded} />}</Loaded>
}

function GuardPost({ view }: { view: GuardPostView }) {
  const { title, dutyText, menu, post } = view
  const goBack = useGoBack()
  const home = usePostHome()
  useEffect(() => {
    document.title = title
  }, [title])
  return (
    <Box
      sx={{ minHeight: '100dvh', display: 'flex', flexDirection: 'column' }}
      data-testid="gate-post"
    >
      <AppBar
        position="sticky"
        elevation={0}
        sx={{ bgcolor: directionLooks.MASUK.color, color: 'common.white' }}
      >
        <Toolbar sx={{ gap: 0.5, px: { xs: 0.5 } }}>
          {home.isHome ? (
            <Box sx={{ width: 12 }} />
          ) : (
            <IconButton color="inherit" aria-label="Kembali" onClick={goBack}>
              <ArrowBack />
            </IconButton>
          )}
          <Box sx={{ flex: 1, minWidth: 0 }}>
            <Typography
              noWrap
              component="h1"
              sx={{ fontWeight: 700, lineHeight: 1.3 }}
              data-testid="gate-title"
            >
              {title}
            </Typography>
            <Typography variant="body2" noWrap data-testid="gate-duty">
              {dutyText}
            </Typography>
          </Box>
          {post && <StickerScanButton />}
          <PostMenu entries={menu} onLeave={home.isHome ? home.leave : undefined} />
        </Toolbar>
      </AppBar>
      {post ? <OpenPost post={post} /> : <ClosedPost view={view} />}
    </Box>
  )
}

/** Also takes what a hand scanner types while the post is open. */
function StickerScanButton() {
  const [scanned, setScanned] = useState<ScannedSticker>()
  const scan = useStickerScanner((found) => {
    setScanned(found)
    tapFeedback()
  })
  return (
    <>
      <IconButton
        color="inherit"
        aria-label="Pindai stiker kendaraan"
        onClick={scan}
        data-testid="gate-sticker"
      >
        <QrCodeScanner />
      </IconButton>
      {scanned && (
        <StickerScanSheet
          key={scanned.passage?.cardId}
          scanned={scanned}
          onClose={() => setScanned(undefined)}
        />
      )}
    </>
  )
}

const ClosedPost = ({ view: { refusal, canTurnOn } }: { view: GuardPostView }) => (
  <Stack sx={{ flex: 1, justifyContent: 'center', alignItems: 'center', p: 3 }} spacing={2}>
    <ShieldOutlined sx={{ fontSize: 48 }} color="action" />
    <Typography sx={{ textAlign: 'center' }}>{refusal}</Typography>
    {canTurnOn && (
      <Button
        variant="contained"
        component={Link}
        to="/pengaturan/buku-keluar-masuk"
        data-testid="gate-turn-on"
      >
        Buku Keluar Masuk
      </Button>
    )}
  </Stack>
)

function OpenPost({ post }: { post: NonNullable<GuardPostView['post']> }) {
  const filter = usePostFilter()
  const [search, setSearch] = useState<string>()
  const [sheetOf, setSheetOf] = useState<string>()
  const { tap, takeBack, addVehicle, passing, outside: tapped } = usePassing()
  const { inside, outside } = post
  const tenants = useMemo(() => afterTaps(post.tenants, tapped), [post.tenants, tapped])
  const isBusy = tapped.size > 0
  const shown = useShownTenants({ tenants, ...filter, search: search ?? '', isBusy })
  const head = useChosenInSight([filter.state, filter.floor, filter.order].join())
  const closeSearch = () => setSearch(undefined)
  useBackToClose(search !== undefined, closeSearch)
  const record = useCallback(
    (tenant: PostTenant) => {
      // The next letters seek the next person.
      if (document.activeElement instanceof HTMLInputElement) document.activeElement.select()
      tap(tenant)
    },
    [tap],
  )
  return (
    <Box component="main" sx={{ flex: 1, display: 'flex', flexDirection: 'column', px: 2 }}>
      <MaxWidthBox width={1000}>
        {search === undefined && (
          <>
            <Stack spacing={1} sx={{ py: 1, '&:empty': { py: 0.5 } }}>
              <PostNotices
                post={post}
                // Who looks at them needs no card that says so.
                closing={filter.state === 'DI_LUAR' ? undefined : post.closing}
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
            <Nobody icon={<GroupsOutlined />}>Belum ada penghuni aktif di gedung ini.</Nobody>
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
          onUndo={(last) => takeBack({ ...last, isOut: last.direction === 'KELUAR' })}
          onVehicle={addVehicle}
        />
        {search === undefined ? (
          <StateFilter
            inside={inside}
            outside={outside}
            chosen={filter.state}
            // The one that is chosen already goes back to everybody.
            onChoose={(state) => filter.showState(state === filter.state ? 'ALL' : state)}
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

/** People who were just chosen stand before anything else that the post has to say. */
function useChosenInSight(choice: string) {
  const head = useRef<HTMLDivElement>(null)
  const seen = useRef(choice)
  useEffect(() => {
    if (seen.current !== choice) head.current?.scrollIntoView()
    seen.current = choice
  }, [choice])
  return head
}

const nobodyText = (search: string | undefined, state: string) => {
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
