/*
 * Lays a full-screen dialog over the current page, with a title bar like that of a page but a back
 * arrow that calls `onClose` instead of navigating. The caller owns `open` and has to set it to
 * false in `onClose`, or the dialog stays. The children follow the bar directly, without a
 * DialogContent, so they bring their own padding and layout.
 */
import ArrowBack from '@mui/icons-material/ArrowBack'
import { AppBar, Dialog, IconButton, Toolbar, Typography } from '@mui/material'
import { type ReactNode, useId } from 'react'
import { useBackToClose } from './back-to-close'

interface PageDialogProps {
  title: string
  open: boolean
  onClose: () => void
  testId: string
  children: ReactNode
}

/** A whole page that is answered and gone, without an address of its own. */
export function PageDialog({ title, open, onClose, testId, children }: PageDialogProps) {
  // Ties the dialog to its visible title, which screen readers then announce as its name; useId
  // keeps the id unique when several dialogs are mounted.
  const heading = useId()
  useBackToClose(open, onClose)
  return (
    <Dialog
      open={open}
      fullScreen
      onClose={onClose}
      aria-labelledby={heading}
      data-testid={testId}
      slotProps={{
        paper: { elevation: 0, sx: { border: 0, borderRadius: 0, bgcolor: 'background.default' } },
      }}
    >
      <AppBar
        position="sticky"
        color="transparent"
        elevation={0}
        sx={{ bgcolor: 'background.default' }}
      >
        <Toolbar sx={{ gap: 1, px: { xs: 1 } }}>
          <IconButton aria-label="Kembali" onClick={onClose}>
            <ArrowBack />
          </IconButton>
          <Typography variant="h6" component="h1" id={heading} sx={{ py: 1, lineHeight: 1.25 }}>
            {title}
          </Typography>
        </Toolbar>
      </AppBar>
      {children}
    </Dialog>
  )
}
