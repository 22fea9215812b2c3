import { Button, Dialog, DialogActions, DialogContent, DialogTitle } from '@mui/material'
import type { ReactNode } from 'react'
import { useBackToClose } from '../../../ui/back-to-close'

interface PickerDialogProps {
  title: string
  /** As high as it is from the start: what is found in it would move it otherwise. */
  height: string
  onClose: () => void
  children: ReactNode
}

/** A tap on one of its choices closes it. */
export function PickerDialog({ title, height, onClose, children }: PickerDialogProps) {
  useBackToClose(true, onClose)
  return (
    <Dialog open onClose={onClose} fullWidth maxWidth="xs">
      <DialogTitle>{title}</DialogTitle>
      <DialogContent sx={{ height, px: 2 }}>{children}</DialogContent>
      <DialogActions>
        <Button onClick={onClose}>Batal</Button>
      </DialogActions>
    </Dialog>
  )
}
