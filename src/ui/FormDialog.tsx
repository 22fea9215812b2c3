import {
  Box,
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogTitle,
  Stack,
} from '@mui/material'
import type { FormEventHandler, ReactNode } from 'react'
import { useBackToClose } from './back-to-close'

interface FormDialogProps {
  title: string
  /** The button that sends the form. */
  submit: ReactNode
  onSubmit: FormEventHandler<HTMLFormElement>
  onClose: () => void
  children: ReactNode
}

export function FormDialog({ title, submit, onSubmit, onClose, children }: FormDialogProps) {
  useBackToClose(true, onClose)
  return (
    <Dialog open onClose={onClose} fullWidth maxWidth="xs">
      {/* Its parts are the dialog's own, whose buttons stay in sight while the fields scroll. */}
      <Box component="form" noValidate onSubmit={onSubmit} sx={{ display: 'contents' }}>
        <DialogTitle>{title}</DialogTitle>
        <DialogContent>
          <Stack spacing={2} sx={{ pt: 1 }}>
            {children}
          </Stack>
        </DialogContent>
        <DialogActions sx={{ px: 2, pb: 2 }}>
          <Button onClick={onClose}>Batal</Button>
          {submit}
        </DialogActions>
      </Box>
    </Dialog>
  )
}
