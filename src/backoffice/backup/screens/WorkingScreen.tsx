import { Dialog, LinearProgress, Stack, Typography } from '@mui/material'
import type { ReactNode } from 'react'

/** Covers the app while nothing may be changed in it. */
export const WorkingScreen = ({ title, children }: { title: string; children: ReactNode }) => (
  <Dialog
    open
    fullScreen
    slotProps={{
      paper: { elevation: 0, sx: { border: 0, borderRadius: 0, bgcolor: 'background.default' } },
    }}
  >
    <Stack role="status" spacing={2} sx={{ m: 'auto', p: 3, maxWidth: 420, width: '100%' }}>
      <Typography variant="h6" component="h1">
        {title}
      </Typography>
      <LinearProgress aria-hidden />
      <Typography>{children}</Typography>
    </Stack>
  </Dialog>
)
