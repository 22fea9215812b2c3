import MeetingRoomOutlined from '@mui/icons-material/MeetingRoomOutlined'
import Storefront from '@mui/icons-material/Storefront'
import { Box, Button, Typography } from '@mui/material'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { appIdentity } from '../identity'

/** The first screen of a phone without a store; the two halves stand side by side when it lies. */
export const WelcomeScreen = ({ children }: { children?: ReactNode }) => (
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
      '@media (max-height: 519px) and (orientation: landscape)': {
        flexDirection: 'row',
        alignItems: 'center',
        maxWidth: 960,
      },
    }}
  >
    <Box sx={{ flex: 1, display: 'grid', alignContent: 'center', justifyItems: 'center', gap: 1 }}>
      <MeetingRoomOutlined color="primary" sx={{ fontSize: 72 }} />
      <Typography variant="h4" component="h1">
        {appIdentity.productName}
      </Typography>
      <Typography color="text.secondary" sx={{ textAlign: 'center' }}>
        {appIdentity.tagline}
      </Typography>
    </Box>
    <Box sx={{ flex: { xs: 'none' }, display: 'grid', gap: 1.5 }}>
      <Button
        variant="contained"
        size="large"
        startIcon={<Storefront />}
        component={Link}
        to="/toko-baru"
      >
        Buat toko baru
      </Button>
      {children}
    </Box>
  </Box>
)
