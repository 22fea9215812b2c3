import { Drawer, Typography } from '@mui/material'
import type { ReactNode } from 'react'
import { useBackToClose } from './back-to-close'

interface BottomSheetProps {
  title: string
  onClose: () => void
  /** As tall as it gets from the start: what is searched in it would move the field otherwise. */
  tall?: boolean
  children: ReactNode
}

/** Choices at the bottom edge, where the thumb is. */
export function BottomSheet({ title, onClose, tall = false, children }: BottomSheetProps) {
  useBackToClose(true, onClose)
  const height = tall ? { height: '85dvh' } : { maxHeight: '85dvh' }
  const sx = { ...height, maxWidth: 720, mx: 'auto' }
  return (
    <Drawer
      anchor="bottom"
      open
      onClose={onClose}
      slotProps={{ paper: { 'aria-label': title, sx } }}
    >
      <Typography variant="h6" component="h2" sx={{ px: 2, pt: 2 }}>
        {title}
      </Typography>
      {children}
    </Drawer>
  )
}
