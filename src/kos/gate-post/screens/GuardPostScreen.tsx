/*
 * The page of the guard post: it loads the view and sets a coloured bar with title, duty and menu
 * above the content. Whether the view has a `post` decides what follows: with one, the tenants and
 * the scan button are there, without one, the reason for the refusal. Where the post is the home
 * of the phone there is no arrow back, and the menu gets the way to leave instead.
 */
import ArrowBack from '@mui/icons-material/ArrowBack'
import QrCodeScanner from '@mui/icons-material/QrCodeScanner'
import ShieldOutlined from '@mui/icons-material/ShieldOutlined'
import { AppBar, Box, Button, IconButton, Stack, Toolbar, Typography } from '@mui/material'
import { useEffect } from 'react'
import { Link, useLocation } from 'react-router'
import { gateTexts } from '../../../catalog/gate-texts'
import { useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { useGoBack, useHeading } from '../../../ui/Page'
import { directionLooks } from '../../gate/screens/directions'
import type { GuardPostView } from '../guard-post'
import { OpenPost } from './OpenPost'
import { PostMenu } from './PostMenu'
import { usePostHome } from './post-home'
import { useStickerCamera } from './StickerScans'

/**
 * GuardPost is mounted inside Loaded, so its hooks can count on a view that is there.
 */
export function Component() {
  const view = useCore((core) => core.gatePost.view)
  return <Loaded from={view}>{(loaded) => <GuardPost view={loaded} />}</Loaded>
}

function GuardPost({ view }: { view: GuardPostView }) {
  const { title, dutyText, menu, post } = view
  const goBack = useGoBack()
  const home = usePostHome()
  const heading = useHeading(useLocation().pathname)
  // Runs when the title changes, not with each new view that a tap brings.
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
              {...heading}
              noWrap
              component="h1"
              sx={{ fontWeight: 700, lineHeight: 1.3, outline: 'none' }}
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

/**
 * A component of its own because it calls a hook: it is mounted only while the post is open, and
 * calling the hook under that condition in GuardPost would break React's rule that hooks run in
 * the same order each time.
 */
const StickerScanButton = () => (
  <IconButton
    color="inherit"
    aria-label={gateTexts.sticker}
    onClick={useStickerCamera()}
    data-testid="gate-sticker"
  >
    <QrCodeScanner />
  </IconButton>
)

/**
 * The button needs canTurnOn, which means that the book is off and the person may change settings.
 * Who merely lacks the right to the gate gets the text alone, as that page would not help them.
 */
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
        {gateTexts.settingTitle}
      </Button>
    )}
  </Stack>
)
