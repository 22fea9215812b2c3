/*
 * Offers a phone without a store three ways on: create one, join an existing one, or try the
 * sample. The first two are plain links to their routes. The sample is an action of the core
 * instead, and nothing here navigates after it: FirstScreenGate draws another screen once the
 * core's answer about the first screen changes.
 */
import GroupAddOutlined from '@mui/icons-material/GroupAddOutlined'
import MeetingRoomOutlined from '@mui/icons-material/MeetingRoomOutlined'
import PlayArrow from '@mui/icons-material/PlayArrow'
import Storefront from '@mui/icons-material/Storefront'
import { Box, Button, Typography } from '@mui/material'
import { Link } from 'react-router'
import { useAction } from '../../ui/core'
import { appIdentity } from '../../values/identity'

/**
 * Both conditions must hold. A phone of 800 by 360 pixels gets the two halves side by side, while
 * a tablet of 1024 by 768 is landscape too but tall enough to keep them stacked.
 */
const lyingPhone = '@media (max-height: 519px) and (orientation: landscape)'

/** The first screen of a phone without a store; the two halves stand side by side when it lies. */
export const WelcomeScreen = () => (
  <Box
    component="main"
    sx={{
      minHeight: '100dvh',
      display: 'flex',
      flexDirection: 'column',
      gap: 4,
      p: 3,
      mx: 'auto',
      maxWidth: 520,
      [lyingPhone]: {
        flexDirection: 'row',
        alignItems: 'center',
        maxWidth: 960,
      },
    }}
  >
    <Box
      sx={{
        flex: 1,
        display: 'grid',
        alignContent: 'center',
        justifyItems: 'center',
        gap: 1,
        textAlign: 'center',
      }}
    >
      <MeetingRoomOutlined color="primary" sx={{ fontSize: 72 }} />
      <Typography variant="h4" component="h1">
        {appIdentity.productName}
      </Typography>
      <Typography color="textSecondary">{appIdentity.tagline}</Typography>
    </Box>
    <Box sx={{ display: 'grid', gap: 1.5, [lyingPhone]: { flex: 1 } }}>
      <Button
        variant="contained"
        size="large"
        startIcon={<Storefront />}
        component={Link}
        to="/toko-baru"
      >
        Buat toko baru
      </Button>
      <Button
        variant="outlined"
        size="large"
        startIcon={<GroupAddOutlined />}
        component={Link}
        to="/gabung-toko"
        data-testid="welcome-join"
      >
        Gabung ke toko yang sudah ada
      </Button>
      <DemoTryCard />
    </Box>
  </Box>
)

function DemoTryCard() {
  // While the action runs, busy disables the button and changes its label, so a second tap cannot
  // start the sample again.
  const enter = useAction((core) => core.app.enterDemo)
  return (
    <>
      <Button
        size="large"
        startIcon={<PlayArrow />}
        disabled={enter.busy}
        onClick={() => enter.run()}
        data-testid="kos-sample-open"
      >
        {enter.busy ? 'Menyiapkan Kos Contoh…' : 'Coba dulu dengan Kos Contoh'}
      </Button>
      <Typography variant="body2" color="textSecondary" sx={{ textAlign: 'center' }}>
        14 kamar berisi data contoh, tanpa internet. Bisa dihapus satu ketuk.
      </Typography>
    </>
  )
}
